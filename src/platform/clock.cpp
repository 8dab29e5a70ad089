/*
 * Reads the system clocks, sleeps, and converts between moments and calendar fields. Both
 * conversions settle the time zone first, once for the process.
 */
#include "platform/clock.h"

#include <time.h>

#include <cerrno>
#include <cstdlib>

namespace platform {

namespace {

// An empty TZ counts as unset. In "JST-9" the sign is that of POSIX: nine hours ahead of UTC.
void LoadTimeZone() {
  static const bool loaded = [] {
    if (const char* zone = std::getenv("TZ"); zone == nullptr || *zone == '\0') {
      setenv("TZ", "Asia/Tokyo", 1);
      tzset();
      // Without the zone files the C library would take UTC in silence.
      if (timezone == 0) setenv("TZ", "JST-9", 1);
    }
    tzset();
    return true;
  }();
  static_cast<void>(loaded);
}

}  // namespace

SystemTime Now() {
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  return {now.tv_sec, static_cast<std::int32_t>(now.tv_nsec / 1000)};
}

std::int64_t MonotonicNanoseconds() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return static_cast<std::int64_t>(now.tv_sec) * 1'000'000'000 + now.tv_nsec;
}

void Sleep(std::int64_t milliseconds) {
  if (milliseconds <= 0) return;
  // 1500 ms become 1 s and 500,000,000 ns. After a signal, left holds the remainder, so the wait
  // resumes and does not start over.
  timespec left = {static_cast<time_t>(milliseconds / 1000), milliseconds % 1000 * 1'000'000};
  while (clock_nanosleep(CLOCK_MONOTONIC, 0, &left, &left) == EINTR) {
  }
}

std::tm LocalTime(std::int64_t seconds) {
  LoadTimeZone();
  const time_t time = seconds;
  std::tm fields = {};
  localtime_r(&time, &fields);
  return fields;
}

std::int64_t FromLocalTime(std::tm fields) {
  LoadTimeZone();
  // Lets the C library find out whether summer time applies, whatever the caller's fields say.
  fields.tm_isdst = -1;
  return mktime(&fields);
}

}  // namespace platform
