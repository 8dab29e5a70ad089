// The command "Field": the inputs of a record's form, and what it tells about values.
#include <regex>

#include "dbapp/core/fields/formula.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "dbapp/values/editing/record_forms.h"
#include "server/response.h"
#include "support/phone.h"
#include "system/data_system.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

// Shown in place of a calculation whose operands, constants or operator do not fit together.
constexpr char kCheckSettings[] = "<font size=\"+1\"><b>設定を確認してください</b></font>";

// Compares the HTML of inputs as whole texts. Ids differ from field to field, so they are replaced
// by "#" before the comparison. Longer lists are first reduced to the choices or labels that
// matter.
class FieldInputs : public RecordForms {
 protected:
  // All members have defaults, so a case writes only as many as it needs, from the front.
  struct Input {
    HValue stored = {};  // in the record
    // What the form is for, such as "Add" or "Reuse". It decides between the stored value, the
    // given one and the field's default.
    const char* purpose = "";
    HValue given = {};
    // If false, an empty value is passed for the record, as on a form that belongs to none.
    bool has_record = true;
  };

  // What taro gets, with "#" for the field's id. In a request.
  std::string WriteNow(uint32_t field, HRecord* record, const char* purpose = "",
                       const HValue& given = {}) {
    // The command writes its HTML to the page and does not return it, so the capture has to begin
    // before the call.
    const OutputCapture output;
    CallCommand("Field", "ViewInputField",
                {&Field(field), record ? HValue(record) : HValue(), purpose, given});
    // Matches the id only behind name=, with or without a quote and the word Text. With id 12,
    // name="Text12" becomes name="Text#", and name="12_Hour" becomes name="#_Hour".
    const std::regex name("(name=\"?(Text)?)" + std::to_string(field));
    return std::regex_replace(output.GetText(), name, "$1#");
  }
  std::string Write(uint32_t field, const Input& input) {
    return site_.Post("taro", [&] {
      // The value goes straight into the record with no form between, so a case can store what the
      // field's options lack, such as "gone".
      HDBRecord& record = Record(test_library::AddRecord(library_, {{field, input.stored}}));
      return WriteNow(field, input.has_record ? &record : nullptr, input.purpose, input.given);
    });
  }

  // "Year=2024 Month=5 Day=" for lists, with nothing behind one that has no choice.
  static std::string ListSelected(const std::string& html) {
    // The first half finds where the list of a part begins, the second the number selected in it.
    // Group 1 is matched only by the first half, and that tells the two apart below.
    static const std::regex kPart(R"re(name="#\.(\w+)"|value="(\d+)" selected)re");
    std::string text;
    for (std::sregex_iterator part(html.begin(), html.end(), kPart), end; part != end; ++part) {
      // A list's name opens a new entry, and a selected number is put behind the last one. A list
      // for the month with 5 selected gives "Month=5", and without a choice "Month=".
      text += (*part)[1].matched ? (text.empty() ? "" : " ") + part->str(1) + "=" : part->str(2);
    }
    return text;
  }
  // The labels of a list's options, with "|" behind each.
  static std::string ListLabels(const std::string& html) {
    // A label ends at the next tag or at the end of the line.
    static const std::regex kOption("<option [^>]*>([^<\n]*)");
    std::string text;
    for (std::sregex_iterator each(html.begin(), html.end(), kOption), end; each != end; ++each) {
      text += each->str(1) + "|";
    }
    return text;
  }

  // For texts that call a field by its name.
  uint32_t MakeNamed(const char* name, const std::string& settings) {
    const std::string form = Format("%s&Name=%s", settings, name);
    return Edit([&] { return CreateField(library_, test_library::Form(form)); });
  }
  // For methods that return their answer. It has to run inside a request, as WriteNow does.
  std::string Call(const char* method, std::initializer_list<HValue> arguments) {
    return std::string(CallCommand("Field", method, arguments).GetString().View());
  }
};

TEST_F(FieldInputs, ShowTheStoredValueOfEveryType) {
  // Stored values, options and units are escaped before they go into the HTML. A browser drops a
  // line break right behind the opening textarea tag, so a text that begins with one gets two.
  const struct {
    const char* settings;
    // A stored value that the options lack is offered all the same: behind the others for radio
    // buttons and check boxes, while a select puts the stored value in front of its list. The list
    // "c,a" is compared by whole items, so "ab" stays unchecked.
    HValue stored;
    // For a time span the unit decides the boxes. 90061 seconds are 25 hours, 1 minute and 1
    // second, so "hm" shows 25 and 1 and leaves out the second.
    const char* html;
  } cases[] = {
      {"Type=String&MaxLength=8", "\"a\" <&>",
       R"(<input type=text name="#" maxlength="8" value="&quot;a&quot; &lt;&amp;&gt;">)"},
      {"Type=Text", "a\n</textarea>",
       "<textarea name=# rows=\"5\" >a\n&lt;/textarea&gt;</textarea>"},
      {"Type=Text", "\r\nb", "<textarea name=# rows=\"5\" >\n\nb</textarea>"},
      {"Type=Number&Unit=<kg>&Decimal=2", 1234.5,
       R"(<input type=text name="#" size="20" maxlength="16")"
       R"( istyle="4" inputmode="decimal" value="1234.50">&lt;kg&gt;)"},
      {"Type=Number&Unit=$&UnitPos=1",
       {},
       R"($<input type=text name="#" size="20" maxlength="15")"
       R"( istyle="4" inputmode="decimal" value="">)"},
      {"Type=URL", "http://a/", R"(<input type=text name="#" value="http://a/">)"},
      {"Type=Image", "http://a/b.png", R"(<input type=text name="#" value="http://a/b.png">)"},
      {"Type=Boolean", 1, R"(<input type=checkbox name="#" value="1" checked>)"},
      {"Type=Boolean", 0, R"(<input type=checkbox name="#" value="1">)"},
      {"Type=Radio&Options=a\nA", "A",
       "<nobr><input type=radio name=\"#\" value=\"a\">a</nobr>\n"
       "<nobr><input type=radio name=\"#\" value=\"A\" checked>A</nobr>\n"},
      {"Type=Radio&Options=a", "gone",
       "<nobr><input type=radio name=\"#\" value=\"a\">a</nobr>\n"
       "<nobr><input type=radio name=\"#\" value=\"gone\" checked>gone</nobr>\n"},
      {"Type=Select&Options=a\n<b>", "a",
       "<select name=#>\n<option value=\"a\">a</option>\n<option value=\"\">--</option>\n"
       "<option value=\"a\">a</option>\n<option value=\"&lt;b&gt;\">&lt;b&gt;</option>\n</select>"},
      {"Type=CheckBoxList&Options=a\nab\nc", "c,a",
       "<nobr><input type=checkbox name=\"#-1\" value=\"a\" checked>a</nobr>\n"
       "<nobr><input type=checkbox name=\"#-2\" value=\"ab\">ab</nobr>\n"
       "<nobr><input type=checkbox name=\"#-3\" value=\"c\" checked>c</nobr>\n"},
      {"Type=CheckBoxList&Options=a", "gone",
       "<nobr><input type=checkbox name=\"#-1\" value=\"a\">a</nobr>\n"
       "<nobr><input type=checkbox name=\"#-2\" value=\"gone\" checked>gone</nobr>\n"},
      {"Type=Date&Text=1", HDate(2024, 2, 9),
       "<input type=text name=\"Text#\" size=25 maxlength=20 value=\"2024/2/9\">\n\n"},
      {"Type=Date&Text=1", {}, "<input type=text name=\"Text#\" size=25 maxlength=20>\n\n"},
      {"Type=DateTime&Text=1&Second=1", HDateTime(2024, 2, 9, 7, 5, 3),
       "<input type=text name=\"Text#\" size=25 maxlength=20 value=\"2024/2/9 07:05:03\">\n"
       " (yyyy/mm/dd hh:mm:ss)\n\n"},
      {"Type=TimeSpan&Unit=hm", 90061,
       R"(<input type=text name="#_Hour" value="25" size="10" maxlength="6")"
       R"( istyle="4" inputmode="numeric">時間&nbsp;)"
       R"(<input type=text name="#_Minute" value="1" size="10" maxlength="8")"
       R"( istyle="4" inputmode="numeric">分&nbsp;)"},
      {"Type=TimeSpan&Unit=ds",
       {},
       R"(<input type=text name="#_Day" size="10" maxlength="5")"
       R"( istyle="4" inputmode="numeric">日&nbsp;)"
       R"(<input type=text name="#_Second" size="10" maxlength="10")"
       R"( istyle="4" inputmode="numeric">秒&nbsp;)"},
      {"Type=Numbering&Prefix=N-&Start=1", "<7>", "&lt;7&gt;"},
      {"Type=CountButton&ButtonType=Like", 3, "<span>3名[時カウントボタン]</span>"},
      {"Type=AppAddress", 999999, ""},
      {"Type=AppFile", 999999, ""},
  };
  for (const auto& [settings, stored, html] : cases) {
    EXPECT_EQ(Write(MakeField(settings), {.stored = stored}), html) << settings;
  }
  // Made without a relation behind it, the field has nothing to show and writes nothing.
  EXPECT_EQ(Write(Edit([&] { return AddField("Relation"); }), {.stored = "a"}), "");
}

TEST_F(FieldInputs, NameTheFilesOfARecord) {
  const uint32_t field = MakeField("Type=File");
  // The file is uploaded as a draft first, and the form then names the draft under "File" and the
  // field's id.
  const uint32_t number = Add(Format("File%lu=%lu", field, UploadDraft("a&b.txt", "text")));
  site_.Get("taro", [&] {
    EXPECT_EQ(WriteNow(field, &Record(number)), "a&amp;b.txt<br>");
    // Without a record there are no files to name.
    EXPECT_EQ(WriteNow(field, nullptr), "");
  });
}

TEST_F(FieldInputs, TakeTheirValueByThePurposeOfTheForm) {
  const uint32_t kept = MakeField("Type=String&Default=usual");
  const uint32_t fresh = MakeField("Type=String&Default=usual&NotReuse=1");
  // A given value goes before the stored one. "Add" and "Pre", in any case of letters, put the
  // default in place of the stored value. "Reuse" keeps the stored one, unless the field has
  // NotReuse=1: then the default wins even over a given value. Without a record, neither an empty
  // purpose nor "Reuse" fills anything in.
  const struct {
    uint32_t field;
    Input input;
    const char* shown;
  } cases[] = {
      {kept, {"old"}, "old"},
      {kept, {"old", "Other", "given"}, "given"},
      {kept, {"old", "", "given", false}, ""},
      {kept, {"old", "Add"}, "usual"},
      {kept, {"old", "pre"}, "usual"},
      {kept, {"old", "ADD", "given"}, "given"},
      {kept, {"old", "Reuse"}, "old"},
      {fresh, {"old"}, "old"},
      {fresh, {"old", "Reuse", "given"}, "usual"},
      {fresh, {"old", "Reuse", "", false}, ""},
  };
  for (const auto& [field, input, shown] : cases) {
    EXPECT_THAT(Write(field, input), EndsWith(Format(" value=\"%s\">", shown)))
        << input.purpose << " " << input.given.GetString();
  }
  // The stored 7 is not shown for a new record. Asterisks hold the place of its number, between
  // the escaped prefix and suffix.
  EXPECT_EQ(Write(MakeField("Type=Numbering&Prefix=<&Suffix=>&Start=1"), {"7", "Add"}),
            "&lt;<b>*****</b>&gt;");
  // DefaultCheckAll counts for a new record and checks both options, although nothing is stored.
  EXPECT_THAT(Write(MakeField("Type=CheckBoxList&Options=a\nb&DefaultCheckAll=1"), {"", "Add"}),
              testing::ContainsRegex("checked>a.*checked>b"));
}

TEST_F(FieldInputs, StartDatesAndTimesOfANewRecordWithNowWhereTheFieldSaysSo) {
  const HDateTime old(1960, 2, 9, 7, 5, 3);  // before the first year of the list
  // Current=1 fills in the present moment only for a new record, or on "Reuse" if NotReuse=1 drops
  // the old value. An empty date of an existing record stays empty.
  const struct {
    const char* settings;
    Input input;
    // The clock of these tests stands at 9:00 on 10 May 2024. The year 1960 is in the list only
    // because the value needs it, and seconds have a list only with Second=1.
    const char* selected;
  } cases[] = {
      {"Type=Date&Current=1", {old.date}, "Year=1960 Month=2 Day=9"},
      {"Type=Date&Current=1", {}, "Year= Month= Day="},
      {"Type=Date&Current=1", {old.date, "Reuse"}, "Year=1960 Month=2 Day=9"},
      {"Type=Date&Current=1&NotReuse=1", {old.date, "Reuse"}, "Year=2024 Month=5 Day=10"},
      {"Type=Date", {{}, "Add", old.date}, "Year=1960 Month=2 Day=9"},
      {"Type=Time", {{}, "Add", old.time}, "Hour= Minute="},
      {"Type=Time&Current=1", {{}, "Pre"}, "Hour=9 Minute=0"},
      {"Type=Time&Second=1", {old.time}, "Hour=7 Minute=5 Second=3"},
      {"Type=DateTime", {old}, "Year=1960 Month=2 Day=9 Hour=7 Minute=5"},
      {"Type=DateTime&Current=1", {old, "Add"}, "Year=2024 Month=5 Day=10 Hour=9 Minute=0"},
  };
  for (const auto& [settings, input, selected] : cases) {
    EXPECT_EQ(ListSelected(Write(MakeField(settings), input)), selected)
        << settings << " " << input.purpose;
  }
}

TEST_F(FieldInputs, GiveALinkItsOwnTextOrTheDefault) {
  const uint32_t field = MakeField("Type=URL&Alias=1&DefaultAlias=Home&NotReuse=1");
  // The link's own text comes in the same form, under the field's id with "_Alias" behind it. %22
  // is a quotation mark, which has to be escaped again in the input.
  const uint32_t number = Add(For(field, "#=http://a/&#_Alias=%22Shop%22"));
  // The box for the text stands behind the link's own input, so only the end of the HTML is
  // compared.
  const auto box = [](const char* text) {
    return EndsWith(Format("<br><input type=text name=\"#_Alias\" value=\"%s\"> ", text));
  };
  site_.Get("taro", [&] {
    EXPECT_THAT(WriteNow(field, &Record(number)), box("&quot;Shop&quot;"));
    // NotReuse=1 covers the text of the link too, so the default replaces "Shop".
    EXPECT_THAT(WriteNow(field, &Record(number), "Reuse"), box("Home"));
    EXPECT_THAT(WriteNow(field, nullptr, "Add"), box("Home"));
  });
}

TEST_F(FieldInputs, ListUsersGroupByGroupWithTheVisitorFirst) {
  const uint32_t field = MakeField(
      Format("Type=User&UID=%lu&UID=%lu&UID=%lu", site_.GetGroupId("Board"), taro_, jiro_));
  // After the empty choice comes taro as the visitor, then the group under its name with its
  // members, and behind a line the users chosen singly. Taro, also chosen singly, is not repeated
  // there.
  const std::string offered = "--|taro|--(Board)|taro|hanako|--------|jiro|";
  const struct {
    Input input;
    // What stands before the usual list. A browser selects the first option if none is marked, so
    // this is the current choice. A stored name without a user is kept, "LOGIN" means the visitor,
    // and an id without a user adds nothing.
    const char* first;
  } cases[] = {
      {{}, ""},
      {{"gone"}, "gone|"},
      {{{}, "Add", "LOGIN", false}, "taro|"},
      {{{}, "Add", jiro_, false}, "jiro|"},
      {{{}, "Add", 999999, false}, ""},
  };
  for (const auto& [input, first] : cases) {
    EXPECT_EQ(ListLabels(Write(field, input)), first + offered);
  }
  site_.Get("taro", [&] {
    // The user may be given by name or as an object. Hanako counts because her group was chosen,
    // and boss is in none of the choices.
    EXPECT_EQ(Call("ContainsUserMenu", {&Field(field), "hanako"}), "1");
    EXPECT_EQ(Call("ContainsUserMenu", {&Field(field), dbapp::FindUser(jiro_)}), "1");
    EXPECT_EQ(Call("ContainsUserMenu", {&Field(field), "boss"}), "");
  });

  // The field's settings hold ids, and these no longer lead to the users and the group chosen
  // above. Nobody is offered then, not even the visitor. Only the stored name and the empty choice
  // remain.
  GiveIdsANewMeaning();
  EXPECT_EQ(ListLabels(Write(field, {"jiro"})), "jiro|--|");
}

TEST_F(FieldInputs, OfferTheCreatorAsTheWorkerOfATask) {
  const TaskFields fields{.worker = MakeField("Type=User"),
                          .status = MakeField("Type=Select"),
                          .subject = MakeField("Type=String")};
  Edit([&] { ConfigureTask(library_, fields); });
  const uint32_t number = Add("", "jiro");
  site_.Get("taro", [&] {
    // The request supplies the word that is put in parentheses behind the creator's name.
    AddArguments("RegisterCaption=author");
    EXPECT_THAT(WriteNow(fields.worker, &Record(number)),
                EndsWith("<option value=\"jiro\">jiro(author)</option>\n</select>"));
    // A reused record becomes a new one, and its creator will not be jiro, so he is not offered.
    EXPECT_THAT(WriteNow(fields.worker, &Record(number), "Reuse"), Not(HasSubstr("jiro")));
  });
}

TEST_F(FieldInputs, ShowTheDraftOfAFormThatComesBack) {
  const uint32_t text = MakeField("Type=String&Default=usual");
  const uint32_t time = MakeField("Type=Time&Current=1");
  const uint32_t number = Add(For(text, "#=old"));
  site_.Post("taro", [&] {
    // These arguments mark the request as a form that comes back. As long as no draft exists, the
    // stored value is still shown.
    AddArguments("SSID=form&DR=1");
    EXPECT_THAT(WriteNow(text, &Record(number)), HasSubstr("\"old\""));
    // Creates the draft, so the check above has to come before. An empty draft already counts: the
    // input is empty and does not fall back to "old".
    HTarget& draft = *GetDBDataSystem().GetRequestDraft(true);
    EXPECT_THAT(WriteNow(text, &Record(number)), HasSubstr("value=\"\""));

    auto& typed = GetOrCreateChild<HRecord>(draft, "Record");
    typed.SetValueAt(text, "typed");
    typed.SetValueAt(time, HTime(7, 5));
    // What the user typed goes before the given value and the default. The next line shows the
    // same for the present time, and without a record.
    EXPECT_THAT(WriteNow(text, &Record(number), "Add", "given"), HasSubstr("\"typed\""));
    EXPECT_EQ(ListSelected(WriteNow(time, nullptr, "Add")), "Hour=7 Minute=5");
  });
}

TEST_F(FieldInputs, TellEachCarrierWhatTheKeysEnter) {
  const uint32_t text = MakeField("Type=String"), link = MakeField("Type=URL");
  // Format turns each doubled percent sign into a single one, which begins a line of script in the
  // page. The loop writes the inputs of both fields without anything between them.
  site_.WritePage("inputs", Format("%% Command.ContentType()\n"
                                   "%% for Field in DB.Databases[%lu].Inner.Fields\n"
                                   "%%   Command.Field.ViewInputField(Field)\n%% end\n",
                                   library_));
  const struct {
    // Text fields start with Japanese input and links with the alphabet. The user agent decides
    // which attributes say so, and a desktop browser gets none.
    const char *user_agent, *japanese, *alphabet;
  } cases[] = {
      {"SoftBank/1.0/910T", R"( istyle="1" mode="hiragana")", R"( istyle="3" mode="alphabet")"},
      {"DoCoMo/2.0 P903i", R"( istyle="1")", R"( istyle="3")"},
      {"Mozilla/5.0 (X11; Linux)", "", ""},
  };
  for (const auto& [user_agent, japanese, alphabet] : cases) {
    EXPECT_EQ(
        Phone(site_, user_agent).Get("p=inputs").page,
        Format(R"(<input type=text name="%lu"%s value=""><input type=text name="%lu"%s value="">)",
               text, japanese, link, alphabet));
  }
}

TEST_F(FieldInputs, DescribeCalculationsByTheNamesOfTheirFields) {
  // The angle brackets in the name show that it is escaped inside the calculation.
  const uint32_t price = MakeNamed("<Price>", "Type=Number"), tax = MakeNamed("Tax", "Type=Number");
  const uint32_t day = MakeNamed("Day", "Type=Date");
  const uint32_t work = MakeNamed("Work", "Type=TimeSpan&Unit=hm");
  const uint32_t rest = MakeNamed("Rest", "Type=TimeSpan&Unit=hm");
  // The first operand is a field, and the rest of the settings follow as they stand.
  const auto operation = [](const char* type, uint32_t first, const char* more) {
    return Format("Type=%s&CalcType=Operation&Operand1=%lu&%s", type, first, more);
  };
  // Operands are stored as ids and described by the fields' names, and constants are written out.
  // A span of one year and three days gets a 0 for the month that it lacks. With CurPattern=2 the
  // present moment comes first and the field is subtracted from it.
  const struct {
    std::string settings;
    const char* text;
  } cases[] = {
      {operation("Calc", price, "Operator=Multi&Number2=1.5"), "(&lt;Price&gt;) × (1.5)[自動計算]"},
      {Format("Type=Calc&CalcType=Sum&OFID=%lu&OFID=%lu", tax, price),
       "(Tax) ＋ (&lt;Price&gt;)[自動計算]"},
      {operation("TimeCalc", day, "Operator=Minus&Operand2=date&Const2=da.2024.2.9&Unit=d"),
       "(Day) － (2024/2/9)[時間計算]"},
      {operation("TimeCalc", day, "Operator=Plus&Operand2=datespan&ConstYear2=1&ConstDay2=3"),
       "(Day) ＋ (1年0月3日)[時間計算]"},
      {Format("Type=TimeCalc&CalcType=Sum&OFID=%lu&OFID=%lu&Unit=h", work, rest),
       "(Work) ＋ (Rest)[時間計算]"},
      {Format("Type=CurTimeCalc&CalcType=Operation&Operator=Minus&CurPattern=2&OperandItem1=%lu"
              "&Unit=d",
              day),
       "(現在日時) － (Day)[期間計算(現在日時)]"},
  };
  // Keeps the order of the cases, so that the damages below can name a calculation by its place.
  std::vector<uint32_t> fields;
  for (const auto& [settings, text] : cases) {
    fields.push_back(MakeField(settings));
    EXPECT_EQ(Write(fields.back(), {}), Format("<span>%s</span>", text));
  }

  // Each entry spoils one setting of a different calculation, so none has to be repaired. A date
  // cannot be multiplied, 5 is no date, and "Power" is no operator here. An unknown kind of
  // calculation writes nothing, while the others show the message.
  const struct {
    size_t field;
    const char* key;
    HValue value;
    const char* html;
  } damages[] = {
      {0, "Operand1", day, kCheckSettings},    {1, "CalcType", "Product", ""},
      {2, "Const2", 5, kCheckSettings},        {3, "Operator", "Power", kCheckSettings},
      {5, "Operand2", 999999, kCheckSettings},
  };
  for (const auto& [field, key, value, html] : damages) {
    // Changes the stored formula directly, behind the back of the form that made it.
    Edit([&] { dbapp::FindFormula(Field(fields[field]))->SetProperty(key, value); });
    EXPECT_EQ(Write(fields[field], {}), html) << key;
  }
  // The sum at place 4 was left whole above. Now one of its fields is no time span any more,
  // though the formula itself has not changed.
  Edit([&] { Field(rest).SetProperty("Type", "Number"); });
  EXPECT_EQ(Write(fields[4], {}), kCheckSettings);
  // A calculation that was never set up gets the same message.
  EXPECT_EQ(Write(Edit([&] { return AddField("Calc"); }), {}), kCheckSettings);
}

TEST_F(FieldInputs, FormatNumbersAndTellWhatACalculationWithTimesGives) {
  const uint32_t day = MakeField("Type=Date");
  // The present moment less the day, counted in years. Its result is therefore a span of the
  // calendar.
  const uint32_t age = MakeField(Format(
      "Type=CurTimeCalc&CalcType=Operation&Operator=Minus&CurPattern=2&OperandItem1=%lu&Unit=y",
      day));
  site_.Get("taro", [&] {
    // The value is followed by the number of decimals, the grouping by thousands and the sign for
    // negative numbers, whose name may be in any case of letters.
    EXPECT_EQ(Call("ViewNumber", {-1234.5, 1, 1, "triangle2"}), "▲1,234.5");
    EXPECT_EQ(Call("ViewNumber", {-1234, 0, "", "Parentheses"}), "(1234)");
    EXPECT_EQ(Call("ViewNumber", {1, 0, "", "", ""}), "");
    // An operand is given as the id of a field or as the name of a type. A date less a date is a
    // time span, a date with a time span added is a date again, and multiplying by a date gives no
    // type.
    EXPECT_EQ(Call("TimeCalcResultType", {library_, day, "date", "Minus"}), "TimeSpan");
    EXPECT_EQ(Call("TimeCalcResultType", {library_, day, "timespan", "Plus"}), "Date");
    EXPECT_EQ(Call("TimeCalcResultType", {library_, "timespan", day, "Multi"}), "");
    // A calculated field can be given as an object, or by library and id as on the next line, with
    // the same answer.
    EXPECT_EQ(Call("TimeCalcResultType", {&Field(age)}), "DateSpan");
    EXPECT_EQ(Call("TimeCalcResultType", {library_, age}), "DateSpan");
    EXPECT_EQ(Call("TimeCalcResultType", {library_, 999999}), "");
  });
}

}  // namespace
