/*
 * Sends forms as different users to one library and checks what the record editor stores, indexes,
 * reports and logs. A test makes its fields first, since their ids go into the forms, then adds,
 * changes or deletes records through the helpers of RecordForms and reads the result back in a
 * request of its own. Each sending starts `events_` anew, so expectations on it must follow the
 * request they are about; reading values in between leaves it alone. The bare error numbers are
 * what ErrorOf gets from a refused request, with 0 for success.
 */
#include "dbapp/schema/forms/form_view_changes.h"
#include "dbapp/values/comments/comment_editor.h"
#include "dbapp/values/comments/comment_settings.h"
#include "record_forms.h"

using namespace dbapp;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class RecordEditing : public RecordForms {
 protected:
  Numbers List(RecordOrder order) {
    return Read([&] { return test_library::ListPage(BuildRecordRowSet(library_, {order})); });
  }
  // Takes no edit lock, unlike Change, so a test can let a deletion meet the lock of another user.
  void Delete(uint32_t number, const char* user = "taro") {
    Send(user, "", [&] { Editor().DeleteRecord(number); });
  }
};

TEST_F(RecordEditing, EveryChangeIsStampedNotifiedAndLogged) {
  const uint32_t name = MakeField("Type=String");
  const uint32_t note = MakeField("Type=String");
  // For replaces nothing but "#", so the second part brings its own "&" to join both into one
  // form.
  const uint32_t record = Add(For(name, "#=a") + For(note, "&#=kept"));
  EXPECT_THAT(events_, ElementsAre("notify add 1", "log add 1"));

  // The minute sets the two stamps apart: CTime must stay 60 seconds behind the present while
  // MTime moves on.
  site_.PassTime(60);
  Change(record, For(name, "#=b"), {.fields = Numbers{name}}, "hanako");
  EXPECT_THAT(events_, ElementsAre("notify edit 1", "log edit 1"));
  EXPECT_THAT(changed_fields_, ElementsAre(name));
  EXPECT_EQ(Value(record, note), "kept");
  Read([&] {
    HDBRecord& stored = Record(record);
    EXPECT_EQ(stored.GetCreatorId(), taro_);
    EXPECT_EQ(stored.GetProperty("CTime").GetLong(), site_.GetTimeStamp() - 60);
    EXPECT_EQ(stored.GetProperty("Modifier"), "hanako");
    EXPECT_EQ(stored.GetProperty("MTime").GetLong(), site_.GetTimeStamp());
    EXPECT_EQ(Root().GetProperty("MTime").GetLong(), site_.GetTimeStamp());
  });

  // Neither the form nor the list of fields names anything here, and "b" has to survive that.
  Change(record, "", {.fields = Numbers{}});
  EXPECT_EQ(Value(record, name), "b");
  Delete(record, "jiro");
  // The notice names taro, who made the record, though hanako changed it last and jiro deletes it.
  EXPECT_THAT(events_, ElementsAre("notify delete 1 of taro", "log delete 1"));
  EXPECT_EQ(ErrorOf([&] { Delete(record); }), 501);
  // A form view that does not exist is answered with the same 501 as a record that is gone.
  EXPECT_EQ(ErrorOf([&] { Add("FVID2=999"); }), 501);
}

TEST_F(RecordEditing, AnEditNeedsTheLockAndReleasesIt) {
  const uint32_t record = Add("");
  // Does not use Change, which takes the lock itself and would hide the errors 13721 (no lock
  // held) and 13720 (held by someone else).
  const auto save = [&](const char* user) {
    return ErrorOf([&] { Send(user, "", [&] { Editor().EditRecordSimple(record); }); });
  };
  const auto lock = [&] { Send("taro", "", [&] { Record(record).AcquireEditLock(""); }); };
  EXPECT_EQ(save("taro"), 13721);
  lock();
  EXPECT_EQ(save("hanako"), 13720);
  EXPECT_EQ(ErrorOf([&] { Delete(record, "hanako"); }), 13720);
  // After an hour the lock still serves taro, who saves with it once. For others it has lapsed by
  // then, as the deletion by hanako at the end shows.
  site_.PassTime(3600);
  EXPECT_EQ(save("taro"), 0);
  EXPECT_EQ(save("taro"), 13721);
  lock();
  site_.PassTime(3600);
  EXPECT_EQ(ErrorOf([&] { Delete(record, "hanako"); }), 0);
}

TEST_F(RecordEditing, AFieldThatTheUserMayNotWriteIgnoresHisInput) {
  const uint32_t salary = MakeField("Type=Number&Default=1");
  Edit([&] { SetAccessEntry(Field(salary), "All", HDBRights::kRead); });
  Edit([&] { SetAccessEntry(Field(salary), boss_, HDBRights::kRead | HDBRights::kWrite); });
  const uint32_t record = Add(For(salary, "#=9"));
  // The 9 is dropped without an error, and the default 1 is stored in its place.
  EXPECT_EQ(Value(record, salary), 1.0);
  Change(record, For(salary, "#=2"), {}, "boss");
  Change(record, For(salary, "#=9"));
  EXPECT_EQ(Value(record, salary), 2.0);
  EXPECT_THAT(changed_fields_, IsEmpty());
}

TEST_F(RecordEditing, AValueThatMustBeUniqueIsFreeAgainOnceItHasGone) {
  const uint32_t code = MakeField("Type=String&NotDuplicate=1");
  const auto error_of_adding = [&](const char* form) {
    return ErrorOf([&] { Add(For(code, form)); });
  };
  const uint32_t a = Add(For(code, "#=a"));
  const uint32_t b = Add(For(code, "#=b"));
  EXPECT_EQ(error_of_adding("#=a"), 13952);
  EXPECT_EQ(ErrorOf([&] { Change(b, For(code, "#=a")); }), 13952);
  // Frees the two values in different ways: "a" is overwritten, "b" goes with its record. The
  // empty input must pass as well, although this record is already empty, so empty values are no
  // duplicates of each other.
  Change(a, For(code, "#="));
  Delete(b);
  for (const char* form : {"#=a", "#=b", "#="}) EXPECT_EQ(error_of_adding(form), 0) << form;
}

TEST_F(RecordEditing, IndexesFollowWhatIsNoChangeToTheUser) {
  const uint32_t part = MakeField("Type=Number&Decimal=3");
  const uint32_t sum = MakeField(For(part, "Type=Calc&Decimal=3&Sort=1&CalcType=Sum&OFID=#"));
  const uint32_t exact = MakeField("Type=Number&Decimal=3&Sort=1");
  const uint32_t order = Edit([&] {
    return CreateSortDefinition(library_,
                                test_library::Form("Name=Both&Count=2&FID1=%lu&FID2=MTime", exact));
  });
  const auto form = [&](const char* number) {
    return Format("%lu=%s&%lu=%s", part, number, exact, number);
  };
  Add(form("1.02"));
  const uint32_t record = Add(form("1.04"));
  const auto list_all = [&] {
    return std::vector{List(RecordOrder(sum)), List(RecordOrder(exact)), List(RecordOrder(order))};
  };
  std::vector<Numbers> expected = list_all();
  // With two records, one moving past the other reverses a list. The size is asserted because
  // reversed empty lists would match anything that lost its entries.
  for (Numbers& numbers : expected) {
    ASSERT_EQ(numbers.size(), 2u);
    std::ranges::reverse(numbers);
  }

  // With one decimal 1.04 reads as 1.0, so sending 1 is no change that the user could see, and
  // `exact` is not reported. Its orders must still follow, because 1 lies below 1.02 where 1.04
  // lay above it.
  Edit([&] { Field(exact).SetProperty("Decimal", 1); });
  // Gives the edit a later MTime, so the second key of "Both" changes too.
  site_.PassTime(1);
  Change(record, form("1"));
  EXPECT_THAT(changed_fields_, ElementsAre(part, sum));
  EXPECT_EQ(list_all(), expected);
  Delete(record);
  // An entry left behind under an old key would still list the deleted record.
  EXPECT_THAT(list_all(), testing::Each(ElementsAre(1)));
}

TEST_F(RecordEditing, ARecordMadeFromAnotherReusesWhatTheFormLeavesOut) {
  const uint32_t shown = MakeField("Type=String");
  const uint32_t link = MakeField("Type=URL&Alias=1");
  const uint32_t fresh = MakeField("Type=String&NotReuse=1&Default=new");
  const uint32_t files = MakeField("Type=File");
  const uint32_t button = MakeField("Type=CountButton&ButtonType=Like");
  const uint32_t view = Edit([&] {
    const uint32_t id = CreateFormView(library_, "Short");
    SetFormViewItems(library_, id, std::vector<HValue>{shown});
    return id;
  });
  // The draft is uploaded while the arguments are built, in a request that is over before the one
  // of Add begins.
  const uint32_t source =
      Add(For(shown, "#=old") + For(link, "&#=http://a/&#_Alias=Home") + For(fresh, "&#=old") +
          For(button, "&#=on") + Format("&File%lu=%lu", files, UploadDraft("a.txt", "bytes")));
  const auto add_from = [&](uint32_t number) {
    // The view shows `shown` alone, so the other four fields count as left out and have to come
    // from the source or their defaults.
    Send("taro", Format("FVID2=%lu&%lu=typed", view, shown),
         [&] { number = Editor().AddRecordFrom(number); });
    return number;
  };

  const uint32_t copy = add_from(source);
  EXPECT_EQ(Value(copy, shown), "typed");
  EXPECT_EQ(Value(copy, link), "http://a/");
  EXPECT_EQ(Hidden(copy, link), "Home");
  EXPECT_EQ(Value(copy, fresh), "new");
  EXPECT_EQ(Value(copy, files), "a.txt");
  EXPECT_EQ(Value(copy, button), HValue());
  // Equal contents twice mean that the copy got a file of its own and does not share that of the
  // source.
  EXPECT_THAT(ListStoredFiles(), ElementsAre("bytes", "bytes"));
  // A number without a record gives an ordinary new record, not an error.
  EXPECT_EQ(Value(add_from(999), link), "");
}

TEST_F(RecordEditing, ACommentComesWithAChangeAndItsFilesGoWithTheRecord) {
  const uint32_t files = MakeField("Type=File");
  Edit([&] { ToggleRecordComments(library_); });
  const uint32_t order = Edit([&] {
    return CreateSortDefinition(library_, test_library::Form("Name=Time&Count=1&FID1=MTime"));
  });
  Send("taro", Format("TUID=%lu&File%lu=%lu", hanako_, files, UploadDraft("a.txt", "value")),
       [&] { Editor().AddRecord("Please look"); });
  // The 1 after "mention" counts users, the one after "log comment" is the comment's number. The
  // comment is made first, so the notice about the record can already say "commented".
  EXPECT_THAT(events_,
              ElementsAre("mention 1", "log comment 1", "notify add 1 commented", "log add 1"));
  // The comment and the record are written in one request, which must leave a single entry in the
  // order by time.
  EXPECT_THAT(List(RecordOrder(order)), ElementsAre(1));

  // The text of this comment is empty; its uploaded file is enough to make it comment 2.
  Send("taro", Format("File=%lu", UploadDraft("b.txt", "comment")), [&] {
    Record(1).AcquireEditLock("");
    Editor().EditRecordWithComment(1, "");
  });
  EXPECT_THAT(events_, ElementsAre("log comment 2", "notify edit 1 commented", "log edit 1"));
  EXPECT_THAT(ListStoredFiles(), ElementsAre("comment", "value"));

  Delete(1);
  EXPECT_THAT(ListStoredFiles(), IsEmpty());
  EXPECT_EQ(Read([&] { return GetCommentTimeIndex(Root()).GetEntryCount(); }), 0);
}

}  // namespace
