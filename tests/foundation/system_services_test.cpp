/*
 * Checks small services that lean on the system or serve the rest of the library: primes for table
 * sizes, clocks, random numbers, retrying, byte order and environment variables. Tests of time and
 * chance use wide limits, so a slow machine or an unlucky draw doesn't fail them.
 */
#include "foundation/system_services.h"

#include <gtest/gtest.h>

#include <ctime>
#include <set>
#include <tuple>

#include "platform/environment.h"

namespace {

TEST(SystemServices, PrimesForTables) {
  const struct {
    // By default the answer is a prime from the table that is at least the number; with false it
    // is the next one strictly above it, so 37 gives 37 and 41. A result of 0 means that there is
    // none.
    uint32_t number, from_table, next;
  } cases[] = {{0, 3, 1},
               {37, 37, 41},
               {38, 67, 41},
               {521, 521, 523},
               {2147483659, 2147483659, 2147483693},
               {2147483660, 2147483693, 2147483693},
               {4294967291, 0, 0}};
  for (const auto& [number, from_table, next] : cases) {
    EXPECT_EQ(NextPrime(number), from_table) << number;
    EXPECT_EQ(NextPrime(number, false), next) << number;
  }
  // The table holds the smallest prime above each power of two.
  for (uint32_t power = 4; power != 0; power *= 2)
    EXPECT_EQ(NextPrime(power), NextPrime(power, false)) << power;
}

TEST(SystemServices, Clocks) {
  HStopWatch start, end;
  start.Read();
  WaitWithMessagePump(2);
  end.Read();
  EXPECT_GE(end.SecondsSince(start), 0.002);
  EXPECT_LT(end.SecondsSince(start), 60);

  // 1'000'000 is out of range for the microseconds, so the last check fails unless the call really
  // writes them.
  uint32_t seconds = 0, microseconds = 1'000'000;
  GetSystemTimeMicro(seconds, microseconds);
  // The clock counts from 1601, which is 11'644'473'600 seconds before 1970. Both sides are cut to
  // 32 bits, and the unsigned subtraction still gives the right difference.
  const auto since_1970 = seconds - static_cast<uint32_t>(11'644'473'600);
  // The clock may tick once between the two readings.
  EXPECT_LE(static_cast<uint32_t>(time(nullptr)) - since_1970, 1u);
  EXPECT_LT(microseconds, 1'000'000u);
}

TEST(SystemServices, RandomNumbersDifferAndStayInRange) {
  std::set<int32_t> numbers;
  for (int i = 0; i < 1000; ++i) numbers.insert(Random());
  // A thousand even draws from 32768 values repeat about 15 times, so 900 different ones leave
  // ample room.
  EXPECT_GT(numbers.size(), 900u);
  EXPECT_GE(*numbers.begin(), 0);
  EXPECT_LE(*numbers.rbegin(), 32767);
}

TEST(SystemServices, AnOperationIsTriedUntilItWorks) {
  for (const auto& [count, tries, done] :
       {std::tuple{0, 0, false}, {2, 2, false}, {3, 3, true}, {9, 3, true}}) {
    int tried = 0;
    // The operation works on its third call: a count of 2 gives up before that, 9 stops as soon as
    // it works, and 0 never calls it.
    EXPECT_EQ(Retry(count, 0, [&] { return ++tried == 3; }), done) << count;
    EXPECT_EQ(tried, tries) << count;
  }
}

TEST(SystemServices, ByteOrderOfTheThreeSizes) {
  // The size is the number of leading bytes to reverse; the rest stay, and an unsupported size
  // such as 3 changes nothing.
  for (const auto& [size, expected] : {std::pair{2, "\2\1\3\4\5\6\7\10"},
                                       {4, "\4\3\2\1\5\6\7\10"},
                                       {8, "\10\7\6\5\4\3\2\1"},
                                       {3, "\1\2\3\4\5\6\7\10"}}) {
    char bytes[] = "\1\2\3\4\5\6\7\10";
    SwapByteOrder(bytes, size);
    EXPECT_STREQ(bytes, expected) << size;
  }
}

TEST(SystemServices, AnEmptyVariableIsNotAMissingOne) {
  constexpr char kName[] = "SYSTEM_SERVICES_TEST";
  HString value = "old";
  // A missing variable gives null and also clears the old value, while one set to nothing gives an
  // empty text.
  EXPECT_EQ(GetEnvironment(kName, value), nullptr);
  EXPECT_TRUE(value.IsEmpty());
  // The name ends at the first equals sign, so the value may contain more of them.
  EXPECT_EQ(PutEnvironment("SYSTEM_SERVICES_TEST=a=b"), 0);
  EXPECT_STREQ(GetEnvironment(kName, value), "a=b");
  EXPECT_EQ(PutEnvironment("SYSTEM_SERVICES_TEST="), 0);
  EXPECT_STREQ(GetEnvironment(kName, value), "");
  platform::SetEnvironment(kName, "a\xFF");
  // A byte that is no valid UTF-8 is read back as the replacement character.
  EXPECT_STREQ(GetEnvironment(kName, value), "a\uFFFD");
  platform::UnsetEnvironment(kName);
  // Without an equals sign there is nothing to set, and the call reports failure.
  EXPECT_NE(PutEnvironment(kName), 0);
}

}  // namespace
