#pragma once

#include <compare>
#include <cstdint>

class HArchive;

// A day of the Gregorian calendar, also before that was introduced. Any fields can be held;
// IsValid tells whether they name a day. The year -32768 means no date.
//
// The operations that move a date change it in place and answer whether it is a valid date then,
// unless they say otherwise.
struct HDate {
  int16_t year = -32768;
  int8_t month = -1;
  int8_t day = -1;

  constexpr HDate() = default;
  constexpr HDate(int32_t y, int32_t m, int32_t d)
      : year(static_cast<int16_t>(y)), month(static_cast<int8_t>(m)), day(static_cast<int8_t>(d)) {}

  // Stores the fields as they are and answers whether they name a day.
  bool Set(int32_t y, int32_t m, int32_t d) { return Assign(HDate(y, m, d)); }
  bool Assign(const HDate& other) { return (*this = other).IsValid(); }
  bool IsValid() const;

  // -1, 0 or 1 by year, month and day.
  int Compare(const HDate& other) const;
  auto operator<=>(const HDate&) const = default;

  // The length of a month: 0 when there is no such month, or no date.
  static int32_t GetDaysInMonth(int32_t year, int32_t month);
  int32_t GetDaysInMonth() const;

  // 0 (Sunday) to 6 (Saturday) for every valid date; -1 otherwise.
  int32_t GetWeekDay() const;

  // Today by CurrentTimeStamp.
  bool SetToday();

  bool NextDay();
  bool PrevDay();
  // To that day of the next or previous month. A day of 0 means the first of the next month, but
  // the last of the previous one. A day beyond the month's end stays, as an invalid date.
  bool NextMonth(int32_t to_day);
  bool PrevMonth(int32_t to_day);
  // To that month and day of the next or previous year; 0 means January, the first, or December,
  // the 31st. February 29 becomes the 28th. False, with nothing changed, only at the last year
  // there is; the day itself is not checked.
  bool NextYear(int32_t to_month, int32_t to_day);
  bool PrevYear(int32_t to_month, int32_t to_day);
  // To the nearest later or earlier day of that week day, never the same day; -1 is a whole week.
  bool NextWeekDay(int32_t week_day);
  bool PrevWeekDay(int32_t week_day);

  // 4 bytes.
  void Read(HArchive& archive);
  void Write(HArchive& archive) const;
};

// A time of day. 24:00:00.00 is valid too and means the end of the day.
struct HTime {
  int8_t hour = -1;
  int8_t minute = -1;
  int8_t second = -1;
  int8_t hundredths = -1;

  constexpr HTime() = default;
  constexpr HTime(int32_t h, int32_t m, int32_t s = 0, int32_t hundredth = 0)
      : hour(static_cast<int8_t>(h)),
        minute(static_cast<int8_t>(m)),
        second(static_cast<int8_t>(s)),
        hundredths(static_cast<int8_t>(hundredth)) {}

  bool Set(int32_t h, int32_t m, int32_t s, int32_t hundredth) {
    return Assign(HTime(h, m, s, hundredth));
  }
  bool Assign(const HTime& other) { return (*this = other).IsValid(); }
  bool IsValid() const;

  int Compare(const HTime& other) const;
  auto operator<=>(const HTime&) const = default;

  // 4 bytes.
  void Read(HArchive& archive);
  void Write(HArchive& archive) const;
};

struct HDateTime {
  HDate date;
  HTime time;

  constexpr HDateTime() = default;
  constexpr HDateTime(const HDate& d, const HTime& t) : date(d), time(t) {}
  constexpr HDateTime(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute,
                      int32_t second = 0, int32_t hundredths = 0)
      : date(year, month, day), time(hour, minute, second, hundredths) {}
  // The local time of a time stamp; invalid for a negative one.
  static HDateTime FromTimeStamp(int32_t time_stamp);

  bool Set(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute, int32_t second,
           int32_t hundredths) {
    return Assign(HDateTime(year, month, day, hour, minute, second, hundredths));
  }
  bool Assign(const HDateTime& other) { return (*this = other).IsValid(); }
  bool IsValid() const { return IsDateValid() && IsTimeValid(); }
  bool IsDateValid() const { return date.IsValid(); }
  bool IsTimeValid() const { return time.IsValid(); }

  int Compare(const HDateTime& other) const;
  auto operator<=>(const HDateTime&) const = default;

  // From and to a time stamp, in local time. GetTime answers -1 for what lies before 1970 or beyond
  // 32 bits.
  bool SetTime(int32_t time_stamp);
  int32_t GetTime() const;

  // 8 bytes: the date, then the time.
  void Read(HArchive& archive);
  void Write(HArchive& archive) const;
};

// A time stamp is a signed 32-bit count of seconds since 1970-01-01 00:00:00 UTC; 0 commonly means
// "not set". It reaches from 1970 to 2037 in the operations below.
struct HTimeStamp {
  // As MakeTimeStamp, from a local date and time; the hundredths are dropped.
  static bool SetDateTime(int32_t& time_stamp, const HDateTime& local);
};

// The time stamp of a local date and time. 24:00:00 is the start of the next day. False when the
// fields name no moment of those years; `time_stamp` is then unchanged.
bool MakeTimeStamp(int32_t& time_stamp, int32_t year, int32_t month, int32_t day, int32_t hour,
                   int32_t minute, int32_t second);

// The length of a month of 1970 to 2037; 0 for any other.
int32_t GetTimeStampDaysInMonth(int32_t year, int32_t month);

// Now, as the whole system understands it: the real time, or the clock that SetClockOffset started.
// It stands still at the largest time stamp, on 19 January 2038.
int32_t CurrentTimeStamp();

// How many seconds ago a stored time was. One that is still to come was stored while the clock ran
// ahead, and counts as long past: no lock, pause or log-in may last until the clock gets there. Up
// to an hour to come counts as now, since a request meets what later ones have stored meanwhile.
int64_t SecondsSince(int64_t time, int64_t now);
// Whether a stored time lies so far ahead.
bool IsStillToCome(int64_t time, int64_t now);

// Lets CurrentTimeStamp continue from `base` at real speed; 0 returns to the real time. The
// reference moment is that of the first call: a later base starts from there too.
void SetClockOffset(int32_t base);

// Lets CurrentTimeStamp stand still at that moment, until this is called with 0.
void StopClock(int32_t time_stamp);
