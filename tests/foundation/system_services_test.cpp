#include "foundation/system_services.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

TEST(SystemServices, PrimesForTables) {
  const struct {
    uint32_t number, from_table, next;
  } cases[] = {{0, 3, 1},    {37, 37, 41}, {38, 67, 41},
               {520, 521, 521}, {2147483659, 2147483659, 2147483693}, {2147483660, 2147483693, 2147483693},
               {4294967291, 0, 0}};
  for (const auto& [number, from_table, next] : cases) {
    EXPECT_EQ(NextPrime(number), from_table) << number;
    EXPECT_EQ(NextPrime(number, false), next) << number;
  }
  // The table holds the smallest prime above each power of two.
  for (uint32_t power = 4; power != 0; power *= 2)
    EXPECT_EQ(NextPrime(power), NextPrime(power, false)) << power;
}

TEST(SystemServices, ByteOrderOfTheThreeSizes) {
  for (const auto& [size, expected] :
       {std::pair{2, "\2\1\3\4\5\6\7\10"}, {4, "\4\3\2\1\5\6\7\10"}, {8, "\10\7\6\5\4\3\2\1"}, {3, "\1\2\3\4\5\6\7\10"}}) {
    char bytes[] = "\1\2\3\4\5\6\7\10";
    SwapByteOrder(bytes, size);
    EXPECT_STREQ(bytes, expected) << size;
  }
}

TEST(SystemServices, AnEmptyVariableIsNotAMissingOne) {
  HString value = "old";
  EXPECT_EQ(GetEnvironment("SYSTEM_SERVICES_TEST", value), nullptr);
  EXPECT_TRUE(value.IsEmpty());
  EXPECT_EQ(PutEnvironment("SYSTEM_SERVICES_TEST=a=b"), 0);
  EXPECT_STREQ(GetEnvironment("SYSTEM_SERVICES_TEST", value), "a=b");
  EXPECT_EQ(PutEnvironment("SYSTEM_SERVICES_TEST="), 0);
  EXPECT_STREQ(GetEnvironment("SYSTEM_SERVICES_TEST", value), "");
  EXPECT_NE(PutEnvironment("SYSTEM_SERVICES_TEST"), 0);
}

}  // namespace
