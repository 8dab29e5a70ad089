/*
 * Paces a long deletion: the header's loops ask MayGoOn before they delete an element and count it
 * afterwards, and the count decides when to commit.
 */
#include "apps/objects/long_deletion.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/date_time.h"
#include "system/data_system.h"

namespace deletion {

bool LongDeletion::MayGoOn(Budget budget) const {
  if (budget == Budget::kOneMinute && CurrentTimeStamp() >= deadline_) return false;
  for (const char* store : stores_) {
    if (!GetCurrentSystem().GetObject(store)) throw HServerException(kErrorInternal);
  }
  return true;
}

void LongDeletion::CountElement() {
  constexpr int32_t kElementsPerCommit = 101;
  if (++count_ % kElementsPerCommit == 0) GetDBDataSystem().CommitAndClose();
}

int64_t LongDeletion::GetDeadline() {
  constexpr int32_t kSeconds = 60;
  // The sum is made in 64 bits, so it cannot wrap near the end of 32-bit time.
  return int64_t{CurrentTimeStamp()} + kSeconds;
}

}  // namespace deletion
