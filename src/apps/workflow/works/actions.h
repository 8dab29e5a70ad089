#pragma once

#include <cstdint>

#include "foundation/values/value.h"

// What people do with a running work. kErrorNobodyLoggedIn when nobody is logged in,
// kErrorObjectMissing for an id that names nothing; kErrorNotNow for what cannot be done now.

namespace workflow {

enum class Action { kApprove, kReject, kSendBack, kConfirm, kEnd };

// What a user who confirms has seen of the work: that it was sent again, rejected or withdrawn.
struct ClosedMatters {
  bool resent = false;
  bool rejected = false;
  bool withdrawn = false;
};

}  // namespace workflow

// One action of the logged-in user at the step that waits for him, or for the user whom he acts
// for. The work goes on to those whom it waits for then, and its result to its applicant.
//
// A confirmation only clears his box when the work is back with its applicant, and when it has had
// a fate that he has seen. Whoever was acted for keeps the work until he has taken note of it by a
// confirmation of his own.
void WorkFlowHandleWork(uint32_t work_id, workflow::Action action, const HValue& comment,
                        uint32_t acting_for = 0, const workflow::ClosedMatters& seen = {});

// The applicant withdraws a work that is not decided yet; kErrorNotPermitted for anybody else.
// Those who hold it can only confirm it from then on.
void WorkFlowCancelWork(uint32_t work_id, const HValue& comment);
