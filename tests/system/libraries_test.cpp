/*
 * Tests how a request opens, changes, saves and deletes library databases, and who may use their
 * records. Pages run in request processes, not in the test, so they tell what they saw by their
 * text, which the test compares. What one request leaves behind is checked by a later request or
 * by looking at the files. Hooks set inside a page end with its request, while those set in the
 * test itself reach all requests that follow.
 */
#include <gtest/gtest.h>

#include <csignal>

#include "foundation/values/vector.h"
#include "installation.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database_manager.h"
#include "server/commit_queues.h"
#include "server/paths.h"
#include "system/system_hooks.h"

namespace {

class LibrariesTest : public testing::Test {
 protected:
  // Libraries 5 and 6 get a root object named "Database". Library 7 has a file but no such object,
  // to show that it cannot be opened as a library.
  LibrariesTest() {
    installation_.Run([] {
      for (const uint32_t id : {5, 6, 7}) {
        HSQLiteDatabase store;
        System().CreateDatabaseFile(store, "DB", id, "lmbx");
        if (id != 7) store.SetNamedObject(store.NewObject<HTarget>(), "Database");
        store.Commit();
      }
      return HString();
    });
  }

  // A new browser each time, so no cookie and no log-in passes from one call to the next.
  std::string Get(const Page& page, const std::string& query = "") const {
    return Browser(installation_).Get(page, query);
  }
  std::string Post(const Page& page) const { return Browser(installation_).Post("", page); }

  BareInstallation installation_;
};

// "none" means that the library did not open; an empty text means that it did, but its root has no
// name yet.
HString GetName(uint32_t id) {
  HObject* root = System().OpenLibraryDatabase(id);
  return root ? root->GetProperty("Name").GetString() : HString("none");
}

// The answer begins with 1 because a second opening gives the same object, then come the numbers
// of the two libraries. An object of the main store and a null both belong to 0. The last three do
// not open: 0 is no library, 7 has no root object, and 8 has no file.
TEST_F(LibrariesTest, OpenOnceAndKnowTheirObjects) {
  EXPECT_EQ(
      Get([] {
        HObject* five = System().OpenLibraryDatabase(5);
        HObject* six = System().OpenLibraryDatabase(6);
        HString answer = HString::Formatted("%d %d %d", five == System().OpenLibraryDatabase(5),
                                            System().GetDatabaseIdOfObject(five),
                                            System().GetDatabaseIdOfObject(six));
        answer.AppendFormat(" %d", System().GetDatabaseIdOfObject(System().GetObject("Config")));
        answer.AppendFormat(" %d", System().GetDatabaseIdOfObject(nullptr));
        for (const uint32_t id : {0, 7, 8}) {
          answer += System().OpenLibraryDatabase(id) ? " some" : " none";
        }
        return answer;
      }),
      "1 5 6 0 0 none none none");
}

// Library 5 stays open to the end of the request and keeps its change; library 6 is closed before
// and loses it. The first closing answers true and the second false, as nothing is open any more.
TEST_F(LibrariesTest, ChangeWithTheRequestUnlessTheyAreClosedBefore) {
  EXPECT_EQ(Post([] {
              System().OpenLibraryDatabase(5)->SetProperty("Name", "five");
              System().OpenLibraryDatabase(6)->SetProperty("Name", "six");
              return HString(System().CloseDatabaseById(6) && !System().CloseDatabaseById(6)
                                 ? "closed"
                                 : "open");
            }),
            "closed");
  // The name of 6 is empty, not "none", so "five" alone shows both that its change is gone and
  // that it still opens.
  EXPECT_EQ(Get([] { return GetName(5) + GetName(6); }), "five");

  // Saving in the middle of a request does not make the change final: if the request fails
  // afterwards, the library keeps its old state.
  const auto save = [](bool fails) {
    return [fails] {
      System().OpenLibraryDatabase(6)->SetProperty("Name", "saved");
      System().SaveAndContinue({"library"});
      if (fails) throw HServerException(9);
      return GetName(6);
    };
  };
  EXPECT_EQ(Post(save(true)), "error 9");
  EXPECT_EQ(Get([] { return GetName(6); }), "");
  EXPECT_EQ(Post(save(false)), "saved");
  EXPECT_EQ(Get([] { return GetName(6); }), "saved");
}

// Each case opens library 5 once for each mode, in order, and tells the access mode that its
// database has at the end: 1 for reading, 3 for writing. A mode of -1 leaves the choice to the
// standard mode, and a standard of 0 leaves it to the method, so that GET reads and POST writes.
// Asking to write in a GET that has read already restarts the request, and the answer comes from
// the second run.
TEST_F(LibrariesTest, AreNeverWrittenWhereTheyWereOpenedToBeRead) {
  const struct {
    const char* name;
    bool post;
    int32_t standard;
    std::vector<int32_t> modes;
    const char* answer;
  } cases[] = {
      {"a GET only reads", false, 0, {-1, kRead, -1}, "1"},
      {"and restarts to write later", false, 0, {-1, kWrite}, "3"},
      {"unless libraries are written", false, kWrite, {-1, kWrite, kRead}, "3"},
      {"a POST writes", true, 0, {-1, kRead, kWrite}, "3"},
      {"also what it read first", true, 0, {kRead, -1}, "3"},
      {"or reads by default", true, kRead, {-1, -1}, "1"},
  };
  for (const auto& test : cases) {
    const Page page = [&test] {
      System().SetLibraryMode(test.standard);
      HObject* root = nullptr;
      // The modes share one database, so the last root tells what the earlier openings led to.
      for (const int32_t mode : test.modes) root = System().OpenLibraryDatabase(5, mode);
      return HString::Formatted("%ld", AsPersist(root)->GetDatabase()->GetAccessMode());
    };
    EXPECT_EQ(test.post ? Post(page) : Get(page), test.answer) << test.name;
  }
}

// A request that fails leaves the library and its files whole. One that succeeds removes the
// database, its journal, its files and its thumbnails, but nothing of library 6.
TEST_F(LibrariesTest, GoWithTheirFilesAfterTheCommit) {
  const auto remove = [](bool fails) {
    return [fails] {
      System().OpenLibraryDatabase(5)->SetProperty("Name", "five");
      DeleteLibraryFiles(5);
      if (fails) throw HServerException(9);
      return HString("done");
    };
  };
  installation_.Write("xn5/file/DB/5/1/2", "a file");
  installation_.Write("xn5/file/DB/6/1", "of another library");
  installation_.Write("xn5/thumbnail/DB/5/1", "its thumbnail");
  EXPECT_EQ(Post(remove(true)), "error 9");
  EXPECT_TRUE(installation_.Has("xn5/data/db/5.lmbx") && installation_.Has("xn5/file/DB/5/1/2"));
  EXPECT_EQ(Post(remove(false)), "done");
  for (const char* gone : {"xn5/data/db/5.lmbx", "xn5/data/db/5.lmbx-journal", "xn5/file/DB/5",
                           "xn5/thumbnail/DB/5"}) {
    EXPECT_FALSE(installation_.Has(gone)) << gone;
  }
  EXPECT_TRUE(installation_.Has("xn5/data/db/6.lmbx") && installation_.Has("xn5/file/DB/6/1"));
}

// A request killed between the commit of the stores and the deletion of files leaves that work to
// the next request.
TEST_F(LibrariesTest, GoWithTheirFilesAlsoWhenTheRequestIsKilled) {
  installation_.Write("xn5/file/DB/5/1/2", "a file");
  installation_.Write("xn5/thumbnail/DB/5/1", "its thumbnail");
  Post([] {
    // Put first in the queues, so that the kill comes before the steps that delete files.
    GetCommitQueues().insert(GetCommitQueues().begin(), {.committed = [] { std::raise(SIGKILL); }});
    System().GetObject("DB")->SetProperty("Number", 1);
    DeleteLibraryFiles(5);
    return HString();
  });
  // Still there, which shows that the kill came before the deletion.
  EXPECT_TRUE(installation_.Has("xn5/data/db/5.lmbx"));
  // Nothing that somebody has made since.
  installation_.Write("xn5/thumbnail/DB/5/2", "new");
  // This page does nothing itself; serving any request is enough to finish the deletion.
  Get([] { return HString(); });
  EXPECT_FALSE(installation_.Has("xn5/data/db/5.lmbx") || installation_.Has("xn5/file/DB/5"));
  // The folder is not simply removed again: a thumbnail written after the kill stays.
  EXPECT_TRUE(installation_.Has("xn5/thumbnail/DB/5/2"));
}

// The second "User/3" also answers 1, so a picture that is gone already counts as removed. A path
// that leads out of the thumbnails and an empty name are refused with 0, and the main store is
// still there afterwards.
TEST_F(LibrariesTest, SmallPicturesAreDeletedAtOnce) {
  installation_.Write("xn5/thumbnail/User/3", "picture");
  EXPECT_EQ(Get([] {
              HString answers;
              for (const char* name : {"User/3", "User/3", "../data/plexon.odbx", ""}) {
                answers += System().RemoveThumbnail(name, true) ? "1" : "0";
              }
              return answers;
            }),
            "1100");
  EXPECT_FALSE(installation_.Has("xn5/thumbnail/User/3"));
  EXPECT_TRUE(installation_.Has("xn5/data/plexon.odbx"));
}

// Everybody may read record 1 of library 5, and Ann may do everything there.
bool MayUse(int32_t right, uint32_t library, uint32_t record, uint32_t user) {
  // Looks Ann up in the store of the running request, so this works only when called from a page.
  const HTarget* ann = FindUser("Ann");
  return library == 5 && record == 1 && (right == kMayRead || user == ann->GetOID());
}

// The library comes from DID and the record from RID. Each right has an error of its own, from
// 13722 for reading to 13725 for deleting, while a word that names no right gives 101. "read" gets
// 13722 and not 101, so upper and lower case are alike.
TEST_F(LibrariesTest, PagesAskForRightsToARecord) {
  const auto access = [](const char* word) {
    return [word] {
      GetSystemHooks().has_database_access = MayUse;
      return System().CallMethod("Access", HArgs{word}).GetString();
    };
  };
  const struct {
    const char* word;
    const char* query;
    const char* answer;
  } cases[] = {
      {"Read", "DID=5&RID=1", "1"},
      {"read", "DID=5&RID=2", "error 13722"},
      {"Read", "RID=1", "error 13722"},
      {"Write", "DID=5&RID=1", "error 13723"},
      {"Create", "DID=5&RID=1", "error 13724"},
      {"Delete", "DID=5&RID=1", "error 13725"},
      {"Reed", "DID=5&RID=1", "error 101"},
  };
  for (const auto& [word, query, answer] : cases) {
    EXPECT_EQ(Get(access(word), query), answer) << word << ' ' << query;
  }
  EXPECT_EQ(Get([] {
              GetSystemHooks().has_database_access = MayUse;
              // The right 0 is none of the known ones, and gives the same error as an unknown
              // word.
              System().CheckDatabaseAccess(0, 5, 1, 0);
              return HString("passed");
            }),
            "error 101");
  // The same browser is kept here, since its cookie carries the log-in to the next request.
  // Deleting, refused to the nameless visitor above, is now allowed.
  Browser ann(installation_);
  ann.Post("_Login=1&_Name=Ann&Password=secret", WhoAmI);
  EXPECT_EQ(ann.Get(access("Delete"), "DID=5&RID=1"), "1");
  // This page sets no hook, and even reading record 1 is refused: without a hook nobody has
  // rights.
  EXPECT_EQ(
      Get([] { return System().CallMethod("Access", HArgs{"Read"}).GetString(); }, "DID=5&RID=1"),
      "error 13722");
}

// One request changes a message store and the calendar; after an error neither change may remain,
// and after success both must. The hook is set in the test, so that every request here has it.
TEST_F(LibrariesTest, TheStoresOfMessagesChangeWithTheOthers) {
  GetSystemHooks().create_message_databases = [](HDatabaseOpener& opener) {
    SetMessageDatabaseManager(std::make_unique<HDistDatabaseManager>(
        opener, HDistDatabaseManager::Place{"Message", "Message", "DatabaseMgr"},
        HDistDatabaseManager::Place{"Message", "Message", "Message"}));
  };
  const auto write = [](bool fails) {
    return [fails] {
      HDistDatabaseManager& messages = *GetMessageDatabaseManager();
      // OpenForWrite chooses the member and puts its number here; the test does not know which it
      // will be.
      int32_t number = 0;
      if (messages.OpenForWrite(number) != HDistDatabaseManager::kOpened) return HString("busy");
      messages.GetMemberRoot(number)->SetProperty("Name", "message");
      System().GetObject("Calendar")->SetProperty("Name", "event");
      if (fails) throw HServerException(9);
      return HString("done");
    };
  };
  const auto read = [] {
    HString names = System().GetObject("Calendar")->GetProperty("Name").GetString();
    // All ten numbers are tried, as the message may lie in any of them. The calendar comes first,
    // hence "eventmessage".
    for (int32_t number = 1; number <= 10; ++number) {
      HObject* member = AsMap(System().GetObject("MessageMgr"))->GetObject(number, 0);
      if (member) names += member->GetProperty("Name").GetString();
    }
    return names;
  };
  EXPECT_EQ(Post(write(true)), "error 9");
  EXPECT_EQ(Get(read), "");
  EXPECT_EQ(Post(write(false)), "done");
  EXPECT_EQ(Get(read), "eventmessage");
  // Hooks outlive the test that sets them, so this one is taken back for the tests that follow.
  // Without it, asking for "MessageMgr" ends in error 401 instead of a null.
  GetSystemHooks().create_message_databases = nullptr;
  EXPECT_EQ(Get([] { return HString(System().GetObject("MessageMgr") ? "some" : "none"); }),
            "error 401");
}

}  // namespace
