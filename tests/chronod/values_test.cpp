/*
 * Checks how two moments compare and how an exception cuts its message.
 */
#include <gtest/gtest.h>

#include "chronod/date_time.h"
#include "chronod/exception.h"

namespace {

TEST(Moments, CompareByTheFirstFieldThatDiffers) {
  constexpr XN_Timestamp kMoment = 1714532400;  // at a full hour
  EXPECT_EQ(XN_DateTime(kMoment + 7).compare(XN_DateTime(kMoment + 2)), 5);
  // The days differ by two, so the 59 seconds do not count.
  EXPECT_EQ(XN_DateTime(kMoment + 59).compare(XN_DateTime(kMoment + 2 * 86400)), -2);
}

TEST(Exceptions, CutALongMessage) {
  XN_ExceptionIniError error;
  error.formatMessage("%d%s", 7, std::string(5000, 'x').c_str());
  // Of 5001 characters 4095 remain: the 7 and 4094 times x.
  EXPECT_EQ(error.what(), "7" + std::string(4094, 'x'));
}

}  // namespace
