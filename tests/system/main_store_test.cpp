#include <gtest/gtest.h>

#include "installation.h"
#include "objectdb/model/target.h"

namespace {

TEST(MainStore, TellsAboutTheInstallation) {
  BareInstallation installation;
  installation.Write("qx.ini", "[System]\nMinimumDiskFreeSpace=3000000000\n");
  const auto describe = [] {
    HGeneralSystem& system = GetCurrentGeneralSystem();
    int64_t free = 0;
    return HString::Formatted("%s,%ld,%d,%d", system.GetProperty("productid").GetString(),
                              system.GetDayChangeHour(),
                              system.GetMinimumDiskFreeSpace() == 3'000'000'000,
                              system.GetDiskFreeSpaceLong(free) && free > 0);
  };
  EXPECT_EQ(installation.Run(describe), ",4,1,1");
  installation.Serve({.method = "POST"}, [] {
    HSystem& system = GetCurrentSystem();
    system.GetObject("Config")->SetProperty("SystemID", "0123456789abcdef0123456789abcdef01234567");
    system.GetObject("Plexon")->SetProperty("DateHour", 0);
    return HString();
  });
  EXPECT_EQ(installation.Run(describe), "qx-0001193046-30874-48350,0,1,1");
  installation.Serve({.method = "POST"}, [] {
    GetCurrentSystem().RemoveObject("Plexon");
    return HString();
  });
  EXPECT_EQ(installation.Run(describe), "qx-0001193046-30874-48350,-1,1,1");
}

}  // namespace
