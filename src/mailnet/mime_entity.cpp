#include "mailnet/mime_entity.h"

#include <algorithm>
#include <utility>

#include "foundation/text/base64.h"
#include "foundation/text/charset.h"
#include "foundation/text/scanning.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/named_table.h"
#include "mailnet/header_words.h"

namespace {

// What no honest mail reaches. Each part costs memory, and each piece a search through the field.
constexpr int32_t kMaxDepth = 100;
constexpr size_t kMaxParts = 10000;
constexpr int32_t kMaxPieces = 100;
constexpr std::string_view kBlanks = " \t";
constexpr std::string_view kFoldedBlanks = " \t\r\n";

// Whether a character may stand in the name of a parameter.
bool IsNameCharacter(char c) {
  return c > ' ' && c < 127 &&
         std::string_view("()<>@,;:\\\"/[]?=").find(c) == std::string_view::npos;
}

// Reads a quoted value, whose opening mark is passed already. A backslash counts only before a mark
// or another one, as names of files hold them unprotected, and never as the half of a Shift_JIS
// character.
std::string ReadQuoted(std::string_view text) {
  std::string value;
  while (!text.empty() && text[0] != '"') {
    size_t length = std::max<size_t>(GetJisRunLength(text), 1);
    const bool escapes = text[0] == '\\' && text.size() > 1 &&
                         (text[1] == '"' || text[1] == '\\') &&
                         (value.empty() || static_cast<signed char>(value.back()) >= 0);
    if (escapes) text.remove_prefix(1);
    value += text.substr(0, length);
    text.remove_prefix(length);
  }
  return value;
}

// The value of a parameter of exactly this name, without quotation marks and blanks around it.
std::optional<std::string> FindParameter(std::string_view value, std::string_view name) {
  for (size_t i = 0; i + name.size() < value.size(); ++i) {
    if ((i > 0 && IsNameCharacter(value[i - 1])) || !BeginsWithNoCase(value.substr(i), name))
      continue;
    std::string_view rest = SkipBlanks(value.substr(i + name.size()), kFoldedBlanks);
    if (!rest.starts_with('=')) continue;
    rest = SkipBlanks(rest.substr(1), kFoldedBlanks);
    if (rest.starts_with('"')) return ReadQuoted(rest.substr(1));
    return std::string(TrimmedView(rest.substr(0, rest.find_first_of(";\r\n"))));
  }
  return std::nullopt;
}

std::string GetCharset(std::string_view content_type) {
  const std::string charset = FindParameter(content_type, "charset").value_or("");
  const auto end = std::ranges::find_if(charset, [](char c) { return !IsNameCharacter(c); });
  return std::string(charset.begin(), end);
}

// Senders name charsets that nobody knows, and the one that their program begins with.
bool MayBeWrittenIn(const std::string& charset, std::string_view bytes) {
  for (const char* ascii : {"US-ASCII", "ASCII", "ANSI_X3.4-1968"}) {
    if (IsSameName(charset, ascii)) {
      return IsAsciiString(bytes) && bytes.find('\x1B') == bytes.npos;
    }
  }
  if (IsSameName(charset, "ISO-2022-JP")) return IsAsciiString(bytes);
  return OpenConverter(charset.c_str()) != nullptr;
}

bool IsMultipart(std::string_view content_type) {
  return FindNoCaseAscii(content_type, "multipart/") >= 0;
}

// Walks over the lines of a body that part it.
class DelimiterScanner {
 public:
  DelimiterScanner(std::string_view body, const std::string& boundary)
      : body_(body), delimiter_("--" + boundary) {}

  // Finds the next delimiter, and the text between the last one and it. False at the end of the
  // body.
  bool Next() {
    const size_t start = end_;
    // The first delimiter may stand on the body's first line.
    for (size_t line = start; line != body_.npos;) {
      if (Match(body_.substr(line))) {
        text_ = body_.substr(start, line - start);
        return true;
      }
      line = body_.find("\n--", line);
      if (line != body_.npos) ++line;
    }
    text_ = body_.substr(start);
    return false;
  }

  std::string_view GetTextBefore() const { return text_; }
  bool IsLast() const { return last_; }

 private:
  bool Match(std::string_view line) {
    if (!BeginsWithNoCase(line, delimiter_)) return false;
    std::string_view rest = line.substr(delimiter_.size());
    last_ = rest.starts_with("--");
    if (last_) rest.remove_prefix(2);
    rest = SkipBlanks(rest, " \t\r");
    if (!rest.empty() && rest[0] != '\n') return false;
    end_ = rest.empty() ? body_.size() : rest.data() + 1 - body_.data();
    return true;
  }

  std::string_view body_;
  std::string delimiter_;
  std::string_view text_;
  size_t end_ = 0;
  bool last_ = false;
};

std::string_view DropLineEnd(std::string_view text) {
  if (text.ends_with('\n')) text.remove_suffix(1);
  if (text.ends_with('\r')) text.remove_suffix(1);
  return text;
}

}  // namespace

void CMIMEEntity::Load(std::string text) {
  *this = CMIMEEntity();
  buffer_ = std::make_shared<const std::string>(std::move(text));
  part_count_ = std::make_shared<size_t>(0);
  SetText(*buffer_);
}

void CMIMEEntity::Attach(std::string buffer, size_t start, size_t length) {
  Load(std::move(buffer));
  const std::string_view rest = text_.substr(std::min(start, text_.size()));
  SetText(rest.substr(0, length ? length : rest.find('\0')));
}

void CMIMEEntity::SetText(std::string_view text) {
  text_ = text;
  // A part may begin with its empty line.
  const size_t end = text.starts_with("\r\n") ? 0 : text.find("\r\n\r\n");
  header_length_ = end == text.npos ? 0 : end == 0 ? 2 : end + 4;
}

std::optional<std::string_view> CMIMEEntity::FindHeaderField(std::string_view name,
                                                             size_t* position) const {
  if (name.ends_with(':')) name.remove_suffix(1);
  const std::string_view header = GetHeaderText();
  for (size_t line = position ? *position : 0; line < header.size();) {
    const std::string_view text = header.substr(line);
    const bool found =
        text.size() > name.size() && text[name.size()] == ':' && BeginsWithNoCase(text, name);
    // A field ends where a line end is not followed by a blank.
    size_t end = 0;
    do {
      end = std::min(text.find('\n', end), text.size() - 1) + 1;
    } while (end < text.size() && kBlanks.find(text[end]) != kBlanks.npos);
    line += end;
    if (!found) continue;
    if (position) *position = line;
    return SkipBlanks(DropLineEnd(text.substr(0, end)).substr(name.size() + 1), kFoldedBlanks);
  }
  return std::nullopt;
}

std::optional<HString> CMIMEEntity::GetHeader(std::string_view name, size_t* position) {
  const auto value = FindHeaderField(name, position);
  if (!value) return std::nullopt;
  std::string decoded;
  conversion_failed_ |= !DecodeMimeHeaderValue(decoded, name, *value);
  return HString(decoded);
}

std::optional<HString> CMIMEEntity::GetParameterValue(std::string_view field, std::string_view name,
                                                      size_t* position) {
  const auto value = FindHeaderField(field, position);
  if (!value) return std::nullopt;
  if (auto extended = GetExtendedParameter(*value, name)) return extended;
  const auto plain = GetParameter(*value, name);
  if (!plain) return std::nullopt;
  std::string decoded;
  conversion_failed_ |= !DecodeMimeHeaderValue(decoded, field, *plain);
  return HString(decoded);
}

std::optional<std::string> CMIMEEntity::GetHeaderParameter(std::string_view field,
                                                           std::string_view name,
                                                           size_t* position) const {
  const auto value = FindHeaderField(field, position);
  return value ? GetParameter(*value, name) : std::nullopt;
}

std::optional<std::string> CMIMEEntity::GetParameter(std::string_view value,
                                                     std::string_view name) {
  std::optional<std::string> whole = GetParameterRaw(value, name);
  if (whole) return whole;
  for (int32_t i = 0; i < kMaxPieces; ++i) {
    const auto piece = GetParameterRaw(value, name, i);
    if (!piece) break;
    whole = whole.value_or("") + *piece;
  }
  return whole;
}

std::optional<std::string> CMIMEEntity::GetParameterRaw(std::string_view value,
                                                        std::string_view name, int32_t index,
                                                        bool extended) {
  if (name.ends_with('=')) name.remove_suffix(1);
  std::string key(name);
  if (index >= 0) key += '*' + std::to_string(index);
  if (extended) key += '*';
  return FindParameter(value, key);
}

// "name*=UTF-8''%E3%81%82", or the same in pieces: "name*0*=UTF-8''%E3; name*1*=%81%82". Among them
// plain ones may stand.
std::optional<HString> CMIMEEntity::GetExtendedParameter(std::string_view value,
                                                         std::string_view name) {
  const auto single = GetParameterRaw(value, name, -1, true);
  const std::string first = single ? *single : GetParameterRaw(value, name, 0, true).value_or("");
  const size_t charset_end = first.find('\'');
  const size_t language_end = first.find('\'', charset_end + 1);
  if (charset_end == first.npos || language_end == first.npos) return std::nullopt;

  std::string text, bytes;
  const auto finish_bytes = [&] {
    const std::string_view charset = std::string_view(first).substr(0, charset_end);
    if (!bytes.empty())
      conversion_failed_ |= !AppendAsUtf8(text, charset, std::exchange(bytes, {}));
  };
  DecodePercent(bytes, std::string_view(first).substr(language_end + 1));
  for (int32_t i = 1; !single && i < kMaxPieces; ++i) {
    if (const auto extended = GetParameterRaw(value, name, i, true)) {
      DecodePercent(bytes, *extended);
    } else if (const auto plain = GetParameterRaw(value, name, i)) {
      finish_bytes();
      conversion_failed_ |= !DecodeEncodedWords(text, *plain);
    } else {
      break;
    }
  }
  finish_bytes();
  return HString(text);
}

bool CMIMEEntity::GetRawBody(CByteBuffer& out) const {
  if (!buffer_) return false;
  const std::string_view encoding = FindHeaderField("Content-Transfer-Encoding").value_or("");
  const auto is = [encoding](const char* name) { return FindNoCaseAscii(encoding, name) >= 0; };
  const bool encoded = !is("7bit") && !is("8bit");
  if (encoded && is("base64")) {
    std::string decoded = DecodeBase64(GetBody());
    out.empty() ? out.swap(decoded) : void(out += decoded);  // attachments can be large
  } else if (encoded && is("quoted-printable")) {
    DecodeQuotedPrintable(out, DropLineEnd(GetBody()));
  } else {
    out += DropLineEnd(GetBody());  // which belongs to the delimiter behind it, or to no line
  }
  return true;
}

bool CMIMEEntity::GetDecodedBody(CByteBuffer& out, std::string_view charset) {
  std::string bytes;
  if (!GetRawBody(bytes)) return false;
  std::string name(charset);
  if (name.empty()) {
    name = GetCharset(FindHeaderField("Content-Type").value_or(""));
    if (!MayBeWrittenIn(name, bytes)) name.clear();
  }
  if (name.empty()) {
    detected_charset_ = DetectCharset(bytes);
    name = detected_charset_.View();
  }
  conversion_failed_ |= !AppendAsUtf8(out, name, bytes);
  return true;
}

std::vector<CMIMEEntity>& CMIMEEntity::GetParts() {
  if (!parts_) parts_ = Split();
  return *parts_;
}

std::vector<CMIMEEntity> CMIMEEntity::Split() const {
  std::vector<CMIMEEntity> parts;
  const std::string_view content_type = FindHeaderField("Content-Type").value_or("");
  const std::string boundary = FindParameter(content_type, "boundary").value_or("");
  if (!IsMultipart(content_type) || boundary.empty() || depth_ >= kMaxDepth) return parts;

  DelimiterScanner scanner(GetBody(), boundary);
  // What comes before the first delimiter is for readers without MIME.
  for (bool more = scanner.Next(); more && !scanner.IsLast() && *part_count_ < kMaxParts;) {
    more = scanner.Next();
    CMIMEEntity& part = parts.emplace_back();
    part.buffer_ = buffer_;
    part.part_count_ = part_count_;
    ++*part_count_;
    part.depth_ = depth_ + 1;
    part.SetText(scanner.GetTextBefore());
  }
  return parts;
}
