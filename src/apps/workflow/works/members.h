#pragma once

#include <cstdint>

#include "foundation/values/value.h"

// A member of a running work is added or replaced, by its applicant or by a manager who may read
// it. HWorkFlowException 16308 for other users, 16319 while the work is not on its route, 16321
// unless the installation allows it, 16328 when the route has gone on from the step or the member
// has acted, 16303 for a user who is a member there already.
struct WorkFlowMemberChange {
  uint32_t work_id = 0;
  uint32_t step_id = 0;
  uint32_t new_user_id = 0;
  HValue comment{};
};
void WorkFlowAddStepMember(const WorkFlowMemberChange& change);
void WorkFlowChangeStepMember(const WorkFlowMemberChange& change, uint32_t member_id);
