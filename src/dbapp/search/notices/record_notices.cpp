/*
 * Folds incoming alerts into the notices of the current user. The spool handlers and the mails of
 * this installation both end in UpdateRecordNotice or UpdateDatabaseNotice, which compare the
 * alert's time with the user's last look and with the notice that is there. For records, the class
 * Notice carries out the result and looks after the backup behind a notice about a comment.
 * Counting first clears out the notices of deleted libraries.
 */
#include "dbapp/search/notices/record_notices.h"

#include <optional>
#include <vector>

#include "apps/notify/notifications/external.h"
#include "apps/notify/notifications/registry.h"
#include "apps/notify/storage.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/search/notices/record_alerts.h"
#include "foundation/values/arrays.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/personal_logic.h"

using namespace dbapp;
using enum NotificationRuleType;
using notify::GetSeconds;

namespace {

constexpr char kBackupKey[] = "BackUp";
constexpr char kPostingTimeKey[] = "TimeStamp";
constexpr char kExternalEvent[] = "external";

// An alert without that line counts as posted now.
HValue GetPostingTime(const HInternalAlertData& alert) {
  const HString line = alert.GetLine(kPostingTimeLine);
  return line.IsEmpty() ? notify::GetNow() : HValue::FromText(line.View());
}

// Drops type numbers above kReminder, which GetRuleType lets through, and alerts whose library is
// not found.
bool IsUsable(const HInternalAlertData& alert) {
  return GetRuleType(alert) <= kReminder && FindLibrary(alert.db_key.GetDWord());
}

// The user's notice about one record, which need not exist.
class Notice {
 public:
  Notice(uint32_t library, uint32_t record)
      : library_(library),
        record_(record),
        stored_(HPersonalLogic::FindRecordNotice(library, record)) {}

  bool Exists() const { return stored_; }
  bool Is(NotificationRuleType type) const { return stored_ && GetRuleTypeOf(*stored_) == type; }
  // A time is 0 when it is missing.
  int32_t GetTime() const { return stored_ ? GetSeconds(*stored_, "MTime") : 0; }
  // Needs an existing notice, unlike the two other times.
  int32_t GetPostingTime() const { return GetSeconds(*stored_, kPostingTimeKey); }
  // 0 without a backup, so that any real time is later.
  int32_t GetBackupTime() const { return FindBackup() ? GetSeconds(*FindBackup(), "MTime") : 0; }

  // Creates the notice when needed. It sets properties alone, so a backup stays in place.
  void Write(const HInternalAlertData& alert) {
    if (!stored_) stored_ = &HPersonalLogic::NewRecordNotice(library_);
    WriteRecordNotice(*stored_, library_, record_, GetRuleType(alert), alert);
  }
  void WriteBackup(const HInternalAlertData& alert) {
    WriteRecordNotice(GetEmptyBackup(), library_, record_, GetRuleType(alert), alert);
  }
  // A comment keeps the notice of a change behind it, and a change leaves nothing behind.
  void Replace(const HInternalAlertData& alert) {
    // After an edit at 100 and a comment at 200 the backup holds the edit. Another comment at 300
    // takes neither branch, so the backup is still the edit and not the first comment. An edit at
    // 400 removes it.
    if (stored_ && GetRuleType(alert) != kComment) {
      stored_->RemoveObject(kBackupKey);
    } else if (stored_ && !Is(kComment)) {
      // Has to happen before Write, which overwrites these values.
      stored_->CopyPropertiesTo(&GetEmptyBackup());
    }
    Write(alert);
  }

  // False without a backup.
  bool Restore() {
    HTarget* backup = FindBackup();
    if (!backup) return false;
    stored_->RemoveAllProperties();
    // The backup is a child of the notice, so its values are copied out before it is removed.
    backup->CopyPropertiesTo(stored_);
    return stored_->RemoveObject(kBackupKey);
  }
  // A notice about a comment that had replaced nothing disappears. The object must not be used
  // after that.
  void RestoreOrRemove() {
    if (!Restore()) HPersonalLogic::RemoveRecordNotice(library_, record_);
  }

 private:
  HTarget* FindBackup() const {
    return stored_ ? FindChild<HTarget>(*stored_, kBackupKey) : nullptr;
  }
  // Needs a stored notice. Emptied first, so that no value of an older backup is left among the
  // new ones.
  HTarget& GetEmptyBackup() {
    HTarget& backup = GetOrCreateChild<HTarget>(*stored_, kBackupKey);
    backup.RemoveAllProperties();
    return backup;
  }

  const uint32_t library_;
  const uint32_t record_;
  // Null while the user has no notice; Write fills it.
  HTarget* stored_;
};

// A comment that is left on a record, and of which the user has an unread notification.
struct UnreadComment {
  HInternalAlertData alert;
  // When the user was notified, which is not the comment's own time in the alert.
  int32_t notified_at;
};

// Takes the first entry in the list that belongs to the record and whose comment still exists.
// Notifications of deleted comments are passed over.
std::optional<UnreadComment> FindUnreadComment(uint32_t library, HDBRecord& record,
                                               HDBRecordComments& comments) {
  for (HObject* entry : notify::ListEntries(GetNotificationsOfLibrary(library))) {
    if (entry->GetProperty("RID").GetDWord() != record.GetNumber()) continue;
    HObject* comment = comments.GetByOID(entry->GetProperty("FID").GetDWord());
    if (!comment) continue;
    UnreadComment unread{.alert = {}, .notified_at = GetSeconds(*entry, "MTime")};
    DescribeComment(unread.alert, library, record, *comment);
    unread.alert.event = "follow";
    return unread;
  }
  return std::nullopt;
}

// After a comment was deleted: the notice goes on to a comment that is left, or back to what it
// was.
void FollowRemainingComments(Notice& notice, uint32_t library, uint32_t number) {
  HDBRecord* record = FindLibraryRecord(GetLibraryRoot(library, LibraryMode::kRead), number);
  HDBRecordComments* comments = record ? GetRecordComments(*record) : nullptr;
  if (!comments || comments->IsEmpty()) {
    // Only a notice about a comment has lost its reason; one about a change stays.
    if (notice.Is(kComment)) notice.RestoreOrRemove();
    return;
  }
  const std::optional<UnreadComment> unread = FindUnreadComment(library, *record, *comments);
  // The last change other than a comment lies in the backup if the notice is about a comment, else
  // in the notice itself. With a change at 100, a comment notified at 150 takes the notice; with a
  // change at 200 the change comes back. Without a notice this is 0.
  const int32_t last_change = notice.Is(kComment) ? notice.GetBackupTime() : notice.GetTime();
  if (unread && last_change < unread->notified_at) {
    notice.Replace(unread->alert);
  } else {
    notice.Restore();
  }
}

// An alert that is not later than a notice about a comment. Either it tells of a change that was
// read late, or it names an earlier comment because the notice's own has been deleted since.
void ApplyBehindComment(Notice& notice, const HInternalAlertData& alert, bool is_unseen) {
  const bool is_later_than_backup = notice.GetBackupTime() < alert.modification_time;
  if (GetRuleType(alert) != kComment) {
    // The comment stays on top. With a comment at 300 and a backup from 100, an edit from 200
    // becomes the new backup.
    if (is_later_than_backup) notice.WriteBackup(alert);
    return;
  }
  // The times of posting decide here: an alert that names an older comment but was posted later
  // shows that the newer comment is gone.
  if (notice.GetPostingTime() >= notify::ToSeconds(GetPostingTime(alert))) return;
  if (is_unseen && is_later_than_backup) {
    // Write and not Replace, since the change in the backup is still the one behind this comment.
    notice.Write(alert);
  } else {
    notice.RestoreOrRemove();
  }
}

void ApplyToNotice(Notice& notice, const HInternalAlertData& alert, bool is_unseen) {
  if (!notice.Exists()) {
    if (is_unseen) notice.Write(alert);
  } else if (const bool reminds = GetRuleType(alert) == kReminder;
             reminds != notice.Is(kReminder)) {
    if (reminds) notice.Replace(alert);
  } else if (alert.modification_time > notice.GetTime()) {
    notice.Replace(alert);
  } else if (notice.Is(kComment)) {
    ApplyBehindComment(notice, alert, is_unseen);
  }
}

struct MailedItem {
  uint32_t library;
  uint32_t record;
};

// A unique id is "qx", three numbers for the installation, the library, perhaps a record, the rule
// and the kind of event.
std::optional<MailedItem> ParseOwnUniqueId(const HString& unique_id) {
  constexpr int32_t kPartsWithoutRecord = 7;
  HStringArray parts;
  const int32_t count = parts.AddSplit(unique_id, '-');
  const bool has_record = count == kPartsWithoutRecord + 1;
  // The count is checked before the first part is read.
  if ((count != kPartsWithoutRecord && !has_record) || parts[0] != "qx") return std::nullopt;
  const auto number = [&parts](int32_t part) { return HValue(parts[part]).GetDWord(); };
  // The numbers are padded again to the form of the product id: "qx-1-2-3-5-12-0-1" gives
  // "qx-0000000001-00002-00003". If that is this installation, the eight parts mean library 5 and
  // record 12; with seven there is no record.
  const HString product =
      HString::Formatted("qx-%010lu-%05lu-%05lu", number(1), number(2), number(3));
  if (product != GetCurrentGeneralSystem().GetProperty("ProductID").GetString())
    return std::nullopt;
  return MailedItem{.library = number(4), .record = has_record ? number(5) : 0};
}

}  // namespace

void InitLibraryAlertHandlers(notify::SpoolHandlers& handlers) {
  // One function serves all four, because the type of the rule and the times decide, not the kind
  // of event.
  handlers.create = handlers.modify = handlers.remove = handlers.remind =
      [](const HInternalAlertData& alert, HProperties&) { return UpdateRecordNotice(alert); };
  handlers.library = [](const HInternalAlertData& alert, HProperties&) {
    return UpdateDatabaseNotice(alert);
  };
}

bool UpdateRecordNotice(const HInternalAlertData& alert) {
  if (!IsUsable(alert)) return true;
  const uint32_t library = alert.db_key.GetDWord();
  const uint32_t record = alert.GetItemID();
  Notice notice(library, record);
  // A comment alert with key 0 names no comment, so the notice is worked out from those that are
  // left.
  if (GetRuleType(alert) == kComment && HValue(alert.GetLine(kCommentKeyLine)).GetDWord() == 0) {
    FollowRemainingComments(notice, library, record);
  } else {
    const int32_t looked = notify::ToSeconds(HPersonalLogic::GetRecordAccessTime(library, record));
    // A change in the same second as the last look still counts as unseen.
    ApplyToNotice(notice, alert, alert.modification_time >= looked);
  }
  return true;
}

bool UpdateDatabaseNotice(const HInternalAlertData& alert) {
  if (!IsUsable(alert)) return true;
  const uint32_t library = alert.db_key.GetDWord();
  const int32_t time = alert.modification_time;
  if (time < notify::ToSeconds(HPersonalLogic::GetViewAccessTime(library))) return true;
  // The mail about an event says less than its alert, and does not take its place.
  Notice notice(library, 0);
  // At equal times an alert overwrites the notice of a mail, but a mail leaves that of an alert. A
  // missing notice has time 0.
  if (time > notice.GetTime() || (time == notice.GetTime() && alert.event != kExternalEvent))
    notice.Write(alert);
  return true;
}

void WriteRecordNotice(HObject& notice, uint32_t library, uint32_t record,
                       NotificationRuleType type, const HInternalAlertData& alert) {
  const std::pair<const char*, HValue> values[] = {
      {kPostingTimeKey, GetPostingTime(alert)},
      {"DID", library},
      {"RNumber", record},
      {"UID", alert.creator.id},
      {"Creater", alert.creator.name},
      {"CTime", HValue::TimeStamp(alert.creation_time)},
      {"MID", alert.modifier.id},
      {"Modifier", alert.modifier.name},
      {"MTime", HValue::TimeStamp(alert.modification_time)},
      {"Type", alert.event},
      {"Subject", alert.subject},
      {"Data", alert.data},
      {kRuleTypeKey, static_cast<uint32_t>(type)},
  };
  // Each key is set even if its value is empty, so nothing of the former notice shows through.
  for (const auto& [key, value] : values) notice.SetProperty(key, value);
}

bool ApplySelfNotification(const ExternalNotifyData& mail) {
  const std::optional<MailedItem> item = ParseOwnUniqueId(mail.unique_id);
  if (!item) return false;
  HInternalAlertData alert;
  AddressAlert(alert, item->library, item->record, NotificationRuleType{});
  // AddressAlert has put the present time there; the mail's own time has to take its place.
  alert.lines.front() = HValue::TimeStamp(mail.time).GetString();
  alert.event = kExternalEvent;
  alert.creation_time = alert.modification_time = mail.time;
  alert.modifier.name = mail.sender;
  alert.data = mail.data;
  // True even if the library is gone, since both functions return true for alerts that they pass
  // over.
  return item->record != 0 ? UpdateRecordNotice(alert) : UpdateDatabaseNotice(alert);
}

void dbapp::DropNoticesIfDeleted(uint32_t library) {
  HDBDatabase* entry = FindLibrary(library);
  // A library that is not found counts as deleted.
  if (entry && !IsLibraryDeleted(*entry)) return;
  std::vector<uint32_t> records;
  // The numbers are collected first, because removing notices during the walk would change the
  // list being walked.
  for (HListWalk walk(&HPersonalLogic::GetRecordNotices(library)); HObject* notice = walk.Next();)
    records.push_back(notice->GetProperty("RNumber").GetDWord());
  for (const uint32_t record : records) HPersonalLogic::RemoveRecordNotice(library, record);
}

int32_t dbapp::CountRecordNotices() {
  HTarget* libraries = AsTarget(notify::FindPersonal({"DB"}));
  if (!libraries) return 0;
  const auto count = [libraries] {
    HCollection* all = AsCollection(libraries->GetObject("RecordNoticesAll"));
    HCollection* unused = AsCollection(libraries->GetRelation("RecordNoticesPool"));
    // Unused notices are counted among all of them as well: 10 in all with 3 in the pool make 7.
    return (all ? all->GetCount() : 0) - (unused ? unused->GetCount() : 0);
  };
  // Saves the walk through the libraries when there is nothing to drop.
  if (count() == 0) return 0;
  for (HObject* settings : notify::ListEntries(libraries->GetObject("Libraries")))
    DropNoticesIfDeleted(settings->GetProperty("DID").GetDWord());
  // Counted anew, as the loop may have removed some.
  return count();
}
