/*
 * Checks an operation against the settings, formats it as a CSV line and appends that line to the
 * day's file, or holds it while the page may still restart. An entry passes ShouldLog, IsReady and
 * FormatEntry in that order, and held entries are written before the next direct one, so lines
 * keep their order. Settings are loaded at their first use; outdated files are purged when a
 * logger becomes ready and before a dump. Other methods walk a day's file by byte offset in either
 * direction, and MaskSecrets cleans the query text that goes into entries.
 */
#include "foundation/logs/operation_log.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "foundation/files/csv.h"
#include "foundation/files/directory.h"
#include "foundation/page_restart.h"
#include "foundation/request_context.h"
#include "foundation/text/charset.h"
#include "foundation/values/named_table.h"
#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/file_system.h"

namespace {

// Indexed by level, so the order must be that of HOperationLogLevel. ShouldLog keeps the index
// within the table.
constexpr const char* kLevelNames[] = {"DEBUG", "INFO", "NOTIFY", "WARN", "ERROR"};
constexpr int32_t kMinimumLevel = kOperationNotify;

// How long the files of a day stay.
struct Age {
  int days;
  int months;
};
// GetCutoffDate looks names up here. "no" and "00" are not ages and are handled apart from the
// table.
constexpr Named<Age> kStoreLimits[] = {
    {"1d", {1, 0}}, {"3d", {3, 0}}, {"1w", {7, 0}}, {"1m", {0, 1}}, {"3m", {0, 3}}};

// Read only when a logger is first made ready, and never cleared; a logger that is already ready
// goes on writing.
bool suppressed = false;
bool at_work = false;

// Path and line are both final when the entry is made, so a held entry can be written later
// without its logger.
struct Entry {
  std::string path;
  HString line;
};

// Those of a page that may still restart.
std::vector<Entry> held_entries;

// The day as a number, 20191106; 0 for no day.
int32_t DayNumber(const HDate& day) {
  // Two decimal places each for month and day make the order of numbers the order of dates, so
  // days compare as plain integers.
  return day.IsValid() ? (day.year * 100 + day.month) * 100 + day.day : 0;
}

// The day of a log file's name, "20191106.log"; 0 for other files.
int32_t DayNumber(std::string_view name) {
  // Eight digits and ".log" make 12 characters. The digits are not checked against the calendar;
  // at most they give 99999999, which fits 32 bits.
  if (name.size() != 12 || !name.ends_with(".log")) return 0;
  int32_t number = 0;
  for (const char c : name.substr(0, 8)) {
    if (c < '0' || c > '9') return 0;
    number = number * 10 + (c - '0');
  }
  return number;
}

// The same day some months earlier, or the first day after it when that month is too short.
HDate MonthsBefore(const HDate& day, int months) {
  // Counts months from year 0, with January as 0. One month before 2019-03-31 is 24229, thus year
  // 2019, month 2; as February has no 31st, the next line answers 2019-03-01.
  const int month = day.year * 12 + day.month - 1 - months;
  const HDate earlier(month / 12, month % 12 + 1, day.day);
  return earlier.IsValid() ? earlier : HDate((month + 1) / 12, (month + 1) % 12 + 1, 1);
}

// Quotes a field that would otherwise be read as several, or as another line.
HString QuoteIfNeeded(HString field) {
  if (field.View().find_first_of(",\"\r\n") != std::string_view::npos) CsvQuote(field);
  return field;
}

// Without a script name there is no web request and the field stays empty. Otherwise the
// directories are cut off: "/cgi/page.exe" with the query "id=5" becomes "page.exe?id=5". A name
// without a separator stays whole, since npos + 1 is 0.
HString GetRequestText() {
  const std::string script = platform::GetEnvironment("SCRIPT_NAME").value_or("");
  if (script.empty()) return HString();
  return HString(script.substr(script.find_last_of("/\\") + 1) + '?') +
         MaskSecrets(platform::GetEnvironment("QUERY_STRING").value_or(""));
}

// Opens a day's file as soon as nobody holds it for himself.
bool OpenWhenFree(platform::File& file, const std::string& path) {
  const platform::OpenMode append = {.access = platform::Access::kWrite,
                                     .creation = platform::Creation::kIfMissing,
                                     .append = true};
  for (int attempt = 0; attempt < 3000; ++attempt) {
    const std::error_code error = file.Open(path, append);
    if (!error) return true;
    // Waiting helps only against another process that holds the file; any other error ends the
    // attempts at once.
    if (!platform::IsSharingRefusal(error)) return false;
    platform::Sleep(10);
  }
  return false;
}

bool Append(const Entry& entry) {
  // Converted before the file is opened, so that other processes do not wait for it under the
  // lock.
  const HByteString bytes = Utf8ToShiftJis(entry.line);
  platform::File file;
  if (!OpenWhenFree(file, entry.path)) return false;
  // Under the lock a line that did not fit on the disk can be taken back without harm to others.
  file.LockRange(0, 0, true);
  // Must be read after the lock is taken: with an older length, SetLength below could cut off a
  // line that another process has just added.
  const uint64_t end = file.Length();
  try {
    file.Write(bytes.GetText(), static_cast<size_t>(bytes.GetLength()));
    return true;
  } catch (const std::exception&) {
    file.SetLength(end);
    return false;
  }
}

void SendFile(const std::string& path) {
  platform::File file;
  // A file that cannot be opened is passed over, and DumpLogs goes on with the next.
  if (file.Open(path, {})) return;
  std::vector<char> block(65536);
  while (const size_t size = file.Read(block.data(), block.size()))
    if (std::fwrite(block.data(), 1, size, stdout) != size) return;
}

}  // namespace

// Only one logger is kept. When the user directory changes, the old one is destroyed together with
// settings that were not saved.
HOperationLogger& HOperationLogger::GetInstance() {
  static std::optional<HOperationLogger> logger;
  const HString directory = GetRequestContext().GetUserDirectory();
  if (!logger || logger->user_directory_ != directory) logger.emplace(directory);
  return *logger;
}

// The time is taken once, so all entries of a logger carry the same moment and go to the same
// day's file, even past midnight.
HOperationLogger::HOperationLogger(const HString& user_directory)
    : user_directory_(user_directory), created_(HDateTime::FromTimeStamp(CurrentTimeStamp())) {}

bool HOperationLogger::Write(int32_t level, const char* category, const char* operation,
                             const HString& details) {
  return WriteWithSubNames(level, category, nullptr, operation, nullptr, details);
}

bool HOperationLogger::WriteWithSubCategory(int32_t level, const char* category,
                                            const char* sub_category, const char* operation,
                                            const HString& details) {
  return WriteWithSubNames(level, category, sub_category, operation, nullptr, details);
}

bool HOperationLogger::WriteWithSubNames(int32_t level, const char* category,
                                         const char* sub_category, const char* operation,
                                         const char* sub_operation, const HString& details) {
  try {
    // ShouldLog comes first because it only reads settings, while IsReady makes the directory and
    // deletes old files. An operation that is switched off thus leaves the log directory
    // untouched.
    if (!ShouldLog(level, category, operation) || !IsReady()) return false;
    const Entry entry = {
        GetDayPath(created_.date).GetText(),
        FormatEntry(level, sub_category && *sub_category ? sub_category : category,
                    sub_operation && *sub_operation ? sub_operation : operation, details)};
    // A held entry counts as written: the caller does not learn whether it is dropped or fails
    // later.
    if (CanRestart()) {
      held_entries.push_back(entry);
      return true;
    }
    // Entries held before the page lost its right to restart are older than this one and must
    // stand before it.
    WriteHeldLogEntries();
    return Append(entry);
  } catch (const std::exception&) {
    return false;
  }
}

bool HOperationLogger::IsReady() {
  // The first outcome is final for this logger; a failure is not tried again.
  if (state_ != State::kUnused) return state_ == State::kReady;
  if (suppressed || user_directory_.IsEmpty() || !CreateDirectoryPath(GetLogDirectory(), true)) {
    state_ = State::kFailed;
    return false;
  }
  state_ = State::kReady;
  at_work = true;
  HDate limit;
  if (GetCutoffDate(limit)) PurgeOldLogs(limit);
  return true;
}

// An unknown limit such as "2w" still switches logging on, but GetCutoffDate finds no age for it,
// so nothing is purged.
bool HOperationLogger::IsEnabled() {
  const HString limit = GetStoreLimit();
  return !limit.IsEmpty() && limit.CompareNoCase("no") != 0;
}

// The category is the section and the operation the key in the settings. A null name or a missing
// key means no entry.
bool HOperationLogger::ShouldLog(int32_t level, const char* category, const char* operation) {
  return level >= kMinimumLevel && level <= kOperationError && IsEnabled() &&
         GetBoolSetting(category, operation);
}

// A missing file is asked for once; settings made later are saved under its name.
void HOperationLogger::LoadSettings() {
  if (settings_.GetFileName().IsEmpty())
    settings_.Load(user_directory_ + "xn5/data/log/logger.ini");
}

bool HOperationLogger::GetSetting(const char* section, const char* key, HValue& value) {
  if (!section || !key) return false;
  LoadSettings();
  // The section is asked for before it is dereferenced, so an unknown section is a miss just like
  // an unknown key.
  return settings_.HasSection(section) && settings_.GetSection(section)->Lookup(key, value);
}

void HOperationLogger::SetSetting(const char* section, const char* key, const HValue& value) {
  // Loading first puts the change on top of what the file holds, so that saving keeps the other
  // settings.
  LoadSettings();
  settings_.GetSectionCreate(section)->SetAt(key, value);
  modified_ = true;
}

bool HOperationLogger::GetBoolSetting(const char* section, const char* key) {
  HValue value;
  // Exactly 1 means on; any other number counts as off.
  return GetSetting(section, key, value) && value.GetLong() == 1;
}

void HOperationLogger::SetBoolSetting(const char* section, const char* key, bool value) {
  SetSetting(section, key, HValue(value ? 1 : 0));
}

HString HOperationLogger::GetStoreLimit() {
  HValue value;
  return GetSetting("Global", "StoreLimit", value) ? value.GetString() : HString();
}

void HOperationLogger::SetStoreLimit(const HString& limit) {
  SetSetting("Global", "StoreLimit", limit);
}

void HOperationLogger::RemoveSection(const char* section) {
  LoadSettings();
  settings_.RemoveSection(section);
}

bool HOperationLogger::SaveSettings() {
  if (!modified_) return true;
  try {
    HFileException error;
    // The mark is cleared only when the directory exists and the file was saved. After a failure
    // or an exception it stays set, and a later call tries again.
    modified_ = !CreateDirectoryPath(user_directory_ + "xn5/data/log", true) ||
                !settings_.Save(HString(), &error);
  } catch (const HException&) {
  }
  return !modified_;
}

// On 2019-11-06, "1w" steps back seven days to 2019-10-30 and "1m" gives 2019-10-06.
bool HOperationLogger::GetCutoffDate(HDate& date) {
  const HString limit = GetStoreLimit();
  // The empty date becomes 0 in PurgeOldLogs, and no file's day is less than that.
  if (limit == "00") {
    date = HDate();
    return true;
  }
  const Age* age = FindNamed(kStoreLimits, limit);
  if (!age) return false;
  date.SetToday();
  for (int i = 0; i < age->days; ++i) date.PrevDay();
  if (age->months) date = MonthsBefore(date, age->months);
  return true;
}

void HOperationLogger::PurgeOldLogs(const HDate& limit) {
  const int32_t oldest = DayNumber(limit);
  std::vector<platform::DirectoryEntry> entries;
  platform::ListDirectory(GetLogDirectory().GetText(), entries);
  for (const auto& entry : entries) {
    const int32_t day = entry.is_directory ? 0 : DayNumber(entry.name);
    // Day 0 marks directories and foreign files, which must stay. The file of the limit day itself
    // stays too.
    if (day && day < oldest) platform::RemoveFile(entry.path);
  }
}

void HOperationLogger::RemoveDayLog(const HDate& day) {
  platform::RemoveFile(GetDayPath(day).GetText());
}

void HOperationLogger::DumpLogs(const HDate& from, const HDate& to) {
  HDate limit;
  // Purging before the listing keeps outdated files out of the dump.
  if (GetCutoffDate(limit)) PurgeOldLogs(limit);

  const int32_t first = DayNumber(from);
  // An open start is 0 and an open end INT32_MAX, beyond any number that eight digits can form.
  const int32_t last = to.IsValid() ? DayNumber(to) : INT32_MAX;
  // SendFile writes straight to standard output, so the held answer must leave first.
  GetRequestContext().FlushOutput();
  std::vector<platform::DirectoryEntry> entries;  // sorted by name, and so by day
  platform::ListDirectory(GetLogDirectory().GetText(), entries);
  for (const auto& entry : entries) {
    const int32_t day = entry.is_directory ? 0 : DayNumber(entry.name);
    if (day && day >= first && day <= last) SendFile(entry.path);
  }
  std::fflush(stdout);
}

// Start with -1 and pass each answer to the next call. With two entries of 50 and 60 bytes, -1
// reads the second and answers 50, 50 reads the first and answers 0, and 0 answers -1 with no
// fields.
int64_t HOperationLogger::ReadEntryBefore(const HDate& day, int64_t offset, HStringList& fields) {
  fields.RemoveAll();
  HCSVReader reader;
  if (offset == 0 || !reader.Open(GetDayPath(day), kFileRead)) return -1;
  // Has to fit the encoding in which Append writes.
  reader.SetCharset("Shift_JIS;NCR");
  if (offset < 0) {
    reader.SeekToEnd();
  } else {
    reader.Seek(offset, SEEK_SET);
  }
  return reader.ReadRecordBackward(fields) ? reader.GetPosition() : -1;
}

int64_t HOperationLogger::SkipEntries(const HDate& day, int64_t offset, int32_t count) {
  HCSVReader reader;
  if (offset < 0 || !reader.Open(GetDayPath(day), kFileRead)) return -1;
  if (offset > 0) reader.Seek(offset, SEEK_SET);
  for (int32_t i = 0; i < count; ++i)
    if (!reader.SkipRecord()) return -1;
  // Standing at the end of the file also gives -1, as no entry follows. With entries of 50 and 60
  // bytes, skipping one from 0 answers 50, skipping two answers -1.
  return reader.GetPosition() < reader.GetLength() ? reader.GetPosition() : -1;
}

HString HOperationLogger::GetLogDirectory() const { return user_directory_ + "xn5/log/system"; }

HString HOperationLogger::GetDayPath(const HDate& day) const {
  // The zero padding matters: DayNumber recognises only names with exactly eight digits.
  return HString::Formatted("%s/%04d%02d%02d.log", GetLogDirectory(), day.year, day.month, day.day);
}

HString HOperationLogger::FormatEntry(int32_t level, const char* category, const char* operation,
                                      const HString& details) {
  const HRequestContext& context = GetRequestContext();
  // Holds two fields that are quoted already, so it goes into the line as it is. The comma keeps
  // it from being empty, so it is built just once.
  if (request_.IsEmpty())
    request_ = QuoteIfNeeded(GetRequestText()) + ',' + QuoteIfNeeded(context.GetRemoteAddress());

  const HDate& date = created_.date;
  const HTime& time = created_.time;
  const int32_t user_id = context.GetUserId();
  std::string text(details.View());
  std::erase(text, '\0');  // the line would end there, with its quotation open
  HString quoted_details = text;
  // Details are quoted in every case, unlike the other fields; line breaks in them stay inside the
  // quotation.
  CsvQuote(quoted_details);
  return HString::Formatted("%s,%s,%s,%04d-%02d-%02d %02d:%02d:%02d,%s,%s,%s,%s\r\n",
                            kLevelNames[level], QuoteIfNeeded(category), QuoteIfNeeded(operation),
                            date.year, date.month, date.day, time.hour, time.minute, time.second,
                            user_id ? HString::Formatted("%lu", user_id) : HString(),
                            QuoteIfNeeded(context.GetUserName()), request_, quoted_details);
}

void WriteHeldLogEntries() {
  // The list is emptied before the first write, so a second call cannot write an entry twice. Each
  // entry has its own try, so one failure does not stop the rest.
  for (const Entry& entry : std::exchange(held_entries, {})) {
    try {
      Append(entry);
    } catch (const std::exception&) {
      // A request goes on when its log cannot be written.
    }
  }
}

void DropHeldLogEntries() { held_entries.clear(); }

void OperationLog::Notify(const char* category, const char* operation, const char* text) {
  HRequestContext& context = GetRequestContext();
  if (!context.IsOperationLogEnabled()) return;
  // Only a null text asks the resources; an empty one is written as it is.
  const HString details =
      text ? HString(text)
           : context.GetResourceText(HString::Formatted("Logger.%s.%s", category, operation));
  HOperationLogger::GetInstance().Write(kOperationNotify, category, operation, details);
}

void OperationLog::NotifyAs(const char* category, const char* operation, const char* sub_operation,
                            const HString& text) {
  if (!GetRequestContext().IsOperationLogEnabled()) return;
  HOperationLogger::GetInstance().WriteWithSubNames(kOperationNotify, category, "", operation,
                                                    sub_operation, text);
}

bool SuppressOperationLog() {
  suppressed = true;
  return !at_work;
}

// "id=5&a=77&NewPassword=x" becomes "id=5&a=****&NewPassword=****". The word "password" counts
// anywhere in a name, while the names in the list must match as a whole; otherwise "a" would mask
// "name" too.
HString MaskSecrets(std::string_view query) {
  constexpr std::string_view kSecrets[] = {"a", "sa", "Retype", "Current"};
  HString masked;
  while (!query.empty()) {
    const std::string_view argument = query.substr(0, query.find('&'));
    const std::string_view name = argument.substr(0, argument.find('='));
    const bool secret =
        HString(name).FindNoCase("password") >= 0 ||
        std::ranges::any_of(kSecrets, [name](auto secret) { return IsSameName(name, secret); });
    // An argument without "=" has no value to hide and is copied.
    if (secret && name.size() < argument.size()) {
      masked += name;
      masked += "=****";
    } else {
      masked += argument;
    }
    query.remove_prefix(argument.size());
    // Separators are copied one by one, so empty arguments and a trailing "&" survive.
    if (!query.empty()) {
      masked += '&';
      query.remove_prefix(1);
    }
  }
  return masked;
}
