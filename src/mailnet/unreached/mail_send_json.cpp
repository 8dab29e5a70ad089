#include <picojson.h>

#include <algorithm>

#include "foundation/text/base64.h"
#include "foundation/text/string_search.h"
#include "mailnet/header_words.h"
#include "mailnet/smtp_client.h"

namespace {

constexpr size_t kMaxRequest = 65519;
constexpr size_t kMaxSubject = 4096;
constexpr size_t kMaxBody = 16384;

// The head of a text, cut before the character that would not fit whole.
std::string_view Head(std::string_view text, size_t size) {
  if (size >= text.size()) return text;
  while (size > 0 && Utf8IsTrail(text[size])) --size;
  return text.substr(0, size);
}

std::string Quote(std::string_view text) {
  std::string lines;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\n' && (i == 0 || text[i - 1] != '\r')) lines += '\r';
    lines += text[i];
  }
  return picojson::value(lines).serialize();
}

std::string FormatAddress(const MailAddressEntry& entry) {
  return R"({"address":)" + Quote(entry.GetText()) + R"(,"group":false,"type":"rfc822"})";
}

std::string FormatAddresses(const std::vector<MailAddressEntry>& entries) {
  std::string list;
  for (const MailAddressEntry& entry : entries)
    list.append(list.empty() ? "" : ",").append(FormatAddress(entry));
  return "[" + list + "]";
}

// Appends the items between brackets, up to the first that would make the request too long.
template <typename Items, typename Format>
void AppendFitting(std::string& out, const char* opening, char closing, const Items& items,
                   const Format& format) {
  out += opening;
  const char* separator = "";
  for (const auto& item : items) {
    const std::string text = separator + format(item);
    if (out.size() + text.size() > kMaxRequest) break;
    out += text;
    separator = ",";
  }
  out += closing;
}

void AppendBody(std::string& out, std::string_view body) {
  size_t size = std::min(kMaxBody, out.size() < 65506 ? 65506 - out.size() : 0);
  while (size > 0) {
    const std::string_view head = Head(body, size);
    const std::string member = R"(,"message":)" + Quote(head);
    const size_t length = out.size() + member.size();
    if (head.empty()) return;
    if (length <= kMaxRequest) {
      out += member;
      return;
    }
    size = head.size() - std::min(head.size(), length - kMaxRequest);
  }
}

}  // namespace

bool CSMTPClient::BuildMailSendJson(CByteBuffer& out, bool drop_local_addresses) const {
  out.clear();
  if (host_.IsEmpty()) return false;
  std::vector<MailAddressEntry> to = to_, cc = cc_, bcc = bcc_;
  if (drop_local_addresses) {
    for (auto* entries : {&to, &cc, &bcc}) DropLocalAddresses(*entries);
    if (to.empty() && cc.empty() && bcc.empty()) return false;
  }

  const auto add = [&out](const char* name, const std::string& value) {
    out.append(out.empty() ? "{" : ",").append("\"").append(name).append("\":").append(value);
  };
  const auto is = [](bool value) { return value ? "true" : "false"; };
  add("charset", Quote(GetCharset().GetName()));
  add("connectionTimeout", "0");
  add("socketTimeout", "0");
  add("host", Quote(host_));
  add("port", std::to_string(port_));
  if (!user_.IsEmpty()) add("username", Quote(user_));
  if (!password_.IsEmpty()) add("password", Quote(password_));
  add("ssl", is(encryption_ == kEncryptFromStart));
  add("starttls", is(encryption_ == kEncryptByCommand));
  if (from_) add("from", FormatAddress(*from_));
  if (reply_to_) add("replyTo", "[" + FormatAddress(*reply_to_) + "]");
  if (!to.empty()) add("to", FormatAddresses(to));
  if (!cc.empty()) add("cc", FormatAddresses(cc));
  if (!bcc.empty()) add("bcc", FormatAddresses(bcc));
  if (!subject_.IsEmpty()) add("subject", Quote(Head(subject_, kMaxSubject)));
  add("type", R"("plain")");

  if (!x_headers_.empty()) {
    AppendFitting(out, R"(,"headers":{)", '}', x_headers_, [](const XHeader& header) {
      std::string value;
      DecodeMimeHeaderValue(value, header.name, header.value);
      return Quote(header.name) + ":" + Quote(value);
    });
  }
  AppendBody(out, body_);
  if (!attachments_.empty() && out.size() < 65502) {
    AppendFitting(out, R"(,"attachments":[)", ']', attachments_, [this](const Attachment& file) {
      // More would be too long in any case.
      const std::string_view data = std::string_view(file.data).substr(0, kMaxRequest);
      return R"({"name":)" + Quote(EncodeMimeHeaderWord(file.name, GetCharset())) +
             R"(,"mimeType":)" + Quote(file.content_type) + R"(,"body":)" +
             Quote(EncodeBase64(data)) +
             R"(,"loaderClass":"com.tarvex.common.mail.logic.impl.ByteArrayAttachmentLoaderImpl"})";
    });
  }
  out += '}';
  return true;
}
