#pragma once

#include <cstdint>

#include "apps/workflow/works/work.h"

// Puts the work into the boxes of all whom it waits for now, and of those who were replaced at such
// a step.
void WorkFlowDeliverPending(HObject& work);

// Puts it into one user's "Handle" box, and notes what he is to do; of a rejected or withdrawn work
// that is only to confirm it. He is told unless he held it already.
void WorkFlowDeliverToHandleBox(HObject& work, uint32_t user_id, workflow::Handling handling);

// What the members of that step are to do.
workflow::Handling WorkFlowHandleType(HObject& step);

namespace workflow {

// A work that was sent back leaves the "Handle" box of its applicant, who is logged in.
void TakeFromApplicant(HObject& work);

}  // namespace workflow
