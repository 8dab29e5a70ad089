#include "system/presence.h"
#include "foundation/page_state.h"

namespace {

constexpr const char* kWhere = "Where";
constexpr const char* kTimeCard = "TimeCard";

bool ParseMarker(const HString& name, PresenceStatus& status) {
  constexpr int32_t kDigits = 14;
  if (!HStatusFileManager::ParseTimeStampText(name, status.moment)) return false;
  status.word = name.MidFrom(kDigits + 1);
  return !status.word.IsEmpty() && name.View()[kDigits] == '.';
}

// The latest of the listed markers that the filter lets pass.
template <class Filter>
PresenceStatus FindLatest(HStatusFileManager& markers, const Filter& filter) {
  PresenceStatus latest;
  for (const HFileStatus& file : markers.GetListing()) {
    PresenceStatus status;
    if (!ParseMarker(file.name, status) || !filter(status.moment)) continue;
    if (latest.word.IsEmpty() || status.moment > latest.moment) latest = status;
  }
  return latest;
}

}  // namespace

HDate GetTimeCardDate(HDateTime moment, int32_t day_change_hour) {
  if (moment.time.hour < day_change_hour) moment.date.PrevDay();
  return moment.date;
}

HWhereStatusFileManager& HWhereStatusFileManager::GetInstance() {
  return GetPageState<HWhereStatusFileManager>();
}

PresenceStatus HWhereStatusFileManager::GetStatus(uint32_t user_id) {
  LoadDirectoryOf({kWhere, user_id});
  return FindLatest(*this, [](const HDateTime&) { return true; });
}

void HWhereStatusFileManager::RemoveMarkers(uint32_t user_id) {
  LoadDirectoryOf({kWhere, user_id});
  for (const HFileStatus& file : GetListing()) QueueRemove({kWhere, user_id, file.name});
}

HTimeCardStatusFileManager& HTimeCardStatusFileManager::GetInstance() {
  return GetPageState<HTimeCardStatusFileManager>();
}

PresenceStatus HTimeCardStatusFileManager::GetStatus(uint32_t user_id, const HDateTime& now,
                                                     int32_t day_change_hour) {
  LoadDirectoryOf({kTimeCard, user_id});
  const HDate today = GetTimeCardDate(now, day_change_hour);
  PresenceStatus status = FindLatest(*this, [&](const HDateTime& moment) {
    return GetTimeCardDate(moment, day_change_hour) == today;
  });
  if (status.word.IsEmpty()) status.word = "Pre";
  return status;
}
