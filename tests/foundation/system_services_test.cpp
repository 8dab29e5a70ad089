#include "foundation/system_services.h"

#include <gtest/gtest.h>

#include "platform/environment.h"

namespace {

TEST(SystemServices, ByteOrderOfTheThreeSizes) {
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
  EXPECT_EQ(GetEnvironment(kName, value), nullptr);
  EXPECT_TRUE(value.IsEmpty());
  platform::SetEnvironment(kName, "");
  EXPECT_STREQ(GetEnvironment(kName, value), "");
  platform::SetEnvironment(kName, "a\xFF");
  EXPECT_STREQ(GetEnvironment(kName, value), "a\uFFFD");
  platform::UnsetEnvironment(kName);
}

}  // namespace
