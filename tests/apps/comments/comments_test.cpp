/*
 * Tests replies, enquetes, mentions, numbered follows, draft attachments and message counts on an
 * Installation with two users. Each step runs in a request through site.Post, and a later request
 * finds what an earlier one stored, so the rows of a step table build on each other and cannot be
 * reordered. GetItem gives the tests a shared target, Form sets the arguments of the current
 * request, and ErrorOf turns an expected failure into a number to compare.
 */
#include <gmock/gmock.h>

#include "apps/comments/attach_files.h"
#include "apps/comments/enquete.h"
#include "apps/comments/follows.h"
#include "apps/comments/mentions.h"
#include "apps/comments/message_database.h"
#include "apps/comments/simple_replies.h"
#include "objectdb/model/container_list.h"
#include "objectdb/stores/sqlite_database.h"
#include "server/arguments.h"
#include "server/named_objects.h"
#include "server/system.h"
#include "server/uploads.h"
#include "support/installation.h"
#include "system/personal_logic.h"

namespace {

using testing::ElementsAre;
using Ids = std::vector<uint32_t>;

// Something that everybody answers.
HObject& GetItem() {
  // The first call creates the item and later ones find it again, also in another request, so no
  // id has to be handed from step to step.
  return *GetOrCreateObject(GetCurrentSystem().GetObject("Report"), "Item", kAnyView, "Object");
}

const HProperties& Form(std::string_view query) {
  // The arguments are one shared instance. Without clearing, a row with an empty form would still
  // carry the fields of the row before.
  HCGIArgs::GetInstance().RemoveAll();
  AddArguments(query);
  return HCGIArgs::GetInstance();
}

class Comments : public testing::Test {
 protected:
  // Must stay the first member: members are initialised in order of declaration, and both ids
  // below are asked of it.
  Installation site{ListUsers({"taro", "hanako"})};
  const uint32_t taro = site.GetUserId("taro");
  const uint32_t hanako = site.GetUserId("hanako");
};

TEST_F(Comments, OnlyTheFirstReplyOfAUserAndTheLastWithdrawalAlert) {
  // Columns: user, kind, action, expected alert, and the users left afterwards. Taro's second
  // reply adds nobody and alerts nobody. His withdrawal is silent while hanako still stands; hers
  // empties the list and alerts.
  const std::tuple<uint32_t, const char*, ReplyAction, ReplyAlert, Ids> kSteps[] = {
      {taro, "", ReplyAction::kGive, ReplyAlert::kPost, {taro}},
      {taro, "ok", ReplyAction::kGive, ReplyAlert::kNone, {taro}},
      {hanako, "sad", ReplyAction::kGive, ReplyAlert::kPost, {taro, hanako}},
      {taro, "", ReplyAction::kWithdraw, ReplyAlert::kNone, {hanako}},
      {hanako, "", ReplyAction::kWithdraw, ReplyAlert::kWithdraw, {}},
  };
  for (const auto& [user, kind, action, alert, users] : kSteps) {
    site.Post(user, [&] {
      EXPECT_EQ(StoreSimpleReply(GetItem(), kind, action), alert);
      EXPECT_EQ(GetSimpleReplyUsers(GetItem()), users);
    });
  }
}

TEST_F(Comments, AFormSaysWhetherAnItemTakesRepliesAndUnderWhichName) {
  // An empty form changes nothing on an existing item, so row three keeps what row two set. In row
  // four SimpleReplyEnable is absent, which closes the item again, but the typed name outlasts the
  // selected one.
  const std::tuple<const char*, ItemAge, int32_t, const char*> kSteps[] = {
      {"", ItemAge::kNew, 10103, "いいね！"},
      {"SimpleReplyConfig=1&SimpleReplyEnable=1&SimpleReplyNameDirect=typed", ItemAge::kExisting, 0,
       "typed"},
      {"", ItemAge::kExisting, 0, "typed"},
      {"SimpleReplyConfig=1&SimpleReplyNameSelect=chosen", ItemAge::kExisting, 10103, "typed"},
  };
  site.Post("taro", [&] {
    for (const auto& [fields, age, error, name] : kSteps) {
      ApplySimpleReplyConfig(GetItem(), Form(fields), age);
      EXPECT_EQ(ErrorOf([] { CheckSimpleReply(GetItem(), "GOOD"); }), error) << fields;
      EXPECT_EQ(GetItem().GetProperty(kSimpleReplyName).GetString(), name);
    }
    EXPECT_FALSE(IsSimpleReplyType("like"));
  });
}

TEST_F(Comments, AnEnqueteTakesEachOptionOnceUpToTheFirstGap) {
  site.Post("taro", [] {
    const auto apply = [](std::string_view fields) {
      ApplyEnqueteConfig(GetItem(), Form(fields));
      HString texts;
      HListWalk options(AsCollection(GetItem().GetObject("Enquete")->GetObject("Options")));
      while (HObject* option = options.Next())
        texts += option->GetProperty("OptionText").GetString();
      return texts;
    };
    // The second A is a duplicate and "++" is two encoded blanks; neither is stored, yet neither
    // ends the reading, as B at number 3 arrives.
    EXPECT_EQ(apply("OptionText-0=A&OptionText-1=++&OptionText-2=A&OptionText-3=B"), "AB");
    // B is stored already and C joins. Number 2 is absent, so D is not reached.
    EXPECT_EQ(apply("OptionText-0=B&OptionText-1=C&OptionText-3=D"), "ABC");
    EXPECT_EQ(apply("DeleteQuestions=1&OptionText-0=B"), "B");
  });
}

TEST_F(Comments, EachVoterStandsOnceUntilHeWithdraws) {
  const std::tuple<uint32_t, bool, Ids> kSteps[] = {
      {taro, true, {taro}},
      {hanako, true, {taro, hanako}},
      {taro, true, {taro, hanako}},
      {taro, false, {hanako}},
  };
  for (const auto& [user, voted, voters] : kSteps) {
    site.Post(user, [&] {
      SetEnqueteVoted(GetItem(), voted);
      EXPECT_EQ(ListIds(GetItem().GetObject("VoterUIDs")), voters);
    });
  }
}

TEST_F(Comments, RefusedMentionsAreNamedForTheErrorPage) {
  site.Post("taro", [&] {
    const auto only_taro = [&](uint32_t id) { return id == taro; };
    EXPECT_EQ(ErrorOf([&] { CheckMentions(Ids{hanako, 9999}, only_taro); }), 13984);
    EXPECT_EQ(ErrorOf([&] { CheckMentions(Ids{hanako, taro, hanako}, only_taro); }), 13983);
    HDWordArray refused;
    // CheckMentions leaves the refused ids in the request's arguments. Hanako was refused by both
    // calls and named twice in the second, yet appears once.
    CollectArgIDs("ErrorUID", HCGIArgs::GetInstance(), refused);
    EXPECT_THAT(refused, ElementsAre(hanako));

    WriteMentions(GetItem(), Ids{hanako, 9999, taro, hanako});
    EXPECT_THAT(GetMentionedUsers(GetItem()), ElementsAre(hanako, taro));
  });
}

TEST_F(Comments, FollowNumbersAreNeverUsedAgain) {
  site.Post("taro", [] {
    HTreeSet& follows = GetMessageFollows(GetItem());
    for (int i = 0; i < 2; ++i) follows.Add(NewObjectLike("Object", &follows));
    const auto add = []() -> HTarget& {
      return AddNumberedFollow(GetItem(), FollowThread::kEvent);
    };
    // Two follows remain after the removal, so a number taken from the present count would be 3;
    // the expected 4 shows that it is not reused.
    follows.Remove(&add());
    HTarget& fourth = add();
    EXPECT_EQ(fourth.GetProperty(kFollowNumber), HValue(4));
    EXPECT_EQ(GetFollowNumbers(GetItem(), FollowThread::kEvent).Seek(4), &fourth);
    EXPECT_EQ(fourth.GetRelation("EventFollow"), &GetItem());
  });
}

TEST_F(Comments, ADraftFileIsCopiedOrMovedToItsOwner) {
  const uint32_t draft = site.Post("taro", [] {
    AddUpload("File", "a.txt", "content");
    return HPersonalLogic::StoreUploadedFile(HMultiPart::GetInstance().Require("File").file, "",
                                             "a.txt");
  });
  const AttachFileArea area("DB/3/Comment");
  // The copy has to come first, since the move takes the draft away. The list names the draft
  // twice, but each use attaches it once, which makes two files.
  for (const DraftUse use : {DraftUse::kCopy, DraftUse::kMove}) {
    site.Post("taro", [&] { AttachDraftFilesTo(GetItem(), Ids{draft, draft}, area, use); });
  }
  EXPECT_EQ(site.ListFiles("xn5/file/DB/3/Comment").size(), 2u);
  EXPECT_EQ(site.ListFiles("xn5/file").size(), 2u);
  site.Post("hanako", [&] {
    EXPECT_EQ(ErrorOf([&] { AttachDraftFile(GetItem(), draft, area); }), 10302);
    EXPECT_EQ(GetFirstAttachFileName(GetItem()), "a.txt");
    RemoveAttachFiles(GetItem(), area);
  });
  EXPECT_THAT(site.ListFiles("xn5/file"), testing::IsEmpty());
}

TEST_F(Comments, CountingMessagesWaitsForNoBusyMember) {
  const auto add_message = [] {
    uint32_t number = 0;
    HTreeSet& messages = GetWritablePrivateMessages(number);
    messages.Add(NewObjectLike("Message", &messages));
    return number;
  };
  const uint32_t first = site.Post("taro", add_message);
  site.Post("taro", add_message);
  site.Post("taro", [&] {
    // Holds the first message's database open for writing until the callback ends, as a second
    // request would.
    HSQLiteDatabase other_request;
    const HString name = HString::Formatted("message/message%lu", first);
    ASSERT_TRUE(
        other_request.Open(GetCurrentSystem().MakeDatabasePath(name), HDatabase::kReadWrite));
    add_message();
    // Three messages have been added by now; the count is 2 because it passes over the busy
    // database instead of waiting.
    EXPECT_EQ(CountPrivateMessages(), 2);
    EXPECT_FALSE(FindCalendarRootOf(1));
  });
}

}  // namespace
