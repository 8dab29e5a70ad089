#include "foundation/values/date_time.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <limits>

#include "foundation/values/archive.h"
#include "platform/clock.h"

namespace {

constexpr int16_t kNoYear = -32768;
constexpr int32_t kFirstTimeStampYear = 1970;
constexpr int32_t kLastTimeStampYear = 2037;

int ToSign(std::strong_ordering order) { return (order > 0) - (order < 0); }

bool IsBetween(int32_t value, int32_t low, int32_t high) { return value >= low && value <= high; }

// February 29 exists in few years, so a step by whole years always ends on the 28th.
void SetMonthAndDay(HDate& date, int32_t month, int32_t day) {
  date.month = static_cast<int8_t>(month);
  date.day = static_cast<int8_t>(month == 2 && day == 29 ? 28 : day);
}

int32_t clock_stopped_at = 0;
int32_t clock_base = 0;
int64_t clock_start = 0;

int64_t RealTime() { return platform::Now().seconds; }

int32_t ToTimeStamp(int64_t seconds) {
  return static_cast<int32_t>(std::min<int64_t>(seconds, std::numeric_limits<int32_t>::max()));
}

}  // namespace

bool HDate::IsValid() const { return day >= 1 && day <= GetDaysInMonth(); }

int HDate::Compare(const HDate& other) const { return ToSign(*this <=> other); }

int32_t HDate::GetDaysInMonth(int32_t year, int32_t month) {
  constexpr int8_t kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  if (!IsBetween(month, 1, 12)) return 0;
  const bool is_leap_year = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
  return month == 2 && is_leap_year ? 29 : kDays[month - 1];
}

int32_t HDate::GetDaysInMonth() const { return year == kNoYear ? 0 : GetDaysInMonth(year, month); }

int32_t HDate::GetWeekDay() const {
  if (!IsValid()) return -1;
  const std::chrono::year_month_day ymd(std::chrono::year(year),
                                        std::chrono::month(static_cast<unsigned>(month)),
                                        std::chrono::day(static_cast<unsigned>(day)));
  return static_cast<int32_t>(std::chrono::weekday(std::chrono::sys_days(ymd)).c_encoding());
}

bool HDate::SetToday() { return Assign(HDateTime::FromTimeStamp(CurrentTimeStamp()).date); }

bool HDate::NextDay() {
  const int32_t length = GetDaysInMonth();
  if (length == 0) return false;
  if (day == length) return NextMonth(1);
  ++day;
  return IsValid();
}

bool HDate::PrevDay() {
  if (day == 1) return PrevMonth(0);
  --day;
  return IsValid();
}

bool HDate::NextMonth(int32_t to_day) {
  const bool is_december = month == 12;
  return Set(year + is_december, is_december ? 1 : month + 1, std::max(to_day, 1));
}

bool HDate::PrevMonth(int32_t to_day) {
  const bool is_january = month == 1;
  Set(year - is_january, is_january ? 12 : month - 1, to_day);
  if (to_day <= 0) day = static_cast<int8_t>(GetDaysInMonth());
  return IsValid();
}

bool HDate::NextYear(int32_t to_month, int32_t to_day) {
  if (year == std::numeric_limits<int16_t>::max()) return false;
  ++year;
  SetMonthAndDay(*this, std::max(to_month, 1), std::max(to_day, 1));
  return true;
}

bool HDate::PrevYear(int32_t to_month, int32_t to_day) {
  if (year <= kNoYear + 1) return false;
  --year;
  SetMonthAndDay(*this, to_month > 0 ? to_month : 12, to_day > 0 ? to_day : 31);
  return true;
}

bool HDate::NextWeekDay(int32_t week_day) {
  for (int step = 0; step < 7; ++step) {
    if (!NextDay() || GetWeekDay() == week_day) break;
  }
  return IsValid();
}

bool HDate::PrevWeekDay(int32_t week_day) {
  for (int step = 0; step < 7; ++step) {
    if (!PrevDay() || GetWeekDay() == week_day) break;
  }
  return IsValid();
}

bool HTime::IsValid() const {
  if (hour == 24) return minute == 0 && second == 0 && hundredths == 0;
  return IsBetween(hour, 0, 23) && IsBetween(minute, 0, 59) && IsBetween(second, 0, 59) &&
         IsBetween(hundredths, 0, 99);
}

int HTime::Compare(const HTime& other) const { return ToSign(*this <=> other); }

int HDateTime::Compare(const HDateTime& other) const { return ToSign(*this <=> other); }

HDateTime HDateTime::FromTimeStamp(int32_t time_stamp) {
  if (time_stamp < 0) return HDateTime();
  const std::tm fields = platform::LocalTime(time_stamp);
  return HDateTime(fields.tm_year + 1900, fields.tm_mon + 1, fields.tm_mday, fields.tm_hour,
                   fields.tm_min, fields.tm_sec);
}

bool HDateTime::SetTime(int32_t time_stamp) { return Assign(FromTimeStamp(time_stamp)); }

int32_t HDateTime::GetTime() const {
  std::tm fields = {};
  fields.tm_year = date.year - 1900;
  fields.tm_mon = date.month - 1;
  fields.tm_mday = date.day;
  fields.tm_hour = time.hour;
  fields.tm_min = time.minute;
  fields.tm_sec = time.second;
  fields.tm_isdst = -1;
  const int64_t seconds = platform::FromLocalTime(fields);
  const bool fits = seconds >= 0 && seconds <= std::numeric_limits<int32_t>::max();
  return fits ? static_cast<int32_t>(seconds) : -1;
}

bool HTimeStamp::SetDateTime(int32_t& time_stamp, const HDateTime& local) {
  return MakeTimeStamp(time_stamp, local.date.year, local.date.month, local.date.day,
                       local.time.hour, local.time.minute, local.time.second);
}

bool MakeTimeStamp(int32_t& time_stamp, int32_t year, int32_t month, int32_t day, int32_t hour,
                   int32_t minute, int32_t second) {
  if (!IsBetween(day, 1, GetTimeStampDaysInMonth(year, month))) return false;
  HDateTime local(year, month, day, 0, 0);
  if (hour == 24 && minute == 0 && second == 0) {
    local.date.NextDay();
    if (local.date.year > kLastTimeStampYear) return false;
  } else {
    if (!IsBetween(hour, 0, 23) || !IsBetween(minute, 0, 59) || !IsBetween(second, 0, 59)) {
      return false;
    }
    local.time = HTime(hour, minute, second);
  }
  const int32_t seconds = local.GetTime();
  if (seconds == -1) return false;
  time_stamp = seconds;
  return true;
}

int32_t GetTimeStampDaysInMonth(int32_t year, int32_t month) {
  if (!IsBetween(year, kFirstTimeStampYear, kLastTimeStampYear)) return 0;
  return HDate::GetDaysInMonth(year, month);
}

void StopClock(int32_t time_stamp) { clock_stopped_at = time_stamp; }

int32_t CurrentTimeStamp() {
  if (clock_stopped_at) return clock_stopped_at;
  const int64_t now = RealTime();
  return ToTimeStamp(clock_base == 0 ? now : clock_base + (now - clock_start));
}

bool IsStillToCome(int64_t time, int64_t now) {
  constexpr int64_t kHour = 60 * 60;
  return time > now + kHour;
}

int64_t SecondsSince(int64_t time, int64_t now) {
  if (IsStillToCome(time, now)) return std::numeric_limits<int32_t>::max();
  return std::max<int64_t>(now - time, 0);
}

void SetClockOffset(int32_t base) {
  if (clock_start == 0) clock_start = RealTime();
  clock_base = base;
}

// The fields of these types lie in memory as they are stored.
static_assert(sizeof(HDate) == 4 && sizeof(HTime) == 4 && sizeof(HDateTime) == 8);

void HDate::Read(HArchive& archive) { archive.ReadBytes(this, sizeof *this); }
void HDate::Write(HArchive& archive) const { archive.WriteBytes(this, sizeof *this); }
void HTime::Read(HArchive& archive) { archive.ReadBytes(this, sizeof *this); }
void HTime::Write(HArchive& archive) const { archive.WriteBytes(this, sizeof *this); }
void HDateTime::Read(HArchive& archive) { archive.ReadBytes(this, sizeof *this); }
void HDateTime::Write(HArchive& archive) const { archive.WriteBytes(this, sizeof *this); }
