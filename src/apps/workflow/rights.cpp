#include "apps/workflow/rights.h"

#include <algorithm>
#include <vector>

#include "apps/users/membership.h"
#include "apps/workflow/errors.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/route.h"
#include "apps/workflow/works/work.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/flag.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

constexpr char kManagers[] = "Managers";

bool IsRestricted() { return HasFlag(WorkFlowGetRoot(), "Authorize"); }

bool IsAmongManagersOf(HObject& holder) {
  const HObject* user = GetCurrentLoginUser();
  const HVector* managers = AsVector(holder.GetObject(kManagers));
  return user && managers && managers->Contains(user->GetOID());
}

HObject* Follow(HObject* object, const char* relation) {
  HTarget* target = AsTarget(object);
  return target ? target->GetRelation(relation) : nullptr;
}

bool ManagesFolderOf(HObject* form) {
  HObject* folder = Follow(form, "Folder");
  return !folder || IsAmongManagersOf(*folder);
}

// Whether the form fixes the people of this step, and the user does not manage that form.
bool IsBoundByForm(HObject& work, HObject& step) {
  if (!HasFlag(step, kForcesDefaults)) return false;
  return !WorkFlowIsManager() ||
         !ManagesFolderOf(WorkFlowGetForms().GetByOID(work.GetProperty("FID").GetDWord()));
}

}  // namespace

bool WorkFlowIsManager() { return !IsRestricted() || IsAmongManagersOf(WorkFlowGetRoot()); }

bool WorkFlowIsFolderManager(uint32_t folder_id) {
  return IsAmongManagersOf(WorkFlowGetFolder(folder_id));
}

bool WorkFlowIsFormManager(uint32_t form_id) { return ManagesFolderOf(&WorkFlowGetForm(form_id)); }

bool WorkFlowIsWorkManager(uint32_t work_id) {
  return ManagesFolderOf(Follow(&WorkFlowGetWork(work_id), "Form"));
}

void WorkFlowSetManagers(WorkFlowManagement management, std::span<const uint32_t> user_ids) {
  const bool is_restricted = management == WorkFlowManagement::kRestricted;
  WorkFlowGetManagers().RemoveAll();
  SetFlag(WorkFlowGetRoot(), "Authorize", is_restricted);
  if (!is_restricted) return;
  for (const uint32_t id : user_ids) AddOnce(WorkFlowGetManagers(), id);
  for (HObject* folder : ListMembers(&WorkFlowGetFolders())) {
    const std::vector<uint32_t> before = ListIds(folder->GetObject(kManagers));
    HVector& managers = GetOrCreateValues(*folder, kManagers);
    managers.RemoveAll();
    for (const uint32_t id : user_ids) {
      if (HasId(before, id)) AddOnce(managers, id);
    }
  }
}

void WorkFlowGrantFolderManagers() {
  std::vector<uint32_t> ids;
  if (IsRestricted()) {
    ids = ListIds(WorkFlowGetRoot().GetObject(kManagers));
  } else {
    for (HObject* user : ListMembers(AsCollection(GetUsersObject()))) ids.push_back(user->GetOID());
  }
  for (HObject* folder : ListMembers(&WorkFlowGetFolders())) {
    for (const uint32_t id : ids) AddOnce(GetOrCreateValues(*folder, kManagers), id);
  }
}

void WorkFlowSetUserFolders(uint32_t user_id, bool is_manager,
                            std::span<const uint32_t> folder_ids) {
  if (!is_manager) {
    WorkFlowGetManagers().Remove(user_id);
  } else if (IsRestricted()) {
    AddOnce(WorkFlowGetManagers(), user_id);
  }
  for (HObject* folder : ListMembers(&WorkFlowGetFolders())) {
    HVector& managers = GetOrCreateValues(*folder, kManagers);
    if (is_manager && HasId(folder_ids, folder->GetOID())) {
      AddOnce(managers, user_id);
    } else {
      managers.Remove(user_id);
    }
  }
}

namespace workflow {

bool ManagesWork(HObject& work) {
  return WorkFlowIsManager() && ManagesFolderOf(Follow(&work, "Form"));
}

bool TakesPart(HObject& work, uint32_t user_id) {
  return GetUserId(work) == user_id || std::ranges::count(ListUsersOnRoute(work), user_id) ||
         WorkFlowGetCurrentType(work, user_id) != Handling::kNone;
}

bool MayRead(HObject& work) {
  const HObject* user = GetCurrentLoginUser();
  return user && (TakesPart(work, user->GetOID()) || ManagesWork(work));
}

HObject& GetReadableWork(uint32_t work_id) {
  HObject& work = WorkFlowGetWork(work_id);
  if (!MayRead(work)) throw HServerException(kErrorNoRight);
  return work;
}

bool HasFixedMembers(HObject& work, HObject& step) {
  if (!IsBoundByForm(work, step)) return false;
  return std::ranges::any_of(ListMembers(step.GetObject(kMembers)), [](HObject* member) {
    return !HasFlag(*member, kNamedByApplicant) && users::FindUser(GetUserId(*member));
  });
}

void CheckNewMembers(HObject& work, HObject& step, std::span<const uint32_t> user_ids) {
  if (!IsBoundByForm(work, step)) return;
  if (HasFixedMembers(work, step) || HasId(user_ids, 0)) throw HWorkFlowException(kErrorStepFixed);
  if (HasId(user_ids, GetUserId(work))) throw HWorkFlowException(kErrorOwnRequest);
}

void RequireManager() {
  if (!WorkFlowIsManager()) throw HWorkFlowException(kErrorNotPermitted);
}

void RequireApplicant(HObject& work) {
  if (GetUserId(work) != RequireLoginUserId()) throw HWorkFlowException(kErrorNotPermitted);
}

}  // namespace workflow
