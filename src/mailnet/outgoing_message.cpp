#include "mailnet/outgoing_message.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/text/base64.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/named_table.h"
#include "mailnet/header_words.h"
#include "mailnet/mail_date.h"
#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/random.h"

namespace {

constexpr size_t kMaxLine = 998;
constexpr int kBase64Line = 72;

// Whether a text can be written into a header line as it is: its line ends must all be folds.
bool IsHeaderText(std::string_view text) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\0' || text[i] == '\n') return false;
    if (text[i] != '\r') continue;
    const std::string_view fold = text.substr(i, 3);
    if (fold != "\r\n " && fold != "\r\n\t") return false;
    i += 2;
  }
  return true;
}

bool IsHeaderName(std::string_view name) {
  return !name.empty() &&
         std::ranges::all_of(name, [](char c) { return c > ' ' && c <= '~' && c != ':'; });
}

bool IsContentType(std::string_view text) { return !text.empty() && IsPrintableAscii(text); }

// The notifications of this system: their receiver checks a digest over these values.
bool IsNotificationHeader(const HString& name) {
  return StrStartsWithNoCase(name, "X-Tarvex-Notify-");
}

// Cuts off a line, whichever way it ends.
std::string_view TakeLine(std::string_view& text) {
  const size_t end = std::min(text.find_first_of("\r\n"), text.size());
  const std::string_view line = text.substr(0, end);
  text.remove_prefix(end);
  text.remove_prefix(text.starts_with("\r\n") ? 2 : std::min<size_t>(1, text.size()));
  return line;
}

std::string ToBase64Lines(std::string_view bytes) {
  std::string lines = EncodeBase64(bytes, kBase64Line);
  if (!lines.empty() && !lines.ends_with('\n')) lines += "\r\n";
  return lines;
}

// Whether a text consists of ASCII in lines that every server passes on unchanged.
bool CanTravelAsItIs(std::string_view text) {
  while (!text.empty()) {
    const size_t end = std::min(text.find("\r\n"), text.size());
    const std::string_view line = text.substr(0, end);
    if (end > kMaxLine || !IsAsciiString(line) ||
        line.find_first_of(std::string_view("\r\n\0", 3)) != line.npos) {
      return false;
    }
    text.remove_prefix(std::min(end + 2, text.size()));
  }
  return true;
}

std::string MakeBoundary() { return "------------" + platform::RandomHex(16); }

std::string OpenMultipart(const char* kind, const std::string& boundary) {
  return std::string("Content-Type: multipart/") + kind + "; boundary=\"" + boundary +
         "\"\r\n\r\n--" + boundary + "\r\n";
}

std::string JoinEntries(const std::vector<MailAddressEntry>& entries,
                        const CharsetEncoder& charset) {
  std::string list;
  for (const MailAddressEntry& entry : entries) {
    if (!list.empty()) list += ",\r\n ";
    list += entry.Encode(charset);
  }
  return list;
}

// A file name between quotation marks.
std::string QuoteName(const HString& name, const CharsetEncoder& charset) {
  std::string quoted = "\"";
  for (const char c : EncodeMimeHeaderWord(name, charset)) {
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted + '"';
}

}  // namespace

bool COutgoingMessage::Fail(MailError error) {
  error_ = error;
  return false;
}

bool COutgoingMessage::SetCharset(const char* charset) {
  const std::string_view name = charset ? charset : "UTF-8";
  // ICU would overlook anything but letters and digits in a name.
  const bool clean = IsHeaderName(name);
  charset_ = CharsetEncoder(clean ? charset : "UTF-8");
  return (clean && charset_.GetName() == name) || Fail(kMailBadSetting);
}

void COutgoingMessage::RequireCharsetFor(std::string_view text) {
  if (!charset_.CanEncode(text)) charset_ = CharsetEncoder();
}

bool COutgoingMessage::SetAddress(std::optional<MailAddressEntry>& entry, std::string_view text) {
  auto parsed = MailAddressEntry::ReadFrom(text);
  if (!parsed) return Fail(kMailBadSetting);
  RequireCharsetFor(parsed->GetText());
  entry = std::move(parsed);
  return true;
}

bool COutgoingMessage::AddAddresses(std::vector<MailAddressEntry>& entries, std::string_view list) {
  std::vector<MailAddressEntry> parsed = ParseMailAddressList(list);
  for (MailAddressEntry& entry : parsed) {
    RequireCharsetFor(entry.GetText());
    entries.push_back(std::move(entry));
  }
  return !parsed.empty() || Fail(kMailBadSetting);
}

void COutgoingMessage::SetHeaderText(HString& field, std::string_view text) {
  RequireCharsetFor(text);
  field = text;
}

bool COutgoingMessage::SetRawText(HString& field, std::string_view text) {
  if (!IsHeaderText(text)) return Fail(kMailBadSetting);
  field = text;
  return true;
}

bool COutgoingMessage::AddXHeader(std::string_view name, std::string_view value) {
  const HString full_name = HString("X-") + name;
  if (!IsHeaderName(name) || (IsNotificationHeader(full_name) && !IsHeaderText(value)))
    return Fail(kMailBadSetting);
  RequireCharsetFor(value);
  x_headers_.push_back({full_name, value});
  return true;
}

bool COutgoingMessage::SetPriority(int32_t priority) {
  if (priority < 1 || priority > 5) return Fail(kMailBadSetting);
  priority_ = priority;
  return true;
}

bool COutgoingMessage::SetTimeZone(int32_t offset) {
  const int32_t hours = offset / 100;
  const int32_t minutes = offset % 100;
  if (std::abs(hours) > 12 || std::abs(minutes) > 60) return Fail(kMailBadSetting);
  zone_offset_ = (hours * 60 + minutes) * 60;
  return true;
}

void COutgoingMessage::SetBody(std::string_view body, const HString& content_type,
                               std::string_view alternative) {
  body_ = body;
  alternative_ = alternative;
  content_type_ = IsContentType(content_type) ? content_type : HString("text/plain");
  RequireCharsetFor(body);
  RequireCharsetFor(alternative);
}

void COutgoingMessage::AddAttachment(std::string data, const HString& content_type,
                                     std::string_view name, bool is_inline) {
  RequireCharsetFor(name);
  Attachment attachment = {
      {},
      IsContentType(content_type) ? content_type : HString("application/x-unknown"),
      name,
      is_inline};
  if (IsSameName(content_type, "message/rfc822")) {
    attachment.is_encoded = !CanTravelAsItIs(data);
    if (attachment.is_encoded) attachment.content_type = "application/octet-stream";
  }
  attachment.data = std::move(data);
  attachments_.push_back(std::move(attachment));
}

bool COutgoingMessage::WriteMessage(const HString& host, const Writer& write) const {
  if (!write(FormatHeader(host))) return false;
  if (attachments_.empty()) return write(FormatBody());

  const std::string boundary = MakeBoundary();
  if (!write(OpenMultipart("mixed", boundary)) || !write(FormatBody())) return false;
  for (const Attachment& attachment : attachments_) {
    if (!write("--" + boundary + "\r\n" + FormatAttachmentHeader(attachment) + "\r\n"))
      return false;
    if (!attachment.is_encoded) {
      if (!write(attachment.data) || !write("\r\n")) return false;
      continue;
    }
    constexpr size_t kBlock = kBase64Line / 4 * 3 * 1024;  // whole lines
    for (std::string_view rest = attachment.data; !rest.empty();
         rest.remove_prefix(std::min(kBlock, rest.size())))
      if (!write(ToBase64Lines(rest.substr(0, kBlock)))) return false;
  }
  return write("--" + boundary + "--\r\n");
}

std::string COutgoingMessage::FormatHeader(const HString& host) const {
  const platform::SystemTime now = platform::Now();
  const auto time = static_cast<int32_t>(now.seconds);
  std::string text;
  const auto add = [&text](std::string_view name, std::string_view value) {
    if (!value.empty()) text.append(name).append(": ").append(value).append("\r\n");
  };
  const auto encode = [this](const HString& value) {
    return EncodeMimeHeaderWord(value, charset_);
  };
  const auto encode_entry = [this](const std::optional<MailAddressEntry>& entry) {
    return entry ? entry->Encode(charset_) : std::string();
  };

  add("Date", zone_offset_ ? FormatRfc822Date(time, *zone_offset_) : FormatRfc822Date(time));
  add("From", encode_entry(from_));
  add("Reply-To", encode_entry(reply_to_));
  add("Sender", encode_entry(sender_));
  // A mail that names nobody looks like one that nobody wants.
  add("To", to_.empty() && cc_.empty() ? "undisclosed-recipients:;" : JoinEntries(to_, charset_));
  add("Cc", JoinEntries(cc_, charset_));
  add("Message-ID", HString::Formatted("<%lld%03d%08x@%s>", now.seconds, now.microseconds / 1000,
                                       platform::ProcessId(), host));
  add("References", references_);
  add("In-Reply-To", in_reply_to_);
  add("Subject", encode(subject_));
  add("Comments", encode(comments_));
  add("X-Mailer", encode(mailer_));
  add("X-Priority", priority_ ? std::to_string(priority_) : "");
  for (const XHeader& header : x_headers_)
    add(header.name, IsNotificationHeader(header.name) ? std::string(header.value.View())
                                                       : encode(header.value));
  add("Mime-Version", "1.0");
  return text;
}

std::string COutgoingMessage::FormatBody() const {
  if (alternative_.empty()) return FormatText(content_type_, body_);
  const std::string boundary = MakeBoundary();
  return OpenMultipart("alternative", boundary) + FormatText("text/plain", alternative_) + "--" +
         boundary + "\r\n" + FormatText(content_type_, body_) + "--" + boundary + "--\r\n";
}

// A text with its own header. One with a line that is longer than mail allows goes as Base64.
std::string COutgoingMessage::FormatText(const HString& content_type, std::string_view text) const {
  std::string lines;
  size_t longest = 0;
  for (std::string_view rest = text; !rest.empty();) {
    const std::string encoded = charset_.Encode(TakeLine(rest));
    longest = std::max(longest, encoded.size());
    lines.append(encoded).append("\r\n");
  }
  const bool is_base64 = longest > kMaxLine;
  const HString header =
      HString::Formatted("Content-Type: %s; charset=%s\r\nContent-Transfer-Encoding: %s\r\n\r\n",
                         content_type, charset_.GetName(),
                         is_base64              ? "base64"
                         : IsAsciiString(lines) ? "7bit"
                                                : "8bit");
  return std::string(header.View()) + (is_base64 ? ToBase64Lines(lines) : lines);
}

std::string COutgoingMessage::FormatAttachmentHeader(const Attachment& attachment) const {
  std::string text = "Content-Type: " + std::string(attachment.content_type.View());
  if (StrStartsWithNoCase(attachment.content_type, "text/") && !IsAsciiString(attachment.data))
    if (const char* charset = DetectCharset(attachment.data))
      text += std::string("; charset=") + charset;
  const std::string name = attachment.name.IsEmpty() ? "" : QuoteName(attachment.name, charset_);
  if (!name.empty()) text += ";\r\n name=" + name;
  text += "\r\nContent-Transfer-Encoding: ";
  text += attachment.is_encoded ? "base64" : "7bit";
  text += "\r\nContent-Disposition: ";
  text += attachment.is_inline ? "inline" : "attachment";
  if (!name.empty()) text += "; filename=" + name;
  return text + "\r\n";
}
