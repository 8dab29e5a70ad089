/*
 * Exercises a queue of file operations that touches nothing until PerformAll runs the steps in
 * order. Adding a step already checks it against the disk and against the steps queued before it,
 * and a refusal is either an HServerException with a code or a plain false. Stored files are named
 * by a category and one or two numbers below a file directory set for the whole process, so the
 * fixture points that directory into its own temporary one and resets it afterwards.
 */
#include "foundation/files/file_transaction.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>

#include "foundation/exception.h"
#include "support/temp_directory.h"

namespace {

class FileSteps : public testing::Test {
 protected:
  // The member directory_ is ready before this body runs and is removed only after the
  // destructor's body, so the setting never names a directory that is gone.
  FileSteps() { SetFileDirectory(directory_ / "file"); }
  ~FileSteps() override { SetFileDirectory(""); }

  // Any failure to read counts as "missing", which lets one comparison check both presence and
  // contents.
  std::string Contents(const std::string& name) {
    std::string contents;
    return platform::ReadWholeFile(directory_ / name, contents) ? "missing" : contents;
  }

  // Returns 0 when nothing is thrown. Exceptions of other types are not caught and fail the test.
  static int32_t CodeOf(const std::function<void()>& operation) {
    try {
      operation();
    } catch (const HServerException& error) {
      return error.GetCode();
    }
    return 0;
  }

  TempDirectory directory_;
  HFileTransaction steps_;
};

TEST_F(FileSteps, NothingChangesBeforeTheCommitAndThenInOrder) {
  directory_.Write("file/Address/7", "old");
  HUploadTempFile upload;
  ASSERT_TRUE(upload.Open(directory_.Path(), 0));
  upload.Write("new", 3);

  EXPECT_TRUE(steps_.AddStoredFile(&upload, "Address", 12));
  // The source of this one only comes with the step before.
  EXPECT_TRUE(steps_.CopyStoredFileTo("Address", 12, 0, "Mail", 3, 4));
  EXPECT_TRUE(steps_.MoveStoredFileToId("Address", 7, 8));
  // The order matters: file 12 is stored, copied to Mail/3/4 and only then removed. Were the
  // removal to run earlier, the copy would have no source.
  EXPECT_TRUE(steps_.RemoveStoredFile("Address", 12));
  EXPECT_EQ(Contents("file/Address/7"), "old");
  EXPECT_EQ(Contents("file/Address/12"), "missing");

  steps_.PerformAll();
  // A run that succeeds empties the queue.
  EXPECT_TRUE(steps_.GetSteps().empty());
  EXPECT_EQ(Contents("file/Mail/3/4"), "new");
  EXPECT_EQ(Contents("file/Address/8"), "old");
  EXPECT_EQ(Contents("file/Address/7"), "missing");
  EXPECT_EQ(Contents("file/Address/12"), "missing");
}

TEST_F(FileSteps, WhatCanBeForeseenIsRefusedWhileQueueing) {
  const HString source = directory_.Write("source", "text"),
                held = directory_.Write("held", "text");
  // Holds the file exclusively while the table runs. The code depends on the kind of step: 201 for
  // a new file, 202 for either end of a copy and 203 for a move, while an absent source gives
  // 10302.
  HFile holder;
  ASSERT_TRUE(holder.Open(held, kFileReadWrite | kFileDenyAll));
  const HString missing = directory_ / "missing", target = directory_ / "target";
  const std::pair<int32_t, std::function<void()>> cases[] = {
      {201, [&] { steps_.AddNew(nullptr, held); }},
      {202, [&] { steps_.AddCopy(source, held); }},
      {202, [&] { steps_.AddCopy(held, target); }},
      {203, [&] { steps_.AddMove(source, held); }},
      {10302, [&] { steps_.AddCopy(missing, target); }},
      {10302, [&] { steps_.AddMove(missing, target); }},
  };
  for (const auto& [code, operation] : cases) EXPECT_EQ(CodeOf(operation), code);
  // An empty path and the number 0 are answered by false, not by an exception.
  EXPECT_FALSE(steps_.AddCopy("", target));
  EXPECT_FALSE(steps_.RemoveStoredFile("Address", 0));
  // A refused step must not stay in the queue, whichever way it was refused.
  EXPECT_TRUE(steps_.GetSteps().empty());
}

TEST_F(FileSteps, AStepCanBeTakenBack) {
  directory_.Write("file/Address/7", "text");
  EXPECT_TRUE(steps_.RemoveStoredFile("Address", 7));
  // The file is still on disk, but the queued removal counts as done, so a later step cannot use
  // it as a source.
  EXPECT_EQ(CodeOf([&] { steps_.MoveStoredFileById("Address", 7, "Mail", 8); }), 10302);
  // Taking the removal back makes the file available again, and the same move is then accepted.
  // With the queue empty, index 0 is out of range.
  steps_.RemoveStep(0);
  EXPECT_THROW(steps_.RemoveStep(0), HInvalidArgumentException);
  EXPECT_TRUE(steps_.MoveStoredFileById("Address", 7, "Mail", 8));
  EXPECT_EQ(steps_.GetSteps()[0].GetKind(), kFileStepMove);
  steps_.PerformAll();
  EXPECT_EQ(Contents("file/Mail/8"), "text");
}

TEST_F(FileSteps, AFailureStopsTheRunWithWhatWasDoneBefore) {
  const HString source = directory_.Write("source", "text");
  steps_.AddCopy(source, directory_ / "first");
  // A regular file cannot have anything below it. Queueing does not notice this, so the error
  // comes during the run.
  steps_.AddCopy(source, directory_ / "source/below");
  steps_.AddRemove(source);
  EXPECT_EQ(CodeOf([&] { steps_.PerformAll(); }), 202);
  // A failed run keeps all three steps in the queue, including the first, which was done and is
  // not undone. The removal behind the failure is not reached, so the source survives.
  EXPECT_EQ(steps_.GetSteps().size(), 3u);
  EXPECT_EQ(Contents("first"), "text");
  EXPECT_EQ(Contents("source"), "text");
}

TEST(StoredPaths, AreBuiltFromSafePartsOnly) {
  SetFileDirectory("/data");
  // Makes a refusal comparable as text, so that path and result need only one check.
  const auto build = [](auto function, auto... parts) {
    HString path;
    return std::string(function(path, parts...) ? path.GetText() : "refused");
  };
  const auto numbers = [&](const char* name, uint32_t id1, uint32_t id2) {
    return build(MakeDataPath, name, id1, id2);
  };
  // A second number of 0 leaves out the last part, whereas a first number of 0 is refused.
  // 3,000,000,000 does not fit a signed 32-bit number and must be printed unsigned.
  EXPECT_EQ(numbers("Address", 12, 0), "/data/Address/12");
  EXPECT_EQ(numbers("Address", 3'000'000'000, 5), "/data/Address/3000000000/5");
  EXPECT_EQ(numbers("Address", 0, 5), "refused");
  EXPECT_EQ(numbers("../xn5", 1, 0), "refused");
  EXPECT_EQ(build(MakeDataPath2, "Mail", "Draft", 0u, 4u), "/data/Mail/Draft/4");
  EXPECT_EQ(build(MakeDataPath3, "Page", 4u, "logo.gif"), "/data/Page/4/logo.gif");
  // Each of these would lead out of the folder, add a level or name nothing. The backslash is
  // refused as well as the slash.
  for (const char* name : {"..", ".", "a/b", "a\\b", ""})
    EXPECT_EQ(build(MakeDataPath3, "Page", 4u, name), "refused") << name;
  // This test has no fixture to reset the directory, which the whole process shares.
  SetFileDirectory("");
}

TEST_F(FileSteps, ASourceThatAnEarlierStepTakesAwayIsMissing) {
  directory_.Write("file/Address/7", "card");
  ASSERT_TRUE(steps_.MoveStoredFileToId("Address", 7, 8));
  EXPECT_EQ(CodeOf([&] { steps_.MoveStoredFileToId("Address", 7, 9); }), 10302);
  EXPECT_EQ(CodeOf([&] { steps_.CopyStoredFile("Address", 7, 9); }), 10302);
  // Copying 8 back to 7 makes 7 exist again for the queue, so the move from 7 to 9 is accepted now
  // though it was refused before. Files 8 and 9 each end with "card".
  ASSERT_TRUE(steps_.CopyStoredFile("Address", 8, 7));
  ASSERT_TRUE(steps_.MoveStoredFileToId("Address", 7, 9));
  steps_.PerformAll();
  EXPECT_EQ(Contents("file/Address/8") + Contents("file/Address/9"), "cardcard");
}

}  // namespace
