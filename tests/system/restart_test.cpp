#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "foundation/logs/log.h"
#include "foundation/logs/operation_log.h"
#include "foundation/page_restart.h"
#include "foundation/page_state.h"
#include "installation.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database_manager.h"
#include "platform/clock.h"
#include "server/absent_stores.h"
#include "server/answer.h"
#include "server/cookies.h"
#include "server/named_objects.h"
#include "server/paths.h"
#include "server/response.h"
#include "server/server.h"
#include "server/store_locks.h"
#include "server/uploads.h"
#include "system/presence.h"
#include "system/system_hooks.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

constexpr const char* kStores[] = {"Plexon", "Calendar", "Forum", "Report", "DB", "Cabinet"};

int32_t GetNumber(const char* store) {
  return System().GetObject(store)->GetProperty("Number").GetLong();
}

void Increment(const char* store) {
  System().SetStoreMode(store, kWrite);
  System().GetObject(store)->SetProperty("Number", GetNumber(store) + 1);
}

// Each request has a process of its own, and so its own count.
int32_t CountRun() {
  static int32_t runs = 0;
  return ++runs;
}

HString Text(int32_t number) { return std::to_string(number); }

class Restart : public testing::Test {
 protected:
  Restart() { ReadNumbers(); }

  std::string Get(const Page& page) const { return Browser(installation_).Get(page); }
  std::string Post(const Page& page) const { return Browser(installation_).Post("", page); }
  std::string ReadNumbers() const {
    return Get([] {
      HString numbers;
      for (const char* store : kStores) numbers += Text(GetNumber(store)) + " ";
      return numbers;
    });
  }

  void WaitFor(const std::string& signal) const {
    for (int i = 0; i < 6000 && !installation_.Has(signal); ++i) platform::Sleep(5);
  }
  void Signal(const std::string& signal) const { installation_.Write(signal, ""); }
  // A job that writes the store, and the other one once "go on" is signalled.
  RequestProcess Hold(const char* store, const char* other) const {
    RequestProcess job = installation_.Start({.method = ""}, [=, this] {
      Increment(store);
      Signal("held");
      WaitFor("go on");
      Increment(other);
      return HString("done");
    });
    WaitFor("held");
    return job;
  }

  BareInstallation installation_;
};

TEST_F(Restart, StoresHaveOneOrder) {
  const Page page = [] {
    std::vector<StorePlace> places;
    for (const char* name :
         {"plexon.odbx", "personal/9.odbx", "personal/10.odbx", "calendar.odbx", "message.odbx",
          "forum.odbx", "address.odbx", "project.odbx", "report.odbx", "workflow.odbx", "db.odbx",
          "db/9.lmbx", "db/10.lmbx", "cabinet.odbx", "message/messagemgr.odbx",
          "message/message2.odbx", "message/message10.odbx", "another.odbx"}) {
      places.emplace_back((GetDataDirectory() + "/" + name).View());
    }
    const auto wrong = std::ranges::is_sorted_until(places);
    return wrong == places.end() ? HString("in order") : HString(wrong->path);
  };
  EXPECT_EQ(installation_.Run(page), "in order");
}

TEST_F(Restart, APageThatMayNotWaitLetsTheOtherRequestPass) {
  RequestProcess job = Hold("Calendar", "Forum");
  const Page page = [this] {
    const int32_t run = CountRun();
    Increment("Forum");
    try {
      Increment("Calendar");
    } catch (const PageRestart&) {
      Signal("go on");
      throw;
    }
    return Text(run) + System().GetErrorInfo();
  };
  EXPECT_EQ(Get(page), "2");
  EXPECT_EQ(job.Wait(), "done");
  EXPECT_EQ(ReadNumbers(), "0 2 2 0 0 0 ");
}

TEST_F(Restart, AStoreThatIsOpenedDirectlyCountsToo) {
  RequestProcess job = Hold("Calendar", "Forum");
  const Page page = [this] {
    const int32_t run = CountRun();
    HSQLiteDatabase forum, calendar;
    System().OpenDatabaseFile(forum, "Forum", {.busy_seconds = 10});
    try {
      System().OpenDatabaseFile(calendar, "Calendar", {.mode = kWrite, .busy_seconds = 10});
    } catch (const PageRestart&) {
      Signal("go on");
      throw;
    }
    calendar.GetNamedObject("Calendar")->SetProperty("Number", 7);
    return Text(calendar.Commit() && calendar.Close() ? run : 0);
  };
  EXPECT_EQ(Get(page), "2");
  EXPECT_EQ(job.Wait(), "done");
  EXPECT_EQ(ReadNumbers(), "0 7 1 0 0 0 ");
}

TEST_F(Restart, WhoCanDoWithoutABusyStoreIsToldSo) {
  RequestProcess job = Hold("Calendar", "Forum");
  const Page page = [] {
    const int32_t run = CountRun();
    GetNumber("Forum");
    HSQLiteDatabase calendar;
    try {
      System().OpenDatabaseFile(calendar, "Calendar");
    } catch (const HServerException& busy) {
      return HString::Formatted("%ld in run %ld%s", busy.GetCode(), run, System().GetErrorInfo());
    }
    return HString("opened");
  };
  EXPECT_EQ(Get(page), "102 in run 1");
  Signal("go on");
  job.Wait();
}

TEST_F(Restart, WhatCanBeLeftOutIsWaitedForOnceAndShortly) {
  RequestProcess job = Hold("Calendar", "Forum");
  const Page page = [] {
    const int32_t run = CountRun();
    GetNumber("Report");
    int32_t missing = 0;
    const int64_t start = platform::MonotonicNanoseconds();
    for (int i = 0; i < 5; ++i) missing += !ReadIfThere("number", [] { GetNumber("Calendar"); });
    const bool has_waited = platform::MonotonicNanoseconds() - start > 1'000'000'000;
    return HString::Formatted("%ld missing in run %ld%s", missing, run, has_waited ? " late" : "");
  };
  const int64_t start = platform::MonotonicNanoseconds();
  EXPECT_EQ(Get(page), "5 missing in run 2");
  EXPECT_LT(platform::MonotonicNanoseconds() - start, 8'000'000'000);
  Signal("go on");
  job.Wait();
}

// Otherwise nothing of the page would be stored.
TEST_F(Restart, APersonalStoreThatIsBackIsMissedNoLonger) {
  Browser ann(installation_);
  ann.Post(kAnn, WhoAmI);
  const Page page = [] {
    HQXDataSystem& system = System();
    const HString path =
        system.MakeDatabasePath(HString::Formatted("Personal/%lu", system.GetLoginUserId()));
    const int32_t run = CountRun();
    if (run == 1) std::filesystem::create_directories(path.GetText());
    system.SparePersonalStore();
    system.GetObject("Personal");
    const bool is_missing = system.LacksPersonalStore();
    if (run == 1) std::filesystem::remove(path.GetText());
    GetNumber("Forum");
    Increment("Forum");
    return HString::Formatted("run %ld%s", run, is_missing ? " without" : "");
  };
  EXPECT_EQ(ann.Get(page), "run 2");
  EXPECT_EQ(ReadNumbers(), "0 0 1 0 0 0 ");
}

TEST_F(Restart, LeavesNothingOfTheFirstRun) {
  installation_.Write("xn5/data/log/logger.ini", "[Global]\nStoreLimit=00\n[Test]\nRun=1\n");
  struct Cache {
    HString text;
  };
  const Page page = [] {
    const int32_t run = CountRun();
    HTarget& session = System().GetSession()->GetValues();
    OperationLog::Notify("Test", "Run", Text(run).GetText());
    if (run == 1) {
      HCGIArgs::GetInstance().SetValue("Name", "changed");
      session.SetProperty("Left", "session");
      GetPageState<Cache>().text = "cache";
      System().SetErrorInfo("information");
      System().GetObject("Report")->SetProperty("Number", 5);
      System().SetStoreMode("Cabinet", HDatabaseEntry::kRead);
      HWhereStatusFileManager::GetInstance().QueueCreate({"Where", 1, "marker"});
      WriteSetCookie("Left", "cookie");
      WriteOutput("output");
      HAnswer::GetInstance().SetRedirect("p=elsewhere");
      System().SetStoreMode("Forum", HDatabaseEntry::kRead);
      GetNumber("Forum");
    }
    Increment("Forum");
    System().GetObject("Cabinet")->SetProperty("Number", 3);
    HString cookie;
    GetCookieValue("Left", cookie);
    return WhoAmI() + HCGIArgs::GetInstance().GetValue("Name").GetString() + cookie +
           session.GetProperty("Left").GetString() + GetPageState<Cache>().text +
           System().GetErrorInfo();
  };
  Browser ann(installation_);
  EXPECT_EQ(ann.Post(kAnn + std::string("&Name=sent"), page), "Annsent");
  EXPECT_THAT(ann.GetHead(), Not(HasSubstr("Left")));
  EXPECT_EQ(ann.Get(WhoAmI), "Ann");
  EXPECT_EQ(installation_.CountFiles("xn5/session"), 1u);
  EXPECT_EQ(ReadNumbers(), "0 0 1 0 0 3 ");
  EXPECT_FALSE(installation_.Has("xn5/file/Where"));

  const std::filesystem::path day =
      *std::filesystem::directory_iterator(installation_ / "xn5/log/system");
  const std::string log = installation_.Read("xn5/log/system/" + day.filename().string());
  EXPECT_EQ(std::ranges::count(log, '\n'), 1);
  EXPECT_THAT(log, EndsWith("\"2\"\r\n"));
}

TEST_F(Restart, GivesUpAfterTenAndWaits) {
  const Page page = [this] {
    const int32_t run = CountRun();
    // A store that the page has closed is reserved for it no longer.
    System().CloseStores();
    GetNumber("Forum");
    Signal("wanted" + std::to_string(run));
    WaitFor("held" + std::to_string(run));
    try {
      GetNumber("Calendar");
    } catch (const PageRestart&) {
      Signal("refused" + std::to_string(run));
      throw;
    }
    return Text(run);
  };
  RequestProcess request = installation_.Start({}, page);
  for (int run = 1; run <= 11; ++run) {
    WaitFor("wanted" + std::to_string(run));
    installation_.Run([run, this] {
      Increment("Calendar");
      Signal("held" + std::to_string(run));
      run <= 10 ? WaitFor("refused" + std::to_string(run)) : platform::Sleep(200);
      return HString();
    });
  }
  EXPECT_THAT(request.Wait(), EndsWith("\r\n11"));
}

TEST_F(Restart, KeepsTheUploadsAndDropsTheirSteps) {
  const Page page = [] {
    const int32_t run = CountRun();
    HFileItem& upload = HMultiPart::GetInstance().Require("File");
    const HString name = upload.GetFileName();
    upload.SetFileName("renamed");
    System().GetFileTransaction().AddStoredFile(&upload.file, "Test", static_cast<uint32_t>(run));
    System().SetStoreMode("Forum", HDatabaseEntry::kRead);
    GetNumber("Forum");
    Increment("Forum");
    return name;
  };
  // Nobody's files are written before a living session is named.
  const std::string session = Browser(installation_).Post(kAnn, [] {
    HSystem& system = GetCurrentSystem();
    return HString(system.GetSessionCookieName()) + "=" + system.GetSession()->GetId();
  });
  const Request request = {
      .method = "POST",
      .query = "UseIFrame=1&" + session,
      .body = "--B\r\nContent-Disposition: form-data; name=File; filename=sent\r\n\r\nx\r\n--B--",
      .type = "multipart/form-data; boundary=B"};
  EXPECT_THAT(installation_.Serve(request, page), EndsWith("\r\nsent"));
  EXPECT_EQ(installation_.CountFiles("xn5/file/Test"), 1u);
  EXPECT_EQ(installation_.Read("xn5/file/Test/2"), "x");
}

TEST_F(Restart, ALateMarkReachesTheMembersOfTheMessageDatabases) {
  GetSystemHooks().create_message_databases = [](HDatabaseOpener& opener) {
    SetMessageDatabaseManager(std::make_unique<HDistDatabaseManager>(
        opener, HDistDatabaseManager::Place{"Message", "MessageMgr", "DatabaseMgr"},
        HDistDatabaseManager::Place{"Message", "Message", "Message"}));
  };
  const Page count = [] {
    HDistDatabaseManager& messages = *GetMessageDatabaseManager();
    messages.OpenMemberWait(*messages.FindMember(1));
    const int32_t number = messages.GetMemberRoot(1)->GetProperty("Number").GetLong() + 1;
    System().SetStoreMode("Message", kWrite);
    messages.GetMemberRoot(1)->SetProperty("Number", number);
    return Text(number);
  };
  EXPECT_EQ(Get(count), "1");
  EXPECT_EQ(Get(count), "2");
  GetSystemHooks().create_message_databases = nullptr;
}

TEST_F(Restart, TheErrorPageBeginsWithoutStoresAndPassesOverMarks) {
  const Pages pages = {
      {"i",
       [](const HProperties&) {
         Increment("Cabinet");
         throw HServerException(9);
       }},
      {"er",
       [](const HProperties&) {
         const size_t held = HSQLiteDatabase::GetOpenStores().size();
         GetNumber("Forum");
         Increment("Forum");
         WriteOutput(HString::Formatted("held %lu", held));
       }},
  };
  EXPECT_THAT(Serve<TestSystem>(installation_, {}, pages), EndsWith("held 0"));
  EXPECT_EQ(ReadNumbers(), "0 0 0 0 0 0 ");
}

TEST_F(Restart, AFailedPageKeepsItsLogAndLosesItsMarkers) {
  installation_.Write("xn5/data/log/logger.ini", "[Global]\nStoreLimit=00\n[Test]\nRun=1\n");
  Post([]() -> HString {
    OperationLog::Notify("Test", "Run", "tried");
    throw HServerException(9);
  });
  EXPECT_EQ(installation_.CountFiles("xn5/log/system"), 1u);
  Post([] {
    HWhereStatusFileManager::GetInstance().QueueCreate({"Where", 1, "marker"});
    System().CloseStores();
    return HString();
  });
  EXPECT_FALSE(installation_.Has("xn5/file/Where"));
}

TEST_F(Restart, ALateMarkIsNeverPassedOverInSilence) {
  const Page late = [] {
    GetNumber("Plexon");
    Increment("Plexon");
    return HString("done");
  };
  const Page too_late = [&late] {
    ForbidRestart();
    return late();
  };
  const Page if_possible = [] {
    GetNumber("Plexon");
    return HString(System().TryToWriteStore("Plexon") ? "written" : "read");
  };
  EXPECT_EQ(Get(late), "done");
  EXPECT_EQ(Get(too_late), "error 403");
  EXPECT_EQ(installation_.Run(late), "done");
  EXPECT_THAT(installation_.Run(too_late), HasSubstr("403"));
  EXPECT_EQ(Get(if_possible), "written");
  EXPECT_EQ(installation_.Run(if_possible), "written");
  EXPECT_EQ(ReadNumbers(), "2 0 0 0 0 0 ");
}

TEST_F(Restart, EndsWithTheFirstDurableCommit) {
  const Page page = [] {
    Increment("Report");
    System().CommitAndClose();
    GetNumber("Forum");
    Increment("Forum");
    return HString("done");
  };
  EXPECT_EQ(Get(page), "error 403");
  EXPECT_EQ(ReadNumbers(), "0 0 0 1 0 0 ");
}

// Otherwise a file would go whose record stays, or people would be told of what nobody can find.
TEST_F(Restart, NothingFollowsAChangeThatIsNotStored) {
  const struct {
    const char* name;
    const char* method;
    bool can_restart;
    bool changes;
    bool removes;
    const char* answer;
    const char* numbers;
  } cases[] = {
      {"a job need not know what it writes", "", true, true, true, "done", "0 1 0 0 0 0 "},
      {"until it cannot start again", "", false, true, true, "403", "0 1 0 0 0 0 "},
      {"with nothing to follow, too", "", false, true, false, "403", "0 1 0 0 0 0 "},
      {"it may always read", "", false, false, true, "done", "0 1 0 0 0 0 "},
      {"a page that removes a file", "GET", true, true, true, "done", "0 2 0 0 0 0 "},
      {"a late one", "GET", false, true, true, "error 403", "0 2 0 0 0 0 "},
      {"a page that only counts for itself", "GET", false, true, false, "done", "0 2 0 0 0 0 "},
  };
  for (const auto& test : cases) {
    Signal("its file");
    const std::string answer = installation_.Serve({.method = test.method}, [&] {
      if (!test.can_restart) ForbidRestart();
      HObject* calendar = System().GetObject("Calendar");
      GetOrCreateObject(calendar, "Missing", kAnyView, HTarget::kClassName);
      if (test.changes) calendar->SetProperty("Number", GetNumber("Calendar") + 1);
      if (test.removes) System().RemoveAfterCommit(HString(installation_ / "its file"));
      return HString("done");
    });
    EXPECT_THAT(answer, HasSubstr(test.answer)) << test.name;
    EXPECT_EQ(ReadNumbers(), test.numbers) << test.name;
    const bool is_done = test.answer == std::string_view("done");
    EXPECT_EQ(installation_.Has("its file"), !(test.removes && is_done)) << test.name;
  }
  EXPECT_THAT(installation_.Run([] {
    ForbidRestart();
    System().GetObject("Calendar")->SetProperty("Number", 9);
    try {
      System().MarkChangedStores();
    } catch (const HServerException&) {
      System().CloseStores();
    }
    return System().GetErrorInfo();
  }),
              HasSubstr("calendar.odbx"));
}

TEST_F(Restart, AnAnswerDoesNotWaitForWhatFollowsIt) {
  const Page page = [this] {
    LogSetFile(kLogError, (installation_ / "log").c_str());
    GetCurrentServer().LogError("before");
    GetCurrentServer().DoAfterAnswer([this] {
      WaitFor("answered");
      GetCurrentServer().LogError("after");
      Signal("followed " + std::to_string(GetNumber("Calendar")));
    });
    return HString("done");
  };
  EXPECT_EQ(Post(page), "done");
  Signal("answered");
  WaitFor("followed 0");
  EXPECT_TRUE(installation_.Has("followed 0"));
  EXPECT_THAT(installation_.Read("log"), testing::AllOf(HasSubstr("before"), HasSubstr("after")));
}

TEST_F(Restart, AStoreThatJoinsLateDoesNotCommitWhatWasSaved) {
  const auto work = [](bool fails) {
    return [fails] {
      Increment("Calendar");
      System().SaveAndContinue({"Calendar"});
      Increment("Report");
      if (fails) throw HServerException(9);
      return HString("done");
    };
  };
  EXPECT_EQ(Post(work(true)), "error 9");
  EXPECT_EQ(ReadNumbers(), "0 0 0 0 0 0 ");
  EXPECT_EQ(Post(work(false)), "done");
  EXPECT_EQ(ReadNumbers(), "0 1 0 1 0 0 ");
}

TEST_F(Restart, ALogInTakesTheSessionBeforeTheMainStore) {
  Browser ann(installation_);
  ann.Post(kAnn, WhoAmI);
  const std::string id =
      std::filesystem::directory_iterator(installation_ / "xn5/session")->path().filename();
  RequestProcess holder = installation_.Start({.method = ""}, [&] {
    const std::unique_ptr<HSession> session = HSession::Open(id);
    Signal("held");
    WaitFor("go on");
    platform::Sleep(300);  // the log-in comes as far as it can
    return Text(GetNumber("Plexon"));
  });
  WaitFor("held");
  RequestProcess log_in = installation_.Start(
      {.method = "POST", .body = kAnn, .variables = {{"HTTP_COOKIE", "QXSESSID=" + id}}}, WhoAmI);
  Signal("go on");
  EXPECT_EQ(holder.Wait(), "0");
  EXPECT_THAT(log_in.Wait(), EndsWith("Ann"));
}

TEST_F(Restart, RequestsThatTakeStoresInAnyOrderLoseNothing) {
  constexpr int kRounds = 8;
  constexpr int kAtOnce = 8;
  const uint32_t seed = std::random_device()();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  std::map<std::string, int32_t> expected;
  for (int round = 0; round < kRounds; ++round) {
    std::vector<RequestProcess> requests;
    for (int i = 0; i < kAtOnce; ++i) {
      std::vector<std::pair<const char*, bool>> steps;
      for (int step = 0; step < 4; ++step) {
        steps.emplace_back(kStores[random() % std::size(kStores)], random() % 2);
        expected[steps.back().first] += steps.back().second;
      }
      requests.push_back(installation_.Start({}, [&steps] {
        for (const auto& [store, writes] : steps) {
          writes ? Increment(store) : void(GetNumber(store));
          platform::Sleep(2);
        }
        return HString("done");
      }));
    }
    for (RequestProcess& request : requests) EXPECT_THAT(request.Wait(), EndsWith("\r\ndone"));
  }
  std::string numbers;
  for (const char* store : kStores) numbers += std::to_string(expected[store]) + " ";
  EXPECT_EQ(ReadNumbers(), numbers);
}

}  // namespace
