/*
 * Checks comments on a record and the simple replies to them: their order and numbers, who may
 * reply, and what the writer is told. The fixture lets taro write one comment, the other users
 * reply to it, and ReadReplies shows the outcome from taro's side.
 */
#include "dbapp/schema/reactions/record_comments.h"

#include "apps/notify/alerts/private_alerts.h"
#include "apps/notify/alerts/spool.h"
#include "library_design.h"

using namespace dbapp;
using namespace test_library;

namespace {

// Taro has written comment 7.
class RecordComments : public LibraryDesign {
 protected:
  RecordComments() {
    site_.Post("taro", [&] {
      SetFlag(Settings(), "IsValid", true);
      record_ = AddRecord(library_, {});
      comment_ = Comments().AddComment(7, "Done?", 0);
    });
  }

  HTarget& Settings() { return GetOrCreateChild<HTarget>(Root(), "RecordCommentConfig"); }
  HDBRecord& Record() { return GetRecord(Root(), record_); }
  HDBRecordComments& Comments() { return GetOrCreateRecordComments(Record()); }
  // False means that no reply was made, as for a comment that has been removed. Missing rights and
  // unknown kinds raise errors instead.
  bool Reply(const char* kind, ReplyAction action = ReplyAction::kGive) {
    return SetSimpleReply(library_, record_, comment_, kind, action);
  }
  // What taro has been told of replies.
  std::string ReadReplies() {
    return site_.Post("taro", [] {
      // Replies wait in the spool until it is read, so this must come before looking at the
      // alerts.
      ReadNotifySpool();
      HString text;
      HObject* replies = GetPrivateAlertRoot().GetObject("SimpleReply");
      for (HObject* entry :
           ListMembers<HObject>(replies ? replies->GetObject("Notifications") : nullptr)) {
        for (const char* key : {"FNUM", "Data", "Count"})
          text += entry->GetProperty(key).GetString() + " ";
      }
      return std::string(text.View());
    });
  }

  uint32_t record_ = 0, comment_ = 0;
};

TEST_F(RecordComments, TheLatestComesFirstAndARemovedOneLosesItsNumber) {
  Edit([&] {
    const uint32_t later = Comments().AddComment(3, "Yes", 7);
    EXPECT_EQ(Comments().GetObject("LatestComment")->GetProperty("Creator"), HValue("boss"));
    // The index leads from a comment's number to its object id, here from 3 to later.
    EXPECT_EQ(BuildCommentNumbers(Record(), Comments()).Seek(3)->GetOID(), later);
  });
  EXPECT_TRUE(Edit([&] { return Comments().RemoveComment(comment_); }));
  Edit([&] {
    EXPECT_EQ(GetCommentNumbers(Record())->Seek(7), nullptr);
    EXPECT_EQ(GetCommentNumbers(Record())->GetEntryCount(), 1);
    EXPECT_FALSE(Reply("ok"));
  });
}

TEST_F(RecordComments, TheWriterLearnsOfRepliesUntilTheLastIsTakenBack) {
  // Hanako replies twice but counts once, so with jiro the count is 2.
  for (const char* kind : {"good", ""}) site_.Post("hanako", [&] { Reply(kind); });
  site_.Post("jiro", [&] { Reply("ok"); });
  EXPECT_EQ(ReadReplies(), "7 Done? 2 ");
  for (const char* user : {"hanako", "jiro"})
    site_.Post(user, [&] { Reply("", ReplyAction::kWithdraw); });
  EXPECT_EQ(ReadReplies(), "");
}

TEST_F(RecordComments, RepliesNeedCommentsTheRightToWriteThemAndAKnownKind) {
  // Each step adds an obstacle that is noticed before the ones already there. The last two errors
  // come although replies are still switched off, so the settings and the right to them are
  // checked before that flag.
  Edit([&] {
    EXPECT_EQ(ErrorOf([&] { Reply("angry"); }), 10201);
    SetFlag(Settings(), "DisableSimpleReply", true);
    EXPECT_EQ(ErrorOf([&] { Reply("ok"); }), 10103);
    OpenOnlyTo(Settings(), "taro");
    EXPECT_EQ(ErrorOf([&] { Reply("ok"); }), 13736);
    Root().RemoveObject("RecordCommentConfig");
    EXPECT_EQ(ErrorOf([&] { Reply("ok"); }), 13739);
  });
}

}  // namespace
