#pragma once

#include <cstdint>

#include "foundation/values/value.h"

// Works go for everybody, with their attachments.

struct WorkFlowRemoval {
  // A withdrawn form goes with its last work.
  bool purges_form = false;
  // kErrorNobodyLoggedIn without a logged-in user.
  bool checks_login = false;
  // kErrorNotPermitted unless he is a manager.
  bool checks_manager = false;
};
// A work that is not there is no error.
void WorkFlowRemoveWork(uint32_t work_id, const WorkFlowRemoval& removal = {});

inline constexpr uint32_t kWorkFlowAllForms = UINT32_MAX;
enum class WorkFlowPurge { kFinished, kTruncated };

// Removes the works of one form, or of all, that were sent before the day, oldest first; then the
// withdrawn forms that have no works left. One call takes at most 9,999 works and about a minute:
// repeat it until it has finished. It commits on its way, which ends every stored object in memory.
// kErrorNoFormChosen for the form 0, kErrorBlankText without a day.
WorkFlowPurge WorkFlowPurgeWorks(uint32_t form_id, const HValue& limit_date);
