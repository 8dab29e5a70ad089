#include "apps/workflow/forms/steps.h"

#include <algorithm>

#include "apps/users/membership.h"
#include "apps/workflow/errors.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/work.h"
#include "foundation/error_codes.h"
#include "server/arguments.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

constexpr char kDefault[] = "Default";

bool IsDeciding(HObject* step) { return HasFlag(*step, kDecision); }

bool StandsBehindDecision(HObject* step) {
  const StepKind kind = GetKind(*step);
  return kind < StepKind::kSerial || kind >= StepKind::kConfirm;
}

enum class Before { kConfirmations, kDecisionToo };

HObject& InsertStep(HObject& form, Before before) {
  std::vector<HObject*> steps = ListMembers(form.GetObject(kRoute));
  HObject& step = WorkFlowAppendStep(form);
  for (; !steps.empty(); steps.pop_back()) {
    const bool is_decision = before == Before::kDecisionToo && IsDeciding(steps.back());
    if (!is_decision && !StandsBehindDecision(steps.back())) break;
    WorkFlowGetTitles(form).MoveUp(step.GetOID());
    if (is_decision) break;
  }
  return step;
}

void FillStep(HObject& step, const WorkFlowStepFields& fields) {
  const HVector& names = WorkFlowGetTitleNames();
  const bool is_listed = fields.name_index >= 0 && fields.name_index < names.GetCount();
  const HValue name = is_listed ? names.GetAt(fields.name_index) : HValue();
  if (name.IsEmpty() || fields.kind > StepKind::kConfirm) throw HServerException(kErrorBlankText);
  step.SetProperty("Name", name);
  step.SetPropertyLong(kStepKind, static_cast<int32_t>(fields.kind));
  GetOrCreateList(step, kMembers).RemoveAll();
  for (const uint32_t id : fields.user_ids) {
    AddDefault(step, id);
    if (fields.kind == StepKind::kSerial) break;
  }
  step.SetPropertyLong(kForcesDefaults, fields.forces_defaults);
}

// No step passes the deciding one, and the confirming ones stay behind all others.
bool MayPass(HObject& step, HObject& neighbour, WorkFlowDirection direction) {
  if (IsDeciding(&step) || GetKind(neighbour) < StepKind::kSerial) return false;
  const bool is_up = direction == WorkFlowDirection::kUp;
  if (!is_up && IsDeciding(&neighbour)) return false;
  HObject& earlier = is_up ? neighbour : step;
  HObject& later = is_up ? step : neighbour;
  return GetKind(later) != StepKind::kConfirm || GetKind(earlier) == StepKind::kConfirm;
}

}  // namespace

uint32_t WorkFlowAddFormStep(uint32_t form_id, std::string_view placement,
                             const WorkFlowStepFields& fields) {
  RequireLoginUser();
  HObject& form = WorkFlowGetForm(form_id);
  HObject& step = IsSameName(placement, "Decision")  ? WorkFlowInsertDecisionStep(form)
                  : IsSameName(placement, "Confirm") ? WorkFlowAppendStep(form)
                                                     : WorkFlowInsertStep(form);
  FillStep(step, fields);
  WorkFlowStampForm(form);
  return step.GetOID();
}

void WorkFlowModifyFormStep(uint32_t form_id, uint32_t step_id, const WorkFlowStepFields& fields) {
  HObject& form = WorkFlowGetForm(form_id);
  HObject& step = Require(FindMember(&WorkFlowGetTitles(form), step_id));
  FillStep(step, fields);
  if (fields.kind != StepKind::kSerial) step.SetPropertyLong(kDecision, 0);
  WorkFlowStampForm(form);
}

uint32_t WorkFlowRemoveFormStep(uint32_t form_id, uint32_t step_id) {
  HObject& form = WorkFlowGetForm(form_id);
  GetOrCreateList(form, kRoute).RemoveByOID(step_id);
  WorkFlowStampForm(form);
  return step_id;
}

HObject& WorkFlowInsertStep(HObject& form) { return InsertStep(form, Before::kDecisionToo); }

HObject& WorkFlowInsertDecisionStep(HObject& form) {
  if (WorkFlowHasDecisionStep(&GetOrCreateList(form, kRoute))) {
    throw HWorkFlowException(kErrorSecondDecisionStep);
  }
  HObject& step = InsertStep(form, Before::kConfirmations);
  step.SetPropertyLong(kDecision, 1);
  return step;
}

HObject& WorkFlowAppendStep(HObject& form) { return AddMember(GetOrCreateList(form, kRoute)); }

bool WorkFlowMoveFormStep(WorkFlowDirection direction, uint32_t form_id, uint32_t step_id) {
  RequireLoginUser();
  HObject& form = WorkFlowGetForm(form_id);
  HCollection& route = WorkFlowGetTitles(form);
  std::vector<HObject*> steps = ListMembers(&route);
  if (direction == WorkFlowDirection::kUp) std::ranges::reverse(steps);
  const auto step = std::ranges::find(steps, step_id, &HObject::GetOID);
  if (steps.end() - step < 2 || !MayPass(*step[0], *step[1], direction)) return false;
  MoveInList(route, step_id, direction);
  WorkFlowStampForm(form);
  return true;
}

void WorkFlowSortFormSteps(uint32_t form_id, std::vector<uint32_t> ordinary,
                           std::vector<uint32_t> confirming) {
  RequireLoginUser();
  HObject& form = WorkFlowGetForm(form_id);
  std::vector<uint32_t> deciding;
  for (HObject* step : ListMembers(form.GetObject(kRoute))) {
    const StepKind kind = GetKind(*step);
    if (kind == StepKind::kGroup || kind == StepKind::kEnquete) continue;
    std::vector<uint32_t>& own = kind == StepKind::kConfirm                      ? confirming
                                 : kind == StepKind::kSerial && IsDeciding(step) ? deciding
                                                                                 : ordinary;
    for (std::vector<uint32_t>* other : {&ordinary, &confirming}) {
      if (other != &own) std::erase(*other, step->GetOID());
    }
    if (!std::ranges::count(own, step->GetOID())) own.push_back(step->GetOID());
  }
  for (const std::vector<uint32_t>* part : {&ordinary, &deciding, &confirming}) {
    for (const uint32_t id : *part) GetOrCreateList(form, kRoute).MoveToTail(id);
  }
  WorkFlowStampForm(form);
}

bool WorkFlowHasDecisionStep(HCollection* route) {
  return std::ranges::any_of(ListMembers(route), IsDeciding);
}

bool WorkFlowIsDecisionStep(uint32_t form_id, uint32_t step_id) {
  const std::vector<HObject*> steps = ListMembers(&WorkFlowGetTitles(WorkFlowGetForm(form_id)));
  const auto deciding = std::ranges::find_if(steps, IsDeciding);
  return deciding != steps.end() && (*deciding)->GetOID() == step_id;
}

HString WorkFlowGetStepDefaultsText(uint32_t form_id, uint32_t step_id,
                                    const WorkFlowDefaultsStyle& style) {
  constexpr int32_t kShortList = 3;
  RequireLoginUser();
  HObject* step = WorkFlowGetTitles(WorkFlowGetForm(form_id)).GetByOID(step_id);
  HString text;
  int32_t count = 0;
  for (const uint32_t id : step ? ListDefaults(*step) : std::vector<uint32_t>()) {
    if (id == 0) return HString::Formatted(style.has_brackets ? "（%s）" : "%s", kPassedOverText);
    HObject* user = users::FindUser(id);
    if (!user) continue;
    if (style.is_short && count == kShortList) return text + "...";
    if (count++ > 0) text += "、";
    text += user->GetProperty("Name").GetString();
  }
  return text;
}

void WorkFlowClearDraftStep() {
  HObject& step = WorkFlowGetDraftTitle();
  step.RemoveProperty("Name");
  step.SetProperty(kStepKind, "Serial");
  GetOrCreateValues(step, "Defaults").RemoveAll();
}

void WorkFlowSetDraftStepDefault(std::string_view kind, std::optional<uint32_t> user_id) {
  if (user_id == 0u && IsSameName(kind, "Decision")) throw HWorkFlowException(kErrorNoDecider);
  HVector& defaults = GetOrCreateValues(WorkFlowGetDraftTitle(), "Defaults");
  defaults.RemoveAll();
  if (user_id) defaults.Add(*user_id);
}

void WorkFlowSetDraftStep(const WorkFlowDraftStep& fields) {
  WorkFlowClearDraftStep();
  HObject& step = WorkFlowGetDraftTitle();
  if (!fields.kind.IsEmpty()) step.SetProperty(kStepKind, fields.kind);
  step.SetProperty("Name", fields.name);
  for (const uint32_t id : fields.user_ids) {
    GetOrCreateValues(step, "Defaults").Add(id);
    if (IsSameName(fields.kind.View(), "Serial")) break;
  }
  step.SetPropertyLong(kForcesDefaults, fields.forces_defaults);
  if (fields.name_index.IsEmpty()) return;
  WorkFlowSetDraftTitleName(fields.takes_listed_name ? std::optional(fields.name_index.GetLong())
                                                     : std::nullopt);
}

void WorkFlowSetDraftTitleName(std::optional<int32_t> name_index) {
  if (!WorkFlowFindDraft()) return;
  WorkFlowGetDraftTitle().SetProperty(
      "Name", name_index ? WorkFlowGetTitleNames().GetAt(*name_index) : HValue());
}

std::optional<WorkFlowStepFields> WorkFlowReadStepRequest() {
  static constexpr Named<StepKind> kKinds[] = {{"Serial", StepKind::kSerial},
                                               {"Parallel", StepKind::kParallel},
                                               {"Group", StepKind::kGroup},
                                               {"Confirm", StepKind::kConfirm}};
  const StepKind* kind = FindNamed(kKinds, GetSent("Type").GetString().View());
  if (!kind) return std::nullopt;
  WorkFlowStepFields fields{.kind = *kind};
  if (*kind == StepKind::kSerial) {
    const HValue user = GetSent("DefUser");
    if (user.GetType() == HValue::kLong) fields.user_ids.push_back(user.GetDWord());
  } else {
    // A check box for each user, named by his id.
    for (const HProperty& argument : HCGIArgs::GetInstance()) {
      if (StrIsInteger(argument.name.View())) {
        fields.user_ids.push_back(HValue(argument.name).GetDWord());
      }
    }
  }
  const bool has_users = !fields.user_ids.empty() && fields.user_ids != std::vector<uint32_t>{0};
  fields.forces_defaults = has_users && GetSent(kForcesDefaults).GetLong() != 0;
  return fields;
}

namespace workflow {

bool IsPlaceOrUser(uint32_t id) { return id == 0 || users::FindUser(id); }

void AddDefault(HObject& step, uint32_t id) {
  if (IsPlaceOrUser(id) && !WorkFlowFindByValue(&GetOrCreateList(step, kMembers), kDefault, id)) {
    AddMember(GetOrCreateList(step, kMembers)).SetPropertyDWord(kDefault, id);
  }
}

std::vector<uint32_t> ListDefaults(HObject& step) {
  std::vector<HObject*> members = ListMembers(step.GetObject(kMembers));
  if (members.empty() && HasValue(step, kDefault)) members.push_back(&step);
  std::vector<uint32_t> ids;
  for (HObject* member : members) ids.push_back(member->GetProperty(kDefault).GetDWord());
  return ids;
}

void CopyFormSteps(HObject& source, HObject& copy) {
  for (HObject* step : ListMembers(source.GetObject(kRoute))) {
    HObject& new_step = WorkFlowAppendStep(copy);
    CopyProperties(new_step, *step, {"Name", kDecision});
    for (const char* key : {kStepKind, kForcesDefaults}) {
      new_step.SetPropertyLong(key, step->GetProperty(key).GetLong());
    }
    for (const uint32_t id : ListDefaults(*step)) {
      AddMember(GetOrCreateList(new_step, kMembers)).SetPropertyDWord(kDefault, id);
    }
  }
}

}  // namespace workflow
