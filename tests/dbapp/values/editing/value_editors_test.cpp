/*
 * Checks field type by field type how form input becomes a stored value, an error or a default,
 * and when an edit counts as a change. The tables for storing and refusing go through Enter, which
 * makes a field for a single input; the other tests keep their fields and send several forms to
 * the same record. Value shows the plain value, Hidden what is stored beside it, and
 * `changed_fields_` what the latest edit reported. In the tables, {} stands for no value at all,
 * which differs from an empty string.
 */
#include "apps/address/cards.h"
#include "apps/files/new_files.h"
#include "apps/files/trash.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/schema/forms/form_view_changes.h"
#include "record_forms.h"

using namespace dbapp;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class ValueEditors : public RecordForms {
 protected:
  // What a new record gets from the form, in a field that is made for it and goes again.
  HValue Enter(const std::string& settings, const char* form, int32_t& error) {
    HValue value;
    // Field, record and reading share one request, and the value is read before the field is
    // deleted. After an error the value stays empty. Nothing is recorded in `events_`, as this
    // does not use Send.
    error = ErrorOf([&] {
      site_.Post("taro", [&] {
        const uint32_t field = CreateField(library_, test_library::Form(settings + "&Name=Only"));
        AddArguments(For(field, form));
        value = Record(Editor().AddRecord()).GetValueAt(field);
        DeleteField(library_, field);
      });
    });
    return value;
  }
};

TEST_F(ValueEditors, EachTypeStoresWhatItsFormSends) {
  // Some rows need a second look. A default does not replace a 0 that was really sent. Boxes are
  // stored by their number, not in the order of the form, and "d" is dropped as no option. "Text#"
  // wins over the separate parts of a date. The span is 86400 + 7200 = 93600 seconds, its minutes
  // being ignored because the unit is days and hours. Limits include their ends, so 3 fits between
  // 3 and 3.
  const struct {
    const char* settings;
    const char* form;
    HValue stored;
  } cases[] = {
      {"Type=String", "#=12", "12"},
      {"Type=String", "", ""},
      {"Type=String", "#=<b>bold</b>&EditMode#=1", "bold"},
      {"Type=Number&Decimal=1", "#=-0.5", -0.5},
      {"Type=Number&Min=3&Max=3", "#=3", 3.0},
      {"Type=Number", "#=", {}},
      {"Type=Boolean", "#=7", 1},
      {"Type=Boolean&Default=1", "#=0", {}},
      {"Type=URL", "#=mailto:a@example.com", "mailto:a@example.com"},
      {"Type=Image&Ext=png", "#=a.png", "a.png"},
      {"Type=CheckBoxList&Options=a\nb\nc", "#-3=c&#-1=a&#-4=d", "a,c"},
      {"Type=Date", "#.Year=2024&#.Month=2&#.Day=29", HDate(2024, 2, 29)},
      {"Type=Date", "Text#=2024/3/1&#.Year=1999", HDate(2024, 3, 1)},
      {"Type=Date", "#.Year=&#.Month=&#.Day=", {}},
      {"Type=Time", "#.Hour=9&#.Minute=30&#.Second=", HTime(9, 30)},
      {"Type=Time", "Text#=tm.9.30.0", HTime(9, 30)},
      {"Type=DateTime&Second=1", "Text#=2024/3/1 9:30", HDateTime(2024, 3, 1, 9, 30)},
      {"Type=TimeSpan&Unit=dh", "#_Day=1&#_Hour=2&#_Minute=5", 93600},
      {"Type=TimeSpan&Unit=dh", "#_Day=&#_Hour=", {}},
      {"Type=AppAddress", "#=999", {}},
  };
  for (const auto& [settings, form, stored] : cases) {
    int32_t error = 0;
    EXPECT_EQ(Enter(settings, form, error), stored) << settings << ' ' << form;
    EXPECT_EQ(error, 0) << settings << ' ' << form;
  }
}

TEST_F(ValueEditors, EachTypeRefusesWhatItCannotHold) {
  // A required field can fail although something was sent: a script leaves no text, and file 999
  // does not exist. Numbers may have neither more digits than Decimal allows nor a leading zero,
  // so "0.50" and "05" fail. Dates must be complete and real; 2023 has no February 29. A span of
  // 25000 days would be 2,160,000,000 seconds, more than a signed 32-bit number holds.
  const struct {
    const char* settings;
    const char* form;
    int32_t error;
  } cases[] = {
      {"Type=String&Necessary=1", "#=", 10204},
      {"Type=Text&Necessary=1", "#=<script>x</script>&EditMode#=1", 10204},
      {"Type=Number&Necessary=1", "", 10204},
      {"Type=Number&Decimal=1", "#=0.50", 13715},
      {"Type=Number", "#=05", 13715},
      {"Type=Number&Min=1", "#=0", 13715},
      {"Type=Number&Max=1", "#=2", 13715},
      {"Type=URL", "#=javascript:go()", 13707},
      {"Type=Image&Ext=png", "#=a.exe", 13716},
      {"Type=Date&Necessary=1", "#.Year=&#.Month=&#.Day=", 10204},
      {"Type=Date", "#.Year=2024&#.Month=2&#.Day=", 10401},
      {"Type=Date", "#.Year=2023&#.Month=2&#.Day=29", 10401},
      {"Type=Date", "Text#=24/5/1", 10401},
      {"Type=DateTime", "Text#=24/5/1 9:30", 10401},
      {"Type=Time&Second=1", "#.Hour=9&#.Minute=30&#.Second=", 10404},
      {"Type=Time&Second=1", "#.Hour=9&#.Minute=30", 10404},
      {"Type=DateTime", "#.Year=2024&#.Month=2&#.Day=1", 10415},
      {"Type=TimeSpan&Unit=dh&Necessary=1", "#_Day=1", 10204},
      {"Type=TimeSpan&Unit=dh", "#_Day=-1", 13911},
      {"Type=TimeSpan&Unit=dh", "#_Day=25000", 13911},
      {"Type=File&Necessary=1", "", 10204},
      {"Type=AppFile", "#=abc", 13729},
      {"Type=AppFile&Necessary=1", "#=999", 10204},
  };
  for (const auto& [settings, form, expected] : cases) {
    int32_t error = 0;
    // The returned value does not matter here, just the error.
    Enter(settings, form, error);
    EXPECT_EQ(error, expected) << settings << ' ' << form;
  }
}

TEST_F(ValueEditors, AFieldThatIsLeftOutGetsItsDefault) {
  const uint32_t view = Edit([&] { return CreateFormView(library_, "Nothing"); });
  const std::string sales = Format("Type=User&UID=%lu", site_.GetGroupId("Sales"));
  // The dates and times are those of the site's clock, which this test does not move. LOGIN stands
  // for the user who sends the form: taro is offered by the group Sales, but not by a field that
  // offers jiro alone, which therefore stays empty.
  const std::pair<std::string, HValue> cases[] = {
      {"Type=String&Default=12", "12"},
      {"Type=Number&Default=2", 2.0},
      {"Type=Boolean&Default=1", 1},
      {"Type=Date&Current=1", HDate(2024, 5, 10)},
      {"Type=Time&Current=1", HTime(9, 0)},
      {"Type=DateTime&Current=1", HDateTime(2024, 5, 10, 9, 0)},
      {"Type=Date", {}},
      {"Type=TimeSpan&Unit=h&DefaultHour=2", 7200},
      {sales + "&Default=LOGIN", "taro"},
      {sales + Format("&Default=%lu", hanako_), "hanako"},
      {Format("Type=User&UID=%lu&Default=login", jiro_), {}},
      {"Type=URL&Default=http://a/&Alias=1&DefaultAlias=Home", "http://a/"},
  };
  Numbers fields;
  std::string form = Format("FVID2=%lu", view);
  for (const auto& [settings, standard] : cases) {
    fields.push_back(MakeField(settings));
    // Sends a 5 for each field, which must be ignored because the view does not show the field.
    form += For(fields.back(), "&#=5");
  }
  // Done after the fields exist, so that none of them is in the view.
  Edit([&] { SetFormViewItems(library_, view, {}); });

  const uint32_t record = Add(form);
  for (size_t i = 0; i < fields.size(); ++i) {
    EXPECT_EQ(Value(record, fields[i]), cases[i].second) << cases[i].first;
  }
  // The last field is the link, whose default text is kept beside its address.
  EXPECT_EQ(Hidden(record, fields.back()), "Home");
  EXPECT_THAT(events_, ElementsAre("notify add 1", "log add 1 in view"));

  GiveIdsANewMeaning();
  // Field 9 has the id of hanako as its default. Once ids have changed their meaning, it must
  // start empty and not name whoever the id would mean now.
  EXPECT_EQ(Value(Add(form), fields[9]), HValue());
}

TEST_F(ValueEditors, MarkupStaysUntilAPlainInputChangesTheText) {
  const uint32_t text = MakeField("Type=Text&RichEdit=1");
  const uint32_t record = Add(For(text, "#=<b onclick=x>a</b><br>b&EditMode#=1"));
  const HValue markup = Hidden(record, text);
  // The handler is stripped from the tag. Just the beginning is compared, so the spelling of the
  // line break is left open.
  EXPECT_THAT(std::string(markup.View()), testing::StartsWith("<b>a</b>"));

  // Both inputs decode to "a", a line break and "b", which is the plain text of the markup. The
  // plain form thus changed nothing and must not cost the user the formatting.
  for (const char* same_text : {"#=a%0Ab", "#=a%0D%0Ab"}) {
    Change(record, For(text, same_text));
    EXPECT_EQ(Hidden(record, text), markup);
    EXPECT_THAT(changed_fields_, IsEmpty());
  }
  Change(record, For(text, "#=other"));
  EXPECT_EQ(Value(record, text), "other");
  EXPECT_EQ(Hidden(record, text), HValue());

  Change(record, For(text, "#=<img src=https://a.example/plan.png>&EditMode#=1"));
  const HValue picture = Hidden(record, text);
  EXPECT_THAT(std::string(picture.View()), testing::HasSubstr("plan.png"));
  // A picture has no text, so an empty plain input equals what the user was shown and the picture
  // stays.
  Change(record, For(text, "#="));
  EXPECT_EQ(Hidden(record, text), picture);
}

TEST_F(ValueEditors, AChoiceThatIsNoOptionAnyMoreStaysUntilItsBoxIsCleared) {
  const uint32_t field = MakeField("Type=CheckBoxList&Options=a\nb\nc");
  const uint32_t number = Add(For(field, "#-1=a&#-2=b&#-3=c"));
  // Takes the option away while the record still holds it.
  Edit([&] { Require(AsVector(Field(field).GetObject(HDBField::kOptions))).Remove("b"); });
  Change(number, For(field, "#-1=a&#-2=b&#-3=c"));  // a form from before that
  EXPECT_EQ(Value(number, field), HValue("a,b,c"));
  // The lost option may even move to another box: the value follows the box numbers, so box 2 with
  // "c" comes before box 3 with "b".
  Change(number, For(field, "#-2=c&#-3=b"));
  EXPECT_EQ(Value(number, field), HValue("c,b"));
  // Box 3 is missing now, which clears "b".
  Change(number, For(field, "#-2=c"));
  EXPECT_EQ(Value(number, field), HValue("c"));
}

// Each row holds a stored value with more in it than its form shows, then an input that equals
// what is shown and one that differs. The first must leave the value whole, the second replaces
// all of it: 9:05:07 loses its seconds with the new date, and 3661 seconds become 3600 + 120 =
// 3720. The year 24 is accepted as long as it is unchanged, though a new input of it is refused.
TEST_F(ValueEditors, WhatTheFormDoesNotShowOfAValueStaysUntilTheRestChanges) {
  const struct {
    const char* settings;
    HValue stored;
    const char* untouched;
    const char* changed;
    HValue after;
  } cases[] = {
      {"Type=DateTime", HDateTime(2024, 5, 1, 9, 5, 7), "Text#=2024/5/1 9:05",
       "Text#=2024/5/2 9:05", HDateTime(2024, 5, 2, 9, 5)},
      {"Type=Date", HDate(24, 5, 1), "Text#=24/5/1", "Text#=2024/5/1", HDate(2024, 5, 1)},
      {"Type=Time", HTime(9, 5, 7), "#.Hour=9&#.Minute=5", "#.Hour=9&#.Minute=6", HTime(9, 6)},
      {"Type=TimeSpan&Unit=hm", 3661, "#_Hour=1&#_Minute=1", "#_Hour=1&#_Minute=2", 3720},
      {"Type=Number&Decimal=2", 1.23456, "#=1.23", "#=1.24", 1.24},
      {"Type=Number&Decimal=10", 123456.0, "#=123456.0000000000", "#=123456.5", 123456.5},
      {"Type=Number", -0.3, "#=0", "#=-1", -1.0},
      {"Type=String", "a\r\nb", "#=ab", "#=abc", "abc"},
  };
  for (const auto& [settings, stored, untouched, changed, after] : cases) {
    const uint32_t field = MakeField(settings);
    const uint32_t number = Edit([&] {
      // Stores the value directly, since a form could not enter some of them, such as 1.23456 with
      // two decimals.
      return test_library::AddRecord(library_, {{field, stored}});
    });
    const RecordEdit edit{.fields = Numbers{field}};
    Change(number, For(field, untouched), edit);
    EXPECT_EQ(Value(number, field), stored) << settings;
    EXPECT_THAT(changed_fields_, IsEmpty()) << settings;
    // Relies on the first edit having left the stored value as it was.
    Change(number, For(field, changed), edit);
    EXPECT_EQ(Value(number, field), after) << settings;
  }
}

TEST_F(ValueEditors, AnotherTextForALinkIsAChange) {
  const uint32_t link = MakeField("Type=URL&Alias=1");
  const uint32_t record = Add(For(link, "#=http://a/&#_Alias=Home"));
  Change(record, For(link, "#=http://a/&#_Alias=HOME"));
  // Texts that differ in upper and lower case alone count as equal.
  EXPECT_THAT(changed_fields_, IsEmpty());
  Change(record, For(link, "#=http://a/&#_Alias="));
  EXPECT_THAT(changed_fields_, ElementsAre(link));
  EXPECT_EQ(Hidden(record, link), HValue());
}

TEST_F(ValueEditors, CalculationsFollowEveryChangeAndRunningNumbersNone) {
  const uint32_t price = MakeField("Type=Number");
  // Names the same field twice, so the sum is double the price: 5 + 5 = 10. The time calculation
  // below does the same with 4 + 4 = 8.
  const uint32_t twice = MakeField(For(price, "Type=Calc&CalcType=Sum&OFID=#&OFID=#"));
  const uint32_t span = MakeField("Type=TimeSpan&Unit=s");
  const uint32_t spans = MakeField(For(span, "Type=TimeCalc&CalcType=Sum&OFID=#&OFID=#&Unit=s"));
  const uint32_t number = MakeField("Type=Numbering&Prefix=A%YY%-&ZeroSuppress=5&Start=42");
  const uint32_t record = Add(For(price, "#=3") + For(span, "&#_Second=4"));
  EXPECT_EQ(Value(record, spans), 8);

  // The 1 sent for the calculated field is ignored. It is recalculated and reported even though
  // the edit lists just the price.
  Change(record, For(price, "#=5") + For(twice, "&#=1"), {.fields = Numbers{price}});
  EXPECT_EQ(Value(record, twice), 10.0);
  EXPECT_THAT(changed_fields_, ElementsAre(price, twice));
  // Start 42, filled to five digits, after the two-digit year of the site's clock. The edit before
  // did not use up a number, so the next record gets 43.
  EXPECT_EQ(Value(record, number), "A24-00042");
  EXPECT_EQ(Hidden(Add(""), number), 43);

  // Without its calculation the field cannot be worked out, and the record is refused.
  Edit([&] { Field(twice).RemoveObject("Calc"); });
  EXPECT_EQ(ErrorOf([&] { Add(""); }), 13863);
}

TEST_F(ValueEditors, ACountButtonCountsEachUserOnce) {
  const uint32_t button = MakeField("Type=CountButton&ButtonType=Like");
  const uint32_t name = MakeField("Type=String");
  const uint32_t record = Add(For(name, "#=kept"));
  const auto press = [&](const char* user, ButtonAction action, uint32_t field) {
    Send(user, "", [&] { PressCountButton(library_, record, field, action); });
    return Value(record, button);
  };
  // The lock of jiro is an hour old when the others press. Presses need no lock and must not take
  // his away, so his edit at the end still succeeds without a new one.
  Send("jiro", "", [&] { Record(record).AcquireEditLock(""); });
  site_.PassTime(3600);
  EXPECT_EQ(press("taro", ButtonAction::kPress, button), 1);
  EXPECT_EQ(press("taro", ButtonAction::kPress, button), 1);
  EXPECT_EQ(press("hanako", ButtonAction::kPress, button), 2);
  // Releasing a button that jiro never pressed takes nothing off the count.
  EXPECT_EQ(press("jiro", ButtonAction::kRelease, button), 2);
  EXPECT_EQ(press("taro", ButtonAction::kRelease, button), 1);
  // A press on a field that is no count button does nothing: the count and the text both stay.
  EXPECT_EQ(press("taro", ButtonAction::kPress, name), 1);
  EXPECT_EQ(Value(record, name), "kept");
  Send("jiro", For(name, "#=changed"), [&] { Editor().EditRecord(record, {}); });
  EXPECT_EQ(Value(record, name), "changed");
}

TEST_F(ValueEditors, ALinkToAFileStaysUnlessItIsSentEmptyOrItsFileIsGone) {
  const uint32_t link = MakeField("Type=AppFile");
  const uint32_t file = site_.Post("taro", [] {
    AddUpload("File", "plan.txt", "plan");
    return CabinetAddUploadedFile({}, HMultiPart::GetInstance().Require("File"), 0);
  });
  const std::string form = Format("%lu=%lu", link, file);
  const uint32_t record = Add(form);
  // Leaving the field out keeps the link, while the empty input below clears it.
  Change(record, "");
  EXPECT_EQ(Value(record, link), file);
  Change(record, For(link, "#="));
  EXPECT_EQ(Value(record, link), HValue());

  site_.Post("taro", [&] { CabinetRemoveFile(file); });
  // Sends the same id as before, which now leads to no file, so the record is stored without a
  // link.
  EXPECT_EQ(Value(Add(form), link), HValue());
}

TEST_F(ValueEditors, ALinkToACompanyNamesOneOfTheAddressBook) {
  const uint32_t link = MakeField("Type=AppAddress");
  // The company has to be a real card, as an unknown number such as 999 would be stored as no
  // value.
  const uint32_t company = Edit(
      [] { return AddMember<HRecord>(dynamic_cast<HObject&>(AddressLogic::GetCards())).GetOID(); });
  EXPECT_EQ(Value(Add(Format("%lu=%lu", link, company)), link), company);
}

TEST_F(ValueEditors, FilesComeFromDraftsAndGoByTheirMarks) {
  const uint32_t files = MakeField("Type=File&Ext=txt&Necessary=1");
  const auto attach = [&](uint32_t draft) { return Format("&File%lu=%lu", files, draft); };
  const uint32_t a = UploadDraft("a.txt", "first");
  // Naming a draft twice in one form attaches it once.
  const uint32_t record = Add(attach(a) + attach(a) + attach(UploadDraft("b.txt", "second")));
  EXPECT_EQ(Value(record, files), "a.txt\r\nb.txt");
  EXPECT_THAT(ListStoredFiles(), ElementsAre("first", "second"));
  // The draft was used up by the first record, so another form cannot take it again.
  EXPECT_EQ(ErrorOf([&] { Add(attach(a)); }), 10302);

  // Looks the first file up at each call, because its id differs after every successful removal.
  // The mark has the form "<field>_Delete_<item>=1".
  const auto mark_first = [&] {
    const uint32_t item =
        Read([&] { return GetRecordFileItems(Record(record), files)->GetHead()->GetOID(); });
    return Format("%lu_Delete_%lu=1", files, item);
  };
  Change(record, mark_first());
  EXPECT_EQ(Value(record, files), "b.txt");
  // The field is required, so its last file cannot go unless another comes in the same form. After
  // both refused edits the stored file is still the old one.
  EXPECT_EQ(ErrorOf([&] { Change(record, mark_first()); }), 10204);
  EXPECT_EQ(ErrorOf([&] { Change(record, attach(UploadDraft("c.exe", "code"))); }), 13716);
  EXPECT_THAT(ListStoredFiles(), ElementsAre("second"));

  // The new file has the name of the old one, so the visible value is the same text, yet it counts
  // as a change.
  Change(record, mark_first() + attach(UploadDraft("b.txt", "third")));
  EXPECT_THAT(changed_fields_, ElementsAre(files));
  // With BatchEntry a draft outlives its use: two records are made from one, each with its own
  // stored file.
  const std::string batch = "BatchEntry=1" + attach(UploadDraft("d.txt", "shared"));
  Add(batch);
  Add(batch);
  EXPECT_THAT(ListStoredFiles(), ElementsAre("shared", "shared", "third"));
}

}  // namespace
