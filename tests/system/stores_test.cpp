/*
 * Checks how requests open, create, change and commit the stores, and what becomes of files and
 * sessions around a commit. A test hands a page to its BareInstallation, which runs it in a
 * request process, and then looks at the answer, at the files, or at what a later request reads.
 * Most of the commit tests leave a number in three stores and read them back as one text such as
 * "1;1;1;", where a mixed text would mean half a commit. Faults come from a failing disk, a kill,
 * a held store or a blocked path.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include "../objectdb/failing_disk.h"
#include "foundation/logs/operation_log.h"
#include "foundation/values/vector.h"
#include "installation.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database_manager.h"
#include "objectdb/stores/sqlite_database.h"
#include "platform/clock.h"
#include "server/commit_queues.h"
#include "server/paths.h"
#include "server/sweep.h"
#include "server/uploads.h"
#include "support/processes.h"
#include "system/presence.h"

namespace {

using testing::HasSubstr;

constexpr char kAnn[] = "_Login=1&_Name=Ann&Password=secret";
// The order counts: GetNumbers lists the numbers in it, and a test that takes the last one or two
// gets "Report", or "Calendar" and "Report".
constexpr const char* kThreeStores[] = {"Plexon", "Calendar", "Report"};

void SetNumber(const char* store, int32_t number) {
  System().GetObject(store)->SetProperty("Number", number);
}

// A number that was never set reads as an empty text, so three untouched stores give ";;;".
HString GetNumber(const char* store) {
  return System().GetObject(store)->GetProperty("Number").GetString();
}

// The numbers that requests have left in the three stores.
HString GetNumbers() {
  HString numbers;
  for (const char* store : kThreeStores) numbers += GetNumber(store) + ";";
  return numbers;
}

class StoresTest : public testing::Test {
 protected:
  // Each call has a Browser of its own, so no login or session passes from one to the next. Tests
  // that need that keep a Browser themselves.
  std::string Get(const Page& page) const { return Browser(installation_).Get(page); }
  std::string Post(const Page& page) const { return Browser(installation_).Post("", page); }

  BareInstallation installation_;
};

// How "Calendar" is open, and whether it shares the connection of the request.
HString DescribeCalendar() {
  // Opens the store, as there is no access mode to ask for before. The prepare step of a test case
  // must have set its marks by then.
  System().GetObject("Calendar");
  // The shared connection shows as a database in the transaction folder that is named after the
  // process, so this must run inside the request itself.
  const HString shared = GetDataDirectory() + "/transaction/" + std::to_string(getpid());
  return HString::Formatted("%ld%s", System().GetDatabase("Calendar")->GetAccessMode(),
                            HSQLiteDatabase::Exists(shared) ? " shared" : "");
}

TEST_F(StoresTest, AreReadOrWrittenAsTheRequestTells) {
  const auto write = [](std::initializer_list<const char*> stores) {
    for (const char* store : stores) System().SetStoreMode(store, HDatabaseEntry::kWrite);
  };
  // In the answers, 1 is a store opened to read and 3 one opened to write. "shared" follows where
  // more than one store may be written, because these have to be committed together.
  const struct {
    const char* name;
    const char* method;
    std::function<void()> prepare;
    const char* answer;
  } cases[] = {
      {"a GET reads", "GET", [] {}, "1"},
      {"a POST writes", "POST", [] {}, "3 shared"},
      {"one store to write needs no other connection", "GET", [&] { write({"Calendar"}); }, "3"},
      {"two share one", "GET",
       [&] {
         write({"Calendar", "Report"});
       },
       "3 shared"},
      {"libraries are many", "GET",
       [&] {
         write({"Calendar"});
         System().SetLibraryMode(HDatabaseEntry::kWrite);
       },
       "3 shared"},
      {"messages are many", "GET",
       [&] {
         write({"Calendar", "Message"});
       },
       "3 shared"},
      {"one store to read", "POST", [] { System().SetStoreMode("calendar", 1); }, "1"},
      {"all stores to read", "POST", [] { System().SetAllStoresReadMode(); }, "1"},
      {"by a page", "GET",
       [] {
         System().CallMethod("ChangeDatabaseMode", HArgs{"Calendar", "rw"});
       },
       "3"},
      {"an error page", "POST", [] { System().SetReadOnly(); }, "1"},
      {"a store that was opened before its mark", "GET",
       [&] {
         // Opened to read first and marked afterwards, the store must still end up writable, and
         // it then joins the shared connection although it is the only one marked.
         System().GetObject("Calendar");
         write({"Calendar"});
       },
       "3 shared"},
      {"an unknown store", "GET", [&] { write({"Nothing"}); }, "1"},
  };
  for (const auto& test : cases) {
    const auto page = [&test] {
      test.prepare();
      return DescribeCalendar();
    };
    // The blank line that ends the headers is part of the match, so the body is compared as a
    // whole: "3 shared" does not pass for "3".
    EXPECT_THAT(installation_.Serve({.method = test.method}, page),
                testing::EndsWith("\r\n\r\n" + std::string(test.answer)))
        << test.name;
  }
  // The main store is the exception: in a POST it stays open to write even when all stores are set
  // to read.
  EXPECT_EQ(Post([] {
              System().SetAllStoresReadMode();
              System().GetObject("Config");
              return HString::Formatted("%ld", System().GetDatabase("Plexon")->GetAccessMode());
            }),
            "3");
}

TEST_F(StoresTest, GetFoldersThatStayBelowTheFolderOfData) {
  // "made" is the folder that must exist afterwards, and empty where the call has to refuse.
  // "left_out" must not exist: the file name that skip_last drops, or the "f" of a path that
  // climbs out, which is refused before its first folder is made.
  const struct {
    const char* path;
    bool skip_last;
    const char* made;
    const char* left_out;
  } cases[] = {
      {"a/b\\c", false, "a/b/c", ""},
      {"d/e/file.odbx", true, "d/e", "d/e/file.odbx"},
      {"f/../../../g", false, "", "f"},
      {"", false, "", ""},
  };
  for (const auto& test : cases) {
    const std::string made = Get([&test] {
      const bool is_made = CreateDataSubdirectories(test.path, test.skip_last);
      const HString data = GetDataDirectory() + "/";
      // An empty left_out means that there is nothing to look for. Without this test the path
      // would be the data folder itself, which exists.
      const bool is_left_out = !*test.left_out || !IsDirectory(data + test.left_out);
      return HString(is_made && IsDirectory(data + test.made) ? "made" : "refused") +
             (is_left_out ? "" : " too much");
    });
    EXPECT_EQ(made, *test.made ? "made" : "refused") << test.path;
  }
}

TEST_F(StoresTest, LieBelowTheFolderOfData) {
  const struct {
    const char* name;
    uint32_t id;
    const char* path;
  } cases[] = {
      {"Calendar", 0, "calendar.odbx"},
      {"Personal", 7, "personal/7.odbx"},
      {"Message\\Message1", 0, "message/message1.odbx"},
      {"", 0, "refused"},
      {"/etc/passwd", 0, "refused"},
      {"\\\\server\\x", 0, "refused"},
      {"a/../../x", 0, "refused"},
      {"a//b", 0, "refused"},
      {"a/", 7, "refused"},
  };
  for (const auto& [name, id, path] : cases) {
    const std::string answer = Get([&] {
      try {
        // Cuts off the data folder and the slash behind it, so that the table can hold relative
        // paths. A refused name throws instead and never gets here.
        return System().MakeDatabasePath(name, id).MidFrom(GetDataDirectory().GetLength() + 1);
      } catch (const HInvalidArgumentException&) {
        return HString("refused");
      }
    });
    EXPECT_EQ(answer, path) << name;
  }
}

// Maps the path of each store, relative to the installation, to its bytes, so that two snapshots
// can be compared whole.
std::map<std::string, std::string> ReadStores(const BareInstallation& installation) {
  std::map<std::string, std::string> stores;
  const std::string folder = installation.Path() + "xn5/data";
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
    // Other files in the data folder may change with any request and would spoil the comparison.
    if (entry.path().extension() != ".odbx") continue;
    const std::string name = entry.path().lexically_relative(installation.Path());
    stores[name] = installation.Read(name);
  }
  return stores;
}

TEST_F(StoresTest, ANewUsersFirstLookChangesNoStoreThatIsThere) {
  // Creates the three stores beforehand. Otherwise the look below would make them, and they would
  // count as changes.
  Post([] { return GetNumbers(); });
  Browser ann(installation_);
  ann.Post(kAnn, WhoAmI);
  // Taken after the login, which may itself write to a store.
  const auto before = ReadStores(installation_);
  const std::string id = ann.Get([] {
    GetNumbers();
    System().GetObject("Personal")->GetProperty("Name");
    // A GET opens stores to read, so this change is not kept. The last check of the test finds the
    // name still empty.
    System().GetObject("Personal")->SetProperty("Name", "vanishes");
    return HString::Formatted("%lu", GetCurrentLoginUser()->GetOID());
  });
  auto after = ReadStores(installation_);
  // Exactly one new file is expected, Ann's personal store. Once it is taken out, the two
  // snapshots must agree in every byte.
  EXPECT_EQ(after.erase("xn5/data/personal/" + id + ".odbx"), 1U);
  EXPECT_EQ(before, after);
  EXPECT_EQ(ann.Get([] { return System().GetObject("Personal")->GetProperty("Name").GetString(); }),
            "");
}

TEST_F(StoresTest, TwoRequestsMakeTheSameStoreAtOnce) {
  for (int round = 0; round < 5; ++round) {
    // Each round begins without the store, as only its creation is contested.
    std::filesystem::remove(installation_.Path() + "xn5/data/calendar.odbx");
    const auto start = [this](const char* name) {
      return installation_.Start({.method = "POST"}, [name] {
        System().GetObject("Calendar")->SetProperty(name, 1);
        return HString("done");
      });
    };
    // Both run before either is waited for. Each sets a property of its own, so "11" at the end
    // means that neither has replaced the other's store.
    RequestProcess a = start("A");
    RequestProcess b = start("B");
    EXPECT_THAT(a.Wait(), HasSubstr("done"));
    EXPECT_THAT(b.Wait(), HasSubstr("done"));
    EXPECT_EQ(Get([] {
                HObject* root = System().GetObject("Calendar");
                return root->GetProperty("A").GetString() + root->GetProperty("B").GetString();
              }),
              "11");
  }
}

TEST_F(StoresTest, ChangeTogetherWhereverTheProcessIsKilled) {
  Post([] { return GetNumbers(); });
  std::string before = ";;;";
  bool finished = false;
  // Each round lets the process get two steps further before it is killed, until one round comes
  // through. The number step + 1 is new in each round: 1, 3, 5 and so on.
  for (int step = 0; !finished; step += 2) {
    const std::string answer = Post([step] {
      for (const char* store : kThreeStores) SetNumber(store, step + 1);
      // Set after the numbers, so that the count starts just before the commit.
      FailingDisk::Allow(step, DiskFault::kKilled);
      return HString("done");
    });
    finished = answer == "done";
    const std::string now = Get(GetNumbers);
    const std::string number = std::to_string(step + 1) + ";";
    // At step 4, for example, the stores must hold "5;5;5;" or still what the round before has
    // left. A mixture such as "5;3;3;" would be a torn commit.
    ASSERT_TRUE(now == before || now == number + number + number) << now << " at " << step;
    before = now;
    // The rounds 0, 2, 4 and 6 have to be killed. If a commit finished sooner, the test would no
    // longer reach its inner steps.
    ASSERT_TRUE(!finished || step > 6);
  }
}

TEST_F(StoresTest, AFailedCommitShowsTheErrorAndChangesNothing) {
  const auto change = [](int changes) {
    return [changes] {
      for (const char* store : kThreeStores) SetNumber(store, 2);
      FailingDisk::Allow(changes, DiskFault::kFull);
      return HString("done");
    };
  };
  Post([] {
    for (const char* store : kThreeStores) SetNumber(store, 1);
    return HString();
  });
  // The disk fills up at different points of the commit, from its very first change on. Wherever
  // that is, the numbers must stay at 1.
  for (const int changes : {0, 1, 5, 9}) {
    EXPECT_EQ(Post(change(changes)), "error 403") << changes;
    EXPECT_EQ(Get(GetNumbers), "1;1;1;") << changes;
  }
  installation_.Write("debug.ini", "[Debug]\nThrowPoint=Commit\nThrowException=77\n");
  // 1000 changes are more than the commit needs, so the disk does not fail here and the error is
  // the one set in debug.ini.
  EXPECT_EQ(Post(change(1000)), "error 77");
  // Must be emptied before the next request, which would otherwise read the same settings.
  installation_.Write("debug.ini", "");
  EXPECT_EQ(Get(GetNumbers), "1;1;1;");
}

// What it stores is what its reader has seen, and he can see it again.
TEST_F(StoresTest, APageIsShownAlsoWhereItsMarksCannotBeStored) {
  installation_.Write("xn5/data/log/logger.ini", "[Global]\nStoreLimit=00\n[Test]\nRun=1\n");
  Post([] { return GetNumbers(); });
  // One store is written over its own connection, while two share one. Both ways of committing
  // have to bear the failure.
  for (const size_t stores : {1, 2}) {
    const auto page = [stores] {
      // Not one change is allowed, so the numbers set below cannot be stored.
      FailingDisk::Allow(0, DiskFault::kFull);
      OperationLog::Notify("Test", "Run", "shown");
      HString seen = "seen";
      for (const char* store : std::span(kThreeStores).last(stores)) {
        System().SetStoreMode(store, HDatabaseEntry::kWrite);
        seen += GetNumber(store);
        SetNumber(store, 1);
      }
      return seen;
    };
    // The page is a GET, so its answer counts for more than its marks. A POST with the same fault
    // answers with an error.
    EXPECT_EQ(Get(page), "seen") << stores;
    EXPECT_EQ(Get(GetNumbers), ";;;") << stores;
  }
  const std::filesystem::path log =
      *std::filesystem::directory_iterator(installation_ / "xn5/log/system");
  std::ifstream lines(log);
  // The notice of each page has reached the log, although its numbers were lost.
  EXPECT_EQ(std::count(std::istreambuf_iterator(lines), {}, '\n'), 2) << "one for each page";
}

TEST_F(StoresTest, AreWaitedForTenSeconds) {
  Post([] { return GetNumbers(); });
  // Has no time limit: if the file never comes, the test hangs here.
  const auto wait_for = [this](const std::string& name) {
    while (!installation_.Has(name)) platform::Sleep(10);
  };
  // Holds the store until the file "NAME.free" is there.
  const auto hold = [&](const std::string& store) {
    // Takes the store by writing to it and only then reports ".held", so whoever sees that file
    // can rely on the store being taken. The commit comes after ".free", when the page returns.
    RequestProcess holder = installation_.Start({.method = ""}, [&wait_for, this, store] {
      System().SetStoreMode(store.c_str(), HDatabaseEntry::kWrite);
      SetNumber(store.c_str(), 1);
      installation_.Write(store + ".held", "");
      wait_for(store + ".free");
      return HString();
    });
    // Returns only when the store is really held. Otherwise a request started next could get there
    // first.
    wait_for(store + ".held");
    return holder;
  };
  const auto add = [this](const char* store) {
    return installation_.Start({.method = ""}, [store] {
      System().SetStoreMode(store, HDatabaseEntry::kWrite);
      // Time is taken around the access alone, without the start of the process.
      const int64_t start = platform::MonotonicNanoseconds();
      try {
        SetNumber(store, System().GetObject(store)->GetProperty("Number").GetLong() + 1);
        return HString("done");
      } catch (const HServerException& exception) {
        const int64_t seconds = (platform::MonotonicNanoseconds() - start) / 1'000'000'000;
        // The division drops fractions, so 9 to 15 whole seconds pass for the ten that are meant,
        // which leaves room for a slow machine.
        return HString::Formatted("%ld%s", exception.GetCode(),
                                  seconds < 9 || seconds > 15 ? " at a wrong time" : "");
      }
    });
  };
  RequestProcess short_holder = hold("Calendar");
  RequestProcess long_holder = hold("Report");
  RequestProcess patient = add("Calendar");
  RequestProcess refused = add("Report");
  // Gives both waiting requests time to run into the held stores before the first is freed.
  platform::Sleep(1000);
  installation_.Write("Calendar.free", "");
  EXPECT_EQ(patient.Wait(), "done");
  EXPECT_EQ(refused.Wait(), "102");
  // Freed only after the other request has given up, so that its refusal cannot be avoided by
  // luck.
  installation_.Write("Report.free", "");
  short_holder.Wait();
  long_holder.Wait();
  // Calendar has the 1 of its holder plus 1 from the patient request. Report has only the 1 of its
  // holder, which has to be waited for above so that its commit is in.
  EXPECT_EQ(Get(GetNumbers), ";2;1;");
}

// While a request talks to a mail server, others go on.
TEST_F(StoresTest, AClosedMainStoreIsFreeForOthers) {
  Browser ann(installation_);
  ann.Post(kAnn, WhoAmI);
  EXPECT_EQ(ann.Post("",
                     [this] {
                       System().GetObject("Personal");
                       // Without this the outer request would still hold the main store, and the
                       // inner Post, which runs while the outer one is waiting for it, could not
                       // write there.
                       System().CloseDatabase();
                       System().GetObject("Personal")->SetProperty("Mail", "sent");
                       Post([] {
                         FindUser("Ann")->SetProperty("Name", "Anne");
                         return HString();
                       });
                       // Reads the main store anew, so the outer request sees the name that the
                       // inner one has just stored.
                       return WhoAmI();
                     }),
            "Anne");
}

TEST_F(StoresTest, SavingOnTheWayIsForgottenWhenTheRequestFails) {
  const auto work = [](bool durable) {
    return [durable]() -> HString {
      for (const char* store : kThreeStores) SetNumber(store, 1);
      if (durable) {
        // This commit is final, so its 1s outlive the exception below.
        System().CommitAndClose();
      } else {
        // These 1s can be read on by the same request but become final only when it succeeds, so
        // the exception takes them back.
        System().SaveAndContinue({"Plexon", "Calendar", "Report"});
      }
      for (const char* store : kThreeStores) SetNumber(store, 2);
      // In both runs the 2s are only saved on the way, so none may show up afterwards.
      System().SaveAndContinue({"Plexon", "Calendar", "Report"});
      throw HServerException(9);
    };
  };
  EXPECT_EQ(Post(work(false)), "error 9");
  EXPECT_EQ(Get(GetNumbers), ";;;");
  EXPECT_EQ(Post(work(true)), "error 9");
  EXPECT_EQ(Get(GetNumbers), "1;1;1;");
}

// Each pass acts for one user, notes the owner found in the personal store and then writes the
// user's name there. The first run finds nothing for Ann and Bob, then "Ann" from its own first
// pass: ";;Ann;". The second finds all three names.
TEST_F(StoresTest, AJobSeesOnlyThePersonalStoreOfTheUserItActsFor) {
  const auto visit = [] {
    HQXDataSystem& system = System();
    HString seen;
    for (const char* name : {"Ann", "Bob", "Ann"}) {
      const uint32_t id = FindUser(name)->GetOID();
      system.SetStoreMode("Personal", HDatabaseEntry::kWrite);
      // Ends with the pass of the loop, after the commit. The last look therefore has no user to
      // act for, and there must be no personal store.
      const HGeneralSystem::ActingUser acting(system, id);
      HObject* personal = system.GetObject("Personal");
      seen += personal->GetProperty("Owner").GetString() + ";";
      personal->SetProperty("Owner", name);
      system.CommitAndClose();
    }
    seen += system.GetObject("Personal") ? "somebody's" : "nobody's";
    return seen;
  };
  EXPECT_EQ(installation_.Run(visit), ";;Ann;nobody's");
  EXPECT_EQ(installation_.Run(visit), "Ann;Bob;Ann;nobody's");
}

// What follows the commit, noted in the order in which it happens.
void Note(const char* step) {
  std::ofstream(GetCurrentServer().GetUserDirectory().GetText() + std::string("steps"),
                std::ios::app)
      << step << '\n';
  // Every noted step also fails, so the tests see whether the steps behind it still run.
  throw HFileException(kFileErrorAccessDenied);
}

void LimitFileSize(rlim_t bytes) {
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  // Changes the soft limit only. The hard limit stays as getrlimit has read it, because a process
  // without privileges could not raise that again.
  limit.rlim_cur = bytes;
  setrlimit(RLIMIT_FSIZE, &limit);
}

TEST_F(StoresTest, WhatFollowsTheCommitRunsWhateverFails) {
  const auto write = [] {
    // One step goes before all that are queued and one behind them. Both throw, and still the
    // files, the session and the number must arrive.
    GetCommitQueues().insert(GetCommitQueues().begin(), {.committed = [] { Note("first"); }});
    GetCommitQueues().push_back({.committed = [] { Note("last"); }});
    HWhereStatusFileManager::GetInstance().QueueCreate({"Where", 1, "20240501080000.Come"});
    SetNumber("Report", 7);
    System().CreateSession().GetValues().SetProperty("Here", "yes");
    const HString old = GetFileDirectory() + "/old";
    std::ofstream(old.GetText()) << "old";
    System().RemoveAfterCommit(old);
    std::ofstream((GetFileDirectory() + "/upload").GetText()) << "bytes";
    System().GetFileTransaction().AddMove(GetFileDirectory() + "/upload",
                                          GetFileDirectory() + "/Report/1");
    return HString("done");
  };
  Browser browser(installation_);
  EXPECT_EQ(browser.Post("", write), "done");
  // The order is that of the queue, and the failure of "first" has not kept "last" from running.
  EXPECT_EQ(installation_.Read("steps"), "first\nlast\n");
  EXPECT_EQ(installation_.Read("xn5/file/Report/1"), "bytes");
  EXPECT_TRUE(installation_.Has("xn5/file/Where/1/20240501080000.Come"));
  EXPECT_FALSE(installation_.Has("xn5/file/old"));
  EXPECT_EQ(browser.Get([] {
    return GetNumber("Report") + " " +
           System().GetSession()->GetValues().GetProperty("Here").GetString();
  }),
            "7 yes");
}

// The user logs in again. Told of a failure, he would send everything a second time.
TEST_F(StoresTest, ARequestSucceedsWhenOnlyItsSessionCannotBeSaved) {
  Browser browser(installation_);
  const std::string answer = browser.Post("", [] {
    System().CreateSession().GetValues().SetProperty("Here", "yes");
    std::ofstream((GetFileDirectory() + "/upload").GetText()) << "bytes";
    System().GetFileTransaction().AddMove(GetFileDirectory() + "/upload",
                                          GetFileDirectory() + "/Report/1");
    // By default this signal ends the process at the first write beyond the limit. Ignored, it
    // lets the write fail with an error that can be handled.
    std::signal(SIGXFSZ, SIG_IGN);
    LimitFileSize(0);
    // Lifts the limit as the first step after the commit, so only what is written before that
    // meets the failure.
    GetCommitQueues().insert(GetCommitQueues().begin(),
                             {.committed = [] { LimitFileSize(RLIM_INFINITY); }});
    return HString("done");
  });
  EXPECT_EQ(answer, "done");
  EXPECT_EQ(installation_.Read("xn5/file/Report/1"), "bytes");
}

// What a request has stored, and moves into its place once that is committed.
HString MoveUpload(const char* bytes, const char* place) {
  // The bytes also serve as the name of the upload, so uploads with different bytes do not get
  // into each other's way.
  const HString upload = GetTempDirectory() + "/" + bytes;
  std::ofstream(upload.GetText()) << bytes;
  System().GetFileTransaction().AddMove(upload, GetFileDirectory() + "/" + place);
  // Gives the request something to commit, as the move is carried out only after a commit.
  SetNumber("Report", 7);
  return "done";
}

void DieAfterCommit() {
  // Goes to the front, so the process dies when the stores are committed but the file has not been
  // moved. SIGKILL cannot be caught, so nothing is tidied up on the way out.
  GetCommitQueues().insert(GetCommitQueues().begin(), {.committed = [] { std::raise(SIGKILL); }});
}

TEST_F(StoresTest, TheNextRequestFinishesWhatAKilledOneHasPromised) {
  const auto die = [](const char* bytes, const char* place) {
    return [bytes, place] {
      DieAfterCommit();
      return MoveUpload(bytes, place);
    };
  };
  EXPECT_EQ(Post(die("first", "Picture/1")), "the process failed");
  EXPECT_EQ(Post(die("first", "Picture/2")), "the process failed");
  // The second request promised this file and died in its turn, so the move is still open.
  EXPECT_FALSE(installation_.Has("xn5/file/Picture/2"));
  // Who sends his picture again gets the new one.
  EXPECT_EQ(Post([] { return MoveUpload("second", "Picture/1"); }), "done");
  // The old promise for the same place must not run over the newer picture.
  EXPECT_EQ(installation_.Read("xn5/file/Picture/1"), "second");
  EXPECT_EQ(installation_.Read("xn5/file/Picture/2"), "first");
  // Nothing is left to finish, so no record of a promise may remain.
  EXPECT_EQ(installation_.CountFiles("xn5/data/transaction"), 0);

  // Of two the later one counts.
  EXPECT_EQ(Post(die("third", "Picture/3")), "the process failed");
  EXPECT_EQ(Post(die("fourth", "Picture/3")), "the process failed");
  // Any request finishes what is open, even one that only reads.
  Get(WhoAmI);
  EXPECT_EQ(installation_.Read("xn5/file/Picture/3"), "fourth");
}

// Every file of a restored backup is a new one, with the old time in whole seconds.
TEST_F(StoresTest, ARestoredBackupStillFinishesWhatAKilledRequestHasPromised) {
  for (const char* name : {"Picture/1", "Draft/1", "Old/1"}) {
    // Each file holds its own name, so its bytes tell later where it came from.
    installation_.Write(std::string("xn5/file/") + name, name);
  }
  EXPECT_EQ(Post([] {
              DieAfterCommit();
              const HString files = GetFileDirectory();
              System().GetFileTransaction().AddMove(files + "/Draft/1", files + "/Picture/2");
              System().RemoveAfterCommit(files + "/Old");
              return MoveUpload("first", "Picture/1");
            }),
            "the process failed");
  for (const auto& entry : std::filesystem::recursive_directory_iterator(installation_ / "xn5")) {
    const auto status = platform::GetStatus(entry.path());
    // Sets the times without their fractions, so what was promised must be recognised without
    // relying on the exact time of a file.
    platform::SetTimes(entry.path(), status->accessed, status->modified);
  }
  Get(WhoAmI);
  EXPECT_EQ(installation_.Read("xn5/file/Picture/1"), "first");
  EXPECT_EQ(installation_.Read("xn5/file/Picture/2"), "Draft/1");
  EXPECT_FALSE(installation_.Has("xn5/file/Old"));
}

TEST_F(StoresTest, AFileThatFailsToComeIsLateAndNotLost) {
  // One request in a thousand sweeps: it removes this file, and tries again what has failed.
  const std::string old = installation_.Path() + "xn5/tmp/old";
  installation_.Write("xn5/tmp/old", "");
  // 25 hours make the file old enough for a sweep, so its absence later shows that one has taken
  // place.
  std::filesystem::last_write_time(old,
                                   std::filesystem::last_write_time(old) - std::chrono::hours(25));
  const auto has_swept = [&old] { return !std::filesystem::exists(old); };

  // A plain file stands where the folder "Picture" is needed, so the move fails. The request is
  // committed and answers "done" all the same.
  installation_.Write("xn5/file/Picture", "no folder");
  EXPECT_EQ(Post([] { return MoveUpload("bytes", "Picture/1"); }), "done");
  std::filesystem::remove(installation_.Path() + "xn5/file/Picture");
  Get(WhoAmI);
  // After a chance sweep nobody could tell whether the request or the sweep has brought the file.
  if (has_swept()) GTEST_SKIP();
  EXPECT_EQ(installation_.Read("xn5/file/Picture/1"), "bytes");
  EXPECT_EQ(installation_.CountFiles("xn5/data/transaction"), 0);

  // A later commit of the same request, which asks for nothing, does not settle it.
  installation_.Write("xn5/file/Plan", "no folder");
  Post([] {
    MoveUpload("bytes", "Plan/1");
    System().CommitAndClose();
    // Makes the second commit a real one. It has no moves of its own and must leave the failed
    // move of the first on record.
    SetNumber("Report", 8);
    return HString();
  });
  std::filesystem::remove(installation_.Path() + "xn5/file/Plan");
  Get(WhoAmI);
  if (has_swept()) GTEST_SKIP();
  EXPECT_EQ(installation_.Read("xn5/file/Plan/1"), "bytes");

  // Not every request tries again.
  installation_.Write("xn5/file/Scan", "no folder");
  Post([] { return MoveUpload("bytes", "Scan/1"); });
  // Tries while the path is still blocked and fails. The next request then finds the path free but
  // leaves the move to a sweep.
  Get(WhoAmI);
  std::filesystem::remove(installation_.Path() + "xn5/file/Scan");
  Get(WhoAmI);
  if (has_swept()) GTEST_SKIP();
  EXPECT_FALSE(installation_.Has("xn5/file/Scan"));
  Get([] {
    SweepOldFiles();
    return HString();
  });
  EXPECT_EQ(installation_.Read("xn5/file/Scan/1"), "bytes");
}

TEST_F(StoresTest, WhatADiskHasNoRoomForOutlivesManySweeps) {
  const auto sweep = [this] {
    Get([] {
      SweepOldFiles();
      return HString();
    });
  };
  const auto run = [&] {
    // With the disk full, the uploads cannot reach their places, and the request still answers
    // "done".
    const std::string filler = FillDisk(installation_ / "xn5/file");
    EXPECT_EQ(Post([] {
                MoveUpload("first", "Picture/1");
                return MoveUpload("second", "Picture/2");
              }),
              "done");
    for (int day = 0; day < 3; ++day) {
      for (const char* folder : {"xn5/tmp", "xn5/data/transaction"}) {
        for (const auto& file : std::filesystem::directory_iterator(installation_ / folder)) {
          // Makes the uploads and the records of their moves look a day older before each sweep. A
          // sweep that went by age alone would remove them.
          last_write_time(file, file.last_write_time() - std::chrono::hours(25));
        }
      }
      sweep();
    }
    std::filesystem::remove(filler);
    // Now there is room, and the same sweep that kept the uploads brings them to their places.
    sweep();
    EXPECT_EQ(installation_.Read("xn5/file/Picture/1"), "first");
    EXPECT_EQ(installation_.Read("xn5/file/Picture/2"), "second");
    EXPECT_EQ(installation_.CountFiles("xn5/data/transaction"), 0);
  };
  // The file folder becomes a small disk of its own while run is at work. Where mounting is not
  // allowed, the test is skipped.
  if (!RunOnSmallDisk(installation_ / "xn5/file", 1 << 16, run)) GTEST_SKIP() << "may not mount";
}

// Otherwise the mail that could not be stored would be moved away with the next one.
TEST_F(StoresTest, AFailedPieceOfWorkLeavesNoFileStepsToTheNext) {
  const auto work = [] {
    const HString files = GetFileDirectory();
    for (const char* name : {"/mail", "/old", "/copy"})
      std::ofstream((files + name).GetText()) << "bytes";
    SetNumber("Report", 1);
    System().GetFileTransaction().AddMove(files + "/mail", files + "/Report/1");
    System().RemoveAfterCommit(files + "/old");
    System().RemoveOnFailure(files + "/copy");
    // Drops the first piece of work without a commit: its number is lost, its move and removal are
    // forgotten, and "/copy" goes at once or later as after any failure.
    System().CloseStores();
    SetNumber("Calendar", 2);
    System().CommitAndClose();
    return GetNumbers();
  };
  // Only the Calendar of the second piece is stored. Its commit must not carry out the steps of
  // the first, so "/mail" and "/old" stay.
  EXPECT_EQ(Post(work), ";2;;");
  EXPECT_TRUE(installation_.Has("xn5/file/mail"));
  EXPECT_TRUE(installation_.Has("xn5/file/old"));
  EXPECT_FALSE(installation_.Has("xn5/file/copy"));
}

TEST_F(StoresTest, FilesOfAFailedRequestGo) {
  const auto write = [](bool fails) {
    return [fails] {
      const HString copy = GetFileDirectory() + "/copy";
      std::ofstream(copy.GetText()) << "half";
      // Registered before the request can fail. After a success the same file has to stay.
      System().RemoveOnFailure(copy);
      SetNumber("Report", 7);
      if (fails) throw HServerException(9);
      return HString("done");
    };
  };
  Post(write(true));
  EXPECT_FALSE(installation_.Has("xn5/file/copy"));
  Post(write(false));
  EXPECT_TRUE(installation_.Has("xn5/file/copy"));
}

}  // namespace
