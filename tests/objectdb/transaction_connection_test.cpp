/*
 * Puts commits that span several SQLite stores under failing syncs, full disks and processes
 * killed midway, and checks that the stores and the journal of follow-up work agree afterwards. A
 * round prepares the transaction database, opens stores on that one connection, changes them,
 * turns on the final phase and commits through the first store. Then it closes them and finishes
 * the journal. Faults come from the fdatasync below or from FailingDisk, and are switched on only
 * after the set-up. Forked children do the dying, while the parent performs what they left and
 * reads the stores again.
 */
#include "objectdb/stores/transaction_connection.h"

#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <fstream>
#include <set>

#include "failing_disk.h"
#include "objectdb/model/class_registry.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/sqlite_database.h"
#include "temporary_folder.h"

namespace {

// Syncs that still succeed before one fails; none fails below 0.
int good_syncs = -1;

}  // namespace

// All of SQLite's syncs end here.
extern "C" int fdatasync(int file) {
  // Fails exactly one sync. From 2, two syncs succeed while the count falls to 0, the third fails
  // and leaves -1, and later ones succeed again.
  if (good_syncs >= 0 && good_syncs-- == 0) {
    errno = EIO;
    return -1;
  }
  // Goes straight to the kernel, because this definition stands in for the C library's function of
  // the same name.
  return static_cast<int>(syscall(SYS_fdatasync, file));
}

namespace {

TEST(TransactionConnection, LivesAsLongAsARequest) {
  RegisterObjectDatabaseClasses();
  TemporaryFolder folder;
  const std::string file = folder / "transaction/" + std::to_string(getpid());
  std::filesystem::create_directory(folder / "transaction");
  // SQLite gives such names to the journals that tie several files into one commit. A store may
  // still depend on one, so clearing up must spare it.
  std::ofstream(file + "-mj0A1B2C9DE") << "still needed";

  PrepareTransactionDatabase(folder / "transaction", folder / "tmp");
  EXPECT_TRUE(std::filesystem::is_directory(folder / "tmp"));
  // Preparing makes the folder for temporary files but not the transaction file. That appears once
  // a store is opened with GetTransactionDatabase.
  EXPECT_FALSE(std::filesystem::exists(file));
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Create(folder / "a", HDatabase::kReadWrite));
  store.Close();
  EXPECT_FALSE(std::filesystem::exists(file));
  ASSERT_TRUE(
      store.Open(folder / "a", HDatabase::kReadWrite, nullptr, 0, GetTransactionDatabase()));
  EXPECT_TRUE(std::filesystem::exists(file));
  store.GetRoot()->SetPropertyLong("N", 1);
  // Succeeds outside the final phase, so the change is still open to being discarded, as the last
  // check shows.
  EXPECT_TRUE(store.Commit());

  // A request that ends without closing its stores has failed.
  DiscardOpenSQLiteDatabase();
  EXPECT_FALSE(store.IsOpen());
  EXPECT_EQ(GetTransactionDatabase(), nullptr);
  FinishCommitJournal();
  EXPECT_FALSE(std::filesystem::exists(file));
  EXPECT_TRUE(std::filesystem::exists(file + "-mj0A1B2C9DE"));
  ASSERT_TRUE(store.Open(folder / "a", HDatabase::kReadOnly));
  // The property was never there, so the answer is the empty value and not 0.
  EXPECT_EQ(store.GetRoot()->GetProperty("N"), HValue());
}

TEST(TransactionConnection, LeavesAloneWhatAKilledProcessOfItsNumberHasLeft) {
  RegisterObjectDatabaseClasses();
  TemporaryFolder folder;
  ASSERT_TRUE(HSQLiteDatabase().Create(folder / "a", HDatabase::kReadWrite));
  const std::string file = folder / "transaction/" + std::to_string(getpid());
  std::filesystem::create_directory(folder / "transaction");
  std::ofstream(file) << "left by a killed process of the same number";
  // Accepts whatever entry a left journal might hold, so a refusal cannot be the reason why the
  // file stays.
  SetJournalPerformer([](HJournalEntry&) { return true; });

  PrepareTransactionDatabase(folder / "transaction", folder / "tmp");
  HSQLiteDatabase store;
  ASSERT_TRUE(
      store.Open(folder / "a", HDatabase::kReadWrite, nullptr, 0, GetTransactionDatabase()));
  store.Close();
  FinishCommitJournal();
  SetJournalPerformer(nullptr);
  EXPECT_TRUE(std::filesystem::exists(file));
  // Only the old file remains: what this process used for its own commit had another name and is
  // gone.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder / "transaction"), {}), 1);
}

constexpr char kKind[] = "test";

// Changes two stores with one commit that is to be followed by something, as a process that dies
// after so many changes to the disk. Answers whether it came to its end.
bool CommitAndDie(const TemporaryFolder& folder, int32_t number, int changes) {
  // The child gets its own copy of the connection and the fault counter, so its death leaves the
  // parent's untouched.
  const pid_t child = fork();
  if (child == 0) {
    PrepareTransactionDatabase(folder / "transaction", folder / "tmp");
    HSQLiteDatabase stores[2];
    for (int i = 0; i < 2; ++i) {
      stores[i].Open(folder / (i ? "b" : "a"), HDatabase::kReadWrite, nullptr, 0,
                     GetTransactionDatabase());
      stores[i].GetRoot()->SetPropertyLong("N", number);
    }
    // 9000 bytes do not fit in two pages of 4096, so the second entry can be cut off in the middle
    // of being written.
    GetCommitJournal()->SetNext({{kKind, std::to_string(number)}, {kKind, std::string(9000, 'x')}});
    HSQLiteDatabase::SetFinalCommitPhase(true);
    // Comes after opening and changing the stores, so that the count covers the commit and what
    // follows it.
    FailingDisk::Allow(changes, DiskFault::kKilled);
    // Both stores share the connection, so this one call commits them both.
    const bool is_committed = stores[0].Commit();
    for (HSQLiteDatabase& store : stores) store.Close();
    GetCommitJournal()->SetDone(kKind);
    FinishCommitJournal();
    // Leaves at once, without running the exit handlers that the child inherited from the test
    // program.
    _exit(is_committed ? 0 : 1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  // Being killed and ending well are both expected. An exit code of 1 is not: the commit would
  // have failed without the process dying.
  EXPECT_TRUE(WIFSIGNALED(status) || status == 0);
  return status == 0;
}

std::vector<std::string> carried_out;

TEST(CommitJournal, HasItsEntriesExactlyWhenTheStoresHaveChanged) {
  RegisterObjectDatabaseClasses();
  TemporaryFolder folder;
  SetJournalPerformer([](HJournalEntry& entry) {
    carried_out.push_back(entry.bytes);
    return entry.kind == kKind;
  });
  for (const char* name : {"a", "b"}) {
    ASSERT_TRUE(HSQLiteDatabase().Create(folder / name, HDatabase::kReadWrite));
  }
  int32_t before = 0;
  int left = 0;
  // Each round lets the child get one change further, so that every point of death is tried until
  // one child reaches its end. The number grows along with it, so a value left from an earlier
  // round cannot pass for a new one: with 0 changes it is 1, with 1 change it is 2.
  for (int changes = 0, number = 1;; ++changes, ++number) {
    const bool has_ended = CommitAndDie(folder, number, changes);
    carried_out.clear();
    // Must run before the stores are read, since it settles what the dead process left behind.
    PerformLeftJournals(folder / "transaction", LeftJournals::kNew);
    for (const char* name : {"a", "b"}) {
      HSQLiteDatabase store;
      ASSERT_TRUE(store.Open(folder / name, HDatabase::kReadOnly));
      const int32_t now = store.GetRoot()->GetProperty("N").GetLong();
      ASSERT_TRUE(now == number || now == before) << name << " after " << changes << " changes";
      // The new number must be in the store exactly if the child ended well or its entries were
      // found. A changed store without entries would lose the work that was to follow, and entries
      // without a change would do it for nothing.
      ASSERT_EQ(now == number, has_ended || !carried_out.empty()) << changes;
      // Waits for the second store, because both must be compared with the same earlier number.
      if (*name == 'b') before = now;
    }
    if (has_ended) break;
    if (carried_out.empty()) continue;
    ++left;
    EXPECT_EQ(carried_out, (std::vector{std::to_string(number), std::string(9000, 'x')}));
    carried_out.clear();
    // Even when asked for all journals, entries that the performer has answered with true do not
    // come again.
    PerformLeftJournals(folder / "transaction", LeftJournals::kAll);
    EXPECT_TRUE(carried_out.empty());
  }
  // At least two points of death must lie between the commit and the end, or the entries were
  // hardly put to the test.
  EXPECT_GT(left, 1);
  SetJournalPerformer(nullptr);
}

// Of two things that follow a commit, this process carries out all of one and a part of the other.
void CarryOutInPart(const TemporaryFolder& folder, int changes, DiskFault fault) {
  const pid_t child = fork();
  if (child == 0) {
    PrepareTransactionDatabase(folder / "transaction", folder / "tmp");
    HSQLiteDatabase store;
    store.Open(folder / "a", HDatabase::kReadWrite, nullptr, 0, GetTransactionDatabase());
    store.GetRoot()->SetPropertyLong("N", changes);
    GetCommitJournal()->SetNext(
        {{kKind, "one two"}, {"other", "all"}, {kKind, std::string(9000, 'x')}});
    HSQLiteDatabase::SetFinalCommitPhase(true);
    store.Commit();
    store.Close();
    // Replaces the bytes of the two entries of this kind, in their order, by what is still to do.
    // The new bytes are as long as the old: 7 and 9000.
    GetCommitJournal()->SetLeft(kKind, {"--- two", std::string(9000, '-')});
    GetCommitJournal()->SetDone("other");
    // Set only now, so that the fault can strike nothing but FinishCommitJournal.
    FailingDisk::Allow(changes, fault);
    FinishCommitJournal();
    _exit(0);
  }
  waitpid(child, nullptr, 0);
}

TEST(CommitJournal, KeepsWhatIsLeftAlsoOnAFullDiskAndWhereverItsProcessDies) {
  RegisterObjectDatabaseClasses();
  TemporaryFolder folder;
  ASSERT_TRUE(HSQLiteDatabase().Create(folder / "a", HDatabase::kReadWrite));
  const auto perform = [&folder](LeftJournals which) {
    carried_out.clear();
    PerformLeftJournals(folder / "transaction", which);
    return carried_out;
  };
  const std::vector<std::string> all = {"one two", std::string(9000, 'x')};
  const std::vector<std::string> left = {"--- two", std::string(9000, '-')};
  SetJournalPerformer([](HJournalEntry& entry) {
    carried_out.push_back(entry.bytes);
    return true;
  });
  std::set<std::string> found;
  // Kills the child one change later each time, until the large entry is found in its new form.
  // The bound inside ends the loop if that never happens.
  for (int changes = 0; !found.contains(left[1]); ++changes) {
    ASSERT_LT(changes, 100) << "the entry never changes";
    CarryOutInPart(folder, changes, DiskFault::kKilled);
    const std::vector<std::string> entries = perform(LeftJournals::kNew);
    // Two entries at least, as both of this kind have work left. The finished one may still be
    // among them if the child died early.
    ASSERT_GE(entries.size(), 2u) << changes;
    // The small entry must be wholly old or wholly new; of the large one only the length is asked.
    EXPECT_TRUE(entries.front() == all[0] || entries.front() == left[0]);
    EXPECT_EQ(entries.back().size(), all[1].size());
    found.insert(entries.back());
  }

  SetJournalPerformer([](HJournalEntry& entry) {
    carried_out.push_back(entry.bytes);
    // Changes the entry and then declines it, so that the changed bytes have to be kept for the
    // next attempt.
    entry.bytes.back() = '!';
    return false;
  });
  CarryOutInPart(folder, 0, DiskFault::kNoRoom);
  FailingDisk::Allow(0, DiskFault::kNoRoom);
  // The bytes are noted before the performer changes them, so this shows what the child had saved
  // without any room: both remainders, and the finished entry gone.
  EXPECT_EQ(perform(LeftJournals::kNew), left);
  // The first attempt turned the last letter into an exclamation mark, and that too was saved with
  // no room on the disk.
  EXPECT_EQ(perform(LeftJournals::kAll)[0], "--- tw!");
  // Lifts the limit, which holds for the whole process and would reach the tests that follow.
  FailingDisk::Allow(INT_MAX, DiskFault::kFull);
  SetJournalPerformer(nullptr);
}

// A sync can fail when the changes hold already. Whoever is told of a failure then does it all
// again.
TEST(TransactionConnection, ACommitThatHoldsIsNoFailure) {
  RegisterObjectDatabaseClasses();
  TemporaryFolder folder;
  for (const char* name : {"a", "b"}) {
    ASSERT_TRUE(HSQLiteDatabase().Create(folder / name, HDatabase::kReadWrite));
  }
  int holds = 0;
  // Fails the first sync, then the second, and so on. A failure sets the counter to -1 and the
  // loop goes on; once a round needs fewer syncs than allowed, the counter stays at 0 or above and
  // the loop ends.
  for (int syncs = 1; good_syncs < 0; ++syncs) {
    PrepareTransactionDatabase(folder / "transaction", folder / "tmp");
    HSQLiteDatabase stores[2];
    for (int i = 0; i < 2; ++i) {
      ASSERT_TRUE(stores[i].Open(folder / (i ? "b" : "a"), HDatabase::kReadWrite, nullptr, 0,
                                 GetTransactionDatabase()));
      stores[i].GetRoot()->SetPropertyLong("N", syncs);
    }
    HSQLiteDatabase::SetFinalCommitPhase(true);
    good_syncs = syncs - 1;
    const bool is_committed = stores[0].Commit();
    if (is_committed) ++holds;
    for (HSQLiteDatabase& store : stores) store.Close();
    HSQLiteDatabase::SetFinalCommitPhase(false);
    FinishCommitJournal();
    for (const char* name : {"a", "b"}) {
      HSQLiteDatabase store;
      ASSERT_TRUE(store.Open(folder / name, HDatabase::kReadOnly));
      // Each round writes a number not used before, so finding it proves that this very commit
      // holds.
      EXPECT_EQ(store.GetRoot()->GetProperty("N").GetLong() == syncs, is_committed)
          << name << " when sync " << syncs << " fails";
    }
  }
  good_syncs = -1;
  // The last round, in which nothing fails, gives one success. A second one needs a commit that
  // held although a sync failed.
  EXPECT_GT(holds, 1);
}

// The others on the connection must not be blamed.
TEST(TransactionConnection, AFailedCommitNamesTheStoreThatCouldNotBeWritten) {
  RegisterObjectDatabaseClasses();
  TemporaryFolder folder;
  for (const char* name : {"a", "b"}) {
    ASSERT_TRUE(HSQLiteDatabase().Create(folder / name, HDatabase::kReadWrite));
  }
  std::set<std::string> blamed;
  // Moves the failing sync through the first fourteen, so that it strikes each store's files in
  // some round.
  for (int syncs = 0; syncs < 14; ++syncs) {
    PrepareTransactionDatabase(folder / "transaction", folder / "tmp");
    HSQLiteDatabase stores[2];
    for (int i = 0; i < 2; ++i) {
      ASSERT_TRUE(stores[i].Open(folder / (i ? "b" : "a"), HDatabase::kReadWrite, nullptr, 0,
                                 GetTransactionDatabase()));
      stores[i].GetRoot()->SetPropertyLong("N", syncs + 1);
    }
    HSQLiteDatabase::SetFinalCommitPhase(true);
    good_syncs = syncs;
    // Commit is called on the first store every time, yet the path may be that of the other. It is
    // read before the stores are closed.
    if (!stores[0].Commit()) blamed.insert(stores[0].GetFailedPath());
    // Ends the fault here in case the commit needed fewer syncs, so that closing does not meet it.
    good_syncs = -1;
    for (HSQLiteDatabase& store : stores) store.Close();
    HSQLiteDatabase::SetFinalCommitPhase(false);
    FinishCommitJournal();
  }
  EXPECT_TRUE(blamed.contains(folder / "a") && blamed.contains(folder / "b"));
}

TEST(CommitJournal, IsMadeAgainWhereTheDiskWasFull) {
  RegisterObjectDatabaseClasses();
  TemporaryFolder folder;
  ASSERT_TRUE(HSQLiteDatabase().Create(folder / "a", HDatabase::kReadWrite));
  PrepareTransactionDatabase(folder / "transaction", folder / "tmp");
  HSQLiteDatabase store;
  const auto open = [&] {
    // Asks for the transaction database anew at each call, which lets the second attempt succeed
    // after the first could not make it.
    return store.Open(folder / "a", HDatabase::kReadWrite, nullptr, 0, GetTransactionDatabase());
  };
  FailingDisk::Allow(0, DiskFault::kFull);
  EXPECT_FALSE(open());
  FailingDisk::Allow(INT_MAX, DiskFault::kFull);
  ASSERT_TRUE(open());
  store.GetRoot()->SetPropertyLong("N", 1);
  GetCommitJournal()->SetNext({{kKind, "1"}});
  HSQLiteDatabase::SetFinalCommitPhase(true);
  EXPECT_TRUE(store.Commit());
  EXPECT_TRUE(GetCommitJournal()->HoldsEntries());
  store.Close();
  HSQLiteDatabase::SetFinalCommitPhase(false);
  GetCommitJournal()->SetDone(kKind);
  FinishCommitJournal();
}

TEST(TransactionConnection, ARecordThatIsAsItWasProvesNoCommit) {
  RegisterObjectDatabaseClasses();
  TemporaryFolder folder;
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Create(folder / "a", HDatabase::kReadWrite));
  // Makes the first commit a final one, so that 1 is truly in the store before the rest begins.
  HSQLiteDatabase::SetFinalCommitPhase(true);
  const auto set = [&](int32_t number) { store.GetRoot()->SetPropertyLong("N", number); };
  set(1);
  ASSERT_TRUE(store.Commit());
  set(2);
  // Writes the 2 into the open transaction without committing it. Setting 1 again then makes the
  // record equal to the committed one.
  store.WriteModified();
  set(1);
  good_syncs = 0;
  // The sync fails and the store holds 1, but it held 1 before as well. Finding the expected
  // record must therefore not turn the failure into a success.
  EXPECT_FALSE(store.Commit());
  good_syncs = -1;
  HSQLiteDatabase::SetFinalCommitPhase(false);
}

}  // namespace
