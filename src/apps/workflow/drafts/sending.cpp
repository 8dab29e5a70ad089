/*
 * Turns the draft that the logged-in user is composing into a new work, into the new content of a
 * work that was sent back, or into a saved draft. Sending and resending first let PrepareDraft
 * check and tidy the draft, then fill the work by WorkFlowCopyWorkContents, start its route and
 * end the draft. Attachments move out of the draft instead of being copied, so once the contents
 * are copied the draft is spent and has to be discarded.
 */
#include "apps/workflow/drafts/sending.h"

#include <algorithm>

#include "apps/notify/stamps.h"
#include "apps/users/membership.h"
#include "apps/workflow/drafts/attachments.h"
#include "apps/workflow/drafts/draft.h"
#include "apps/workflow/errors.h"
#include "apps/workflow/forms/steps.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/boxes.h"
#include "apps/workflow/works/delivery.h"
#include "foundation/error_codes.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

// Makes the target's list of that name match the source's. An element stays when its `find` names
// it for one of the source; `fill` sees each with its source.
void Mirror(HObject& target, HObject& source, const char* name, const auto& find,
            const auto& fill) {
  // What the source does not claim is removed at the end, and moving each claimed element to the
  // tail gives the source's order. With A, B, C in the target and a source that continues C and
  // then A, the list ends as C, A.
  HCollection& list = GetOrCreateList(target, name);
  std::vector<HObject*> left_over = ListMembers(&list);
  for (HObject* original : ListMembers(source.GetObject(name))) {
    HObject* copy = find(list, *original);
    // Nothing is erased when `find` answers null or an element that an earlier original has
    // claimed already. Both cases get a new element, so two originals never share one.
    if (!std::erase(left_over, copy)) copy = &AddMember(GetOrCreateList(target, name));
    list.MoveToTail(copy->GetOID());
    fill(*copy, *original);
  }
  for (HObject* element : left_over) list.Remove(element);
}

void CopyStep(HObject& step, HObject& source) {
  CopyProperties(step, source, {"Name", "TID", kDecision, kStepKind, kForcesDefaults});
  // The step is to be decided anew, so its old result must not outlast the copying. Results of
  // members who stay are not touched here.
  step.RemoveProperty(kResult);
  const auto find = [](HCollection& members, HObject& original) {
    // A user who has come back to his first place does not keep the one that he got in between.
    HObject* member = WorkFlowFindByValue(&members, "UID", original.GetProperty("UID"));
    // If user 7 is member 12 of the target, a "srcMID" of 0 or 12 keeps that member, while 15
    // makes a new one.
    const uint32_t continued = original.GetProperty("srcMID").GetDWord();
    return member && (continued == 0 || continued == member->GetOID()) ? member : nullptr;
  };
  Mirror(step, source, kMembers, find, [](HObject& member, HObject& original) {
    CopyProperties(member, original, {"UID", "User", kNamedByApplicant});
  });
}

// A route would wait for a deleted user for ever; and users beside a place without one would get a
// work that has gone on without them.
void TidyStep(HObject& step) {
  // A place without a user drives out everybody else: of users 5, 0 and 8 only the 0 stays.
  // Without such a place only members whose user is gone are dropped. The loop runs over a list
  // made beforehand, so removing does not disturb it.
  HCollection& members = GetOrCreateList(step, kMembers);
  const HObject* place = WorkFlowFindByValue(&members, "UID", 0);
  for (HObject* member : ListMembers(&members)) {
    if (place ? member != place : !users::FindUser(GetUserId(*member))) members.Remove(member);
  }
  // A step that has lost everybody becomes one that is passed over, unless it decides or forces
  // its defaults; then the sending fails.
  if (!members.IsEmpty()) return;
  if (HasFlag(step, kDecision)) throw HWorkFlowException(kErrorNoDecider);
  if (HasFlag(step, kForcesDefaults)) throw HWorkFlowException(kErrorStepWithoutMember);
  AddMember(step, 0, kPassedOverText);
}

// Answers its form.
HObject& PrepareDraft(HObject& draft) {
  // TidyStep comes last because it alone changes the draft; a refusal by the checks before it
  // leaves the draft's route as it was. It can still throw itself, when a deciding step has only
  // deleted users.
  WorkFlowCheckDraftRoute();
  HObject& form = GetOfferedForm(draft.GetProperty("FID").GetDWord());
  CheckSubject(form, draft.GetProperty("Subject"));
  CheckItemValues(draft);
  for (HObject* step : ListMembers(draft.GetObject(kRoute))) TidyStep(*step);
  return form;
}

// Needs a tidied route: back() must find a member in the deciding step, and TidyStep throws when
// there is none. The decider and the status are set before anything is delivered.
void StartRoute(HObject& work) {
  for (HObject* step : ListMembers(work.GetObject(kRoute))) {
    if (HasFlag(*step, kDecision))
      NameDecider(work, *ListMembers(step->GetObject(kMembers)).back());
  }
  work.SetProperty(kStatus, kRunning);
  WorkFlowDeliverPending(work);
}

// Their lists would else show a work that they can neither open nor take off.
void TakeFromFormerMembers(HObject& work, const std::vector<uint32_t>& earlier_users) {
  // The caller has to list the earlier users before the route is copied, as the copying removes
  // those who left it.
  for (const uint32_t id : earlier_users) {
    if (TakesPart(work, id)) continue;
    if (HCollection* received = FindBoxOf(id, Box::kReceived)) received->Remove(&work);
  }
}

void RemoveFilesTakenOut(HObject& work, HObject& draft) {
  // No list means that all general attachments stay; an empty list removes them all. This goes
  // before the copying, since the draft's own attachments would afterwards be measured against the
  // list too.
  HObject* kept = draft.GetObject(kKeptFiles);
  if (!kept) return;
  for (const uint32_t id : ListGeneralAttachments(work)) {
    if (!HasId(ListIds(kept), id)) WorkFlowRemoveAttachment(work, id);
  }
}

// The saved draft goes first, because its id "wDID" is read from the draft that is then discarded.
void EndDraft() {
  WorkFlowRemoveDraftWork(WorkFlowGetDraft().GetProperty("wDID").GetDWord());
  WorkFlowDiscardDraftWork();
}

HObject& NewWork(HCollection& set, const char* store) {
  HPersist* work = NewObjectInDatabase(HWorkFlowWork::kClassName, store);
  if (!set.Add(work)) throw HServerException(kErrorCannotMakeObject);
  return *work;
}

}  // namespace

// Everything that may refuse the draft comes before NewWork, so a refused draft leaves no
// half-made work behind and uses up no serial number.
uint32_t WorkFlowSendWork() {
  const uint32_t user_id = RequireLoginUserId();
  HObject& draft = WorkFlowGetDraftWork();
  WorkFlowCheckWorkLimit();
  HObject& form = PrepareDraft(draft);
  HObject& work = NewWork(WorkFlowGetCollection(), "WorkFlow");
  WorkFlowCopyWorkContents(work, draft, WorkFlowContents::kRoute);

  HObject& root = WorkFlowGetRoot();
  // The root holds the number given last: with 41 there, both the root and this work get 42.
  root.SetPropertyLong("SerialNo", root.GetProperty("SerialNo").GetLong() + 1);
  CopyProperties(work, root, {"SerialNo"});
  AddToBox(WorkFlowGetWorkBox(user_id), Box::kSent, work);
  if (!GetWorksOf(form).Add(&work)) throw HServerException(kErrorCannotMakeObject);
  StartRoute(work);
  EndDraft();
  return work.GetOID();
}

void WorkFlowResendWork() {
  RequireLoginUser();
  HObject& draft = WorkFlowGetDraftWork();
  HObject& work = WorkFlowGetWork(draft.GetProperty("WID").GetDWord());
  RequireApplicant(work);
  // The flag is taken away below, so the same return cannot be answered twice.
  if (!HasFlag(work, kSentBack)) throw HWorkFlowException(kErrorNotNow);
  PrepareDraft(draft);
  const std::vector<uint32_t> earlier_users = ListUsersOnRoute(work);
  RemoveFilesTakenOut(work, draft);
  WorkFlowCopyWorkContents(work, draft, WorkFlowContents::kRoute);
  TakeFromFormerMembers(work, earlier_users);

  // A member who is back on the route could else do nothing but confirm that he once left it.
  for (HObject* change : ListChanges(work)) change->SetPropertyLong(kChangeConfirmed, 1);
  TakeFromApplicant(work);
  work.RemoveProperty(kSentBack);
  work.SetPropertyLong(kResent, 1);
  StartRoute(work);
  EndDraft();
}

uint32_t WorkFlowSaveDraftWork() {
  HCollection& all_saved = WorkFlowGetDraftWorks();
  HObject& draft = WorkFlowGetDraftWork();
  // Called only for what it raises: a draft of a withdrawn form is not saved.
  GetOfferedForm(draft.GetProperty("FID").GetDWord());
  const uint32_t saved_id = WorkFlowGetDraft().GetProperty("wDID").GetDWord();
  HObject& saved =
      saved_id ? Require(FindMember(&all_saved, saved_id)) : NewWork(all_saved, "Personal");
  // A draft saved before is overwritten under its old id. Its files go while it still lists them,
  // as clearing its objects takes the list away.
  WorkFlowRemoveWorkFiles(saved);
  saved.RemoveAllProperties();
  AsTarget(&saved)->RemoveAllObjects();
  WorkFlowCopyWorkContents(saved, draft, WorkFlowContents::kValues);
  saved.SetPropertyLong("DraftWork", 1);
  // EndDraft would be wrong here, since it also removes the saved draft that "wDID" names, which
  // may be the one just written.
  WorkFlowDiscardDraftWork();
  return saved.GetOID();
}

void WorkFlowCheckDraftRoute() {
  RequireLoginUser();
  for (HObject* step : ListMembers(&WorkFlowGetTitles(WorkFlowGetDraftWork()))) {
    const std::vector<HObject*> members = ListMembers(step->GetObject(kMembers));
    const auto is_nobody = [](HObject* member) { return !HasValue(*member, "UID"); };
    // One member without a "UID" is enough to refuse the whole step, even beside others who have
    // one.
    if (members.empty() || std::ranges::any_of(members, is_nobody)) {
      throw HWorkFlowException(kErrorStepWithoutMember);
    }
    if (HasFlag(*step, kDecision) && IsPassedOver(*step)) throw HWorkFlowException(kErrorNoDecider);
  }
}

void WorkFlowRemoveDraftWork(uint32_t saved_id) {
  HCollection& all_saved = WorkFlowGetDraftWorks();
  HObject* saved = all_saved.GetByOID(saved_id);
  if (!saved) return;
  WorkFlowRemoveWorkFiles(*saved);
  all_saved.RemoveByOID(saved_id);
}

void WorkFlowCopyWorkContents(HObject& target, HObject& source, WorkFlowContents contents) {
  // The old item attachments go before the items that refer to them. General ones of the target
  // are not touched.
  for (const uint32_t id : ListItemAttachments(target)) WorkFlowRemoveAttachment(target, id);
  GetOrCreateList(target, kItems).RemoveAll();
  for (HObject* item : ListMembers(source.GetObject(kItems))) {
    WorkFlowCopyWorkItem(AddMember(GetOrCreateList(target, kItems)), *item, target, source);
  }
  for (const uint32_t id : ListGeneralAttachments(source))
    WorkFlowMoveAttachment(target, source, id);

  if (contents == WorkFlowContents::kRoute) {
    const auto find = [](HCollection& route, HObject& step) {
      // "srcTID" is the id of the target's step that this one continues. A step that continues
      // none of them is made anew.
      return route.GetByOID(step.GetProperty("srcTID").GetDWord());
    };
    Mirror(target, source, kRoute, find, CopyStep);
  }
  CopyProperties(target, source, {"Name", "UID", "User", "Subject", "FID", "FileItem"});
  // Both times are those of the copying; the source's are not taken over.
  target.SetProperty("TimeStamp", notify::GetNow());
  target.SetProperty("Version", notify::GetNow());
}
