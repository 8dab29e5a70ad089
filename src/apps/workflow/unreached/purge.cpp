#include "apps/workflow/unreached/purge.h"

#include <vector>

#include "apps/workflow/drafts/attachments.h"
#include "apps/workflow/errors.h"
#include "apps/workflow/forms/forms.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/work.h"
#include "foundation/error_codes.h"
#include "foundation/page_state.h"
#include "objectdb/stores/database_manager.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

constexpr size_t kMostWorks = 9999;
constexpr size_t kWorksPerCommit = 101;

// All purges of a page share them.
struct Deadlines {
  int64_t scan = int64_t{CurrentTimeStamp()} + 10;
  int64_t removal = int64_t{CurrentTimeStamp()} + 60;
};

struct OldWorks {
  std::vector<uint32_t> ids;
  bool is_truncated = false;
};

HObject* FindWorksOf(uint32_t form_id) {
  if (form_id == kWorkFlowAllForms) return WorkFlowGetRoot().GetObject("Collection");
  HCollection* forms = WorkFlowFindForms();
  if (!forms) throw HServerException(kErrorObjectMissing);
  HTarget* form = AsTarget(forms->GetByOID(form_id));
  return form ? form->GetRelation(kWorks) : nullptr;
}

OldWorks FindOldWorks(uint32_t form_id, const HDate& limit) {
  const Deadlines& deadlines = GetPageState<Deadlines>();
  OldWorks old;
  VisitWorks(FindWorksOf(form_id), Order::kOldestFirst, [&](HObject& work) {
    if (!HasValue(work, kStatus)) return true;
    old.is_truncated = old.ids.size() == kMostWorks || CurrentTimeStamp() > deadlines.scan;
    const HDateTime sent = work.GetProperty("TimeStamp").GetDateTime();
    if (old.is_truncated || (sent.IsValid() && sent.date >= limit)) return false;
    old.ids.push_back(work.GetOID());
    return true;
  });
  return old;
}

void PurgeFormIfUnused(HObject* form) {
  if (form && HasFlag(*form, kFormWithdrawn) && GetWorksOf(*form).IsEmpty()) {
    WorkFlowGetForms().Remove(form);
  }
}

}  // namespace

void WorkFlowRemoveWork(uint32_t work_id, const WorkFlowRemoval& removal) {
  if (removal.checks_login) RequireLoginUser();
  if (removal.checks_manager) RequireManager();
  HObject* work = WorkFlowGetCollection().GetByOID(work_id);
  if (!work) return;
  const uint32_t form_id = work->GetProperty("FID").GetDWord();
  WorkFlowRemoveWorkFiles(*work);
  WorkFlowGetCollection().RemoveByOID(work_id);
  if (removal.purges_form) PurgeFormIfUnused(WorkFlowGetForms().GetByOID(form_id));
}

WorkFlowPurge WorkFlowPurgeWorks(uint32_t form_id, const HValue& limit_date) {
  if (form_id == 0) throw HWorkFlowException(kErrorNoFormChosen);
  if (limit_date.IsEmpty()) throw HServerException(kErrorBlankText);
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  system.SetStoreMode("WorkFlow", HDatabaseEntry::kWrite);

  auto [ids, is_truncated] = FindOldWorks(form_id, limit_date.GetDate());
  for (size_t done = 0; done < ids.size();) {
    WorkFlowRemoveWork(ids[done++]);
    if (CurrentTimeStamp() > GetPageState<Deadlines>().removal) {
      is_truncated = true;
      break;
    }
    if (done % kWorksPerCommit == 0) system.CommitAndClose();
  }
  for (HObject* form : ListMembers(WorkFlowFindForms())) {
    if (form_id == kWorkFlowAllForms || form->GetOID() == form_id) PurgeFormIfUnused(form);
  }
  return is_truncated ? WorkFlowPurge::kTruncated : WorkFlowPurge::kFinished;
}
