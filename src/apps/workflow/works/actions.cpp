#include "apps/workflow/works/actions.h"

#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/reading.h"
#include "apps/notify/notifications/registry.h"
#include "apps/workflow/errors.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/boxes.h"
#include "apps/workflow/works/delivery.h"
#include "apps/workflow/works/route.h"
#include "foundation/exception.h"
#include "foundation/values/by_enum.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

constexpr char kModule[] = "Workflow";

constexpr ByEnum<Action, const char*> kResults({
    {Action::kApprove, kApproves},
    {Action::kReject, kRejects},
    {Action::kSendBack, kSendsBack},
    {Action::kConfirm, kConfirms},
});

// One action, on its way through a step's members.
struct Deed {
  Action action;
  const HValue& comment;
  uint32_t user_id;
  bool is_by_agent;
};

bool ConfirmsClosedMatter(HObject& work, const ClosedMatters& seen) {
  return HasFlag(work, kSentBack) || (HasFlag(work, kResent) && seen.resent) ||
         (HasText(work, kStatus, kRejected) && seen.rejected) ||
         (HasText(work, kStatus, kWithdrawn) && seen.withdrawn);
}

void ClearAway(HObject& work, uint32_t user_id) {
  HObject& boxes = WorkFlowGetWorkBox(user_id);
  WorkFlowClearCurrentType(work, user_id);
  RequireBox(boxes, Box::kHandle).Remove(&work);
  RequireBox(boxes, Box::kReceived).Remove(&work);
  RemoveWorkflowNotifications(work.GetOID());
}

void WriteResult(HObject& member, const Deed& deed, AllowedAction allowed) {
  const bool is_confirmation = deed.action == Action::kConfirm;
  if (allowed != (is_confirmation ? AllowedAction::kConfirm : AllowedAction::kJudge)) {
    throw HWorkFlowException(kErrorNotNow);
  }
  if (deed.is_by_agent) {
    HObject& agent = RequireLoginUser();
    member.SetPropertyDWord("AgentUID", agent.GetOID());
    member.SetProperty("AgentUser", agent.GetProperty("Name"));
  }
  member.SetProperty("TimeStamp", notify::GetNow());
  member.SetProperty(kResult, kResults[deed.action]);
  member.SetProperty("Comment", deed.comment);
}

// He takes note of what was done on his behalf, or of having been replaced. He judges nothing.
void TakeNote(HObject& member, const Deed& deed) {
  const bool is_himself = GetUserId(member) == deed.user_id;
  if (is_himself && !HasValue(member, "AgentUID")) throw HWorkFlowException(kErrorAlreadyHandled);
  const std::vector<HObject*> changes = ListOpenChanges(member, deed.user_id);
  if ((is_himself || !changes.empty()) && deed.action != Action::kConfirm) {
    throw HWorkFlowException(kErrorNotNow);
  }
  if (is_himself) member.SetPropertyLong("ConfirmAgent", 1);
  for (HObject* change : changes) change->SetPropertyLong(kChangeConfirmed, 1);
}

void ActAtStep(HObject& work, HObject& step, const Deed& deed) {
  const AllowedAction allowed = WorkFlowGetAllowedAction(work, step, deed.user_id);
  for (HObject* member : ListUsersOf(step)) {
    if (GetUserId(*member) == deed.user_id && !HasValue(*member, kResult)) {
      WriteResult(*member, deed, allowed);
    } else if (!deed.is_by_agent) {
      TakeNote(*member, deed);
    }
  }
}

// The member begins anew, and his result is kept among the earlier ones.
void SetResultAside(HObject& member) {
  HObject& earlier = AddMember(GetOrCreateList(member, "ResultHistories"));
  member.CopyPropertiesTo(&earlier);
  member.RemoveAllProperties();
  CopyProperties(member, earlier, {"UID", "User", kNamedByApplicant});
  if (HasText(earlier, kResult, kSendsBack)) member.SetPropertyLong("ExecuteSentBack", 1);
}

void SendBack(HObject& work) {
  work.RemoveProperty(kResent);
  work.SetPropertyLong(kSentBack, 1);
  for (HObject* step : ListMembers(work.GetObject(kRoute))) {
    for (HObject* member : ListUsersOf(*step)) {
      if (HasValue(*member, kResult)) SetResultAside(*member);
    }
  }
  WorkFlowSetAllCurrentTypes(work, Handling::kConfirm);
  WorkFlowDeliverToHandleBox(work, GetUserId(work), Handling::kCorrect);
}

// The applicant hears of the first result only. True when this action has decided the work.
bool ReportResult(HObject& work, Action action) {
  const bool is_decided = HasText(work, kStatus, kDecided) || HasText(work, kStatus, kCompleted);
  if (HasFlag(work, kDecision) || !(is_decided || action == Action::kReject)) return false;
  if (is_decided) work.SetPropertyLong(kDecision, 1);
  AddToBox(WorkFlowGetWorkBox(GetUserId(work)), Box::kVerify, work);
  return is_decided;
}

void RecordInHistory(HObject& work, Action action, bool has_decided) {
  HNoticeHistory* entry =
      AddNoticeHistory("WorkFlow", {.id = work.GetOID(), .time = notify::GetNow()});
  if (!entry) return;
  entry->SetProperty("WID", work.GetOID());
  entry->SetProperty(kResult, kResults[action]);
  if (has_decided && action == Action::kApprove) entry->SetProperty(kDecision, 1);
}

// They go into the history with what was done.
void ReadNotifications(uint32_t work_id, uint32_t step_id, Action action) {
  for (const uint32_t id : FindNotifications(kModule, work_id, step_id)) {
    GetNotificationList().GetByOID(id)->SetProperty(kResult, kResults[action]);
  }
  ReadMentionNotifications(kModule, work_id, step_id);
}

}  // namespace

void WorkFlowHandleWork(uint32_t work_id, Action action, const HValue& comment, uint32_t acting_for,
                        const ClosedMatters& seen) {
  HObject& login_user = RequireLoginUser();
  const uint32_t user_id = acting_for ? acting_for : login_user.GetOID();
  HObject& work = WorkFlowGetWork(work_id);
  if (action == Action::kConfirm && ConfirmsClosedMatter(work, seen))
    return ClearAway(work, user_id);

  HCollection& route = WorkFlowGetTitles(work);
  // First, since an open step without members passes for anybody's.
  GiveOlderStepsMembers(route);
  HObject* step = WorkFlowFindPendingStep(route, user_id);
  if (!step) throw HWorkFlowException(kErrorNotNow);
  ActAtStep(work, *step, {action, comment, user_id, acting_for != 0});
  if (!acting_for) GetBox(WorkFlowGetWorkBox(user_id), Box::kHandle).Remove(&work);
  WorkFlowClearCurrentType(work, user_id);
  work.SetProperty("Version", notify::GetNow());

  const StepOutcome outcome = WorkFlowEvaluateStep(*step);
  WorkFlowUpdateStatus(work);
  if (action == Action::kSendBack) {
    SendBack(work);
  } else {
    WorkFlowDeliverPending(work);
  }
  if (action == Action::kReject) {
    work.SetProperty("LastUser", login_user.GetProperty("Name"));
    WorkFlowSetAllCurrentTypes(work, Handling::kConfirm);
  }
  const bool has_decided = outcome.is_done && ReportResult(work, action);
  RecordInHistory(work, action, has_decided);
  ReadNotifications(work_id, step->GetOID(), action);
}

void WorkFlowCancelWork(uint32_t work_id, const HValue& comment) {
  HObject& user = RequireLoginUser();
  HObject& work = WorkFlowGetWork(work_id);
  RequireApplicant(work);
  if (!HasText(work, kStatus, kRunning)) throw HWorkFlowException(kErrorNotNow);

  if (HObject* step = WorkFlowFindCurrentStep(WorkFlowGetTitles(work))) {
    step->SetPropertyLong(kCanceled, 1);
  }
  work.SetProperty(kStatus, kWithdrawn);
  work.SetPropertyLong(kCanceled, 1);
  work.SetProperty("CancelTimeStamp", notify::GetNow());
  work.SetPropertyDWord("CancelUID", user.GetOID());
  work.SetProperty("CancelUser", user.GetProperty("Name"));
  work.SetProperty("CancelComment", comment);
  work.SetProperty("Version", notify::GetNow());
  if (HasFlag(work, kSentBack)) TakeFromApplicant(work);
  work.RemoveProperty(kSentBack);
  work.RemoveProperty(kResent);
  WorkFlowSetAllCurrentTypes(work, Handling::kConfirm);
}
