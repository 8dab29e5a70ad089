#include "apps/workflow/works/delivery.h"

#include "apps/workflow/store.h"
#include "apps/workflow/works/boxes.h"
#include "apps/workflow/works/notices.h"
#include "apps/workflow/works/route.h"
#include "server/stored.h"

using namespace workflow;

namespace {

int32_t GetSerialNumber(HObject& work) { return work.GetProperty("SerialNo").GetLong(); }

// The work has just come in at the end. Most are the newest, so the search begins there too.
void SortIn(HContainerList& box, HObject& work) {
  const std::vector<uint32_t> ids = box.GetOIDs();
  for (size_t place = ids.size() - 1; place > 0; --place) {
    HObject* before = box.GetByOID(ids[place - 1]);
    if (before && GetSerialNumber(*before) <= GetSerialNumber(work)) return;
    box.MoveUp(work.GetOID());
  }
}

void Deliver(HObject& work, uint32_t user_id, Handling handling) {
  WorkFlowDeliverToHandleBox(work, user_id, handling);
  AddToBox(WorkFlowGetWorkBox(user_id), Box::kReceived, work);
}

void DeliverToReplacedMembers(HObject& work, HObject& step) {
  for (HObject* change : ListChanges(work)) {
    const bool is_here = change->GetProperty("TitleID").GetDWord() == step.GetOID();
    if (is_here && !HasFlag(*change, kChangeConfirmed) && GetUserId(*change) != 0) {
      Deliver(work, GetUserId(*change), Handling::kConfirm);
    }
  }
}

}  // namespace

void WorkFlowDeliverPending(HObject& work) {
  for (HObject* step : ListMembers(work.GetObject(kRoute))) {
    std::vector<HObject*> open = ListUsersOf(*step);
    std::erase_if(open, [](HObject* member) { return HasValue(*member, kResult); });
    for (HObject* member : open) Deliver(work, GetUserId(*member), WorkFlowHandleType(*step));
    if (!open.empty()) DeliverToReplacedMembers(work, *step);
    if (!IsPassed(*step) || HasFlag(*step, kCanceled)) return;
  }
}

void WorkFlowDeliverToHandleBox(HObject& work, uint32_t user_id, Handling handling) {
  HObject& boxes = WorkFlowGetWorkBox(user_id);
  const bool is_new = AddToBox(boxes, Box::kHandle, work);
  const bool is_over = HasText(work, kStatus, kWithdrawn) || HasText(work, kStatus, kRejected);
  WorkFlowSetCurrentType(work, user_id, is_over ? Handling::kConfirm : handling);
  if (!is_new) return;
  if (auto* box = dynamic_cast<HContainerList*>(FindBox(boxes, Box::kHandle))) SortIn(*box, work);
  WorkFlowPostAlert(work, user_id);
  WorkFlowForwardMail(work, user_id);
}

Handling WorkFlowHandleType(HObject& step) {
  if (GetKind(step) == StepKind::kConfirm) return Handling::kConfirm;
  return HasFlag(step, kDecision) ? Handling::kDecide : Handling::kApprove;
}

void workflow::TakeFromApplicant(HObject& work) {
  RequireBox(WorkFlowGetWorkBox(GetUserId(work)), Box::kHandle).Remove(&work);
  WorkFlowClearCurrentType(work, GetUserId(work));
}
