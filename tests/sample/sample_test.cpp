/*
 * Runs requests against a complete installation and checks what remains stored after success,
 * failure and sudden death. The stored counter of Count is the measure: a request that keeps its
 * change raises it by one, and a Get reads it without leaving a change.
 */
#include <gtest/gtest.h>

#include "foundation/exception.h"
#include "server/system.h"
#include "support/phone.h"
#include "support/processes.h"

namespace {

TEST(SampleData, GoesOnlyIntoAnInstallationWithoutUsers) {
  const Installation site{SampleData()};
  EXPECT_TRUE(Phone(site).LogIn("taro").Shows("山田 太郎"));

  RunningProgram again({GetProgram("sampledata"), site.GetPath()}, {}, "");
  again.Wait();
  EXPECT_EQ(again.GetExitCode(), 1);
}

// Returns the number from before its own increment, which is how many earlier increments were
// kept.
int32_t Count() {
  HObject* root = GetCurrentSystem().GetObject("Calendar");
  const int32_t count = root->GetProperty("Count").GetLong();
  root->SetPropertyLong("Count", count + 1);
  return count;
}

TEST(LocalRequest, StoresOnlyWhatAPostHasBroughtToItsEnd) {
  Installation site(ListUsers({"taro"}));
  site.SetTime({2024, 5, 1, 9, 0});
  const auto count = [&site] { site.Post("taro", Count); };
  count();
  site.Get("taro", Count);
  const auto fail = [] {
    Count();
    throw HQXException(10204);
  };
  EXPECT_EQ(ErrorOf([&] { site.Post("taro", fail); }), 10204);
  EXPECT_TRUE(RunAndKill(KillPoint::kBeforeCommit, 1, count));
  EXPECT_EQ(site.Get("", Count), 1);

  EXPECT_TRUE(RunAndKill(KillPoint::kBeforeFileSteps, 1, count));
  EXPECT_FALSE(RunAndKill(KillPoint::kAfterFileSteps, 2, count));
  EXPECT_TRUE(RunInParallel(3, [&](int) { count(); }));
  // The 1 from above, one from each of the two RunAndKill calls and three parallel posts make 6.
  // So a request killed before the file steps has already stored its count, unlike one killed
  // before the commit.
  EXPECT_EQ(site.Get("", Count), 6);
  EXPECT_EQ(site.Job([] { return GetCurrentSystem().GetRequestDate(); }), HDate(2024, 5, 1));
}

}  // namespace
