#pragma once

#include <cstdint>

#include "foundation/text/string.h"

// Small services of the process that the rest of the system calls directly.

// Reverses the bytes of a value of 2, 4 or 8 bytes in place; other sizes stay as they are.
void SwapByteOrder(void* value, int32_t size);

// Sizes for hash tables. 1 counts as prime here, and 2 does not.
bool IsPrime(uint32_t number);
// With `use_table`, the first prime at or above `number` among the smallest primes above each power
// of two: 3, 5, 11, 17, 37, 67 and so on. Otherwise, and beyond that table, the smallest odd prime
// greater than `number`, or 0 when 32 bits don't hold it.
uint32_t NextPrime(uint32_t number, bool use_table = true);

// A number from 0 to 32767 for names that must merely differ and for spreading work. Whoever sees a
// few of them can tell the next: ids, keys and tokens come from platform/random.h.
int32_t Random();

// The time of day as whole seconds since 1601 (their low 32 bits) and the microseconds within the
// second.
void GetSystemTimeMicro(uint32_t& seconds, uint32_t& microseconds);

// A mark in time, for measuring how long things take.
class HStopWatch {
 public:
  // Sets the mark to this moment.
  void Read();
  double SecondsSince(const HStopWatch& earlier) const;

 private:
  int64_t nanoseconds_ = 0;
};

// Waits while something that another process holds may become free.
void WaitWithMessagePump(int32_t milliseconds);

// Tries an operation up to `count` times, with such a wait in between, until it answers true.
template <typename Operation>
bool Retry(int32_t count, int32_t milliseconds, const Operation& operation) {
  for (int32_t i = 0; i < count; ++i) {
    if (i > 0) WaitWithMessagePump(milliseconds);
    if (operation()) return true;
  }
  return false;
}

// Reads an environment variable as UTF-8 into `value` and answers its text. Null, and an empty
// `value`, when the variable is not set.
const char* GetEnvironment(const char* name, HString& value);

// Sets a variable from "NAME=value", also to an empty value. 0 when done, otherwise the system's
// error number.
int32_t PutEnvironment(const char* assignment);
