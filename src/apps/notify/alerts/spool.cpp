/*
 * Writes alerts as files for the recipients' spool folders and, when a recipient's own page runs,
 * reads them back and hands them to the applications. Writing turns an event into a file name and
 * a record, which wait with the alert manager until it commits. Reading lists and loads the folder
 * under its lock, then passes each alert to a handler or, if none takes it, to the private alerts.
 * Handled files are noted with the manager for removal. One table of events ties both sides
 * together: its codes begin the file names, and its order is the order of reading.
 */
#include "apps/notify/alerts/spool.h"

#include <algorithm>
#include <optional>
#include <string>
#include <unordered_set>

#include "apps/notify/alerts/alert_manager.h"
#include "apps/notify/alerts/private_alerts.h"
#include "apps/notify/application_table.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/arrays.h"
#include "foundation/values/named_table.h"
#include "foundation/values/properties.h"
#include "platform/clock.h"
#include "platform/directory_lock.h"
#include "platform/file_system.h"
#include "server/absent_stores.h"
#include "server/server.h"
#include "system/data_system.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

namespace {

using notify::Application;
using notify::SpoolHandlers;
using Action = notify::SpoolHandler SpoolHandlers::*;
using enum AlertEvent;

// Who comes back after a long time has thousands. A page takes in what it can in a second, but at
// least so many.
constexpr int64_t kNanosecondsPerRead = 1'000'000'000;
constexpr size_t kLeastFilesPerRead = 100;
// After an alert could not be handled. What it needs may only be away.
constexpr int32_t kRetrySeconds = 3600;

// The code finds the row again when a file is read, so no two rows may share one. The name only
// goes into the record and may repeat, as "add" does.
struct EventRow {
  AlertEvent event;
  const char* code;
  const char* name;
  // Whose files they are, and which of its handlers gets them.
  Application application;
  // A member pointer, so that one table serves all applications. Dispatch applies it to the
  // handlers of the application that the alert itself names.
  Action action;
  // The event that this one takes back, where that would be read after it.
  std::optional<AlertEvent> supersedes{};
};

// In the order of reading.
constexpr EventRow kEvents[] = {
    {kMessageCreated, "c", "create", Application::kMessage, &SpoolHandlers::create},
    {kMessageReceiversChanged, "a", "add", Application::kMessage, &SpoolHandlers::add},
    {kMessageModified, "m", "modify", Application::kMessage, &SpoolHandlers::modify},
    {kMessageDeleted, "d", "delete", Application::kMessage, &SpoolHandlers::remove},
    {kMentionAdded, "ta", "add", Application::kMention, &SpoolHandlers::create, kMentionRemoved},
    {kMentionRemoved, "td", "delete", Application::kMention, &SpoolHandlers::remove},
    {kEventEntered, "ee", "event_entry", Application::kSchedule, &SpoolHandlers::create},
    {kEventModified, "em", "event_modify", Application::kSchedule, &SpoolHandlers::modify},
    {kEventFixed, "ex", "event_fix", Application::kSchedule, &SpoolHandlers::fix},
    {kEventDeleted, "ed", "event_delete", Application::kSchedule, &SpoolHandlers::remove},
    {kEventTerminated, "et", "event_terminate", Application::kSchedule, &SpoolHandlers::terminate},
    {kRecordAdded, "ra", "add", Application::kLibrary, &SpoolHandlers::create},
    {kRecordModified, "rm", "modify", Application::kLibrary, &SpoolHandlers::modify},
    {kRecordDeleted, "rd", "delete", Application::kLibrary, &SpoolHandlers::remove},
    {kLibraryChanged, "rb", "delete", Application::kLibrary, &SpoolHandlers::library},
    {kRecordCommented, "rf", "follow", Application::kLibrary, &SpoolHandlers::modify},
    {kRecordReminded, "rr", "remind", Application::kLibrary, &SpoolHandlers::remind},
    {kSimpleReplyRemoved, "sd", "delete", Application::kSimpleReply, &SpoolHandlers::remove,
     kSimpleReplyAdded},
    {kSimpleReplyAdded, "sa", "add", Application::kSimpleReply, &SpoolHandlers::create},
};

// Names that replace the row's own for a subtype, while the code stays: kEventModified with kAdd
// is filed under "em" but says "event_entry".
constexpr struct {
  AlertEvent event;
  AlertSubtype subtype;
  const char* name;
} kSubtypeNames[] = {
    {kMessageModified, AlertSubtype::kFollow, "follow"},
    {kMessageReceiversChanged, AlertSubtype::kOut, "out"},
    {kEventModified, AlertSubtype::kFollow, "event_follow"},
    {kEventModified, AlertSubtype::kAdd, "event_entry"},
    {kLibraryChanged, AlertSubtype::kAdd, "add"},
    {kLibraryChanged, AlertSubtype::kModify, "modify"},
};

// In the order of reading.
constexpr Named<Application> kApplications[] = {
    {"Message", Application::kMessage},         {"Mention", Application::kMention},
    {"Calendar", Application::kSchedule},       {"Library", Application::kLibrary},
    {"SimpleReply", Application::kSimpleReply},
};

const EventRow* FindEvent(AlertEvent event) {
  const auto* row = std::ranges::find(kEvents, event, &EventRow::event);
  return row != std::end(kEvents) ? row : nullptr;
}

const char* GetEventName(const EventRow& row, AlertSubtype subtype) {
  for (const auto& special : kSubtypeNames) {
    if (special.event == row.event && special.subtype == subtype) return special.name;
  }
  return row.name;
}

// The event that says the opposite of this one.
std::optional<AlertEvent> FindCounterpart(const EventRow& row) {
  // The pair is noted in one row only. kMentionAdded names kMentionRemoved itself; for
  // kMentionRemoved the search finds the row that names it; kMessageCreated has no counterpart.
  if (row.supersedes) return row.supersedes;
  const auto* other = std::ranges::find(kEvents, std::optional(row.event), &EventRow::supersedes);
  return other != std::end(kEvents) ? std::optional(other->event) : std::nullopt;
}

// Files about the same application and key differ only in their code, which is how counterparts
// and the files of one item are matched. The replaced characters are those that Windows forbids in
// file names, or path separators.
HString MakeFileName(const char* code, const HAlertData& alert) {
  HString rest = alert.app_name + "-" + alert.GetKey();
  for (const char unsafe : std::string_view("\\/:*?\"|<>")) rest.ReplaceChar(unsafe, '-');
  return HString::Formatted("%s-%s.msg", code, rest);
}

bool Post(HUniversalFileItem item, const HAlertData& alert, std::span<const uint32_t> users) {
  // Without an item id, an application or a user nothing is posted, and the answer is false. True
  // means that the file waits with the manager, not that it is written.
  if (alert.item_id.IsEmpty() || alert.app_name.IsEmpty() || users.empty()) return false;
  item.Append(alert.Format());
  for (const uint32_t user : users) item.AddUserID(user);
  AddAlertFile(item);
  return true;
}

// The application and the key, as MakeFileName writes them behind the event's code.
std::string GetItemOf(std::string_view file_name) {
  // "ta-Mention-x.msg" and "td-Mention-x.msg" both give "-Mention-x.msg". A name without "-" gives
  // an empty string, because npos is cut down to the size.
  return std::string(file_name.substr(std::min(file_name.find('-'), file_name.size())));
}

bool IsChosen(const HString& wanted, const Named<Application>& application) {
  return wanted.IsEmpty() || IsSameName(wanted, application.name);
}

// Reads the files of one listing of the user's folder.
class SpoolScan {
 public:
  // Waiting items are gathered before any file is taken, since a postponed file must also hold
  // back those of events that are read earlier.
  SpoolScan(const std::string& directory, uint32_t user_id) : user_id_(user_id) {
    platform::ListDirectory(directory, entries_);
    for (const platform::DirectoryEntry& entry : entries_) {
      if (IsPostponed(entry.path)) waiting_items_.insert(GetItemOf(entry.name));
    }
  }

  void TakeApplication(Application application) {
    // Each library is read with all its events before the next one begins; the other applications
    // go through their events once.
    if (application != Application::kLibrary) return TakeEvents(application, std::nullopt);
    for (const uint32_t library : ListLibraries()) TakeEvents(application, library);
  }

  std::vector<SpoolFile> Finish() { return std::move(files_); }

 private:
  // A time beyond that is a clock's fault. Only the clock that files go by tells them from new
  // ones.
  static bool IsPostponed(const std::string& path) {
    const auto status = platform::GetStatus(path);
    const int64_t wait = status ? status->modified - platform::Now().seconds : 0;
    // A file dated 1800 seconds ahead waits, one dated 7200 ahead is read at once. The limit
    // itself is included because Handle dates files exactly that far ahead.
    return wait > 0 && wait <= kRetrySeconds;
  }

  static bool IsFileOf(const platform::DirectoryEntry& entry, const EventRow& row) {
    const std::string_view name = entry.name;
    return !entry.is_directory && name.ends_with(".msg") &&
           name.substr(0, name.find('-')) == row.code;
  }

  // In the order in which they are first met.
  std::vector<uint32_t> ListLibraries() const {
    std::vector<uint32_t> libraries;
    for (const EventRow& row : kEvents) {
      if (row.application != Application::kLibrary) continue;
      for (const platform::DirectoryEntry& entry : entries_) {
        const uint32_t id = IsFileOf(entry, row) ? GetSpoolFileItemID(entry.name) : 0;
        if (id != 0 && std::ranges::count(libraries, id) == 0) libraries.push_back(id);
      }
    }
    return libraries;
  }

  void TakeEvents(Application application, std::optional<uint32_t> library) {
    for (const EventRow& row : kEvents) {
      if (row.application != application) continue;
      // An index and not an iterator, since the vector may move as it grows. Only this event's
      // files are sorted, so the order of the table comes before the time.
      const auto first = static_cast<ptrdiff_t>(files_.size());
      for (const platform::DirectoryEntry& entry : entries_) {
        if (!IsFileOf(entry, row)) continue;
        if (!library || GetSpoolFileItemID(entry.name) == *library) Take(entry, row.event);
      }
      // Lists that grow at their end then stand in the order in which things happened, also when
      // it takes several readings.
      std::ranges::stable_sort(files_.begin() + first, files_.end(), {},
                               [](const SpoolFile& file) { return file.alert.modification_time; });
    }
  }

  void Take(const platform::DirectoryEntry& entry, AlertEvent event) {
    SpoolFile file{.event = event, .name = entry.name, .bytes = {}, .alert = {}};
    // A file that this request has already handled stays in the folder until the commit, and would
    // otherwise be read twice.
    if (GetAlertManager().IsToBeRemoved(user_id_, file.name)) return;
    if (waiting_items_.contains(GetItemOf(entry.name))) return;
    if (platform::ReadWholeFile(entry.path, file.bytes)) return;
    // The content is not judged here: ProcessNotifySpoolFiles checks IsValid and has invalid files
    // removed.
    file.alert.ReadBytes(file.bytes);
    files_.push_back(std::move(file));
  }

  const uint32_t user_id_;
  std::vector<platform::DirectoryEntry> entries_;
  // What one of their alerts could not be handled for. The others wait with it, or a message that
  // was deleted would come after its deletion.
  std::unordered_set<std::string> waiting_items_;
  std::vector<SpoolFile> files_;
};

void Dispatch(const HInternalAlertData& alert, Action action) {
  const Application* application = FindNamed(kApplications, alert.app_name.View());
  const notify::SpoolHandler handler =
      application ? notify::GetRow(*application).spool.*action : nullptr;
  HProperties properties;
  // True means that the application has taken the alert. In every other case it goes on to the
  // private alerts.
  if (handler && handler(alert, properties)) return;

  // These events free the item's private alert instead of storing one. An alert modified after
  // this one's creation time stays, so a late deletion does not take newer news with it.
  const bool ends_item = action == &SpoolHandlers::remove || action == &SpoolHandlers::fix ||
                         action == &SpoolHandlers::terminate;
  if (ends_item) {
    RemovePrivateAlertOf(alert);
  } else if (const uint32_t id = StorePrivateAlert(alert)) {
    // What the handler left in the properties is added to the stored object, over the fields that
    // StorePrivateAlert has set.
    HObject* stored = GetPrivateAlertByOID(GetPrivateAlertList(), id);
    for (const HProperty& property : properties) stored->SetProperty(property.name, property.value);
  }
}

// A store that is only busy is asked for again by the next page. False when the alert stays.
bool Handle(const SpoolFile& file) {
  const OptionalReading reading;
  const std::optional<HThrown> failure =
      TryApart([&file] { Dispatch(file.alert, FindEvent(file.event)->action); });
  if (!failure) return true;
  GetCurrentServer().LogError(HString::Formatted("alert %s not handled: error %ld %s", file.name,
                                                 failure->code, failure->message));
  // A busy store leaves the file's time alone, so the next scan takes it again. After another
  // failure the file is dated an hour ahead, and IsPostponed holds back its whole item until then.
  if (failure->code != kErrorBusy) {
    const int64_t again = platform::Now().seconds + kRetrySeconds;
    platform::SetTimes((GetNotifySpoolDirectory() + file.name).GetText(), again, again);
  }
  return false;
}

}  // namespace

bool WriteAlertSpoolFile(AlertEvent event, AlertSubtype subtype, const HInternalAlertData& alert,
                         std::span<const uint32_t> users) {
  const EventRow* row = FindEvent(event);
  if (!row) return false;
  HInternalAlertData named = alert;
  named.event = GetEventName(*row, subtype);
  HUniversalFileItem item = notify::MakeSpoolItem(MakeFileName(row->code, alert));
  // A mention's addition is read before its removal, so an old "td" file would undo a new "ta"
  // file, which therefore ends it. A new removal is read last anyway: it names its counterpart
  // without ending it.
  if (const auto counterpart = FindCounterpart(*row)) {
    item.SetCounterpart(MakeFileName(FindEvent(*counterpart)->code, alert),
                        row->supersedes.has_value());
  }
  return Post(item, named, users);
}

bool WriteExternalNotifySpool(const HAlertData& alert, std::span<const uint32_t> users) {
  // An addition needs a URL, a deletion does not. Neither "NA" nor "ND" is a code in kEvents, so
  // the scan here passes these files over.
  const bool adds = alert.GetKind() == HAlertData::Kind::kExternalAdd && !alert.url.IsEmpty();
  if (!adds && alert.GetKind() != HAlertData::Kind::kExternalDelete) return false;
  return Post(notify::MakeSpoolItem(MakeFileName(adds ? "NA" : "ND", alert)), alert, users);
}

bool WriteExternalNotifyAddSpool(const HExternalAddAlertData& alert,
                                 std::span<const uint32_t> users) {
  return WriteExternalNotifySpool(alert, users);
}

bool WriteExternalNotifyDeleteSpool(const HString& unique_id, const HString& app_name, int32_t time,
                                    std::span<const uint32_t> users) {
  HExternalDeleteAlertData alert;
  alert.item_id = unique_id;
  alert.app_name = app_name;
  alert.creation_time = time;
  return WriteExternalNotifySpool(alert, users);
}

// "Personal" opens before the folder is listed: its lock keeps the user's second phone from
// committing an older state of a file after this request has committed a newer one.
bool ReadNotifySpool(const HString& application) {
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  if (system.GetLoginUserId() == 0) throw HServerException(kErrorNobodyLoggedIn);
  if (!system.TryToWriteStore("Personal")) return false;
  if (!ReadIfThere("alerts", [] { HPersonalLogic::GetPersonalRoot(); })) return false;
  const std::vector<SpoolFile> files = ScanNotifySpool(application);
  if (files.empty()) return false;
  const bool are_done =
      ProcessNotifySpoolFiles(files, platform::MonotonicNanoseconds() + kNanosecondsPerRead);
  for (const auto& each : kApplications) {
    // Runs for each chosen application, even one without files and even when time ran out, but not
    // when the scan found nothing.
    const auto finish = notify::GetRow(each.value).spool.finish;
    if (finish && IsChosen(application, each)) finish();
  }
  // True when files were left for lack of time, so that another reading is worthwhile.
  return !are_done;
}

bool IsSpoolApplication(const HString& name) { return FindNamed(kApplications, name.View()); }

HString GetNotifySpoolDirectory() {
  return notify::MakeSpoolItem().GetDirectoryPath(RequireLoginId());
}

std::vector<SpoolFile> ScanNotifySpool(const HString& application) {
  const std::string directory = GetNotifySpoolDirectory().GetText();
  // Held while the files are listed and read, and released on return, so no handler runs under it.
  // A lock that is not obtained looks to the caller like an empty folder.
  const platform::DirectoryLock lock(directory);
  if (!lock.IsHeld()) return {};
  SpoolScan scan(directory, RequireLoginId());
  for (const auto& each : kApplications) {
    if (IsChosen(application, each)) scan.TakeApplication(each.value);
  }
  return scan.Finish();
}

bool ProcessNotifySpoolFiles(std::span<const SpoolFile> files, int64_t deadline) {
  std::unordered_set<std::string> failed_items;
  size_t count = 0;
  for (const SpoolFile& file : files) {
    // The first 100 files pass whatever the time; from the 101st on the deadline is checked before
    // each. Only this makes the answer false, a failed alert does not.
    if (count++ >= kLeastFilesPerRead && platform::MonotonicNanoseconds() > deadline) return false;
    const std::string item = GetItemOf(file.name.View());
    // A later event must not overtake one of the same item that has just failed. The set serves
    // this call; for later scans the postponed file time does.
    if (failed_items.contains(item)) continue;
    if (!file.alert.IsValid()) {
      GetCurrentServer().LogError(HString::Formatted("alert %s of user %lu is invalid: removed",
                                                     file.name, RequireLoginId()));
    } else if (!Handle(file)) {
      failed_items.insert(item);
      continue;
    }
    // The bytes go along so that the commit can tell this file from one written under the same
    // name since. Invalid files come here too, or they would return with every reading.
    HUniversalFileItem handled = notify::MakeSpoolItem(file.name);
    handled.AddUserID(RequireLoginId());
    handled.Append(file.bytes);
    AddAlertFileToRemove(handled);
  }
  return true;
}

uint32_t GetSpoolFileItemID(const HString& file_name) {
  constexpr int32_t kItemPart = 2;
  HStringArray parts;
  // "rf-Library-12-34.msg" has four parts, and the third gives 12. In "ee-Calendar-7.msg" the
  // third is "7.msg", of which the leading digits give 7. Fewer than three parts give 0.
  if (parts.AddSplit(file_name, '-') <= kItemPart) return 0;
  return HValue(parts[kItemPart].SpanIncluding("0123456789")).GetDWord();
}
