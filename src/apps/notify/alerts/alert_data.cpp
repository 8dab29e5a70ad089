/*
 * Converts alert records to and from text that holds one value on each line. HAlertData does the
 * common work: it finds the encoding, splits the lines, hands them to Parse and keeps those behind
 * the fields as the application's own. Each kind of alert supplies FormatFields and Parse, which
 * must agree on the order, since a value is known only by its line. The number of fields from
 * FormatFields also tells ReadBytes where the application's lines begin.
 */
#include "apps/notify/alerts/alert_data.h"

#include <algorithm>
#include <string>

#include "foundation/text/charset.h"
#include "foundation/text/one_line.h"
#include "foundation/text/text_functions.h"
#include "platform/file_system.h"
#include "server/system.h"

namespace {

HString ToText(int32_t number) { return HString::Formatted("%ld", number); }
// Ids are unsigned, times and counts signed. The overload picks the format, so that an id such as
// 3000000000 does not come out negative.
HString ToText(uint32_t id) { return HString::Formatted("%lu", id); }
int32_t ToLong(const HString& text) { return HValue(text).GetLong(); }
uint32_t ToId(const HString& text) { return HValue(text).GetDWord(); }

// The lines are views into the given bytes, which must outlive them. "a\r\n\nb\n" gives "a", ""
// and "b": an empty line counts, but nothing is added behind the last line break.
std::vector<std::string_view> SplitLines(std::string_view bytes) {
  std::vector<std::string_view> lines;
  while (!bytes.empty()) {
    const size_t end = std::min(bytes.find('\n'), bytes.size());
    std::string_view line = bytes.substr(0, end);
    while (line.ends_with('\r')) line.remove_suffix(1);
    lines.push_back(line);
    bytes.remove_prefix(std::min(end + 1, bytes.size()));
  }
  return lines;
}

// Nothing or a blank must follow the coding: "# coding: utf-8 x" is a marker, "# coding: utf-8x"
// is not.
bool IsCodingMarker(std::string_view line) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  constexpr std::string_view kCoding = "coding: utf-8";
  if (line.starts_with(kByteOrderMark)) line.remove_prefix(kByteOrderMark.size());
  const size_t start = line.find(kCoding);
  if (!line.starts_with('#') || start == line.npos) return false;
  line.remove_prefix(start + kCoding.size());
  return line.empty() || line.starts_with(' ');
}

std::vector<HString> DecodeLines(std::string_view bytes) {
  const std::vector<std::string_view> raw = SplitLines(bytes);
  const bool is_utf8 = !raw.empty() && IsCodingMarker(raw.front());
  std::vector<HString> lines;
  // The marker is no value; skipping it keeps the first field at index 0.
  for (size_t i = is_utf8 ? 1 : 0; i < raw.size(); ++i) {
    lines.push_back(is_utf8 ? HString(raw[i]) : ShiftJisToUtf8(raw[i]));
    EnsureUtf8(lines.back());
  }
  return lines;
}

}  // namespace

bool HAlertData::Read(const HString& path) {
  Clear();
  std::string bytes;
  // Taken before the bytes are read: if the file changes in between, the time kept is too old
  // rather than too new.
  const auto status = platform::GetStatus(path.GetText());
  if (!status || platform::ReadWholeFile(path.GetText(), bytes)) return false;
  ReadBytes(bytes);
  // Set after ReadBytes, whose Clear would wipe them.
  file_path = path;
  file_time = static_cast<int32_t>(status->modified);
  return true;
}

void HAlertData::ReadBytes(std::string_view bytes) {
  Clear();
  std::vector<HString> all = DecodeLines(bytes);
  const size_t field_count = FormatFields().size();
  // Noted before the padding hides it. An internal alert has 16 fields: a file with 10 lines of
  // values counts as incomplete and gets 6 empty ones, so that Parse can use each index; one with
  // 18 leaves 2 for the application.
  has_all_fields_ = all.size() >= field_count;
  all.resize(std::max(all.size(), field_count));
  Parse(all);
  lines.assign(all.begin() + static_cast<ptrdiff_t>(field_count), all.end());
}

HString HAlertData::Format() const {
  HString content;
  // An empty value still takes a line, so that the values behind it keep their places.
  for (const HString& field : FormatFields()) content += ToOneLine(field) + '\n';
  for (const HString& line : lines) content += ToOneLine(line) + '\n';
  return content;
}

HString HAlertData::GetLine(int32_t index) const {
  const std::vector<HString> fields = FormatFields();
  const auto at = static_cast<size_t>(index);
  if (index < 0 || at >= fields.size() + lines.size()) return {};
  return at < fields.size() ? fields[at] : lines[at - fields.size()];
}

HString HInternalAlertData::GetKey() const {
  const HString container = db_key.GetString();
  return container.IsEmpty() ? item_id : container + "-" + item_id;
}

void HInternalAlertData::SetCreator(HObject& item, const char* id_key, const char* name_key,
                                    const char* time_key) {
  creator = notify::GetPerson(item, id_key, name_key);
  creation_time = notify::GetSeconds(item, time_key);
}

void HInternalAlertData::SetModifier(HObject& item, const char* id_key, const char* name_key,
                                     const char* time_key) {
  modifier = notify::GetPerson(item, id_key, name_key);
  modification_time = notify::GetSeconds(item, time_key);
}

void HInternalAlertData::StampWithActingUser() {
  const notify::Person user = notify::GetActingPerson();
  if (user.id == 0) return;
  creator = modifier = user;
  creation_time = modification_time = GetCurrentSystem().GetRequestTime();
}

// This order is the file's format. A new field shifts the indexes in Parse and, since it is
// counted, changes kFirstApplicationLine too.
std::vector<HString> HInternalAlertData::FormatFields() const {
  return {event,
          app_name,
          db_type.GetString(),
          db_key.GetString(),
          item_id,
          ToText(creator.id),
          creator.name,
          ToText(creation_time),
          ToText(modifier.id),
          modifier.name,
          ToText(modification_time),
          subject,
          data,
          ToText(file_count),
          ToText(delay),
          url};
}

void HInternalAlertData::Parse(const std::vector<HString>& fields) {
  event = fields[0];
  app_name = fields[1];
  db_type = fields[2];
  db_key = fields[3];
  item_id = fields[4];
  creator = {ToId(fields[5]), fields[6]};
  creation_time = ToLong(fields[7]);
  modifier = {ToId(fields[8]), fields[9]};
  modification_time = ToLong(fields[10]);
  subject = fields[11];
  data = fields[12];
  file_count = ToLong(fields[13]);
  delay = ToLong(fields[14]);
  url = fields[15];
}

std::vector<HString> HExternalAddAlertData::FormatFields() const {
  return {"notify_add", item_id, app_name, ToText(type),          ToText(delay),
          subject,      data,    name,     ToText(creation_time), url};
}

void HExternalAddAlertData::Parse(const std::vector<HString>& fields) {
  event = fields[0];
  item_id = fields[1];
  app_name = fields[2];
  type = ToLong(fields[3]);
  delay = ToLong(fields[4]);
  subject = fields[5];
  data = fields[6];
  name = fields[7];
  creation_time = ToLong(fields[8]);
  url = fields[9];
  // No line of the file holds this, so reading the same file again gives a new time.
  read_time = CurrentTimeStamp();
}

std::vector<HString> HExternalDeleteAlertData::FormatFields() const {
  return {"notify_del", item_id, app_name, ToText(creation_time)};
}

// The creation time is at index 3 here, but at index 8 in an added notification.
void HExternalDeleteAlertData::Parse(const std::vector<HString>& fields) {
  event = fields[0];
  item_id = fields[1];
  app_name = fields[2];
  creation_time = ToLong(fields[3]);
}

HString notify::MakeExcerpt(const HString& text) {
  constexpr int kCharacters = 128;
  constexpr int kNoMark = 0;
  // Line breaks go first, so that the limit applies to the text as the alert carries it.
  return ShortenText(ToOneLine(text), kCharacters, kNoMark);
}
