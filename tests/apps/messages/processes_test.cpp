/*
 * Runs message requests in many processes at once, and in processes that are killed partway, then
 * checks that the stored data still agree. The first test lets twenty users write, read and answer
 * together and compares counters with the numbers that follow from its loops. The other two kill
 * an operation at the nth occurrence of a chosen point, look at the result from new requests and
 * raise nth until the operation gets through.
 */
#include "support/processes.h"
#include "apps/messages/folders/trash.h"
#include "apps/messages/personal/confirmation.h"
#include "post_office.h"
#include "support/patience.h"

namespace {

TEST(ManyProcesses, SendFollowReadAndConfirmAtOnce) {
  constexpr int kUsers = 20;
  constexpr int kRounds = 2;
  Texts accounts;
  for (int i = 0; i < kUsers; ++i) accounts.push_back("user" + std::to_string(i));
  const Installation site(ListUsers(accounts));
  Ids everybody;
  for (const std::string& account : accounts) everybody.push_back(site.GetUserId(account));
  std::vector<MessageAddress> threads;
  for (int round = 0; round < kRounds; ++round) {
    threads.push_back(site.Post("user0", [&] {
      return CreatePrivateMessage(Form("Subject=all&UseConfirm=1"), everybody);
    }));
  }

  ASSERT_TRUE(RunInParallel(kUsers, [&](int index) {
    Phone phone(site);
    phone.LogIn(accounts[index]);
    // User 19 writes to user 0, so everybody gets exactly one note in each round.
    const std::string next = std::to_string(everybody[(index + 1) % kUsers]);
    for (int round = 0; round < kRounds; ++round) {
      // Even users begin with thread 0 and odd ones with thread 1, and they swap in the second
      // round. All twenty thus open both threads, which the reader count below relies on.
      const MessageAddress& thread = threads[(index + round) % kRounds];
      const std::string which =
          "&mDBID=" + std::to_string(thread.database) + "&mDID=" + std::to_string(thread.id);
      // The ten odd users confirm and the ten even ones follow, which gives ten follows, kUsers /
      // 2, in each thread.
      const std::string answer = index % 2 ? "p=messages/view&r=Plexon&Confirm=1"
                                           : "p=messages/follow&r=Plexon&Save=1&Data=yes";
      const std::string note = "p=messages/write&r=Plexon&Send=1&Subject=note&UID=" + next;
      EXPECT_EQ(SendInCrowd(phone, "POST", note), 0);
      EXPECT_EQ(SendInCrowd(phone, "GET", "p=messages/view" + which), 0);
      EXPECT_EQ(SendInCrowd(phone, "POST", answer + which), 0);
    }
  }));

  for (const std::string& account : accounts) {
    site.Post(account, [&] {
      ReadNotifySpool();
      HFolder& inbox = GetPersonalFixedFolder(FixedFolder::kInbox);
      EXPECT_EQ(std::ranges::count(ListSubjects(inbox), "note"), kRounds) << account;
      // Nobody opens the two notes, while both threads have been viewed, so two unread messages
      // remain.
      EXPECT_EQ(inbox.GetProperty("UnreadCount").GetLong(), kRounds) << account;
    });
  }
  site.Get("user0", [&] {
    for (const MessageAddress& thread : threads) {
      EXPECT_EQ(GetMessageReaderCount(GetMessageFor(thread)), kUsers);
      EXPECT_EQ(GetMessageFollows(GetMessageFor(thread)).GetCount(), kUsers / 2);
    }
  });
}

using testing::Each;
using testing::HasSubstr;
using KilledProcess = PostOffice;

TEST_F(KilledProcess, LeavesNoMessageHalfDeleted) {
  constexpr int32_t kMessages = 250;
  std::vector<MessageAddress> addresses;
  site.Post("taro", [&] {
    for (int i = 0; i < kMessages; ++i) {
      // Each way of sending makes 125 of the messages, so emptying the trash has to deal with both
      // kinds in one run.
      addresses.push_back(
          (i % 2 ? CreatePrivateMessage : SendStoredMessage)(Form(""), Ids{hanako}));
    }
  });
  for (int i = 0; i < 3; ++i) Deliver("hanako");
  const auto empty = [&](const char* user, FixedFolder which) {
    site.Post(user, [&] {
      DeletePersonalFolderContents(GetPersonalFixedFolder(which).GetOID(), Subfolders::kUntouched,
                                   {});
    });
  };
  empty("taro", FixedFolder::kSent);
  empty("taro", FixedFolder::kTrash);
  empty("hanako", FixedFolder::kInbox);

  // Her copies are the last ones: each must go together with its message.
  const auto count_left = [&] {
    return site.Get("hanako", [&] {
      int32_t left = 0;
      for (const MessageAddress& address : addresses) {
        const MessageCopies copies = CollectFolderElementsOfMessage(address);
        EXPECT_EQ(!copies.message, !copies.received);
        left += copies.message != nullptr;
      }
      EXPECT_EQ(GetPersonalFolderElements().GetEntryCount(), left);
      EXPECT_EQ(GetTrashDeletesMap().GetEntryCount(), left);
      EXPECT_EQ(GetPersonalFixedFolder(FixedFolder::kTrash).GetProperty("UnreadCount"),
                HValue(left));
      return left;
    });
  };
  const auto empty_trash = [&] { empty("hanako", FixedFolder::kTrash); };
  ASSERT_TRUE(RunAndKill(KillPoint::kBeforeCommit, 1, empty_trash));
  EXPECT_EQ(count_left(), kMessages);
  // A first part of 101 messages was already committed when this process died, so 250 - 101 = 149
  // remain.
  ASSERT_TRUE(RunAndKill(KillPoint::kBeforeFileSteps, 1, empty_trash));
  EXPECT_EQ(count_left(), kMessages - 101);
  // Each run continues with what the one before has left. With nth 1 nothing is gained, with nth 2
  // one commit goes through, and the loop ends with the run that finishes before reaching its nth
  // commit.
  for (int nth = 1; RunAndKill(KillPoint::kBeforeCommit, nth, empty_trash); ++nth) count_left();
  EXPECT_EQ(count_left(), 0);
}

// Wherever it dies, the next request of anybody finishes what it has promised.
TEST_F(KilledProcess, TellsAllReceiversOfAMessageThatIsSentOrNobody) {
  const auto list = [&](const char* user, FixedFolder folder) {
    return site.Get(user, [&] { return ListSubjects(GetPersonalFixedFolder(folder)); });
  };
  const auto count_files = [&] { return site.ListFiles("xn5/file/Cabinet").size(); };
  Send("taro", {hanako, jiro}, "Subject=0", "plan.txt");
  size_t sent = 1;
  bool was_killed = true;
  // The last round is the first Send that makes fewer than nth file changes; it is not killed, and
  // its message counts as well.
  for (int nth = 1; was_killed; ++nth) {
    was_killed = RunAndKill(KillPoint::kFileChange, nth, [&] {
      Send("taro", {hanako, jiro}, "Subject=" + std::to_string(nth), "plan.txt");
    });
    site.Get("ken", [] {});
    // But for what SQLite still needs to roll back.
    EXPECT_THAT(site.ListFiles("xn5/data/transaction"), Each(HasSubstr("-mj"))) << nth;
    sent = list("taro", FixedFolder::kSent).size();
    // A message has one file for both receivers, so equal numbers rule out a file left without its
    // message or a message left without its file.
    ASSERT_EQ(count_files(), sent) << nth;
  }
  // Shows that some kills came late enough for the message to be completed afterwards; otherwise
  // just the first and the last message would be there.
  EXPECT_GT(sent, 10);
  for (const char* user : {"hanako", "jiro"}) {
    for (size_t read = 0; read < sent; read += 100) Deliver(user);
    EXPECT_THAT(list(user, FixedFolder::kInbox),
                testing::UnorderedElementsAreArray(list("taro", FixedFolder::kSent)))
        << user;
  }
  for (const std::string& file : site.ListFiles("xn5/file/Cabinet")) {
    EXPECT_EQ(site.Read("xn5/file/Cabinet/" + file), "content");
  }
}

}  // namespace
