#include "dbapp/search/notices/notice_history.h"

#include "apps/notify/history/histories.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/tasks/task_root.h"
#include "dbapp/search/mail/record_value_text.h"
#include "dbapp/search/notices/record_alerts.h"
#include "dbapp/search/notices/record_notices.h"
#include "server/absent_stores.h"
#include "server/stored.h"
#include "system/personal_logic.h"

using namespace dbapp;

namespace {

constexpr Named<HistoryOperation> kOperationsOfEvents[] = {
    {"add", HistoryOperation::kAdded},         {"modify", HistoryOperation::kChanged},
    {"delete", HistoryOperation::kDeleted},    {"follow", HistoryOperation::kCommented},
    {"external", HistoryOperation::kExternal}, {"remind", HistoryOperation::kReminded},
};

HistoryOperation GetOperation(NotificationRuleType type) {
  using enum NotificationRuleType;
  switch (type) {
    case kAdded:
      return HistoryOperation::kAdded;
    case kEdited:
    case kValue:
    case kFieldChanged:
    case kWorker:
      return HistoryOperation::kChanged;
    case kDeleted:
      return HistoryOperation::kDeleted;
    case kReminder:
      return HistoryOperation::kReminded;
    default:
      return HistoryOperation::kCommented;
  }
}

// A change also tells which kind of rule has noticed it.
HNoticeHistory* AddEntry(HNoticeHistoryList& list, const HistoryRecord& record, HObject& source) {
  HNoticeHistory& entry = list.AddHistory(record);
  if (record.operation == HistoryOperation::kChanged)
    entry.SetProperty("HistoryCondType", source.GetProperty(kRuleTypeKey));
  return &entry;
}

uint32_t GetTaskSubjectId(HDBDatabase& entry, HTarget& root) {
  HTarget* tasks = HasFlag(entry, "Task") ? FindTaskRoot(root) : nullptr;
  HDBField* field = tasks ? FindTaskField(*tasks, kSubjectField) : nullptr;
  return field ? field->GetOID() : 0;
}

// Nothing where the record goes by its number.
std::optional<HString> FindRecordTitle(HString subject, HDBDatabase& entry, uint32_t number) {
  subject.RemoveChar('%');
  subject.RemoveChar('F');
  // Also for a number: the word for it would open the library as if it were to be changed.
  HTarget& root = entry.OpenInnerDatabase(LibraryMode::kRead);
  HDBRecord* record = subject == "n" ? nullptr : FindLibraryRecord(root, number);
  if (!record) return std::nullopt;
  const uint32_t named = HValue(subject).GetDWord();
  const uint32_t id = named != 0 ? named : GetTaskSubjectId(entry, root);
  if (id == 0 || !MayReadRecord(entry.GetOID(), number, 0)) return std::nullopt;
  HDBField* field = FindLibraryField(root, id);
  if (!field || !IsPartReadable(*field)) return HString();
  return HDBMailRecordValueGenerator(root).FormatFieldValue(*record, *field);
}

bool ReadSubject(HObject& notice, uint32_t library, uint32_t record, HString& subject) {
  return ReadIfThere(HString::Formatted("title of a record of %lu", library),
                     [&] { subject = GetRecordNoticeSubject(notice, library, record); });
}

}  // namespace

HString GetRecordNoticeSubject(HObject& notice, uint32_t library, uint32_t record) {
  HDBDatabase& entry = GetLibrary(library);
  const HString name = entry.GetProperty("Name").GetString();
  if (record == 0) return name;
  const HString title =
      FindRecordTitle(notice.GetProperty("Subject").GetString(), entry, record)
          .value_or(HString::Formatted("%s %lu", entry.GetUnitNumberName(), record));
  return title.IsEmpty() ? name : HString::Formatted("%s - %s", title, name);
}

HString BuildLibraryRecordTitle(HObject& notice, uint32_t library, uint32_t record) {
  HString subject;
  if (ReadSubject(notice, library, record, subject)) return subject;
  return GetRecordNoticeSubject(notice, library, 0);
}

HString dbapp::ShowRecordNoticeSubject(HObject& notice, uint32_t library, uint32_t record) {
  HString subject;
  if (ReadSubject(notice, library, record, subject)) return subject;
  return ReadSubject(notice, library, 0, subject)
             ? HString::Formatted("%s - %s", kNotShownNow, subject)
             : HString(kNotShownNow);
}

HNoticeHistory* AddLibraryHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  const uint32_t library = item.id;
  const uint32_t record = item.second_id;
  HTarget* notice = HPersonalLogic::FindRecordNotice(library, record);
  if (!notice) return nullptr;
  const HistoryOperation* operation =
      FindNamed(kOperationsOfEvents, notice->GetProperty("Type").GetString().View());
  HNoticeHistory* entry = AddEntry(list,
                                   {.type = HistoryDataType::kLibrary,
                                    .oid = record,
                                    .subject = BuildLibraryRecordTitle(*notice, library, record),
                                    .data = notice->GetProperty("Data").GetString(),
                                    .event_time = notice->GetProperty("MTime"),
                                    .creation_time = notice->GetProperty("CTime"),
                                    .creator = notify::GetPerson(*notice, "UID", "Creater"),
                                    .modifier = notify::GetPerson(*notice, "MID", "Modifier"),
                                    .id1 = library,
                                    .operation = operation ? *operation : HistoryOperation::kAdded},
                                   *notice);
  HPersonalLogic::RemoveRecordNotice(library, record);
  return entry;
}

HNoticeHistory* AddLibraryNotificationHistory(HObject& notification) {
  const uint32_t library = notification.GetProperty("DID").GetDWord();
  if (!FindLibrary(library)) return nullptr;
  const uint32_t number = notification.GetProperty("RID").GetDWord();
  HistoryRecord record =
      notify::DescribeNotification(notification, HistoryDataType::kLibrary, number);
  record.subject = BuildLibraryRecordTitle(notification, library, number);
  record.id1 = library;
  record.id2 = notification.GetProperty("FID").GetDWord();
  record.operation = GetOperation(GetRuleTypeOf(notification));
  return AddEntry(GetMentionHistoryList(), record, notification);
}

bool dbapp::IsLibraryNotificationValid(HObject& notification) {
  HDBDatabase* entry = FindLibrary(notification.GetProperty("DID").GetDWord());
  if (!entry || IsLibraryDeleted(*entry)) return false;
  const uint32_t number = notification.GetProperty("RID").GetDWord();
  if (number == 0 || GetRuleTypeOf(notification) == NotificationRuleType::kDeleted) return true;

  HTarget& root = entry->OpenInnerDatabase(LibraryMode::kRead);
  if (!FindLibraryRecord(root, number) || !MayReadRecord(entry->GetOID(), number, 0)) return false;
  const bool is_about_comment = notification.GetProperty("Type").GetString() == "c";
  return IsRecordCommentEnabled(root) ? MayReadComments(root, 0) : !is_about_comment;
}
