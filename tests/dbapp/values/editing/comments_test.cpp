/*
 * Tests writing and deleting comments on a record: their numbers and times, who may do it, who can
 * be mentioned, and the files that go with them. Write and Delete each send one request as a given
 * user, and events_ then holds what that request logged and announced. GetLatestTime compares the
 * record's stored time with the library's index on each call, so both are tested together.
 */
#include "apps/comments/mentions.h"
#include "apps/files/size_limits.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/values/comments/comment_editor.h"
#include "dbapp/values/comments/comment_settings.h"
#include "record_forms.h"

using namespace dbapp;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class CommentEditing : public RecordForms {
 protected:
  CommentEditing() {
    // This is a switch: the first call turns comments on, and the same call at the end of a later
    // test turns them off again.
    Edit([&] { ToggleRecordComments(library_); });
  }

  uint32_t Write(const NewRecordComment& comment, const char* user = "taro") {
    uint32_t key = 0;
    // Comments written within the same minute could share a time, and the latest could then not be
    // told from the one before.
    site_.PassTime(60);
    Send(user, "", [&] { key = AddRecordComment(library_, record_, comment); });
    return key;
  }
  void Delete(uint32_t key, const char* user = "taro") {
    Send(user, "", [&] { DeleteRecordComment(library_, record_, key); });
  }
  HValue GetProperty(uint32_t key, const char* name) {
    return Read([&] { return Require(FindRecordComment(Root(), record_, key)).GetProperty(name); });
  }
  // The record's time, which must be its one key in the index.
  HValue GetLatestTime() {
    return Read([&] {
      const HValue time = Record(record_).GetProperty("LatestCommentTime");
      HDBIndexMap& index = GetCommentTimeIndex(Root());
      // A record without comments has an empty time and must not be in the index at all.
      EXPECT_EQ(index.GetEntryCount(), time.IsEmpty() ? 0 : 1);
      EXPECT_EQ(index.Contains(time, Record(record_).GetOID()), !time.IsEmpty());
      return time;
    });
  }

  // Members are initialised before the constructor's body runs, so the record exists before
  // comments are turned on.
  const uint32_t record_ = Add("");
};

TEST_F(CommentEditing, NumbersComeAgainOnlyWhenAllAreGoneAndTheTimeIsThatOfTheLatest) {
  const uint32_t first = Write({"one"});
  EXPECT_THAT(events_, ElementsAre("log comment 1", "notify comment"));
  const uint32_t second = Write({"two"});
  EXPECT_EQ(GetLatestTime(), GetProperty(second, "CTime"));
  Delete(second);
  EXPECT_THAT(events_, ElementsAre("notify uncomment", "log uncomment 2"));
  // The time does not just move forward: when the latest comment goes, it falls back to that of
  // the one before.
  EXPECT_EQ(GetLatestTime(), GetProperty(first, "CTime"));

  const uint32_t third = Write({"three"});
  // Number 2 was deleted, but while comment 1 exists it is not given again, so the next is 3.
  EXPECT_EQ(GetProperty(third, "Number"), 3);
  Delete(first);
  Delete(third);
  EXPECT_THAT(events_, ElementsAre("notify uncomment last", "log uncomment 3"));
  EXPECT_EQ(GetLatestTime(), HValue());

  const uint32_t again = Write({"again"});
  // With all comments gone, counting starts anew, and number 1 must lead to the new comment.
  EXPECT_EQ(Read([&] { return Require(GetCommentNumbers(Record(record_))->Seek(1)).GetOID(); }),
            again);
}

TEST_F(CommentEditing, WritingNeedsTheRightAndDeletingTheWriterOrAnEditorOfTheLibrary) {
  // Spaces, line breaks and the wide space count as no text.
  EXPECT_EQ(ErrorOf([&] { Write({" \r\n　"}); }), 10204);
  const uint32_t key = Write({"mine"});
  const uint32_t of_guest = Write({.text = "a guest's", .mentioned = {taro_}}, "");
  EXPECT_EQ(ErrorOf([&] { Delete(key, "hanako"); }), 13738);
  // Guests cannot be told apart, so a guest is not taken for the writer, even of a guest's
  // comment. Hanako is refused for taro's comment, while boss may delete it as an editor of the
  // library.
  EXPECT_EQ(ErrorOf([&] { Delete(of_guest, ""); }), 13738);
  EXPECT_EQ(ErrorOf([&] { Delete(key, "boss"); }), 0);
  // The writer could delete it, but boss already has, so it is no longer found.
  EXPECT_EQ(ErrorOf([&] { Delete(key); }), 501);
  const uint32_t of_hanako = Write({"hers"}, "hanako");

  Edit([&] {
    SetCommentAccessEntry(library_, "All", 0);
    SetCommentAccessEntry(library_, hanako_, HDBRights::kRead);
    SetCommentAccessFromRequest(library_, test_library::Form("UID=%lu", taro_));
  });
  EXPECT_EQ(ErrorOf([&] { Write({"no"}, "hanako"); }), 13736);
  // Hanako may now just read comments, yet she can still delete her own. Taro, named in the
  // request above, may write.
  EXPECT_EQ(ErrorOf([&] { Delete(of_hanako, "hanako"); }), 0);
  EXPECT_TRUE(site_.Get("hanako", [&] { return CanReadRecordComments(Root()); }));
  EXPECT_FALSE(site_.Get("jiro", [&] { return CanReadRecordComments(Root()); }));
  const uint32_t last = Write({"yes"});

  Edit([&] { ToggleRecordComments(library_); });
  EXPECT_EQ(ErrorOf([&] { Write({"off"}); }), 13739);
  // With comments turned off, not even the writer can delete his own.
  EXPECT_EQ(ErrorOf([&] { Delete(last); }), 13739);
}

TEST_F(CommentEditing, OnlyThoseWhoCouldReadItCanBeMentioned) {
  const uint32_t key = Write({.text = "look", .mentioned = {hanako_, jiro_}});
  EXPECT_THAT(events_, ElementsAre("mention 2", "log comment 1", "notify comment"));
  EXPECT_THAT(Read([&] { return GetMentionedUsers(*FindRecordComment(Root(), record_, key)); }),
              ElementsAre(hanako_, jiro_));
  Delete(key);
  // Deleting a comment also takes back its mentions, before anything else is reported.
  EXPECT_EQ(events_.front(), "withdraw mentions of 1");

  // Jiro may not read the record, and hanako no comments.
  Edit([&] {
    SetLibraryAccessEntry(library_, "All", 0);
    SetLibraryAccessEntry(library_, site_.GetGroupId("Board"), HDBRights::kRead);
    SetCommentAccessEntry(library_, "All", 0);
    SetCommentAccessFromRequest(library_, test_library::Form("UID=%lu&UID=%lu", taro_, jiro_));
  });
  // Jiro could not be mentioned either, but the unknown user 9999 is reported first and with an
  // error of its own.
  EXPECT_EQ(ErrorOf([&] { Write({.text = "look", .mentioned = {jiro_, 9999}}); }), 13984);
  Send("taro", "", [&] {
    // A mention needs both rights: jiro lacks the record and hanako the comments, so taro alone
    // would pass. Both refused users are named, not just the first.
    const NewRecordComment comment = {.text = "look", .mentioned = {jiro_, taro_, hanako_}};
    EXPECT_EQ(ErrorOf([&] { AddRecordComment(library_, record_, comment); }), 13983);
    HDWordArray refused;
    // The refused ids are put into the arguments of the running request, so they must be read
    // before it ends.
    CollectArgIDs("ErrorUID", HCGIArgs::GetInstance(), refused);
    EXPECT_THAT(Numbers(refused.begin(), refused.end()), ElementsAre(jiro_, hanako_));
  });
}

TEST_F(CommentEditing, AFileIsEnoughAndGoesWithItsComment) {
  const auto upload = [&](const std::string& bytes) {
    uint32_t key = 0;
    Send("taro", "", [&] {
      AddUpload("File", "a.txt", bytes);
      // The comment has no text; the uploaded file alone makes it valid.
      key = AddRecordComment(library_, record_, {});
    });
    return key;
  };
  const uint32_t key = upload("bytes");
  EXPECT_THAT(ListStoredFiles(), ElementsAre("bytes"));
  Delete(key);
  EXPECT_THAT(ListStoredFiles(), IsEmpty());

  const std::string draft = Format("File=%lu", UploadDraft("b.txt", "draft"));
  // With BatchEntry the draft is kept for the next comment, and without it the draft is used up.
  // The order matters: two comments get a copy each, and a third attempt fails with 10302.
  for (const std::string& form : {draft + "&BatchEntry=1", draft}) {
    Send("taro", form, [&] { AddRecordComment(library_, record_, {}); });
  }
  EXPECT_THAT(ListStoredFiles(), ElementsAre("draft", "draft"));
  Send("taro", draft,
       [&] { EXPECT_EQ(ErrorOf([&] { AddRecordComment(library_, record_, {}); }), 10302); });

  Edit([] { CabinetSetAttachedFileLimit(test_library::Form("AttachedFileLimit=1")); });
  // The limit of 1 is in kilobytes, and 1025 bytes are one too many.
  EXPECT_EQ(ErrorOf([&] { upload(std::string(1025, 'x')); }), 14906);
}

}  // namespace
