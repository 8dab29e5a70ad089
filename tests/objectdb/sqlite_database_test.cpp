/*
 * Keeps each object store in an SQLite file and checks its layout, its commits, copies and
 * rebuilds, and how writers wait for each other. Stores opened with the shared `transaction` are
 * committed together, and others see their changes once a commit runs in the final phase or the
 * stores are closed. A store opened without it is on its own, but also gives way to others only
 * when it is closed. Crashes and contention are played out in forked processes, whose exit codes
 * carry the answer back.
 */
#include "objectdb/stores/sqlite_database.h"

#include <gtest/gtest.h>

#include <sys/inotify.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <optional>

#include "failing_disk.h"
#include "objectdb/model/class_registry.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/commit_journal.h"
#include "objectdb/stores/odb_database.h"
#include "objectdb/stores/store_file.h"
#include "platform/clock.h"
#include "platform/directory_lock.h"
#include "platform/termination.h"
#include "platform/turnstile.h"
#include "temporary_folder.h"

namespace {

constexpr int32_t kWrite = HDatabase::kReadWrite;
constexpr int32_t kRead = HDatabase::kReadOnly;

class SQLiteStore : public ::testing::Test {
 protected:
  SQLiteStore() {
    // Stored objects are made again from their class names, so the classes must be known before a
    // store is opened.
    RegisterObjectDatabaseClasses();
    transaction.Lend(*journal);
  }
  ~SQLiteStore() override {
    // The connection has to let go of the journal before the journal is finished. The phase is
    // static and would otherwise carry over into the next test.
    transaction.EndLending();
    journal->Finish();
    HSQLiteDatabase::SetFinalCommitPhase(false);
  }

  HString Path(const std::string& name) const { return folder / name; }
  void Create(const std::string& name) {
    HSQLiteDatabase store;
    ASSERT_TRUE(store.Create(Path(name), kWrite)) << store.GetErrorText();
  }
  // The number that a store holds, as another process would find it.
  int32_t ReadNumber(const std::string& name) {
    // Opening anew bypasses the objects in memory. The -1 for a store that cannot be opened also
    // serves tests as the sign that somebody still holds the file.
    HSQLiteDatabase store;
    if (!store.Open(Path(name), kRead)) return -1;
    return store.GetRoot()->GetProperty("Number").GetLong();
  }
  // What SQLite itself answers for the file.
  std::string Ask(const std::string& name, const std::string& question) {
    // Goes around the store class, so the answer does not depend on the code under test. Only the
    // first column of each row is taken, with a bar after it. A question that cannot be prepared
    // returns SQLite's message, which then shows up in the failed comparison. A missing file is
    // created.
    HSQLiteConnection file;
    HSQLiteStatement statement;
    file.Open(Path(name).GetText(), SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
    if (statement.Prepare(file, question) != SQLITE_OK) return file.GetMessage();
    std::string answer;
    while (statement.Step() == SQLITE_ROW) answer.append(statement.GetText(0)).append("|");
    return answer;
  }

  // For a process that the test has started: each has a shared connection of its own.
  void LendAnew() {
    // The process id in the name keeps processes from writing to one journal.
    journal.emplace(folder / std::to_string(getpid()));
    transaction.Lend(*journal);
  }

  // Members are destroyed in reverse order, so the folder outlives the journal and the connection
  // that use files in it.
  TemporaryFolder folder;
  std::optional<HCommitJournal> journal{folder / "transaction"};
  HSQLiteDatabase transaction;
};

// Changes the object in memory only; the file learns of it through a later write or commit.
void SetNumber(HSQLiteDatabase& store, int32_t number) {
  store.GetRoot()->SetPropertyLong("Number", number);
}

TEST_F(SQLiteStore, IsAFileWithOneTableOfRecords) {
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Create(Path("a"), kWrite)) << store.GetErrorText();
  HTarget* child = store.NewObject<HTarget>();
  store.GetRoot()->SetObject("Calendar", child);
  child->SetPropertyLong("X", 5);
  EXPECT_TRUE(store.Commit());
  EXPECT_TRUE(store.Close());

  // SQLite adds the second table itself for a key with AUTOINCREMENT, and keeps the highest id
  // ever given there.
  EXPECT_EQ(Ask("a", "SELECT name FROM sqlite_master"), "xn_main|sqlite_sequence|");
  EXPECT_EQ(Ask("a", "SELECT oid FROM xn_main"), "1|2|");
  EXPECT_EQ(Ask("a", "SELECT length(object_data) FROM xn_main WHERE oid=2"), "47|");
  // A record starts with its own length, 2F or 47 as asked above, followed by its id 2. Then comes
  // a text of six characters in the form that the serialisation buffer writes.
  EXPECT_EQ(Ask("a", "SELECT hex(substr(object_data, 1, 20)) FROM xn_main WHERE oid=2"),
            "2F000000020000000600FEFF00004F626A656374|");
  EXPECT_EQ(folder.Count(), 2);  // and its journal
}

TEST_F(SQLiteStore, RefusesWhatItCannotOpen) {
  Create("a");
  HSQLiteDatabase store;
  HDatabaseException error;
  EXPECT_FALSE(store.Open(Path("none"), kWrite, &error));
  EXPECT_EQ(error.GetCause(), kFileErrorGeneric);
  EXPECT_FALSE(store.Create(Path("a"), kWrite));
  EXPECT_FALSE(store.Create(Path("b"), kRead));
  // The store gathers the messages of all three failures, one to a line and in their order.
  EXPECT_EQ(store.GetErrorText(),
            "Database open: Database file is not found (21)\n"
            "Database create: Database already exists (21)\n"
            "Database create: Invalid access mode (1) (21)");

  ASSERT_TRUE(store.Open(Path("a"), kWrite));
  // A second open on the same object fails without disturbing the store that is already open.
  EXPECT_FALSE(store.Open(Path("a"), kWrite));
  EXPECT_TRUE(store.IsOpen());
  HSQLiteDatabase other;
  // Cleared so that the next check cannot pass on a cause left from the failure above.
  error.SetCause(kFileErrorNone);
  EXPECT_FALSE(other.Open(Path("a"), kRead, &error));
  EXPECT_EQ(error.GetCause(), kFileErrorLockViolation);
  EXPECT_EQ(other.GetErrorCode(), SQLITE_BUSY);

  // One file is no database at all, the other a valid one without the table of records. Both must
  // be refused, with or without the shared connection.
  std::ofstream(folder / "text") << "This is no store at all.";
  Ask("empty", "CREATE TABLE t(x)");
  for (const char* name : {"text", "empty"}) {
    for (HSQLiteDatabase* shared : {&transaction, static_cast<HSQLiteDatabase*>(nullptr)}) {
      EXPECT_FALSE(other.Open(Path(name), kWrite, nullptr, 0, shared)) << name;
      EXPECT_FALSE(other.IsOpen());
    }
  }
}

TEST_F(SQLiteStore, CommitsAtCloseWhatWasNotProvisional) {
  Create("a");
  // Runs everything twice, through the shared connection and alone, since closing has to mean the
  // same in both cases. The second round starts from the 1 that the first one left.
  for (HSQLiteDatabase* shared : {&transaction, static_cast<HSQLiteDatabase*>(nullptr)}) {
    HSQLiteDatabase store;
    // The assertion leaves only this lambda, not the test.
    const auto change = [&](int32_t number) {
      ASSERT_TRUE(store.Open(Path("a"), kWrite, nullptr, 0, shared)) << store.GetErrorText();
      SetNumber(store, number);
    };
    change(1);
    EXPECT_TRUE(store.Commit());
    EXPECT_TRUE(store.Close());
    EXPECT_EQ(ReadNumber("a"), 1);

    change(2);  // never committed
    EXPECT_TRUE(store.Close());
    EXPECT_EQ(ReadNumber("a"), 1);

    change(3);
    // Writes the change but leaves it provisional: this store reads 3, yet closing without a
    // Commit gives it up.
    store.CommitAndContinue();
    EXPECT_EQ(store.GetRoot()->GetProperty("Number"), HValue(3));
    EXPECT_TRUE(store.Close());
    EXPECT_EQ(ReadNumber("a"), 1);

    change(4);
    store.CommitAndContinue();
    EXPECT_TRUE(store.Commit());
    // Until the store is closed even a committed change can still be taken back.
    store.DropWritten();
    EXPECT_TRUE(store.Close());
    EXPECT_EQ(ReadNumber("a"), 1);

    change(5);
    EXPECT_TRUE(store.Commit());
    // Reopening discards what was written, too, and so reads the 1 from the file again.
    store.Reopen();
    EXPECT_EQ(store.GetRoot()->GetProperty("Number"), HValue(1));
    EXPECT_TRUE(store.Close());
  }
}

// Others can open the files as soon as the last commit is done, while this request still reads.
TEST_F(SQLiteStore, SharesOneFinalCommitWithItsNeighbours) {
  // Twelve is more than the ten databases that SQLite attaches to one connection by default, so
  // sharing must not rest on that default.
  HSQLiteDatabase stores[12];
  for (int i = 0; i < 12; ++i) {
    const std::string name = std::string("it`s ") + static_cast<char>('a' + i);
    Create(name);
    ASSERT_TRUE(stores[i].Open(Path(name), kWrite, nullptr, 0, &transaction))
        << stores[i].GetErrorText();
    SetNumber(stores[i], i);
  }
  EXPECT_TRUE(stores[0].Commit());
  // Outside the final phase the commit is only noted, and the file stays locked to others.
  EXPECT_EQ(ReadNumber("it`s a"), -1);
  // From here on the commit of any one store completes the work of all, so the sixth store is
  // enough to make twelve numbers visible.
  HSQLiteDatabase::SetFinalCommitPhase(true);
  EXPECT_TRUE(stores[5].Commit());
  for (int i = 0; i < 12; ++i)
    EXPECT_EQ(ReadNumber(std::string("it`s ") + static_cast<char>('a' + i)), i);
  for (HSQLiteDatabase& store : stores) EXPECT_TRUE(store.Commit());

  // A late change is a transaction of its own, but not over the work of others.
  SetNumber(stores[1], 100);
  EXPECT_TRUE(stores[1].Commit());
  SetNumber(stores[1], 101);
  EXPECT_TRUE(stores[1].Commit());
  // The number is visible although the store is still open, since the final phase leaves no lock
  // behind.
  EXPECT_EQ(ReadNumber("it`s b"), 101);
  HSQLiteDatabase other;
  ASSERT_TRUE(other.Open(Path("it`s c"), kWrite));
  SetNumber(other, 200);
  EXPECT_TRUE(other.Commit());
  EXPECT_TRUE(other.Close());
  // This store still remembers the file as it was before 200 was written. Its commit is refused
  // and the store closed, as going on would overwrite the other's work.
  SetNumber(stores[2], 201);
  EXPECT_FALSE(stores[2].Commit());
  EXPECT_FALSE(stores[2].IsOpen());
  EXPECT_EQ(ReadNumber("it`s c"), 200);

  // So are stores that open only now, new ones too.
  ASSERT_TRUE(other.Create(Path("late"), kWrite)) << other.GetErrorText();
  EXPECT_TRUE(other.Close()) << other.GetErrorText();
  ASSERT_TRUE(other.Open(Path("late"), kWrite, nullptr, 0, &transaction)) << other.GetErrorText();
  SetNumber(other, 300);
  EXPECT_TRUE(other.Commit());
  EXPECT_EQ(ReadNumber("late"), 300);
  EXPECT_TRUE(other.Close()) << other.GetErrorText();

  // The stores let go of the shared connection first, then lending ends, and only then is the
  // journal finished, which removes its file.
  for (HSQLiteDatabase& store : stores) EXPECT_TRUE(store.Close()) << store.GetErrorText();
  transaction.EndLending();
  journal->Finish();
  EXPECT_FALSE(std::filesystem::exists(folder / "transaction"));
}

TEST_F(SQLiteStore, NeverCommitsAPartOfWhatWasWrittenTogether) {
  Create("a");
  Create("b");
  HSQLiteDatabase a, b;
  ASSERT_TRUE(a.Open(Path("a"), kWrite, nullptr, 0, &transaction));
  ASSERT_TRUE(b.Open(Path("b"), kWrite, nullptr, 0, &transaction));
  SetNumber(a, 1);
  SetNumber(b, 1);
  EXPECT_TRUE(a.Commit());
  EXPECT_TRUE(b.Commit());
  // Both changes belong to one transaction, so dropping the one in a takes the one in b along,
  // although b was committed.
  a.DropWritten();
  EXPECT_TRUE(a.Close());
  // Memory and file differ now: going on would lose the first change without a word.
  SetNumber(b, 2);
  EXPECT_FALSE(b.Commit());
  EXPECT_FALSE(b.IsOpen());
  // Neither file has received a number, and a property that was not set reads as 0.
  EXPECT_EQ(ReadNumber("a") + ReadNumber("b"), 0);
}

TEST_F(SQLiteStore, NeverUsesAnIdTwice) {
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Create(Path("a"), kWrite));
  store.GetRoot()->SetObject("Child", store.NewObject<HTarget>());
  EXPECT_TRUE(store.Commit());
  // The child had id 2. Its record is gone after the commit, but the reopened store must still
  // count 2 as used, so the last id cannot come from the highest record left.
  store.GetRoot()->RemoveObject("Child");
  EXPECT_FALSE(store.ContainsOID(2));
  EXPECT_TRUE(store.Commit());
  EXPECT_TRUE(store.Close());
  ASSERT_TRUE(store.Open(Path("a"), kWrite));
  EXPECT_EQ(store.GetLastOID(), 2u);
}

TEST_F(SQLiteStore, ChangesEveryObject) {
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Create(Path("a"), kWrite));
  // With the root this makes 2501 objects. They are visited in the order of their ids, so the
  // child named "2499", with id 2501, receives the last count.
  for (int i = 0; i < 2500; ++i)
    store.GetRoot()->SetObject(std::to_string(i).c_str(), store.NewObject<HTarget>());
  EXPECT_TRUE(store.Commit());
  int count = 0;
  EXPECT_TRUE(
      store.ModifyAllObjects([&](HPersist& object) { object.SetPropertyLong("N", ++count); }));
  EXPECT_EQ(count, 2501);
  EXPECT_EQ(store.GetNamedObject("2499")->GetProperty("N"), HValue(2501));
  HTarget* late = store.NewObject<HTarget>();
  EXPECT_TRUE(late->MakePersistent());
  EXPECT_EQ(late->GetOID(), 2502u);
  // The walk has to bear the removal of the very object it is visiting.
  EXPECT_TRUE(store.ModifyAllObjects([](HPersist& object) {
    if (object.GetOID() > 2) object.Remove();
  }));
  EXPECT_EQ(store.ListOIDs(0, 10), (std::vector<uint32_t>{1, 2}));
}

TEST_F(SQLiteStore, CanBeCopiedWhileItIsOpen) {
  Create("a");
  for (HSQLiteDatabase* shared : {&transaction, static_cast<HSQLiteDatabase*>(nullptr)}) {
    HSQLiteDatabase store;
    ASSERT_TRUE(store.Open(Path("a"), kWrite, nullptr, 0, shared));
    SetNumber(store, 7);
    // The copy contains the change that is not committed yet, and taking it neither commits the
    // original nor unlocks it. In the second round it replaces the copy made in the first.
    EXPECT_TRUE(store.CopyTo(Path("copy"))) << store.GetErrorText();
    EXPECT_EQ(ReadNumber("copy"), 7);
    EXPECT_EQ(ReadNumber("a"), -1);  // still ours
    store.DropWritten();
  }
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Open(Path("copy"), kRead));
  // From here the store no longer needs its file. The root is read only after the file has been
  // deleted, so it must come from memory.
  EXPECT_TRUE(store.OpenInMemory()) << store.GetErrorText();
  Create("b");
  std::filesystem::remove(folder / "copy");
  EXPECT_EQ(store.GetRoot()->GetProperty("Number"), HValue(7));
}

TEST_F(SQLiteStore, IsRebuiltObjectByObject) {
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Create(Path("a"), kWrite));
  // The names equal the ids that the children get, as the root has taken 1.
  for (const char* name : {"2", "3", "4", "5"})
    store.GetRoot()->SetObject(name, store.NewObject<HTarget>());
  for (const char* name : {"3", "4"}) store.GetRoot()->RemoveObject(name);
  EXPECT_TRUE(store.Commit());
  EXPECT_TRUE(store.Close());
  Create("b");
  // The function sees each object on its way into the target and may change it there. Ids are
  // kept, gaps included, so references between objects stay valid.
  ASSERT_TRUE(store.RebuildStore(Path("a"), Path("b"), [](HPersist& object) {
    object.SetPropertyLong("N", static_cast<int32_t>(object.GetOID()));
  })) << store.GetErrorText();
  EXPECT_EQ(Ask("b", "SELECT oid FROM xn_main"), "1|2|5|");
  EXPECT_TRUE(store.Reorganize(Path("b")));
  ASSERT_TRUE(store.Open(Path("b"), kWrite));
  EXPECT_TRUE(store.IntegrityCheck());
  EXPECT_EQ(store.GetNamedObject("5")->GetProperty("N"), HValue(5));
  EXPECT_EQ(store.GetLastOID(), 5u);
  EXPECT_TRUE(store.Close());

  // Only the root holds a child "5", so only there does RemoveObject succeed and the second branch
  // act. The new object gets 6, the id after the last one used, even though 2 to 5 are free in the
  // result.
  ASSERT_TRUE(store.RebuildStore(Path("a"), Path("b"), [](HPersist& object) {
    if (object.GetOID() == 2)
      object.Remove();
    else if (object.RemoveObject("5"))
      object.SetObject("6", object.GetDatabase()->CreateObject("Object"));
  })) << store.GetErrorText();
  EXPECT_EQ(Ask("b", "SELECT oid FROM xn_main"), "1|6|");

  // What cannot be copied whole leaves the target as it was.
  Ask("a", "UPDATE xn_main SET object_data=x'00' WHERE oid=5");
  EXPECT_FALSE(store.RebuildStore(Path("a"), Path("b")));
  EXPECT_EQ(Ask("b", "SELECT count(*) FROM xn_main"), "2|");
}

TEST_F(SQLiteStore, IsMadeOfASingleFileStore) {
  HOdbDatabase old(524288);
  ASSERT_TRUE(old.Create(Path("odb"), kWrite));
  for (const char* name : {"2", "3", "4", "5", "6"})
    old.GetRoot()->SetObject(name, old.NewObject<HTarget>());
  // Removing the highest id as well shows that the last id is carried over: the new store goes on
  // from 6, not from 5.
  for (const char* name : {"3", "4", "6"}) old.GetRoot()->RemoveObject(name);
  ASSERT_TRUE(old.Commit());
  old.Close();
  HSQLiteDatabase store;
  ASSERT_TRUE(store.ConvertFromOdb(Path("odb"), Path("a"))) << store.GetErrorText();
  ASSERT_TRUE(store.Open(Path("a"), kWrite));
  EXPECT_EQ(store.ListOIDs(0, 100), (std::vector<uint32_t>{1, 2, 5}));
  EXPECT_EQ(store.GetNamedObject("5")->GetOID(), 5u);
  EXPECT_EQ(store.GetLastOID(), 6u);
  EXPECT_FALSE(store.ConvertFromOdb(Path("a"), Path("b")));
}

// Runs the steps in a process of their own, which ends with their answer.
template <class Steps>
pid_t Start(const Steps& steps) {
  const pid_t child = fork();
  // The child leaves through _exit, so it runs neither the destructors of the fixture, which would
  // clean up the folder still used by the parent, nor the tests that follow.
  if (child == 0) _exit(steps());
  return child;
}

// The same, once somebody sends SIGCONT.
template <class Steps>
pid_t StartStopped(const Steps& steps) {
  const pid_t child = Start([&] {
    std::raise(SIGSTOP);
    return steps();
  });
  // Returns only once the child has really stopped; a SIGCONT sent earlier would be lost and the
  // child would then sleep on.
  waitpid(child, nullptr, WUNTRACED);
  return child;
}

// Waits for that answer; -1 when the process was killed.
int Wait(pid_t child) {
  int status;
  waitpid(child, &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

class SQLiteCommit : public SQLiteStore, public ::testing::WithParamInterface<DiskFault> {};

TEST_P(SQLiteCommit, ChangesAllStoresOrNoneWhereverItIsCutOff) {
  // The third answer is a commit that succeeded although the disk had failed on the way. Only
  // kDone, success without any fault, ends the loop.
  enum { kDone, kRefused, kDoneAllTheSame, kNotOpened };
  const int count = GetParam() == DiskFault::kKilled ? 12 : 3;
  const auto name = [](int i) { return std::string(1, static_cast<char>('a' + i)); };
  for (int i = 0; i < count; ++i) Create(name(i));

  int32_t before = 0;
  bool was_cut_off = true;
  // Each round moves the failure one step further into the commit, until a round gets through
  // without meeting it.
  for (int step = 1; was_cut_off; ++step) {
    // Works in a child, so that a kill ends only that process and the parent can look at what is
    // left on the disk.
    const int result = Wait(Start([&] {
      LendAnew();
      std::vector<HSQLiteDatabase> stores(static_cast<size_t>(count));
      for (int i = 0; i < count; ++i) {
        if (!stores[i].Open(Path(name(i)), kWrite, nullptr, 0, &transaction)) return kNotOpened;
        SetNumber(stores[i], step);
      }
      HSQLiteDatabase::SetFinalCommitPhase(true);
      // Set after all stores are open and changed, so that the fault strikes in the commit and not
      // before it.
      FailingDisk::Allow(step - 1, GetParam());
      const bool answer = stores[1].Commit();
      return !answer ? kRefused : FailingDisk::HasFailed() ? kDoneAllTheSame : kDone;
    }));
    ASSERT_NE(result, kNotOpened);
    was_cut_off = result != kDone;
    // Whatever the child left unfinished has to be settled by this ordinary open. The first store
    // then sets the number that the others must agree on.
    const int32_t number = ReadNumber(name(0));
    const bool is_done = number == step;
    ASSERT_TRUE(is_done || number == before) << number << " at step " << step;
    for (int i = 1; i < count; ++i) ASSERT_EQ(ReadNumber(name(i)), number) << "step " << step;
    // Who lives to hear the answer can rely on it.
    ASSERT_TRUE(result < 0 || is_done == (result != kRefused)) << "step " << step;
    before = number;
    // Makes sure that enough failures were tried: with twelve stores the first clean run may come
    // only after step 36.
    ASSERT_TRUE(was_cut_off || step > 3 * count);
  }
}

INSTANTIATE_TEST_SUITE_P(, SQLiteCommit, ::testing::Values(DiskFault::kKilled, DiskFault::kFull));

TEST_F(SQLiteStore, LosesNothingBetweenTwoWriters) {
  constexpr int kTimes = 1000;
  Create("a");
  const auto count = [&](HSQLiteDatabase* shared) {
    // Each round reads the number, adds one and closes. If two writers ever started from the same
    // number, the sum would stay below 2000.
    for (int i = 0; i < kTimes; ++i) {
      HSQLiteDatabase store;
      if (!store.Open(Path("a"), kWrite, nullptr, 10, shared)) return false;
      SetNumber(store, store.GetRoot()->GetProperty("Number").GetLong() + 1);
      if (!store.Commit() || !store.Close()) return false;
    }
    return true;
  };
  // The result is negated because a process reports success with 0.
  const pid_t together = Start([&] { return !count(&transaction); });
  const pid_t alone = Start([&] { return !count(nullptr); });
  EXPECT_EQ(Wait(together), 0);
  EXPECT_EQ(Wait(alone), 0);
  EXPECT_EQ(ReadNumber("a"), 2 * kTimes);
}

TEST_F(SQLiteStore, GoesToTheWriterWhoHasWaitedAndNotToTheQuickest) {
  Create("a");
  const auto append = [&](HSQLiteDatabase& store, int digit) {
    if (!store.Open(Path("a"), kWrite, nullptr, 60)) return false;
    HTarget& root = *store.GetRoot();
    // Each writer appends a digit, so the final number spells the order in which they had the
    // store.
    root.SetProperty("Number", root.GetProperty("Number").GetLong() * 10 + digit);
    return store.Commit(true);
  };
  const auto start_stopped = [&](int digit) {
    return StartStopped([&] {
      HSQLiteDatabase store;
      return append(store, digit) && store.Close() ? 0 : 1;
    });
  };
  // Both are forked before this process opens the store, because an SQLite connection must not be
  // carried across a fork. They wait, stopped, until they are called.
  const pid_t early = start_stopped(2), late = start_stopped(3);
  HSQLiteDatabase store;
  ASSERT_TRUE(append(store, 1));

  kill(early, SIGCONT);
  const std::string journal = Path("a-journal").GetText();
  // Gives the early writer up to ten seconds to join the queue, which shows in the journal file
  // that can then be opened.
  for (int i = 0; i < 1000 && !platform::File().Open(journal, {}); ++i) platform::Sleep(10);
  // Frozen in its place, the early writer cannot take the store when it becomes free.
  kill(early, SIGSTOP);
  waitpid(early, nullptr, WUNTRACED);
  store.Close();
  kill(late, SIGCONT);
  // The late writer has the free store to itself for this time and must still leave it alone. Had
  // it pushed ahead, the number would be 132.
  platform::Sleep(300);
  kill(early, SIGCONT);

  EXPECT_EQ(Wait(early), 0);
  EXPECT_EQ(Wait(late), 0);
  EXPECT_EQ(ReadNumber("a"), 123);
}

TEST_F(SQLiteStore, OpensAllTheSameBehindSomebodyWhoNeverLeavesTheQueue) {
  Create("a");
  std::ofstream(Path("a-journal").GetText());
  // Holds the queue of the store for the whole test, as a writer that hangs would do. The open may
  // lose time by this, but must not fail.
  const platform::Turnstile stuck(Path("a-journal").GetText(), platform::Turnstile::Mode::kAlone,
                                  1);
  EXPECT_TRUE(HSQLiteDatabase().Open(Path("a"), kWrite, nullptr, 1));
}

TEST_F(SQLiteStore, IsGoneWhenItsMakerIsToldToEnd) {
  // The -1 tells that the process still died of the signal and did not exit normally. The clean-up
  // therefore has to remove the file and then let the signal take its course.
  EXPECT_EQ(Wait(Start([&] {
              platform::CleanUpOnTermination();
              const HNewStore store(Path("a"));
              return std::raise(SIGTERM);
            })),
            -1);
  EXPECT_EQ(folder.Count(), 0);
}

// Two make the same store, and the first is writing it when the other one is ready to place his.
TEST_F(SQLiteStore, KeepsItsJournalWhenAnotherComesTooLateToMakeIt) {
  Create("first");
  const pid_t late = StartStopped([&] { return HSQLiteDatabase().MakeFile(Path("a"), nullptr); });
  // Counted while the late maker is stopped, so that one file more tells that it has begun its
  // own.
  const int files = folder.Count();
  // While this process holds the lock, the late maker can prepare its file but not put it in
  // place.
  auto lock = std::make_unique<platform::DirectoryLock>(Path("").GetText());
  kill(late, SIGCONT);
  while (folder.Count() == files) platform::Sleep(1);
  // Leaves time to get from the new file to the lock, where it has to wait.
  platform::Sleep(100);

  // Plays the first maker, whose store is in place before the other gets its turn.
  std::filesystem::rename(folder / "first", folder / "a");
  HSQLiteDatabase store;
  ASSERT_TRUE(store.Open(Path("a"), kWrite));
  SetNumber(store, 1);
  // Writes without committing, so that SQLite has a journal from which the change could be rolled
  // back.
  store.WriteModified();
  ASSERT_TRUE(std::filesystem::exists(folder / "a-journal"));
  // Now the late maker goes on, finds the store there and has to give up. Clearing away the
  // journal along with its own file would rob the open transaction of its way back.
  lock.reset();
  EXPECT_EQ(Wait(late), false);
  EXPECT_TRUE(std::filesystem::exists(folder / "a-journal"));
}

TEST_F(SQLiteStore, EndsWithBusyWhereTwoWaitForEachOther) {
  Create("a");
  Create("b");
  const auto open_both = [&](const char* first, const char* second) {
    LendAnew();
    HSQLiteDatabase stores[2];
    if (!stores[0].Open(Path(first), kWrite, nullptr, 10, &transaction)) return false;
    // Long enough for both processes to hold their first store before either asks for the second,
    // which the other one has.
    usleep(200'000);
    HDatabaseException error;
    // Success is fine as well, as the other process may have given up by then. What counts is that
    // the wait ends, and with a lock violation if it fails.
    return stores[1].Open(Path(second), kWrite, &error, 1, &transaction) ||
           error.GetCause() == kFileErrorLockViolation;
  };
  const pid_t other = Start([&] { return !open_both("b", "a"); });
  EXPECT_EQ(Wait(Start([&] { return !open_both("a", "b"); })), 0);
  EXPECT_EQ(Wait(other), 0);
}

TEST_F(SQLiteStore, IsReplacedInOneStep) {
  Create("a");
  Create("copy");
  // Without blocking, read returns -1 when there is no event. The watch starts after both stores
  // are made, so only the copying is observed.
  const int watch = inotify_init1(IN_NONBLOCK);
  inotify_add_watch(watch, Path("").GetText(), IN_DELETE);
  HSQLiteDatabase store;
  // The target exists already. Renaming a finished file over it raises no delete event, while
  // deleting it first would leave a moment without any store.
  ASSERT_TRUE(store.Open(Path("a"), kRead) && store.CopyTo(Path("copy")));
  char events[4096];
  EXPECT_EQ(read(watch, events, sizeof events), -1) << "a file was deleted";
  close(watch);
}

}  // namespace
