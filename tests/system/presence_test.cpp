#include "system/presence.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "foundation/exception.h"
#include "foundation/files/file_transaction.h"
#include "support/temp_directory.h"

namespace {

namespace fs = std::filesystem;

class PresenceTest : public testing::Test {
 protected:
  PresenceTest() { SetFileDirectory(directory_.Path()); }
  ~PresenceTest() override { SetFileDirectory(HString()); }

  bool Has(const std::string& name) const { return fs::exists(directory_ / name); }

  TempDirectory directory_;
};

TEST_F(PresenceTest, MarkerFilesChangeWithTheCommitFirstTheRemovals) {
  HStatusFileManager files;
  directory_.Write("Read/1/old", "");
  directory_.Write("Read/2/old", "");
  directory_.Write("Read/kept", "");
  fs::last_write_time(directory_ / "Read/kept", fs::file_time_type{});
  files.QueueCreate({"Read", 2, "dropped"});
  files.QueueRemoveDirectory({"Read", 2});
  files.QueueCreate({"Read", 2, "new"});
  files.QueueCreate({"Read", 0, "", "kept"});
  files.QueueRemove({"Read", 1, "old"});
  files.QueueRemove({"Read", 1, "missing"});
  EXPECT_TRUE(Has("Read/1/old") && Has("Read/2/old") && !Has("Read/2/new"));
  files.Commit();
  EXPECT_TRUE(!Has("Read/1/old") && !Has("Read/2/old") && Has("Read/2/new"));
  EXPECT_FALSE(Has("Read/2/dropped"));
  EXPECT_EQ(fs::last_write_time(directory_ / "Read/kept"), fs::file_time_type{});

  // What was done is not done again.
  fs::remove(directory_ / "Read/2/new");
  files.Commit();
  EXPECT_FALSE(Has("Read/2/new"));
}

TEST_F(PresenceTest, MarkerPathsStayWhereTheyBelong) {
  HStatusFileManager files;
  directory_.Write("precious", "");
  for (const char* part : {"..", "a/../../b", ""}) {
    EXPECT_THROW(files.QueueRemoveDirectory({part, 0}), HInvalidArgumentException) << part;
  }
  files.Commit();
  EXPECT_TRUE(Has("precious"));
}

TEST_F(PresenceTest, MomentsAreFourteenDigitsInAName) {
  const struct {
    const char* text;
    bool is_valid;
  } cases[] = {
      {"20240229235959", true},  {"20240229235959.Come", true},
      {"2024022923595", false},  {"20240230000000", false},
      {"20241301000000", false}, {"20240101250000", false},
      {"2024010112000x", false}, {"", false},
  };
  for (const auto& [text, is_valid] : cases) {
    HDateTime moment;
    EXPECT_EQ(HStatusFileManager::ParseTimeStampText(text, moment), is_valid) << text;
    if (is_valid) {
      EXPECT_EQ(moment, HDateTime(2024, 2, 29, 23, 59, 59));
    }
  }
}

TEST_F(PresenceTest, TheLatestMarkerTellsWhereAUserIs) {
  auto& where = HWhereStatusFileManager::GetInstance();
  EXPECT_EQ(where.GetStatus(7).word, "");
  for (const char* name : {"20240501090000.Come", "20240502180000.Quit", "20240502120000.Out",
                           "2024.Come", "20240503000000", "20240503000000."}) {
    directory_.Write(std::string("Where/7/") + name, "");
  }
  directory_.Write("Where/8/20240509000000.Come", "");
  const PresenceStatus status = where.GetStatus(7);
  EXPECT_EQ(status.word, "Quit");
  EXPECT_EQ(status.moment, HDateTime(2024, 5, 2, 18, 0));

  where.RemoveMarkers(7);
  where.Commit();
  EXPECT_EQ(where.GetStatus(7).word, "");
  EXPECT_EQ(where.GetStatus(8).word, "Come");
}

TEST_F(PresenceTest, ATimeCardKnowsTheWorkingDayOnly) {
  constexpr int32_t kDayChange = 4;
  for (const char* name : {"20240501220000.Come", "20240502013000.Quit", "20240502090000.Come"}) {
    directory_.Write(std::string("TimeCard/7/") + name, "");
  }
  const struct {
    HDateTime now;
    const char* word;
  } cases[] = {
      {{2024, 5, 1, 3, 59}, "Pre"}, {{2024, 5, 1, 23, 0}, "Quit"}, {{2024, 5, 2, 3, 59}, "Quit"},
      {{2024, 5, 2, 4, 0}, "Come"}, {{2024, 5, 3, 3, 0}, "Come"},  {{2024, 5, 3, 4, 0}, "Pre"},
  };
  auto& cards = HTimeCardStatusFileManager::GetInstance();
  for (const auto& [now, word] : cases) {
    EXPECT_EQ(cards.GetStatus(7, now, kDayChange).word, word)
        << int{now.date.day} << ' ' << int{now.time.hour};
  }
  EXPECT_FALSE(cards.GetStatus(7, cases[0].now, kDayChange).moment.IsValid());
}

}  // namespace
