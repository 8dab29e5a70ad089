#include "dbapp/schema/notices/notification_condition.h"

#include <algorithm>
#include <limits>

#include "apps/users/user_logic.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/schema/tasks/task_root.h"
#include "server/input.h"
#include "server/system.h"

using namespace dbapp;

namespace {

constexpr int32_t kSecondsPerDay = 24 * 60 * 60;
// How many a rule may name for its mail; a group counts as one.
constexpr int32_t kMostMailRecipients = 100;
constexpr char kCreatorWord[] = "Creator";

constexpr Named<bool (HDBNotificationCondition::*)()> kTests[] = {
    {"IsValid", &HDBNotificationCondition::IsValid},
    {"CheckAlive", &HDBNotificationCondition::CheckAlive},
    {"CheckCondition", &HDBNotificationCondition::CheckCondition},
};

HDBFieldType GetTypeOfField(HTarget& root, uint32_t id) {
  HDBField* field = FindLibraryField(root, id);
  return field ? field->GetTypeCode() : HDBFieldType::kUnknown;
}

HDBField* FindWorkerField(HTarget& root) {
  HTarget* task_root = FindTaskRoot(root);
  return task_root ? FindTaskField(*task_root, kWorkerField) : nullptr;
}

// Counted from noon, so that summer time never shifts the day. Invalid beyond the time stamps.
HDate GetDayFromToday(int64_t days) {
  const HDateTime noon(GetCurrentSystem().GetRequestDate(), {12, 0});
  const int64_t moment = noon.GetTime() + days * kSecondsPerDay;
  if (moment < 0 || moment > std::numeric_limits<int32_t>::max() - 2 * kSecondsPerDay) return {};
  return HDateTime::FromTimeStamp(static_cast<int32_t>(moment)).date;
}

// The users and groups that an entry among the recipients of a notice stands for.
std::vector<uint32_t> ResolveRecipient(HTarget& root, HRecord* record, const HValue& entry) {
  if (entry.GetType() == HValue::kLong) return {entry.GetDWord()};
  const std::string_view word = entry.View();
  if (IsSameName(word, "All")) {
    std::vector<uint32_t> ids;
    for (const HObject* user : ListMembers<HObject>(GetUsersObject()))
      ids.push_back(user->GetOID());
    return ids;
  }
  if (IsSameName(word, "Worker")) {
    HDBField* field = FindWorkerField(root);
    return ListIds(field ? field->GetObject(HDBField::kUsers) : nullptr);
  }
  if (!record) return {};
  if (IsSameName(word, kCreatorWord))
    return {record->GetProperty(HDBRecord::kCreatorId).GetDWord()};
  if (IsSameName(word, "Modifier")) return {record->GetProperty(HDBRecord::kModifierId).GetDWord()};
  const HDBField* field = FindLibraryField(root, ParseFieldKey(word));
  if (!field) return {};
  return {UserLogic::FindUserIdByName(record->GetValueAt(field->GetOID()).GetString())};
}

}  // namespace

HValue HDBNotificationCondition::GetProperty(const char* name) {
  if (const auto* test = FindNamed(kTests, name)) return TrueOrEmpty((this->**test)());
  return HTarget::GetProperty(name);
}

void HDBNotificationCondition::SetName(const HString& name) {
  CheckUtf8Text(name);
  SetPropertyString(kPartName, name);
}

NotificationRuleType HDBNotificationCondition::GetType() {
  const auto type = static_cast<Type>(ReadId(kType));
  return type >= Type::kAdded && type <= Type::kReminder ? type : Type::kAdded;
}

void HDBNotificationCondition::Touch() { SetDBTimeStamp(*this); }

bool HDBNotificationCondition::IsRecipientLimitReached() {
  const int32_t count =
      GetUIDs().GetCount() + GetAddresses().GetCount() + GetCreator() + GetWorker();
  return count >= kMostMailRecipients;
}

void HDBNotificationCondition::AddMailRecipient(HValues& list, const HValue& entry) {
  if (list.Contains(entry)) return;
  if (IsRecipientLimitReached()) throw HQXException(kErrorTooManyRecipients);
  list.Add(entry);
}

void HDBNotificationCondition::SetSubject(const HString& subject) {
  if (subject.IsEmpty()) throw HQXException(kErrorNoMailSubject);
  SetPropertyString(kSubject, subject);
}

bool HDBNotificationCondition::IsValid() { return IsNewerThanConnectTime(this); }

bool HDBNotificationCondition::CheckAlive() {
  return std::ranges::all_of(ListIds(GetObject(kFieldIdsKey)),
                             [&](uint32_t id) { return FindLibraryField(GetOwnRoot(), id); });
}

bool HDBNotificationCondition::CheckCondition() {
  switch (GetType()) {
    case Type::kValue:
    case Type::kFieldChanged:
      return FindLibraryField(GetOwnRoot(), GetFieldId());
    case Type::kWorker:
      return FindTaskRoot(GetOwnRoot());
    case Type::kReminder:
      if (GetFieldId() == 0) {
        const HString word = GetFieldIdText();
        return IsSameName(word, HDBRecord::kCreationTime) ||
               IsSameName(word, HDBRecord::kChangeTime);
      }
      return FieldTypes{HDBFieldType::kDate, HDBFieldType::kDateTime}.Has(
          GetTypeOfField(GetOwnRoot(), GetFieldId()));
    default:
      return true;
  }
}

bool HDBNotificationCondition::MatchesRecordAdded(HTarget& root, HObject& record) {
  return GetType() == Type::kAdded || (GetType() == Type::kValue && HasValue(root, record));
}

bool HDBNotificationCondition::MatchesRecordEdited(HTarget& root, HObject& record,
                                                   std::span<const uint32_t> changed_fields) {
  const Type type = GetType();
  if (type == Type::kEdited) return true;
  if (std::ranges::count(changed_fields, GetFieldId()) == 0) return false;
  return type == Type::kFieldChanged || (type == Type::kValue && HasValue(root, record));
}

bool HDBNotificationCondition::HasValue(HTarget& root, HObject& record) {
  if (!condition_) PrepareSearchCondition(root);
  return condition_ && condition_->Evaluate(&record);
}

void HDBNotificationCondition::PrepareSearchCondition(HTarget& root) {
  HDBLibraryRules* rules = HDBLibraryRules::Get();
  if (rules && FindLibraryField(root, GetFieldId())) {
    condition_ = rules->CreateFromNotificationRule(GetLibraryIdOf(root), *this);
  }
}

std::optional<ReminderRange> HDBNotificationCondition::GetReminderRange() {
  const HString unit = GetDaySpanExpr();
  const int64_t direction = unit == "DB" ? 1 : unit == "DA" ? -1 : 0;
  const HDate day = GetDayFromToday(direction * GetDaySpanValue());
  if (!day.IsValid()) return std::nullopt;
  HDate next_day = day;
  next_day.NextDay();
  const HDateTime start(day, {0, 0});
  const HDateTime end(next_day, {0, 0});

  if (GetFieldId() == 0) {
    return ReminderRange{HValue::TimeStamp(start.GetTime()),
                         HValue::TimeStamp(start.GetTime() + kSecondsPerDay)};
  }
  switch (GetTypeOfField(GetOwnRoot(), GetFieldId())) {
    case HDBFieldType::kDate:
      return ReminderRange{day, next_day};
    case HDBFieldType::kDateTime:
      return ReminderRange{start, end};
    default:
      return std::nullopt;
  }
}

void HDBNotificationCondition::CollectRecipients(HTarget& root, HRecord* record,
                                                 std::vector<uint32_t>& recipients,
                                                 SeenRecipients& seen, NoticeKind kind) {
  const bool is_notice = kind == NoticeKind::kNotice;
  std::vector<HValue> entries =
      ListValues(GetObject(is_notice ? kNoticeRecipients : kMentionRecipients));
  if (is_notice && record) {
    if (GetInternalCreator()) entries.emplace_back(kCreatorWord);
    if (GetInternalWorker()) entries.emplace_back(FindTaskWorkerId(root, *record));
  }
  for (const HValue& entry : entries) {
    for (const uint32_t id : ResolveRecipient(root, record, entry))
      AddRecipient(id, recipients, seen);
  }
}

std::vector<uint32_t> HDBNotificationCondition::ListMailUsers(uint32_t creator, uint32_t worker) {
  std::vector<uint32_t> ids = ListIds(GetObject(kMailUsers));
  if (GetWorker() && worker != GetVisitorId()) ids.insert(ids.begin(), worker);
  if (GetCreator()) ids.insert(ids.begin(), creator);
  std::vector<uint32_t> users;
  for (const HTarget* user : ListUsersOf(ids)) users.push_back(user->GetOID());
  return users;
}

void HDBNotificationCondition::CollectMailAddresses(std::span<const uint32_t> users,
                                                    MailRecipients& recipients,
                                                    HDBStringBinarySearchTree& seen) {
  for (HTarget* user : ListUsersOf(users)) AddUserMailAddress(*user, recipients, seen);
  for (const HValue& entry : ListValues(GetObject(kMailAddresses))) {
    if (!IsNewAddress(entry.GetString(), seen)) continue;
    recipients.addresses.push_back(entry.GetString());
    recipients.users.push_back(0);
  }
}

void HDBNotificationCondition::ClearUserRecipients() {
  for (HValues* list : {&GetInternalUIDs(), &GetMentionUIDs()}) {
    for (const HValue& entry : ListValues(list)) {
      if (entry.GetType() == HValue::kLong) list->Remove(entry);
    }
  }
  RemoveObject(kMailUsers);
  RemoveObject(kMailAddresses);
}

void HDBNotificationCondition::CopyTo(HDBNotificationCondition& other) {
  if (&other == this) return;
  other.SetType(GetType());
  CopyTestTo(other);
  CopyProperties(other, *this,
                 {kNoticeSubject, kMailToCreator, kMailToWorker, kTellsEvent, kHasLink, kHasRecord,
                  kHasComment, kFooter});
  if (!GetSubject().IsEmpty()) other.SetSubject(GetSubject());

  other.GetInternalUIDs().RemoveAll();
  if (GetInternalCreator()) other.AddInternalUID(kCreatorWord);
  if (const HDBField* field = GetInternalWorker() ? FindWorkerField(GetOwnRoot()) : nullptr) {
    other.AddInternalUID(HString::Formatted("F%lu", field->GetOID()));
  }
  for (const HValue& entry : ListValues(&GetInternalUIDs())) other.AddInternalUID(entry);
  for (const HValue& entry : ListValues(&GetMentionUIDs())) other.AddMentionUID(entry);

  other.GetUIDs().RemoveAll();
  other.GetAddresses().RemoveAll();
  for (const uint32_t id : ListIds(&GetUIDs())) other.AddUID(id);
  for (const HValue& address : ListValues(&GetAddresses())) other.AddAddress(address.GetString());
  ReplaceValues(other.GetFIDs(), ListValues(&GetFIDs()));
  CopyQueryTo(other);
  other.Touch();
}

void HDBNotificationCondition::CopyFrom(const NotificationRuleSettings& settings) {
  const bool is_reminder = settings.type == Type::kReminder;
  SetName(settings.name);
  SetType(settings.type);
  SetFieldId(settings.field);
  SetValue(settings.value);
  SetOperator(settings.operator_name);
  SetDaySpanValue(is_reminder ? settings.reminder_days : settings.day_span);
  SetDaySpanExpr(settings.day_span_unit);
  SetDayValue(settings.day);

  RemoveProperty(kNoticeToCreator);
  RemoveProperty(kNoticeToWorker);
  SetInternalSubject(settings.notice_subject);
  if (is_reminder) SetInternalData(settings.reminder_text);
  GetInternalUIDs().RemoveAll();
  GetMentionUIDs().RemoveAll();
  for (const HValue& entry : settings.notice_recipients) AddInternalUID(entry);
  for (const HValue& entry : settings.mention_recipients) AddMentionUID(entry);
  if (settings.mail) SetMail(*settings.mail);
  Touch();
}

void HDBNotificationCondition::SetMail(const NotificationRuleSettings::Mail& mail) {
  SetCreator(mail.to_creator);
  SetWorker(mail.to_worker);
  SetEvent(mail.tells_event);
  SetURL(mail.has_link);
  SetRecord(mail.has_record);
  SetRecordComment(mail.has_comment);
  SetSubject(mail.subject);
  SetFooter(mail.footer);
  for (HValues* list : {&GetUIDs(), &GetAddresses(), &GetFIDs()}) list->RemoveAll();
  for (const uint32_t id : mail.users) AddUID(id);
  for (const HString& address : mail.addresses) AddAddress(address);
  for (const uint32_t field : mail.fields) AddFID(field);
}

void HDBNotificationConditionList::ClearUserRecipients() {
  for (HDBNotificationCondition* rule : ListParts()) rule->ClearUserRecipients();
}

void CheckNotificationConditionName(HDBNotificationConditionList& list, const HString& name,
                                    uint32_t self) {
  CheckPartName(list, name, kErrorRuleNameTaken, self);
}
