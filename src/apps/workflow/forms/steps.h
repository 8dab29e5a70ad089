#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "apps/workflow/forms/forms.h"
#include "apps/workflow/works/route.h"

// The route of a form: first the ordinary steps, then at most one that decides, then those that
// only confirm. The members of its steps name the users whom a new work gets, as "Default".
//
// An id that names nothing is kErrorObjectMissing; a change without a logged-in user is
// kErrorNobodyLoggedIn.

struct WorkFlowStepFields {
  // The place of its name among WorkFlowGetTitleNames. kErrorBlankText when there is none, and for
  // an unknown kind.
  int32_t name_index = 0;
  workflow::StepKind kind = workflow::StepKind::kSerial;
  // 0 for a place without a user. Unknown users are passed over; a serial step takes the first.
  std::vector<uint32_t> user_ids = {};
  // A work that is made from an earlier one takes these users, not the earlier work's.
  bool forces_defaults = false;
};

// The placement is "Decision", "Confirm", or anything else for an ordinary step. Answers its id.
// kErrorSecondDecisionStep for a second deciding step.
uint32_t WorkFlowAddFormStep(uint32_t form_id, std::string_view placement,
                             const WorkFlowStepFields& fields);
// A step that gets several members stops being the deciding one.
void WorkFlowModifyFormStep(uint32_t form_id, uint32_t step_id, const WorkFlowStepFields& fields);
uint32_t WorkFlowRemoveFormStep(uint32_t form_id, uint32_t step_id);

// An empty step in its place among the form's.
HObject& WorkFlowInsertStep(HObject& form);
HObject& WorkFlowInsertDecisionStep(HObject& form);
HObject& WorkFlowAppendStep(HObject& form);

// False when the move would break the route's shape.
bool WorkFlowMoveFormStep(WorkFlowDirection direction, uint32_t form_id, uint32_t step_id);
// Orders the ordinary and the confirming steps as the lists say; what they leave out follows them.
void WorkFlowSortFormSteps(uint32_t form_id, std::vector<uint32_t> ordinary,
                           std::vector<uint32_t> confirming);

bool WorkFlowHasDecisionStep(HCollection* route);
bool WorkFlowIsDecisionStep(uint32_t form_id, uint32_t step_id);

struct WorkFlowDefaultsStyle {
  // Three names at most.
  bool is_short = false;
  // Around the word for a place without a user.
  bool has_brackets = false;
};
HString WorkFlowGetStepDefaultsText(uint32_t form_id, uint32_t step_id,
                                    const WorkFlowDefaultsStyle& style = {});

// The step that a manager is just editing (WorkFlowGetDraftTitle). Its kind is a word there:
// "Serial", "Parallel", "Group" or "Confirm".
void WorkFlowClearDraftStep();
// Makes this user, or nobody, its one default. kErrorNoDecider for the id 0 when the kind is
// "Decision".
void WorkFlowSetDraftStepDefault(std::string_view kind, std::optional<uint32_t> user_id);
struct WorkFlowDraftStep {
  HValue kind{};
  HValue name{};
  // With an index, that decides the name: the listed one, or none unless `takes_listed_name`.
  HValue name_index{};
  bool takes_listed_name = false;
  std::vector<uint32_t> user_ids = {};
  bool forces_defaults = false;
};
void WorkFlowSetDraftStep(const WorkFlowDraftStep& step);
// Gives it the name at that place of the list, or none. Nothing happens without a request draft.
void WorkFlowSetDraftTitleName(std::optional<int32_t> name_index);

// The kind, the users and the flag that the request's form tells; nothing for an unknown kind.
std::optional<WorkFlowStepFields> WorkFlowReadStepRequest();

namespace workflow {

// What stands for a place without a user where no page has named it.
inline constexpr char kPassedOverText[] = "省略";

// Whether the id is 0 or a user's.
bool IsPlaceOrUser(uint32_t id);
// Makes such an id a default of the step, unless it is one already.
void AddDefault(HObject& step, uint32_t id);
// The step's defaults. Steps of earlier releases name their one user themselves.
std::vector<uint32_t> ListDefaults(HObject& step);
void CopyFormSteps(HObject& source, HObject& copy);

}  // namespace workflow
