#include "apps/workflow/forms/forms.h"

#include <algorithm>

#include "apps/notify/stamps.h"
#include "apps/workflow/errors.h"
#include "apps/workflow/forms/items.h"
#include "apps/workflow/forms/steps.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "foundation/error_codes.h"
#include "objectdb/model/target.h"
#include "objectdb/trees/number_maps.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

constexpr char kFolder[] = "Folder";

void RequireName(const HValue& name) {
  if (name.IsEmpty()) throw HServerException(kErrorBlankText);
}

HCollection& GetFormsOf(HObject& folder) {
  return *AsCollection(
      GetOrCreateRelation(&folder, "Forms", kOneToMany, kFolder, HRelationList::kClassName));
}

void FillFolder(HObject& folder, const WorkFlowFolderFields& fields) {
  RequireName(fields.name);
  folder.SetProperty("Name", fields.name);
  GetFormsOf(folder).RemoveAll();
  for (const uint32_t id : fields.form_ids) {
    if (HObject* form = WorkFlowGetForms().GetByOID(id))
      WorkFlowSetFormFolder(*form, folder.GetOID());
  }
  HVector& managers = GetOrCreateValues(folder, "Managers");
  managers.RemoveAll();
  for (const uint32_t id : fields.manager_ids) {
    if (!managers.Contains(id)) managers.Add(id);
  }
}

void FillForm(HObject& form, const WorkFlowFormFields& fields) {
  RequireName(fields.name);
  form.SetProperty("Name", fields.name);
  form.SetProperty("Explain", fields.explanation);
  WorkFlowSetFormFolder(form, fields.folder_id);
}

}  // namespace

uint32_t WorkFlowCreateFolder(const WorkFlowFolderFields& fields) {
  HObject& folder = AddMember(GetOrCreateList(WorkFlowGetRoot(), "Folders"));
  FillFolder(folder, fields);
  return folder.GetOID();
}

void WorkFlowModifyFolder(uint32_t folder_id, const WorkFlowFolderFields& fields) {
  RequireName(fields.name);
  FillFolder(WorkFlowGetFolder(folder_id), fields);
}

bool WorkFlowRemoveFolder(uint32_t folder_id) {
  GetFormsOf(WorkFlowGetFolder(folder_id)).RemoveAll();
  return WorkFlowGetFolders().RemoveByOID(folder_id);
}

uint32_t WorkFlowCreateForm(const WorkFlowFormFields& fields) {
  HObject& form = AddMember(GetOrCreateList(WorkFlowGetRoot(), "Forms"));
  FillForm(form, fields);
  form.SetProperty("Detail", "ここに管理者用のメモを入力できます");
  form.SetPropertyDWord("MakeUID", RequireLoginUserId());
  form.SetProperty("MakeTime", notify::GetNow());
  form.SetProperty("TimeStamp", notify::GetNow());
  return form.GetOID();
}

uint32_t WorkFlowCopyForm(uint32_t form_id, const WorkFlowFormFields& fields) {
  RequireName(fields.name);
  HObject& source = WorkFlowGetForm(form_id);
  HObject& copy = WorkFlowGetForm(WorkFlowCreateForm(fields));
  CopyProperties(copy, source, {"Detail", "SubjectDefault", "SubjectComment", "SubjectNecessary"});
  CopyItemDefinitions(source, copy);
  CopyFormSteps(source, copy);
  return copy.GetOID();
}

void WorkFlowSetFormName(uint32_t form_id, const WorkFlowFormFields& fields) {
  RequireName(fields.name);
  HObject& form = WorkFlowGetForm(form_id);
  FillForm(form, fields);
  WorkFlowStampForm(form);
}

void WorkFlowSetFormDetail(uint32_t form_id, const HValue& detail) {
  HObject& form = WorkFlowGetForm(form_id);
  form.SetProperty("Detail", detail);
  WorkFlowStampForm(form);
}

void WorkFlowSetFormSubject(uint32_t form_id, const HValue& standard, const HValue& comment,
                            const HValue& necessary) {
  HObject& form = WorkFlowGetForm(form_id);
  form.SetProperty("SubjectDefault", standard);
  form.SetProperty("SubjectComment", comment);
  form.SetProperty("SubjectNecessary", necessary);
  WorkFlowStampForm(form);
}

void WorkFlowSetFormFolder(HObject& form, uint32_t folder_id) {
  HTarget& target = *AsTarget(&form);
  const HObject* present = target.GetRelation(kFolder);
  if (present && present->GetOID() == folder_id) return;
  target.RemoveRelation(kFolder);
  if (folder_id != 0 && !GetFormsOf(WorkFlowGetFolder(folder_id)).Add(&form)) {
    throw HServerException(kErrorCannotMakeObject);
  }
}

void WorkFlowStampForm(HObject& form) {
  form.SetPropertyDWord("RenewUID", RequireLoginUserId());
  form.SetProperty("TimeStamp", notify::GetNow());
}

bool WorkFlowMoveForm(WorkFlowDirection direction, uint32_t form_id, uint32_t folder_id) {
  RequireLoginUser();
  HObject& form = WorkFlowGetForm(form_id);
  HObject* folder = WorkFlowGetFolders().GetByOID(folder_id);
  if (HasFlag(form, kFormWithdrawn) || (folder_id != 0 && !folder)) return false;

  HCollection& list = folder ? GetFormsOf(*folder) : WorkFlowGetForms();
  std::vector<HObject*> forms = ListMembers(&list);
  if (direction == WorkFlowDirection::kUp) std::ranges::reverse(forms);
  auto next = std::ranges::find(forms, &form);
  if (next == forms.end() || ++next == forms.end()) return false;
  for (; next != forms.end(); ++next) {
    MoveInList(list, form_id, direction);
    if (!HasFlag(**next, kFormWithdrawn)) break;
  }
  return true;
}

bool WorkFlowDeleteForm(uint32_t form_id) {
  RequireLoginUser();
  RequireManager();
  return RemoveForm(form_id);
}

namespace workflow {

bool RemoveForm(uint32_t form_id) {
  HObject& form = WorkFlowGetForm(form_id);
  if (GetWorksOf(form).IsEmpty()) return WorkFlowGetForms().Remove(&form);
  form.SetPropertyLong(kFormWithdrawn, 1);
  form.SetProperty("DeleteTime", notify::GetNow());
  form.SetPropertyDWord("DeleteUID", FindLoginUserId());
  return false;
}

HCollection& GetWorksOf(HObject& form) {
  return *AsCollection(
      GetOrCreateRelation(&form, kWorks, kOneToMany, "Form", HRelationSet::kClassName));
}

HObject& GetOfferedForm(uint32_t form_id) {
  HObject& form = WorkFlowGetForm(form_id);
  if (HasFlag(form, kFormWithdrawn)) throw HWorkFlowException(kErrorFormWithdrawn);
  return form;
}

bool MoveInList(HCollection& list, uint32_t id, WorkFlowDirection direction) {
  return direction == WorkFlowDirection::kUp ? list.MoveUp(id) : list.MoveDown(id);
}

}  // namespace workflow
