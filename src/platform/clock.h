#pragma once

// The time of day, a clock that only runs forward, and waiting.

#include <cstdint>
#include <ctime>

namespace platform {

struct SystemTime {
  std::int64_t seconds = 0;  // since 1970-01-01 00:00 UTC
  std::int32_t microseconds = 0;
};

SystemTime Now();

// Nanoseconds from some fixed moment, for measuring; unmoved when somebody sets the clock.
std::int64_t MonotonicNanoseconds();

// Waits at least that long, also when signals arrive.
void Sleep(std::int64_t milliseconds);

// The calendar fields of a moment in the installation's time zone: the environment's TZ, or
// Asia/Tokyo without it.
std::tm LocalTime(std::int64_t seconds);

// The moment of calendar fields in that time zone. Fields beyond their range carry over.
std::int64_t FromLocalTime(std::tm fields);

}  // namespace platform
