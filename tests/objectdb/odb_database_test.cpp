/*
 * Checks the database that keeps its objects in a single file: the layout of that file, its
 * content after many random changes, and how it is locked and mirrored. Helpers read the raw bytes
 * and walk the chain of blocks, so the file is also judged without the database's own code. Two
 * tests fork a child process, one to run into a file size limit and one to be killed while it
 * writes.
 */
#include "objectdb/stores/odb_database.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <map>
#include <random>

#include "objectdb/model/class_registry.h"
#include "objectdb/model/target.h"
#include "temporary_folder.h"

namespace {

// A file that can't be opened reads as an empty string.
std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// A position too close to the end answers 0 instead of reading past the bytes.
int32_t GetLong(const std::string& bytes, size_t position) {
  int32_t value = 0;
  if (position + 4 <= bytes.size()) memcpy(&value, &bytes[position], 4);
  return value;
}

// Walks over all blocks of a file. Says what is wrong: blocks that don't follow each other, free
// neighbours, a free block that the list lacks.
std::string CheckBlocks(const std::string& file) {
  std::map<int32_t, int32_t> free;  // and the next one in the list
  bool was_free = false;
  // A block has its size, a free flag and the next free block in front of the content, and its own
  // start repeated behind it. The block at 16 with size 20 repeats its start at 16 + 12 + 20 = 48,
  // and the next one begins at 52.
  int32_t start = 16;
  while (start < static_cast<int32_t>(file.size())) {
    const int32_t size = GetLong(file, start);
    // Sizes below 1 end the walk here; a size of -16 would otherwise keep it on the same spot for
    // ever.
    if (size < 1 || GetLong(file, start + 12 + size) != start)
      return "broken at " + std::to_string(start);
    const bool is_free = GetLong(file, start + 4) != 0;
    if (is_free && was_free) return "free neighbours at " + std::to_string(start);
    if (is_free) free[start] = GetLong(file, start + 8);
    was_free = is_free;
    start += size + 16;
  }
  for (int32_t block = GetLong(file, 8); block != -1;) {
    // Taking a block out of the map makes a list that runs in a circle fail at the second visit.
    // What remains in the end was never reached from the list.
    const auto found = free.extract(block);
    if (found.empty()) return "not free: " + std::to_string(block);
    block = found.mapped();
  }
  return free.empty() ? "" : "lost blocks";
}

class OdbStore : public ::testing::Test {
 protected:
  OdbStore() { RegisterObjectDatabaseClasses(); }

  TemporaryFolder folder;
  const std::string path = folder / "session";
};

TEST_F(OdbStore, HasTheLayoutThatOthersRead) {
  HOdbDatabase store;
  ASSERT_TRUE(store.Create(path, HDatabase::kReadWrite));
  store.Close();
  const std::string file = ReadFile(path);
  EXPECT_EQ(file.size(), 12288u);
  // Content begins 12 bytes behind the start of its block. The node of block 4096 is therefore at
  // 4108, and the record of block 52 at 64, which is where the entry at 4120 points.
  const std::pair<size_t, int32_t> kFields[] = {
      {0, 0},       {4, 28},   {12, 0},                         // state, first block
      {16, 20},     {20, 0},   {24, 0},   {48, 16},             // the block of the tree's entrance
      {28, 0},      {32, 1},   {36, 1},   {40, 4108}, {44, 0},  // one id, last id, root node, level
      {52, 64},     {64, 64},  {68, 1},                         // the root object's record
      {4096, 4096}, {4108, 1}, {4112, 0}, {4116, 1},  {4120, 64}  // the node: id 1 at 64
  };
  for (auto [position, value] : kFields) EXPECT_EQ(GetLong(file, position), value) << position;
  EXPECT_EQ(CheckBlocks(file), "");
}

TEST_F(OdbStore, KeepsObjectsOfAnySizeThroughManyChanges) {
  const unsigned seed = std::random_device()();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  // The first map follows each change, and the second keeps the state that reopening without a
  // commit must fall back to.
  std::map<uint32_t, std::string> expected, committed;
  HOdbDatabase store;
  ASSERT_TRUE(store.Create(path, HDatabase::kReadWrite));
  uint32_t last = 1, committed_last = 1;
  for (int round = 0; round < 40; ++round) {
    for (int step = 0; step < 100; ++step) {
      // About one text in ten may reach nearly 20000 characters and the others stay below 200, so
      // records grow and shrink a lot.
      const std::string text(random() % 10 ? random() % 200 : random() % 20000,
                             'a' + random() % 26);
      // Picks the first living object at or above a random id. If there is none, a new one is made
      // below.
      const auto chosen = expected.lower_bound(random() % (last + 1));
      if (chosen == expected.end() || random() % 3 == 0) {
        HTarget* object = store.NewObject<HTarget>();
        ASSERT_TRUE(object->MakePersistent());
        // New ids run on by one, and those of removed objects are not given out again.
        ASSERT_EQ(object->GetOID(), ++last);
        object->SetPropertyText("Text", text.c_str());
        expected[last] = text;
      } else if (random() % 2) {
        store.GetObject(chosen->first)->SetPropertyText("Text", text.c_str());
        chosen->second = text;
      } else {
        ASSERT_TRUE(store.RemoveOID(chosen->first));
        expected.erase(chosen);
      }
    }
    if (round % 3 == 0) {
      ASSERT_TRUE(store.CommitAndReload(round % 2));
      committed = expected;
      committed_last = last;
    } else if (round % 7 == 0) {
      // Reached in rounds 7, 14, 28 and 35, where the changes since the last commit must vanish.
      store.Reopen();
      expected = committed;
      last = committed_last;
    }
  }
  ASSERT_TRUE(store.Commit());
  ASSERT_EQ(CheckBlocks(ReadFile(path)), "");
  store.Close();

  // The first pass reads the file as it was left, the second after Reorganize has rewritten it.
  // Both must give the same objects and the same last id.
  for (const bool compacted : {false, true}) {
    ASSERT_TRUE(!compacted || store.Reorganize(path));
    ASSERT_TRUE(store.Open(path, HDatabase::kReadOnly));
    EXPECT_EQ(store.GetLastOID(), last);
    std::vector<uint32_t> oids;
    for (const auto& [oid, text] : expected) {
      oids.push_back(oid);
      ASSERT_TRUE(store.GetObject(oid)) << oid;
      ASSERT_EQ(store.GetObject(oid)->GetProperty("Text").GetString(), text) << oid;
    }
    // Starts at 2 to leave out the root, which the map doesn't hold.
    EXPECT_EQ(store.ListOIDs(2, 1 << 20), oids);
    store.Close();
  }
  EXPECT_EQ(CheckBlocks(ReadFile(path)), "");
  // Reorganizing must leave no second file behind.
  EXPECT_EQ(folder.Count(), 1);
}

TEST_F(OdbStore, KeepsItsFileToItself) {
  HOdbDatabase store, other;
  HDatabaseException error;
  EXPECT_FALSE(other.Open(path, HDatabase::kReadWrite, &error));
  EXPECT_EQ(error.GetCause(), kFileErrorNotFound);
  ASSERT_TRUE(store.Create(path, HDatabase::kReadWrite));
  // A refused Create must not take away the file that the other store has open.
  EXPECT_FALSE(other.Create(path, HDatabase::kReadWrite));
  EXPECT_TRUE(std::filesystem::exists(path));
  // A store open for writing shuts out readers too, while two readers can share the file, as shown
  // below.
  EXPECT_FALSE(other.Open(path, HDatabase::kReadOnly, &error));
  EXPECT_EQ(error.GetCause(), kFileErrorSharingViolation);
  store.Close();
  EXPECT_TRUE(other.Open(path, HDatabase::kReadOnly));
  EXPECT_TRUE(store.Open(path, HDatabase::kReadOnly));
  EXPECT_FALSE(store.Commit());
}

TEST_F(OdbStore, IsRefusedAndLeavesNoFileWhereTheDiskIsFull) {
  // The limit holds for a whole process and can't be raised again without privileges, so a child
  // takes it on.
  const pid_t child = fork();
  if (child == 0) {
    // Otherwise the signal would kill the child at its first write, and no error would come back.
    signal(SIGXFSZ, SIG_IGN);
    const rlimit nothing = {};
    setrlimit(RLIMIT_FSIZE, &nothing);
    HDatabaseException error;
    // Leaves at once, without running the destructors of the copied fixture. If Create succeeds,
    // -1 reaches the parent as 255, which the check tells from the expected cause.
    _exit(HOdbDatabase().Create(path, HDatabase::kReadWrite, &error) ? -1 : error.GetCause());
  }
  int status;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == kFileErrorGeneric);
  EXPECT_EQ(folder.Count(), 0);
}

TEST_F(OdbStore, BringsItsMirrorUpToDate) {
  HOdbDatabase store;
  ASSERT_TRUE(store.Create(path, HDatabase::kReadWrite));
  const std::string mirror = path + ".mrr";
  // The mirror is made by hand while it equals the file, so the commit below has to carry a
  // hundred new objects into it.
  std::filesystem::copy_file(path, mirror);
  for (int i = 0; i < 100; ++i)
    store.GetRoot()->SetObject(std::to_string(i).c_str(), store.NewObject<HTarget>());
  EXPECT_TRUE(store.Commit(true));
  EXPECT_EQ(ReadFile(path), ReadFile(mirror));
}

// Old files may know an id that never got a record.
TEST_F(OdbStore, PassesOverIdsWithoutARecord) {
  HOdbDatabase store;
  ASSERT_TRUE(store.Create(path, HDatabase::kReadWrite));
  store.GetRoot()->SetObject("A", store.NewObject<HTarget>());
  store.GetRoot()->SetObject("B", store.NewObject<HTarget>());
  ASSERT_TRUE(store.Commit());
  store.Close();
  // The root node's position is stored at 40, so the test follows it instead of relying on a fixed
  // place.
  const int32_t node = GetLong(ReadFile(path), 40);
  // Sets the position stored for id 2 to zero. The literal has three zeros and its terminator,
  // which makes the four bytes. The temporary stream is closed at the end of the statement, before
  // Reorganize opens the file.
  std::fstream(path, std::ios::in | std::ios::out | std::ios::binary)
      .seekp(node + 8 + 8 + 4)  // behind the head, the entry of object 1, and the id 2
      .write("\0\0\0", 4);
  ASSERT_TRUE(store.Reorganize(path));
  ASSERT_TRUE(store.Open(path, HDatabase::kReadWrite));
  EXPECT_EQ(store.ListOIDs(1, 10), (std::vector<uint32_t>{1, 3}));
  // The root still names this object, but with no record behind its id the lookup gives null.
  EXPECT_EQ(store.GetNamedObject("A"), nullptr);
  EXPECT_NE(store.GetNamedObject("B"), nullptr);
}

// Two objects change together. Whatever a killed process leaves opens with both changes or none, or
// not at all.
TEST_F(OdbStore, IsNeverSeenHalfWritten) {
  int opened = 0;
  for (int run = 0; run < 40; ++run) {
    std::filesystem::remove(path);
    HOdbDatabase store;
    ASSERT_TRUE(store.Create(path, HDatabase::kReadWrite));
    store.GetRoot()->SetObject("Child", store.NewObject<HTarget>());
    ASSERT_TRUE(store.Commit());
    // Closed before the fork, so that the child opens the file on its own.
    store.Close();

    const pid_t child = fork();
    if (child == 0) {
      if (!store.Open(path, HDatabase::kReadWrite)) _exit(1);
      // Never ends by itself; the parent kills the child in the middle of its work.
      for (int i = 1;; ++i) {
        // The length changes from commit to commit, 37, 74, 111 and so on, so a mixture of two
        // commits shows as unequal texts.
        const std::string text(i * 37 % 3000, 'x');
        store.GetRoot()->SetPropertyText("Text", text.c_str());
        store.GetNamedObject("Child")->SetPropertyText("Text", text.c_str());
        store.Commit(true);
      }
    }
    // Waits from 1000 to 9229 microseconds, so the kill falls at different moments of the work.
    usleep(1000 + run * 211);
    kill(child, SIGKILL);
    // The child must be gone before the file is opened again, as it may still hold it.
    waitpid(child, nullptr, 0);

    HDatabaseException error;
    if (!store.Open(path, HDatabase::kReadWrite, &error)) {
      EXPECT_EQ(error.GetCause(), kFileErrorInvalidFile);
      continue;
    }
    ++opened;
    EXPECT_EQ(store.GetRoot()->GetProperty("Text"),
              store.GetNamedObject("Child")->GetProperty("Text"));
  }
  // If all 40 files were refused, the comparison above would never have run.
  EXPECT_GT(opened, 0);
}

}  // namespace
