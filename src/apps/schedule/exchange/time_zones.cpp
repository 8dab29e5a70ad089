#include "apps/schedule/exchange/time_zones.h"

#include <unicode/timezone.h>

#include <chrono>
#include <memory>

#include "apps/schedule/calendar/days.h"
#include "platform/clock.h"

namespace {

// As if the moment were one of universal time.
int64_t ToSeconds(const HDateTime& moment) {
  using namespace std::chrono;
  const sys_days day = year(moment.date.year) / moment.date.month / moment.date.day;
  return seconds(day.time_since_epoch() + minutes(schedule::ToMinutes(moment.time))).count();
}

HDateTime FromSeconds(int64_t seconds) {
  const std::tm local = platform::LocalTime(seconds);
  return {local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min};
}

// Null for an unknown name.
std::unique_ptr<icu::TimeZone> FindZone(std::string_view name) {
  const auto id = icu::UnicodeString::fromUTF8({name.data(), static_cast<int32_t>(name.size())});
  icu::UnicodeString id_of_windows;
  UErrorCode error = U_ZERO_ERROR;
  icu::TimeZone::getIDForWindowsID(id, nullptr, id_of_windows, error);
  std::unique_ptr<icu::TimeZone> zone(
      icu::TimeZone::createTimeZone(id_of_windows.isEmpty() ? id : id_of_windows));
  return zone && *zone != icu::TimeZone::getUnknown() ? std::move(zone) : nullptr;
}

}  // namespace

HDateTime schedule::FromUniversalTime(const HDateTime& moment) {
  return FromSeconds(ToSeconds(moment));
}

std::optional<HDateTime> schedule::ToUniversalTime(const HDateTime& moment) {
  using namespace std::chrono;
  const int32_t time_stamp = moment.GetTime();
  if (!moment.IsValid() || time_stamp < 0) return std::nullopt;
  const sys_seconds time{seconds(time_stamp)};
  const year_month_day day(floor<days>(time));
  const hh_mm_ss clock(time - floor<days>(time));
  return HDateTime(
      int32_t{day.year()}, static_cast<int32_t>(unsigned{day.month()}),
      static_cast<int32_t>(unsigned{day.day()}), static_cast<int32_t>(clock.hours().count()),
      static_cast<int32_t>(clock.minutes().count()), static_cast<int32_t>(clock.seconds().count()));
}

std::optional<HDateTime> schedule::FromTimeOfZone(const HDateTime& moment, std::string_view name) {
  constexpr int64_t kMilliseconds = 1000;
  const std::unique_ptr<icu::TimeZone> zone = FindZone(name);
  if (!zone) return std::nullopt;
  const int64_t seconds = ToSeconds(moment);
  int32_t offset = 0;
  int32_t summer_time = 0;
  UErrorCode error = U_ZERO_ERROR;
  zone->getOffset(static_cast<UDate>(seconds * kMilliseconds), true, offset, summer_time, error);
  if (U_FAILURE(error)) return std::nullopt;
  return FromSeconds(seconds - (offset + summer_time) / kMilliseconds);
}
