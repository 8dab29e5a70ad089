/*
 * Runs the program convertinstall on an installation of release 8 that the fixture builds, and
 * checks its exit code, its output and the installation it writes. Change edits the old
 * installation, Run converts it from old_ to new_, and LookIntoNew opens the result by its path,
 * so a test makes its edits before it calls Run. Exit code 0 stands for full success, 1 for a
 * broken part or a refused place, and 2 for a missing argument. The test with killed runs calls
 * ConvertInstallation directly instead of the program.
 */
#include <unistd.h>

#include <sstream>

#include "dbapp/schema/test_library.h"
#include "mobile/converted_installation.h"
#include "platform/environment.h"
#include "platform/file_system.h"
#include "server/system.h"
#include "support/phone.h"
#include "support/processes.h"
#include "support/program.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

namespace fs = std::filesystem;

// Two libraries of Zelto 8, which shares the users of an older groupware.
class ConvertInstall : public testing::Test {
 protected:
  // The ids are assigned while the list of the loop is built, so both libraries exist before its
  // body first runs. Versions are then set back by hand: the text 8 in the libraries and the
  // catalogue, the number 8000 in the configuration. MailConfig is removed so that one found in
  // the new installation must come from the conversion.
  ConvertInstall() {
    Change([&] {
      for (const uint32_t id : {orders_ = MakeLibrary("Orders"), stock_ = MakeLibrary("Stock")}) {
        AddRecord(id, {});
        GetLibraryRoot(id).SetPropertyText("Version", "8");
      }
      GetDBStore().SetPropertyText("Version", "8");
      GetDBStore().SetPropertyLong("ConnectPlexon", 1);
      GetConfig().SetPropertyLong("Ver", 8000);
      GetConfig().RemoveObject("MailConfig");
    });
  }

  static HObject& GetConfig() { return *GetCurrentSystem().GetObject("Config"); }

  void Change(const std::function<void()>& change) { old_.Post("taro", change); }
  void LookIntoNew(const std::function<void()>& look) {
    RunLocalRequest({.directory = new_, .method = RequestMethod::kGet}, look);
  }

  // Answers the exit code.
  int Run(std::vector<std::string> arguments) {
    // The program's own path goes in front, so callers list just what follows it. output_ is
    // replaced by each run and has to be checked before the next one.
    arguments.insert(arguments.begin(), GetProgram("convertinstall"));
    RunningProgram program(arguments, {}, "");
    output_ = program.Wait();
    return program.GetExitCode();
  }
  int Run() { return Run({old_.GetPath(), new_}); }

  // Maps each path below the two folders to its content, so comparing two results shows a changed,
  // an added and a missing file alike.
  std::map<std::string, std::string> ReadOld() const {
    std::map<std::string, std::string> files;
    for (const char* part : {"xn5/", "xn5p/"}) {
      for (const std::string& name : old_.ListFiles(part)) {
        files[part + name] = old_.Read(part + name);
      }
    }
    return files;
  }
  // A directory is walked in no fixed order, so the tests expect one name at most. Remains of a
  // failed conversion would show up here beside new_.
  std::vector<std::string> ListBesideNew() const {
    std::vector<std::string> names;
    for (const fs::path& path : fs::directory_iterator(parent_.Path())) {
      names.push_back(path.filename());
    }
    return names;
  }

  Installation old_{ListUsers({"taro"})};
  TempDirectory parent_;
  // Built from parent_, which therefore has to be declared above it. Nothing is there until a
  // conversion makes it.
  const std::string new_ = parent_ / "new";
  uint32_t orders_ = 0, stock_ = 0;
  std::string output_;
};

HValue GetVersion(uint32_t library) { return GetLibraryRoot(library).GetProperty("Version"); }

TEST_F(ConvertInstall, MakesAPresentInstallationAndWritesNothingThroughALink) {
  const TempDirectory elsewhere;
  // The data folder moves away and a link takes its place, so a conversion that wrote into the old
  // folder would change the catalogue in the other directory.
  fs::rename(old_.GetPath() + "xn5/data", elsewhere / "data");
  fs::create_directory_symlink(elsewhere / "data", old_.GetPath() + "xn5/data");
  const std::string catalogue = elsewhere.Read("data/db.odbx");

  ASSERT_EQ(Run(), 0);
  EXPECT_THAT(output_, HasSubstr("mode 3"));
  EXPECT_TRUE(elsewhere.Read("data/db.odbx") == catalogue);
  EXPECT_EQ(fs::status(new_ + "/xn5p").permissions(), fs::perms::owner_all);
  LookIntoNew([&] {
    EXPECT_EQ(GetVersion(stock_), HValue("9.0"));
    EXPECT_EQ(GetDBStore().GetProperty("Version"), HValue("9.0"));
    EXPECT_EQ(GetConfig().GetProperty("Ver"), HValue(10800));
    EXPECT_EQ(GetConfig().GetProperty("UnconfirmedConvertResult"), HValue(1));
    EXPECT_FALSE(
        Require(GetConfig().GetObject("MailConfig")).GetProperty("_NotifyPhrase").IsEmpty());
  });
  // The result is itself a valid source. It is of the present version already, so the second run
  // succeeds without naming a mode.
  EXPECT_EQ(Run({new_, parent_ / "newer"}), 0);
  EXPECT_THAT(output_, Not(HasSubstr("mode")));
}

TEST_F(ConvertInstall, NobodyIsServedFromOlderDataUntilItIsConverted) {
  // The inner function copies both numbers, as it runs after the outer call and its parameters are
  // gone.
  const auto set_form = [](int32_t version, int32_t scheme) {
    return [=] {
      GetConfig().SetPropertyLong("Ver", version);
      GetConfig().SetPropertyLong("SchemeVer", scheme);
    };
  };
  // One number is older in each case: SchemeVer 9 beside a present Ver of 10800, then Ver 8000
  // beside SchemeVer 10. Either is enough to refuse service.
  for (const auto& older : {set_form(10800, 9), set_form(8000, 10)}) {
    Change(older);
    EXPECT_EQ(Phone(old_).LogIn("taro").status, 503);
    EXPECT_TRUE(fs::is_empty(old_.GetPath() + "xn5/data/transaction"));
    EXPECT_EQ(old_.Run("served"), "Maintenance");
    EXPECT_THAT(old_.Read("plexon.log"), HasSubstr("run convertinstall"));
  }
  ASSERT_EQ(Run(), 0);
  const Installation converted(CopyOf{new_});
  EXPECT_EQ(converted.Run("served"), "served");
  // Numbers above those that a conversion writes, 20000 against 10800, do not stop the service.
  converted.Post("taro", set_form(20000, 20));
  EXPECT_EQ(Phone(converted).LogIn("taro").status, 200);
}

TEST_F(ConvertInstall, WhatRootConvertsBelongsToWhoeverOwnedIt) {
  if (platform::ProcessUser() != 0) GTEST_SKIP() << "only root can give files away";
  constexpr uint32_t kOwner = 12345;
  const std::string data = old_.GetPath() + "xn5/data";
  // Just the folder and one store change hands, while qx.ini stays with root. The checks below
  // thus tell owners kept path by path from one owner given to everything.
  for (const std::string& path : {data, data + "/plexon.odbx"}) {
    ASSERT_EQ(chown(path.c_str(), kOwner, kOwner), 0);
  }
  fs::permissions(old_.GetPath(), fs::perms(01775));
  ASSERT_EQ(Run(), 0);
  EXPECT_EQ(platform::GetStatus(new_ + "/xn5/data/plexon.odbx")->owner, kOwner);
  EXPECT_EQ(platform::GetStatus(new_ + "/qx.ini")->owner, 0u);
  EXPECT_EQ(platform::GetStatus(new_)->permissions, 01775u);
}

TEST_F(ConvertInstall, AKilledRunLeavesTheOldOneAsItWasAndNoNewOne) {
  const auto before = ReadOld();
  const auto convert = [&] {
    std::ostringstream report;
    ConvertInstallation(old_.GetPath(), new_, report);
  };
  // The loop tries commits 1, 2, 4, 7, 11, 17 and so on. It ends when nth exceeds the number of
  // commits, because that run is not killed, and its finished result is what the checks after the
  // loop find.
  int kills = 0;
  // Of the many commits, a few from the first to the last are enough.
  for (int nth = 1; RunAndKill(KillPoint::kBeforeCommit, nth, convert); nth += 1 + nth / 2) {
    EXPECT_FALSE(fs::exists(new_)) << nth;
    ++kills;
  }
  // Three kills mean that commits 1, 2 and 4 were reached. Without this, a conversion that hardly
  // commits would pass with next to nothing tested.
  EXPECT_GE(kills, 3);
  EXPECT_TRUE(ReadOld() == before);
  EXPECT_THAT(ListBesideNew(), ElementsAre("new"));
  LookIntoNew([&] { EXPECT_EQ(GetVersion(orders_), HValue("9.0")); });
}

TEST_F(ConvertInstall, BrokenPartsAreNamedAndTheOthersConverted) {
  const uint32_t damaged = old_.Post("taro", [] { return MakeLibrary("Damaged"); });
  Change([&] { GetLibraryRoot(orders_).SetPropertyText("Version", "4.5"); });
  const std::string taro = std::to_string(old_.GetUserId("taro"));
  // MakeLibrary has to come first, as it writes the store that is spoiled here. The catalogue
  // still lists the library, which is how the report can give its name.
  for (const std::string& store : {"db/" + std::to_string(damaged) + ".lmbx",
                                   "users/" + taro + ".odbx", "personal/" + taro + ".odbx"}) {
    old_.Write("xn5/data/" + store, std::string(5000, 'x'));
  }

  // The exit code is 1 although the new installation is made and usable. Orders stays at 4.5 there
  // and is listed as broken.
  ASSERT_EQ(Run(), 1);
  EXPECT_THAT(output_, HasSubstr("library " + std::to_string(orders_) + " (Orders): error 13766"));
  EXPECT_THAT(output_, HasSubstr("(Damaged): error 401"));
  EXPECT_THAT(output_, HasSubstr("broken: user " + taro + " (taro): error 401"));
  EXPECT_THAT(output_,
              HasSubstr("broken: user " + taro + " (taro): error 401 in PersonalMailSettings"));
  LookIntoNew([&] {
    EXPECT_THAT(ListIds(GetDBStore().GetObject("BrokenDBs")), ElementsAre(orders_, damaged));
    EXPECT_EQ(GetVersion(orders_), HValue("4.5"));
    EXPECT_EQ(GetVersion(stock_), HValue("9.0"));
  });
}

TEST_F(ConvertInstall, AStoreThatNothingCanDoWithoutIsNamed) {
  Change([] { GetConfig().SetPropertyLong("SchemeVer", 8); });
  old_.Write("xn5/data/calendar.odbx", std::string(5000, 'x'));
  EXPECT_EQ(Run(), 1);
  // Unlike a broken library or user store, this one ends the whole conversion, and no new
  // installation appears.
  EXPECT_THAT(output_, HasSubstr("failed: calendar.odbx: "));
  EXPECT_FALSE(fs::exists(new_));
}

TEST_F(ConvertInstall, ACatalogueThatCannotBeConvertedLeavesNothing) {
  const std::function<void()> faults[] = {
      [] { GetDBStore().SetPropertyText("Version", "4.5"); },
      // The users should come from a store that is not there.
      [] {
        // Both faults go into the same installation one after the other. The 4.5 of the first has
        // to be undone here, or it would fail the run by itself.
        GetDBStore().SetPropertyText("Version", "8");
        GetDBStore().RemoveProperty("ConnectPlexon");
        GetConfig().SetPropertyLong("Ver", 10800);
      },
  };
  for (const auto& fault : faults) {
    Change(fault);
    EXPECT_EQ(Run(), 1);
    EXPECT_THAT(output_, HasSubstr("broken: the catalogue"));
    EXPECT_THAT(ListBesideNew(), ElementsAre());
  }
}

TEST_F(ConvertInstall, RefusesPlacesThatItMustNotWrite) {
  const auto before = ReadOld();
  parent_.Write("taken/notes", "mine");
  // The cases are a missing destination, one that exists and holds a file, one inside the old
  // data, and a source that is no installation. The last must not leave new_ behind either.
  EXPECT_EQ(Run({old_.GetPath()}), 2);
  EXPECT_EQ(Run({old_.GetPath(), parent_ / "taken"}), 1);
  EXPECT_EQ(Run({old_.GetPath(), old_.GetPath() + "xn5/new"}), 1);
  EXPECT_EQ(Run({parent_ / "taken", new_}), 1);
  EXPECT_EQ(parent_.Read("taken/notes"), "mine");
  EXPECT_THAT(ListBesideNew(), ElementsAre("taken"));
  EXPECT_TRUE(ReadOld() == before);
}

}  // namespace
