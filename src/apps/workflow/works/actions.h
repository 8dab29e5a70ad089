#pragma once

#include <cstdint>

#include "foundation/values/value.h"

// What people do with a running work. HServerException 10102 when nobody is logged in, 501 for an
// id that names nothing; HWorkFlowException 16319 for what cannot be done now.

namespace workflow {

enum class Action { kApprove, kReject, kSendBack, kConfirm };

}  // namespace workflow

// One action of the logged-in user at the step that waits for him, or for the user whom he acts
// for. The work goes on to those whom it waits for then, and its result to its applicant.
//
// A confirmation only clears his box when the work is back with its applicant, and when the request
// says "RejectConfirm", "CancelConfirm" or "ResentConfirm" of a work that has had that fate.
void WorkFlowHandleWork(uint32_t work_id, workflow::Action action, const HValue& comment,
                        uint32_t acting_for = 0);

// The applicant withdraws a work that is not decided yet; 16308 for anybody else. Those who hold it
// can only confirm it from then on.
void WorkFlowCancelWork(uint32_t work_id, const HValue& comment);
