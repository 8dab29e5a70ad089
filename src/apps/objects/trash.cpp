/*
 * Reads a user's trash settings, with defaults for what is not set, and picks the elements that
 * are due to go. TakeExpired deletes nothing itself: it answers ids and stamps the settings, which
 * holds back the calls that follow.
 */
#include "apps/objects/trash.h"

#include <algorithm>

#include "foundation/values/date_time.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/time_maps.h"
#include "server/stored.h"
#include "server/system.h"

namespace {

constexpr char kCleanedAt[] = "CleanTrashTime";
constexpr int32_t kPause = 300;
constexpr int32_t kUsualDays = 5;
constexpr int32_t kMostDays = 10;
constexpr int64_t kDay = 24 * 60 * 60;
constexpr int32_t kMostExamined = 300;
constexpr size_t kMostTaken = 100;

HValue Read(HObject* settings, const char* key) {
  return settings ? settings->GetProperty(key) : HValue();
}

}  // namespace

bool trash::IsUsed(HObject* settings) {
  const HValue use = Read(settings, kUse);
  // Not set counts as on; a stored 0 switches it off.
  return use.IsEmpty() || use.GetLong() != 0;
}

int32_t trash::GetDays(HObject* settings) {
  const int32_t days = Read(settings, kDays).GetLong();
  // A stored 30 is cut to 10; 0 or less gives 5.
  return days > 0 ? std::min(days, kMostDays) : kUsualDays;
}

void trash::SetDays(HObject& settings, int32_t days) {
  if (days < 1 || days > kMostDays) throw HServerException(kErrorBadValue);
  settings.SetProperty(kDays, days);
}

std::vector<uint32_t> trash::TakeExpired(HObject& settings, HTimeStampMap& elements,
                                         const std::function<bool(HObject& element)>& stays) {
  const int32_t now = GetCurrentSystem().GetRequestTime();
  const int32_t last = settings.GetProperty(kCleanedAt).GetLong();
  // A last time later than now, as after the clock was set back, does not hold the cleaning up.
  if ((last <= now && SecondsSince(last, now) <= kPause) || !MayDeleteByAge(settings, kCleanedAt)) {
    return {};
  }
  std::vector<uint32_t> expired;
  HMapWalk walk(&elements, HWalkOrder::kOldestFirst);
  // Elements passed over count as examined too, which bounds the work of one call.
  for (int32_t examined = 0; examined < kMostExamined && expired.size() < kMostTaken; ++examined) {
    HObject* element = walk.Next();
    if (!element) break;
    if (stays && stays(*element)) continue;
    // The oldest come first, so the first that is not yet due ends the walk.
    if (!HasStayedFor(*element, kThrownAway, GetDays(&settings) * kDay)) break;
    expired.push_back(element->GetOID());
  }
  // An empty result leaves the old stamp, so it starts no new pause.
  if (!expired.empty()) settings.SetPropertyTimeStamp(kCleanedAt, now);
  return expired;
}
