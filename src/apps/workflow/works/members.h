#pragma once

#include <cstdint>

#include "foundation/values/value.h"

// A member of a running work is added or replaced, by its applicant or by a manager who may read
// it. kErrorNotPermitted for other users, kErrorNotNow while the work is not on its route,
// kErrorRouteFixed unless the installation allows it, kErrorStepOver when the route has gone on
// from the step or the member has acted, kErrorAlreadyMember for a user who is a member there
// already.
struct WorkFlowMemberChange {
  uint32_t work_id = 0;
  uint32_t step_id = 0;
  uint32_t new_user_id = 0;
  HValue comment{};
};
void WorkFlowAddStepMember(const WorkFlowMemberChange& change);
void WorkFlowChangeStepMember(const WorkFlowMemberChange& change, uint32_t member_id);
