#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/files/config_file.h"
#include "foundation/text/string.h"
#include "foundation/values/date_time.h"
#include "foundation/values/lists.h"
#include "foundation/values/value.h"

enum HOperationLogLevel : int32_t {
  kOperationDebug,
  kOperationInfo,
  kOperationNotify,
  kOperationWarn,
  kOperationError,
};

// What users did, one line for each operation: who, when, from where, on which page, and details.
// There is one CSV file a day in "xn5/log/system" of the user directory, in Shift_JIS, written by
// many request processes at once; none loses a line to another.
//
// Which operations are logged, and how long the files stay, is set in "xn5/data/log/logger.ini".
// Without that file nothing is logged. Nothing is opened or made before the first entry.
class HOperationLogger {
 public:
  // The logger for the request's user directory, made at the first call that names it.
  static HOperationLogger& GetInstance();

  // A logger below another user directory, named with a separator at its end.
  explicit HOperationLogger(const HString& user_directory);

  // Writes one entry when its operation is switched on. Throws no error; false when nothing was
  // written. Entries below kOperationNotify are left out.
  bool Write(int32_t level, const char* category, const char* operation, const HString& details);
  // The same under other names: a sub-category or sub-operation, unless empty, is written in place
  // of the category or operation, which still decide whether the entry is logged.
  bool WriteWithSubCategory(int32_t level, const char* category, const char* sub_category,
                            const char* operation, const HString& details);
  bool WriteWithSubNames(int32_t level, const char* category, const char* sub_category,
                         const char* operation, const char* sub_operation, const HString& details);

  // Whether the log directory could be had; the first call makes it and clears old files away.
  bool IsReady();
  // Whether logging is switched on at all.
  bool IsEnabled();
  bool ShouldLog(int32_t level, const char* category, const char* operation);

  // Settings. Changes are kept in memory until SaveSettings, which throws nothing and answers
  // whether they reached the file.
  bool GetSetting(const char* section, const char* key, HValue& value);
  void SetSetting(const char* section, const char* key, const HValue& value);
  bool GetBoolSetting(const char* section, const char* key);
  void SetBoolSetting(const char* section, const char* key, bool value);
  // How long files stay: "no" logs nothing, "1d", "3d", "1w", "1m" and "3m" are days, weeks and
  // months, and "00" keeps everything. Empty when not set.
  HString GetStoreLimit();
  void SetStoreLimit(const HString& limit);
  void RemoveSection(const char* section);
  bool SaveSettings();

  // The oldest day whose file stays; false when no limit is set.
  bool GetCutoffDate(HDate& date);
  // Deletes the files of earlier days. Other files in the directory are left alone.
  void PurgeOldLogs(const HDate& limit);
  void RemoveDayLog(const HDate& day);

  // Sends the files of these days to standard output, oldest first, after the answer held so far.
  // An invalid date leaves that end open.
  void DumpLogs(const HDate& from, const HDate& to);

  // Reads the entry that ends before `offset` in the day's file (-1: its newest) and answers the
  // offset for the entry before that one; -1 when there is none.
  int64_t ReadEntryBefore(const HDate& day, int64_t offset, HStringList& fields);
  // The offset after the next `count` entries; -1 when the file ends there.
  int64_t SkipEntries(const HDate& day, int64_t offset, int32_t count);

 private:
  void LoadSettings();
  HString GetLogDirectory() const;
  HString GetDayPath(const HDate& day) const;
  HString FormatEntry(int32_t level, const char* category, const char* operation,
                      const HString& details);

  enum class State { kUnused, kReady, kFailed };

  HString user_directory_;
  HDateTime created_;
  HString request_;  // what was asked for and by whom, the same in every entry
  HConfigFile settings_;
  bool modified_ = false;
  State state_ = State::kUnused;
};

struct OperationLog {
  // Notes that the user did something, unless the server logs no operations. Without a text, the
  // one that the resources name "Logger.CATEGORY.OPERATION" is written.
  static void Notify(const char* category, const char* operation, const char* text = nullptr);
  // The same for a kind of that operation, whose name is written in its place.
  static void NotifyAs(const char* category, const char* operation, const char* sub_operation,
                       const HString& text);
};

// The entries of a page that may still restart are built at once and held back. The server has
// them written however the request ends; only a restart drops them.
void WriteHeldLogEntries();
void DropHeldLogEntries();

// From now on a logger that this process has not used yet stays silent. True when none was at work.
bool SuppressOperationLog();

// The query of an address as a log may show it: without the values of sessions and passwords.
HString MaskSecrets(std::string_view query);
