#include "foundation/system_services.h"

#include <algorithm>
#include <iterator>
#include <random>
#include <string>
#include <string_view>
#include <system_error>

#include "foundation/text/charset.h"
#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/random.h"

namespace {

// The smallest prime above each power of two.
constexpr uint32_t kPrimes[] = {
    3,        5,        11,        17,        37,        67,         131,       257,
    521,      1031,     2053,      4099,      8209,      16411,      32771,     65537,
    131101,   262147,   524309,    1048583,   2097169,   4194319,    8388617,   16777259,
    33554467, 67108879, 134217757, 268435459, 536870923, 1073741827, 2147483659};

}  // namespace

void SwapByteOrder(void* value, int32_t size) {
  if (size != 2 && size != 4 && size != 8) return;
  auto* const bytes = static_cast<unsigned char*>(value);
  std::reverse(bytes, bytes + size);
}

bool IsPrime(uint32_t number) {
  if (number % 2 == 0) return false;
  for (uint64_t divisor = 3; divisor * divisor <= number; divisor += 2) {
    if (number % divisor == 0) return false;
  }
  return true;
}

uint32_t NextPrime(uint32_t number, bool use_table) {
  if (use_table && number <= *std::rbegin(kPrimes))
    return *std::lower_bound(std::begin(kPrimes), std::end(kPrimes), number);
  for (uint64_t candidate = (uint64_t{number} + 1) | 1; candidate <= UINT32_MAX; candidate += 2) {
    if (IsPrime(static_cast<uint32_t>(candidate))) return static_cast<uint32_t>(candidate);
  }
  return 0;
}

int32_t Random() {
  static std::minstd_rand generator(static_cast<uint32_t>(platform::RandomNumber()));
  return static_cast<int32_t>(generator() >> 8 & 0x7fff);
}

void GetSystemTimeMicro(uint32_t& seconds, uint32_t& microseconds) {
  constexpr int64_t kFrom1601To1970 = 11'644'473'600;
  const platform::SystemTime now = platform::Now();
  seconds = static_cast<uint32_t>(now.seconds + kFrom1601To1970);
  microseconds = static_cast<uint32_t>(now.microseconds);
}

void WaitWithMessagePump(int32_t milliseconds) { platform::Sleep(milliseconds); }

void HStopWatch::Read() { nanoseconds_ = platform::MonotonicNanoseconds(); }

double HStopWatch::SecondsSince(const HStopWatch& earlier) const {
  return static_cast<double>(nanoseconds_ - earlier.nanoseconds_) / 1e9;
}

const char* GetEnvironment(const char* name, HString& value) {
  value = HString();
  const auto found = platform::GetEnvironment(name);
  if (!found) return nullptr;
  value = *found;
  EnsureUtf8(value);
  return value.GetText();
}

int32_t PutEnvironment(const char* assignment) {
  const std::string_view text = assignment;
  const size_t equals = text.find('=');
  if (equals == std::string_view::npos) return EINVAL;
  try {
    platform::SetEnvironment(std::string(text.substr(0, equals)),
                             std::string(text.substr(equals + 1)));
    return 0;
  } catch (const std::system_error& error) {
    return error.code().value();
  }
}
