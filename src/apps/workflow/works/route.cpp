#include "apps/workflow/works/route.h"

#include <algorithm>

#include "apps/workflow/store.h"
#include "apps/workflow/works/work.h"
#include "objectdb/trees/time_maps.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

bool HasActed(HObject* member) { return HasValue(*member, kResult); }

bool HasResult(const std::vector<HObject*>& members, const char* result) {
  return std::ranges::any_of(
      members, [result](HObject* member) { return HasText(*member, kResult, result); });
}

bool IsOpenOlderStep(HObject& step) {
  return !step.GetObject(kMembers) && HasValue(step, "UID") && !HasValue(step, kResult);
}

bool WaitsFor(HObject& member, uint32_t user_id) {
  if (!ListOpenChanges(member, user_id).empty()) return true;
  if (GetUserId(member) != user_id) return false;
  return !HasActed(&member) || (HasValue(member, "AgentUID") && !HasValue(member, "ConfirmAgent"));
}

// Whether the members of later steps may act. Unlike IsPassed, a group that has only confirmed lets
// nobody go on.
bool OpensNextStep(HObject& step) {
  const std::vector<HObject*> users = ListUsersOf(step);
  if (HasResult(users, kRejects)) return false;
  if (IsPassedOver(step)) return true;
  return GetKind(step) == StepKind::kGroup ? HasResult(users, kApproves)
                                           : std::ranges::all_of(users, HasActed);
}

// Why a member who has not acted yet can only confirm, by the kind of his step.
AllowedAction GetActionOfOpenMember(HObject& work, HObject& step) {
  if (HasFlag(work, kCanceled)) return AllowedAction::kConfirm;
  const bool is_rejected = HasText(work, kStatus, kRejected);
  const bool is_decided = HasFlag(work, kDecision);
  const auto judge_unless = [](bool is_settled) {
    return is_settled ? AllowedAction::kConfirm : AllowedAction::kJudge;
  };
  switch (GetKind(step)) {
    case StepKind::kSerial:
      return judge_unless(is_rejected || is_decided || HasFlag(work, kSentBack));
    case StepKind::kParallel:
      return is_decided ? AllowedAction::kNothing
                        : judge_unless(is_rejected || HasFlag(work, kSentBack));
    case StepKind::kGroup:
      return judge_unless(is_rejected || is_decided || HasValue(step, kResult));
    case StepKind::kConfirm:
      return AllowedAction::kConfirm;
    default:
      return AllowedAction::kNothing;
  }
}

const char* DeriveStatus(HObject& work) {
  bool is_decided = false;
  for (HObject* step : ListMembers(work.GetObject(kRoute))) {
    const std::vector<HObject*> users = ListUsersOf(*step);
    if (HasResult(users, kRejects)) return kRejected;
    if (HasResult(users, kSendsBack)) return kRunning;
    if (!IsPassed(*step)) return is_decided ? kDecided : kRunning;
    is_decided |= HasFlag(*step, kDecision) && HasResult(users, kApproves);
  }
  return kCompleted;
}

std::vector<HObject*> ListCurrentUsers(HObject& work) {
  HObject* step = WorkFlowFindCurrentStep(WorkFlowGetTitles(work));
  return step ? ListUsersOf(*step) : std::vector<HObject*>();
}

}  // namespace

namespace workflow {

StepKind GetKind(HObject& step) {
  return static_cast<StepKind>(step.GetProperty(kStepKind).GetLong());
}

std::vector<HObject*> ListUsersOf(HObject& step) {
  std::vector<HObject*> members = ListMembers(step.GetObject(kMembers));
  const auto is_place = [](HObject* member) { return GetUserId(*member) == 0; };
  members.erase(std::ranges::find_if(members, is_place), members.end());
  return members;
}

bool IsPassedOver(HObject& step) {
  return ListUsersOf(step).size() < ListMembers(step.GetObject(kMembers)).size();
}

bool IsPassed(HObject& step) {
  if (IsPassedOver(step)) return true;
  const std::vector<HObject*> users = ListUsersOf(step);
  if (users.empty() || HasResult(users, kRejects)) return false;
  return std::ranges::all_of(users, HasActed) ||
         (GetKind(step) == StepKind::kGroup && HasResult(users, kApproves));
}

std::vector<HObject*> ListChanges(HObject& work) {
  std::vector<HObject*> changes;
  auto* map = dynamic_cast<HTimeStampMap*>(AsTarget(&work)->GetRelation(kChangedMembers));
  if (!map) return changes;
  HTimeStampMap::Cursor cursor(*map);
  for (cursor.SeekStart(false); const HTimeStampItem* item = cursor.Get(); cursor.Move(false)) {
    if (HObject* change = map->GetItemObject(*item)) changes.push_back(change);
  }
  return changes;
}

std::vector<HObject*> ListOpenChanges(HObject& member, uint32_t user_id) {
  std::vector<HObject*> changes = ListMembers(member.GetObject(kHistories));
  std::erase_if(changes, [user_id](HObject* change) {
    return GetUserId(*change) != user_id || HasFlag(*change, kChangeConfirmed);
  });
  return changes;
}

void GiveOlderStepsMembers(HCollection& route) {
  for (HObject* step : ListMembers(&route)) {
    if (!HasValue(*step, "UID") || !ListMembers(step->GetObject(kMembers)).empty()) continue;
    HObject& member = AddMember(GetOrCreateList(*step, kMembers));
    CopyProperties(member, *step, {"UID", "User", kResult, "TimeStamp", "Comment"});
    WorkFlowEvaluateStep(*step);
  }
}

std::vector<uint32_t> ListUsersOnRoute(HObject& work) {
  std::vector<uint32_t> ids;
  for (HObject* step : ListMembers(work.GetObject(kRoute))) {
    for (HObject* member : ListMembers(step->GetObject(kMembers)))
      ids.push_back(GetUserId(*member));
  }
  for (HObject* change : ListChanges(work)) ids.push_back(GetUserId(*change));
  std::erase(ids, 0);
  return ids;
}

bool NeedsUser(HObject& work, uint32_t user_id) {
  const bool is_running = HasText(work, kStatus, kRunning) || HasText(work, kStatus, kDecided);
  if (!is_running || HasFlag(work, kSentBack)) return false;
  const auto is_needed = [user_id](HObject* member) {
    return GetUserId(*member) == user_id && !HasActed(member);
  };
  return std::ranges::any_of(ListMembers(work.GetObject(kRoute)), [&](HObject* step) {
    return !IsPassed(*step) && std::ranges::any_of(ListUsersOf(*step), is_needed);
  });
}

}  // namespace workflow

HObject* WorkFlowFindPendingStep(HCollection& route, uint32_t user_id) {
  const auto waits = [user_id](HObject* member) { return WaitsFor(*member, user_id); };
  for (HObject* step : ListMembers(&route)) {
    if (IsOpenOlderStep(*step) || std::ranges::any_of(ListUsersOf(*step), waits)) return step;
    if (!OpensNextStep(*step)) break;
  }
  return nullptr;
}

HObject* WorkFlowFindCurrentStep(HCollection& route) {
  for (HObject* step : ListMembers(&route)) {
    if (!IsPassed(*step) || HasFlag(*step, kCanceled)) return step;
  }
  return nullptr;
}

AllowedAction WorkFlowGetAllowedAction(HObject& work, HObject& step, uint32_t user_id) {
  for (HObject* member : ListUsersOf(step)) {
    if (!ListOpenChanges(*member, user_id).empty()) return AllowedAction::kConfirm;
    if (GetUserId(*member) != user_id) continue;
    return HasActed(member) ? AllowedAction::kNothing : GetActionOfOpenMember(work, step);
  }
  return AllowedAction::kNothing;
}

StepOutcome WorkFlowEvaluateStep(HObject& step) {
  StepOutcome outcome;
  for (HObject* member : ListUsersOf(step)) {
    outcome.is_rejected = HasText(*member, kResult, kRejects);
    outcome.is_sent_back = HasText(*member, kResult, kSendsBack);
    outcome.is_next = GetKind(step) == StepKind::kGroup && HasText(*member, kResult, kApproves);
    outcome.is_done &= HasActed(member);
    if (outcome.is_rejected || outcome.is_sent_back || outcome.is_next) break;
  }
  outcome.is_done |= outcome.is_rejected || outcome.is_next || IsPassedOver(step);
  outcome.is_done &= !outcome.is_sent_back;
  if (outcome.is_done || outcome.is_sent_back) {
    step.SetProperty(kResult, outcome.is_next ? "Next" : outcome.is_done ? "Done" : kSendsBack);
  }
  return outcome;
}

const char* WorkFlowUpdateStatus(HObject& work) {
  if (HasFlag(work, kCanceled)) return kWithdrawn;
  const char* status = DeriveStatus(work);
  work.SetProperty(kStatus, status);
  return status;
}

Concern WorkFlowGetCurrentMember(uint32_t work_id, uint32_t step_id, uint32_t user_id) {
  RequireLoginUser();
  HObject& step = Require(FindMember(&WorkFlowGetTitles(WorkFlowGetWork(work_id)), step_id));
  for (HObject* member : ListMembers(step.GetObject(kMembers))) {
    const uint32_t id = member->GetOID();
    if (GetUserId(*member) == 0) continue;
    if (GetUserId(*member) == user_id) {
      if (HasActed(member)) return {.member_id = id};
      if (HasValue(*member, "ConfirmAgent")) return {.member_id = id, .is_confirmed = true};
    }
    if (!ListOpenChanges(*member, user_id).empty()) return {.member_id = id, .is_changed = true};
  }
  return {};
}

bool WorkFlowStepsContainUser(uint32_t work_id, uint32_t user_id, WorkFlowSteps steps) {
  const auto is_user = [user_id](HObject* member) { return GetUserId(*member) == user_id; };
  for (HObject* step : ListMembers(&WorkFlowGetTitles(WorkFlowGetWork(work_id)))) {
    const std::vector<HObject*> users = ListUsersOf(*step);
    if (std::ranges::any_of(users, is_user)) return true;
    if (steps == WorkFlowSteps::kAll || IsPassedOver(*step)) continue;
    if (HasResult(users, kRejects) || !HasValue(*step, kResult)) break;
  }
  return false;
}

HString WorkFlowGetWaitingText(uint32_t work_id, int32_t most_names) {
  HObject& work = WorkFlowGetWork(work_id);
  if (HasFlag(work, kDecision) || HasText(work, kStatus, kWithdrawn)) {
    return work.GetProperty("DecisionUser").GetString();
  }
  if (HasText(work, kStatus, kRejected)) return work.GetProperty("LastUser").GetString();
  HString text;
  int32_t count = 0;
  for (HObject* member : ListCurrentUsers(work)) {
    if (HasActed(member) || !HasValue(*member, "User")) continue;
    if (++count > most_names) return text + "...";
    if (count > 1) text += ", ";
    text += member->GetProperty("User").GetString();
  }
  return text;
}

bool WorkFlowIsLoginUserConcerned(uint32_t work_id) {
  const uint32_t user_id = RequireLoginUserId();
  HObject& work = WorkFlowGetWork(work_id);
  if (HasText(work, kStatus, kWithdrawn)) return GetUserId(work) == user_id;
  if (HasFlag(work, kDecision)) {
    for (HObject* step : ListMembers(work.GetObject(kRoute))) {
      if (!HasFlag(*step, kDecision)) continue;
      const std::vector<HObject*> members = ListMembers(step->GetObject(kMembers));
      return !members.empty() && GetUserId(*members.front()) == user_id;
    }
    return false;
  }
  std::vector<HObject*> users = ListCurrentUsers(work);
  for (HObject* member : users) {
    if (HasText(*member, kResult, kRejects)) return GetUserId(*member) == user_id;
  }
  std::erase_if(users, HasActed);
  return users.size() == 1 && GetUserId(*users.front()) == user_id;
}
