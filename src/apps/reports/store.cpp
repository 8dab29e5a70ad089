/*
 * Leads to the stored reports, their calendar and the login user's personal part, and answers who
 * reads, follows and manages reports. The shared objects hang on GetRoot, the personal ones on a
 * child of the user's own root. Accessors that may write create what is missing, while plain
 * questions read through GetObject and leave the store as it is. IdList and Stamp are the common
 * means by which report code reads and writes lists of ids and marks of who did something and
 * when.
 */
#include "apps/reports/store.h"

#include "apps/address/cards.h"
#include "apps/reports/row_sets.h"
#include "apps/users/membership.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"
#include "server/server.h"
#include "server/system.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

using namespace reports;

namespace {

constexpr char kReports[] = "Reports";
constexpr char kCalendar[] = "Calendar";
constexpr char kManagers[] = "Managers";
constexpr char kAuthorize[] = "Authorize";

}  // namespace

namespace HReportLogic {

HCollection& GetReports() { return GetOrCreateChild<HTreeSet>(GetRoot(), kReports); }

HReport* FindReport(uint32_t report_id) {
  return FindMember<HReport>(GetRoot().GetObject(kReports), report_id);
}

HMap& GetReportCalendar() {
  // The relation is called kCalendar at both ends, on the root and on the member that is filed in
  // it.
  return RequireClass<HMap>(GetOrCreateRelation(&GetRoot(), kCalendar, kKeyed, kCalendar,
                                                HReportDateRelation::kClassName));
}

HTarget& GetPersonalReport() { return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), kStore); }

HTarget* FindUserByName(const HString& name) { return AddressLogic::FindUserByName(name); }

bool IsReadable(uint32_t report_id) {
  HReport* report = FindReport(report_id);
  return report && report->IsReadable();
}

bool IsLoginParticipant(uint32_t report_id) {
  HReport* report = FindReport(report_id);
  // The test for 0 keeps a request without a login user from being taken for a participant with
  // the id 0.
  return report && FindLoginUserId() != 0 && report->IsParticipant(FindLoginUserId());
}

bool IsSubscriber(uint32_t report_id, uint32_t user_id) {
  HReport* report = FindReport(report_id);
  return report && IdList(*report, kSubscribers).Contains(user_id);
}

void SetManagers(Management management, const HProperties& form) {
  // With kOpen the form's list is not read and the stored one is emptied. With kRestricted a form
  // that names nobody leaves no manager at all.
  const bool is_restricted = management == Management::kRestricted;
  SetFlag(GetRoot(), kAuthorize, is_restricted);
  IdList(GetRoot(), kManagers)
      .Assign(is_restricted ? ListFormIds(form, kManagers) : std::vector<uint32_t>());
}

bool IsManager() {
  // Without the flag the list is not asked, so everybody counts as a manager until SetManagers
  // restricts it.
  return !HasFlag(GetRoot(), kAuthorize) ||
         IdList(GetRoot(), kManagers).Contains(FindLoginUserId());
}

int32_t GetReportCountLimit() { return GetCurrentGeneralServer().GetLimit("ReportCount"); }

void CheckReportCount() {
  // Meant to be called before a report is added: with a limit of 100, the check passes at 99
  // reports and throws at 100.
  if (GetReports().GetCount() >= GetReportCountLimit()) throw HQXException(kErrorTooManyReports);
}

}  // namespace HReportLogic

namespace reports {

HTarget& GetRoot() { return RequireClass<HTarget>(GetCurrentSystem().GetObject(kStore)); }

HReport& GetReport(uint32_t report_id) {
  return RequireClass<HReport>(HReportLogic::FindReport(report_id));
}

void VisitReports(const std::function<void(HReport&)>& visit) {
  HMapWalk walk(dynamic_cast<HTreeSet*>(GetRoot().GetObject(kReports)));
  while (HObject* object = walk.Next()) {
    HReport& report = RequireClass<HReport>(object);
    visit(report);
    // Unloading after each visit keeps a long walk from holding all reports in memory. For that
    // reason `visit` must not keep the reference, or pointers into the report, after it returns.
    report.Unload();
  }
}

bool IdList::Contains(uint32_t id) const {
  // A missing list counts as an empty one and is not created by asking.
  const HVector* ids = AsVector(owner_.GetObject(name_));
  return ids && ids->Contains(id);
}

bool IdList::Add(uint32_t id) { return AddOnce(GetOrCreateValues(owner_, name_), id); }

bool IdList::Remove(uint32_t id) {
  // Asked first, because GetOrCreateValues would make a list just to remove nothing from it.
  if (!Contains(id)) return false;
  GetOrCreateValues(owner_, name_).Remove(id);
  return true;
}

void IdList::Assign(std::span<const uint32_t> ids) {
  HVector& list = GetOrCreateValues(owner_, name_);
  // The list is emptied before `ids` is read, so the span must not view the list's own storage;
  // the vector from Get is separate and will do. Repeated ids are stored once: 5, 7, 5 becomes 5,
  // 7.
  list.RemoveAll();
  for (const uint32_t id : ids) AddOnce(list, id);
}

std::vector<uint32_t> KeepUsers(std::vector<uint32_t> ids) {
  // Filters the function's own copy and keeps the order of the remaining ids.
  std::erase_if(ids, [](uint32_t id) { return !users::FindUser(id); });
  return ids;
}

Stamp Stamp::Read(HObject& object, const StampKeys& keys) {
  return {notify::GetPerson(object, keys.id, keys.name), object.GetProperty(keys.time)};
}

void Stamp::Write(HObject& object, const StampKeys& keys) const {
  object.SetProperty(keys.id, person.id);
  // The name is stored beside the id, as it was at the time of writing.
  object.SetProperty(keys.name, person.name);
  object.SetProperty(keys.time, time);
}

}  // namespace reports
