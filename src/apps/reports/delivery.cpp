/*
 * Keeps two sides in step: a report's lists of users to notify and of subscribers, and each user's
 * entry with his unread list and received reports. Adding goes from ExtendNotify, which changes
 * the report's lists, to Deliver, which changes the user's entry; Withdraw takes back
 * subscription, unread mark and received report. Read writes to the login user's personal store
 * instead, and CleanNotifiedData later holds those times against the unread list in the common
 * store. GetReportUser creates a missing entry, while FindReportUser answers null for it.
 */
#include "apps/reports/delivery.h"

#include <algorithm>

#include "apps/reports/row_sets.h"
#include "apps/users/membership.h"
#include "objectdb/stores/database_manager.h"
#include "objectdb/trees/large_record.h"
#include "objectdb/trees/number_maps.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

using namespace reports;
using namespace HReportLogic;

namespace {

constexpr char kUsers[] = "Users";
constexpr char kReceived[] = "Received";
constexpr char kReceivers[] = "Receivers";
constexpr char kReadTimes[] = "Read";
constexpr char kNewReadings[] = "Check";
// Compared before a reading is counted: the hundredth new one brings the count to 100, and the
// next call of Read cleans, provided the store is not open yet.
constexpr int32_t kReadingsBeforeCleaning = 100;
constexpr UnreadListKeys kUnreadReports{"Notified", "NTS", HBTreeRecord::kClassName};

HCollection& GetListOf(uint32_t user_id, const char* name, HRelationKind kind, const char* peer) {
  return RequireClass<HCollection>(GetOrCreateRelation(&GetReportUser(user_id), name, kind, peer,
                                                       HReportRelationList::kClassName));
}

void PutFirstInReceived(HReport& report, uint32_t user_id) {
  // Without the report's side of the relation, the user's would refuse it.
  GetOrCreateRelation(&report, kReceivers, kManyToMany, kReceived, HRelationList::kClassName);
  HCollection& received = GetListOf(user_id, kReceived, kManyToMany, kReceivers);
  // A report that is there already moves to the top, so a second delivery makes no duplicate.
  if (received.ContainsOID(report.GetOID())) {
    received.MoveToHead(report.GetOID());
  } else if (!received.AddHead(&report)) {
    throw HServerException(kErrorCannotMakeObject);
  }
}

// Who has unsubscribed has still received it. A user may come twice.
std::vector<uint32_t> ListAudience(HReport& report) {
  // Subscribers 3 and 5 with receivers 5 and 7 give 3, 5, 5, 7. The result is a list of its own,
  // so callers may withdraw the report while they walk it.
  std::vector<uint32_t> ids = IdList(report, kSubscribers).Get();
  for (HListWalk walk(FindRelated<HCollection>(&report, kReceivers));
       HObject* entry = walk.Next();) {
    ids.push_back(entry->GetProperty(kUserId).GetDWord());
  }
  return ids;
}

// Does not touch kNotify: RemoveNotifyUser has taken the user off that list before it comes here.
void Withdraw(HReport& report, uint32_t user_id) {
  IdList(report, kSubscribers).Remove(user_id);
  RemoveNotified(user_id, report.GetOID());
  RemoveReceived(user_id, report.GetOID());
}

// Answers those who were not among them yet.
std::vector<uint32_t> ExtendNotify(HReport& report, std::span<const uint32_t> user_ids) {
  std::vector<uint32_t> added;
  for (const uint32_t id : user_ids) {
    // Add refuses an id that is listed already. With 4 listed, the ids 4, 9 and 9 answer just 9,
    // so 4 is not told again and, if he has unsubscribed, is not subscribed again either.
    if (!users::FindUser(id) || !IdList(report, kNotify).Add(id)) continue;
    IdList(report, kSubscribers).Add(id);
    added.push_back(id);
  }
  return added;
}

// A page that only reads can still ask to write a store that it has not opened.
void CleanIfDue() {
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  if (GetPersonalReport().GetProperty(kNewReadings).GetLong() < kReadingsBeforeCleaning) return;
  if (system.GetDatabase(kStore)->IsOpen()) return;
  // The mode has to be set before CleanNotifiedData opens the store by using it.
  system.SetStoreMode(kStore, HDatabaseEntry::kWrite);
  CleanNotifiedData();
}

}  // namespace

namespace HReportLogic {

HTarget& GetReportUser(uint32_t user_id) {
  if (HTarget* entry = FindReportUser(user_id)) return *entry;
  // Asked before anything is created, so an id without a user raises its error and leaves no
  // half-made entry.
  const HValue name = users::GetUser(user_id).GetProperty(kName);
  auto& entry = RequireClass<HTarget>(NewObjectLike(HTarget::kClassName, &GetRoot()));
  if (!GetOrCreateChild<HDWordMap>(GetRoot(), kUsers).Add(user_id, &entry)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  // ListAudience reads this id to get from a receiver's entry back to the user.
  entry.SetProperty(kUserId, user_id);
  entry.SetProperty(kName, name);
  return entry;
}

HTarget* FindReportUser(uint32_t user_id) {
  HMap* entries = AsMap(GetRoot().GetObject(kUsers));
  return entries ? AsTarget(entries->Seek(user_id)) : nullptr;
}

void MarkNotified(uint32_t user_id, uint32_t report_id) {
  // Deliver still puts the report in his received list; it just does not become unread.
  if (user_id == FindLoginUserId()) return;
  UnreadList(&GetReportUser(user_id), kUnreadReports).Notify(report_id);
}

void RemoveNotified(uint32_t user_id, uint32_t report_id) {
  GetUnreadList(user_id).Remove(report_id);
}

void RemoveReceived(uint32_t user_id, uint32_t report_id) {
  HTarget* entry = FindReportUser(user_id);
  if (HCollection* received = entry ? FindRelated<HCollection>(entry, kReceived) : nullptr) {
    received->RemoveByOID(report_id);
  }
}

void AddNotify(uint32_t report_id, const HProperties& form) {
  HReport& report = GetReport(report_id);
  for (const uint32_t id : ExtendNotify(report, ListFormIds(form, kNotify))) Deliver(report, id);
}

void RemoveNotify(uint32_t report_id, const HProperties& form) {
  for (const uint32_t id : ListFormIds(form, kNotify)) RemoveNotifyUser(report_id, id);
}

bool SetNotify(uint32_t report_id, const HProperties& form) {
  HReport& report = GetReport(report_id);
  report.SetProperty(kVersion, notify::GetNow());
  for (const uint32_t id : ReplaceNotify(report, ListFormIds(form, kNotify))) Deliver(report, id);
  // Asked after the change, since the login user may have taken himself off the list.
  return report.IsReadable();
}

void RemoveNotifyUser(uint32_t report_id, uint32_t user_id) {
  HReport& report = GetReport(report_id);
  if (!users::FindUser(user_id) || !IdList(report, kNotify).Remove(user_id)) return;
  // The user has left the list by now, so this asks whether he may read the report for another
  // reason. If so, his subscription and the received report stay.
  if (!report.IsOpenTo(user_id)) Withdraw(report, user_id);
}

// Concerns later deliveries: the report is neither marked unread nor put among the received ones
// here.
void Subscribe(uint32_t report_id) {
  IdList(GetReport(report_id), kSubscribers).Add(FindLoginUserId());
  CleanNotifiedData();
}

// Leaves kNotify and the received report as they are.
void Unsubscribe(uint32_t report_id) {
  IdList(GetReport(report_id), kSubscribers).Remove(FindLoginUserId());
  CleanNotifiedData();
}

void Read(uint32_t report_id) {
  // Comes first, because the checks below may open the store, and then the cleaning has to wait
  // for another request.
  CleanIfDue();
  if (!IsReadable(report_id)) throw HQXException(kErrorNotReadable);
  HTarget& personal = GetPersonalReport();
  // Must be worked out before the new time is stored, or the reading would no longer look new. It
  // adds 1 or 0 to the count.
  const bool is_new = !notify::IsReadSince(GetReadTime(report_id),
                                           GetUnreadList(FindLoginUserId()).GetTime(report_id));
  personal.SetPropertyLong(kNewReadings, personal.GetProperty(kNewReadings).GetLong() + is_new);
  GetOrCreateChild<HBTreeRecord>(personal, kReadTimes).SetValueAt(report_id, notify::GetNow());
}

void CleanNotifiedData() {
  GetUnreadList(FindLoginUserId()).RemoveRead(FindReadTimes());
  GetPersonalReport().SetPropertyLong(kNewReadings, 0);
}

bool IsReportUpdated(uint32_t report_id) {
  const HValue read = GetReadTime(report_id);
  if (read.IsEmpty() || !IsSubscriber(report_id, FindLoginUserId())) return false;
  // Say he read it at 10:00 and was notified again at 10:05. If somebody else made the last change
  // at 10:05, the answer is false; if that change dates from 9:00, or is his own, it is true.
  if (notify::IsReadSince(read, GetUnreadList(FindLoginUserId()).GetTime(report_id))) return false;
  const Stamp change = Stamp::Read(GetReport(report_id), kLastChange);
  return change.person.id == FindLoginUserId() || notify::IsReadSince(read, change.time);
}

}  // namespace HReportLogic

namespace reports {

// A missing entry is passed on as null rather than created, so asking for the list adds nothing to
// the store.
UnreadList GetUnreadList(uint32_t user_id) { return {FindReportUser(user_id), kUnreadReports}; }

HRecord* FindReadTimes() {
  HObject* personal = HPersonalLogic::GetPersonalRoot().GetObject(kStore);
  return personal ? AsRecord(personal->GetObject(kReadTimes)) : nullptr;
}

HValue GetReadTime(uint32_t report_id) {
  HRecord* times = FindReadTimes();
  return times ? times->GetValueAt(report_id) : HValue();
}

// Unlike the received list, the sent one is not checked for the report, so this is meant to be
// called once for each.
void FileWithAuthor(HReport& report, uint32_t author_id) {
  PutFirstInReceived(report, author_id);
  GetListOf(author_id, "Sent", kOneToMany, "User").AddHead(&report);
}

void Deliver(HReport& report, uint32_t user_id) {
  MarkNotified(user_id, report.GetOID());
  PutFirstInReceived(report, user_id);
}

void DeliverToSubscribers(HReport& report) {
  // KeepUsers drops the ids of users who are gone, for whom GetReportUser would raise an error.
  for (const uint32_t id : KeepUsers(IdList(report, kSubscribers).Get())) Deliver(report, id);
}

// From 2 and 5 to 5 and 8: 2 goes through RemoveNotifyUser, 5 is left alone, and 8 is answered.
// Delivering to the new ones is left to the caller, as in SetNotify.
std::vector<uint32_t> ReplaceNotify(HReport& report, std::span<const uint32_t> user_ids) {
  for (const uint32_t id : IdList(report, kNotify).Get()) {
    if (std::ranges::count(user_ids, id) == 0) RemoveNotifyUser(report.GetOID(), id);
  }
  return ExtendNotify(report, user_ids);
}

// Goes by the report as it stands, so changed access has to be written to it before the call.
void WithdrawFromStrangers(HReport& report) {
  for (const uint32_t id : ListAudience(report)) {
    if (!report.IsOpenTo(id)) Withdraw(report, id);
  }
}

// Finds the users through the report's own list and relation, so it has to run while these still
// exist. The author's list "Sent" is not changed here.
void WithdrawFromAll(HReport& report) {
  for (const uint32_t id : ListAudience(report)) Withdraw(report, id);
}

}  // namespace reports
