#include "apps/workflow/works/members.h"

#include "apps/notify/stamps.h"
#include "apps/workflow/errors.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/delivery.h"
#include "apps/workflow/works/route.h"
#include "foundation/error_codes.h"
#include "objectdb/trees/time_maps.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

// What a change is about, once it is known that the user may make it.
struct Place {
  HObject& work;
  HObject& step;
  HCollection& members;
  HObject& new_user;
};

Place FindPlace(const WorkFlowMemberChange& change) {
  const uint32_t user_id = RequireLoginUserId();
  if (!WorkFlowIsRouteChangeAllowed()) throw HWorkFlowException(kErrorRouteFixed);
  HObject& work = WorkFlowGetWork(change.work_id);
  // A manager of other folders would else let himself into a work that is closed to him.
  if (GetUserId(work) != user_id && !(WorkFlowIsManager() && MayRead(work))) {
    throw HWorkFlowException(kErrorNotPermitted);
  }
  const bool is_running = HasText(work, kStatus, kRunning) || HasText(work, kStatus, kDecided);
  if (!is_running || HasFlag(work, kSentBack)) throw HWorkFlowException(kErrorNotNow);
  HObject& step = Require(FindMember(&WorkFlowGetTitles(work), change.step_id));
  CheckNewMembers(work, step, {&change.new_user_id, 1});
  return {work, step,
          *AsCollection(GetOrCreateObject(&step, kMembers, HInterfaceKind::kCollection)),
          Require(FindMember(AsCollection(GetUsersObject()), change.new_user_id))};
}

bool IsBehindUs(const Place& place) {
  for (HObject* step : ListMembers(place.work.GetObject(kRoute))) {
    if (!IsPassed(*step)) return false;
    if (step == &place.step) break;
  }
  return true;
}

// Who comes back into a step need not confirm any more that he was taken out of it.
void AdmitNewUser(const Place& place) {
  const uint32_t user_id = place.new_user.GetOID();
  for (HObject* member : ListMembers(&place.members)) {
    if (GetUserId(*member) == user_id) throw HWorkFlowException(kErrorAlreadyMember);
    for (HObject* change : ListOpenChanges(*member, user_id)) {
      change->SetPropertyLong(kChangeConfirmed, 1);
    }
  }
}

void PutIn(const Place& place, HObject& member, const HValue& comment) {
  HObject& user = RequireLoginUser();
  HObject& change = AddMember(GetOrCreateList(member, kHistories));
  change.SetProperty("NewUser", place.new_user.GetProperty("Name"));
  change.SetPropertyDWord("NewUID", place.new_user.GetOID());
  CopyProperties(change, member, {"User", "UID"});
  change.SetProperty("ChangeTS", notify::GetNow());
  change.SetProperty("ChangeName", user.GetProperty("Name"));
  change.SetPropertyDWord("ChangeUID", user.GetOID());
  change.SetPropertyDWord("TitleID", place.step.GetOID());
  change.SetPropertyDWord("MemberID", member.GetOID());
  change.SetProperty("Comment", comment);
  HMap* changes = AsMap(GetOrCreateRelation(&place.work, kChangedMembers, kKeyed,
                                            "AllChangedMembers", HTimeStampRelation::kClassName));
  if (!changes || !changes->Add(notify::GetNow(), &change)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  member.SetPropertyDWord("UID", place.new_user.GetOID());
  member.SetProperty("User", place.new_user.GetProperty("Name"));
  SetFlag(member, kNamedByApplicant,
          HasFlag(place.step, kForcesDefaults) && user.GetOID() == GetUserId(place.work));
}

}  // namespace

void WorkFlowAddStepMember(const WorkFlowMemberChange& change) {
  const Place place = FindPlace(change);
  if (HasValue(place.step, kResult) || IsBehindUs(place)) throw HWorkFlowException(kErrorStepOver);
  AdmitNewUser(place);
  for (HObject* member : ListMembers(&place.members)) {
    if (GetUserId(*member) == 0) place.members.Remove(member);
  }
  PutIn(place, AddMember(GetOrCreateList(place.step, kMembers)), change.comment);
  WorkFlowDeliverPending(place.work);
}

void WorkFlowChangeStepMember(const WorkFlowMemberChange& change, uint32_t member_id) {
  const Place place = FindPlace(change);
  HObject& member = Require(FindMember(&place.members, member_id));
  if (GetUserId(member) == change.new_user_id) return;
  if (GetUserId(member) == 0 || HasValue(member, kResult) || IsBehindUs(place)) {
    throw HWorkFlowException(kErrorStepOver);
  }
  AdmitNewUser(place);
  PutIn(place, member, change.comment);
  if (HasFlag(place.step, kDecision)) NameDecider(place.work, member);
  WorkFlowDeliverPending(place.work);
}
