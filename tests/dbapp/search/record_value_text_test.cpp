/*
 * Checks the plain text in which a record's values appear in a notification mail, and that it
 * depends on who will read it. Tell formats one field of a stored record through
 * HDBMailRecordValueGenerator, for a named reader or for the user whose request is running. Taro
 * adds fields and records in one request, and the numbers carry over to later requests by other
 * users. The first tests deal with the forms of values, the later ones with related records,
 * companies and files that a reader may not see.
 */
#include "dbapp/search/mail/record_value_text.h"

#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/values/shown_values.h"

namespace {

class RecordValueText : public ShownValues {
 protected:
  // To the visitor, or to the named user.
  std::string Tell(uint32_t record, uint32_t field, const char* reader = nullptr) const {
    // The user ID 0 makes the generator go by the rights of the visitor.
    return HDBMailRecordValueGenerator(Root(), reader ? site.GetUserId(reader) : 0)
        .FormatFieldValue(Record(record), Field(field))
        .GetText();
  }
};

TEST_F(RecordValueText, EachTypeHasItsPlainForm) {
  const std::string calc = "Type=Calc&CalcType=Operation&Number1=1&Operator=Plus&Number2=2";
  // Mail takes decimals and unit from the field but ignores the thousands comma and the triangle
  // for a minus: -1234.5 becomes "-1234.50円". Values out of range, such as month 13 or one second
  // past 24:00, give an empty text. 90060 seconds are 25 hours and one minute, so "25:01". Markup
  // characters stay as they are.
  const struct {
    std::string settings;
    HValue value;
    const char* text;
  } cases[] = {
      {"Type=String", "<a & b>", "<a & b>"},
      {"Type=String", {}, ""},
      {"Type=Number&Decimal=2&Unit=円&Comma=1&Minus=Triangle1", -1234.5, "-1234.50円"},
      {"Type=Number&Decimal=2&Unit=円&UnitPos=1", 1234.5, "円1234.50"},
      {"Type=Number&Unit=円&UnitPos=0", 5.0, "5円"},
      {"Type=Number&Unit=円", {}, ""},
      {calc + "&Decimal=1&Unit=m", 3.0, "3.0m"},
      {calc, {}, "設定を確認してください"},
      {"Type=Boolean", 1, "on"},
      {"Type=Date&ViewFormat=ymdjp", HDate(2024, 5, 1), "2024/5/1"},
      {"Type=Date", HDate(2024, 13, 1), ""},
      {"Type=Date", "Yesterday", "昨日"},
      {"Type=Date", "DaySpan", ""},
      {"Type=DateTime", "nextyear", "来年"},
      {"Type=DateTime&Second=1", HDateTime(2024, 5, 1, 9, 5, 7), "2024/5/1 9:05:07"},
      {"Type=Time", HTime(24, 0), "24:00"},
      {"Type=Time", HTime(24, 0, 1), ""},
      {"Type=TimeSpan&Unit=hm&ViewFormat=jp", 90060, "25:01"},
      {"Type=CountButton&ButtonType=Vote", 12, "12名"},
      {"Type=CountButton&ButtonType=Vote", {}, "0名"},
      {"Type=AppFile", "older name", "older name"},
  };
  site.Post("taro", [&] {
    for (const auto& [settings, value, text] : cases) {
      const uint32_t field = AddField(settings);
      EXPECT_EQ(Tell(AddRecord({{field, value}}), field), text) << settings;
    }
  });
}

TEST_F(RecordValueText, AnAddressComesBelowItsAliasOnlyInARecord) {
  site.Post("taro", [&] {
    const uint32_t field = AddField("Type=URL&Alias=1");
    const uint32_t record = AddRecord({{field, "http://a.example/"}});
    EXPECT_EQ(Tell(record, field), "http://a.example/");
    // The alias is kept beside the field's value, as a hidden value of the same record.
    // FormatValue gets a bare value without a record and so can only give the address.
    SetHiddenFieldValue(Record(record), field, "Shop");
    EXPECT_EQ(Tell(record, field), "Shop\nhttp://a.example/");
    EXPECT_EQ(HDBMailRecordValueGenerator(Root()).FormatValue("http://a.example/", Field(field)),
              "http://a.example/");
  });
}

TEST_F(RecordValueText, TheDistanceFromNowIsCalculated) {
  site.Post("taro", [&] {
    const uint32_t born = AddField("Type=Date");
    const uint32_t age = AddAge(born);
    EXPECT_EQ(Tell(AddRecord({{born, HDate(2022, 1, 20)}}), age), "2,3");
    // Without a starting date there is nothing to calculate from, and the text is the one that an
    // empty calculated field gives.
    EXPECT_EQ(Tell(AddRecord({}), age), "設定を確認してください");
  });
}

TEST_F(RecordValueText, AConditionTellsItsSpanOfDays) {
  site.Post("taro", [&] {
    HDBField& date = Field(AddField("Type=Date"));
    auto& condition = GetOrCreateChild<HDBNotificationCondition>(Root(), "Rule");
    condition.SetDaySpanValue(3);
    // Made before the unit is set, yet each change in the loop shows, so the generator reads the
    // condition when it formats. The condition must therefore outlive it.
    const HDBNotificationMailRecordValueGenerator generator(Root(), condition);
    // The number 3 comes from the condition. An unknown unit is told as days ahead. Without a
    // condition, "DaySpan" gives an empty text, as in the first test.
    for (auto [unit, text] : {std::pair{"DB", "3日前"}, {"YA", "3年後"}, {"?", "3日後"}}) {
      condition.SetDaySpanExpr(unit);
      EXPECT_EQ(generator.FormatValue("DaySpan", date), text);
    }
    EXPECT_EQ(generator.FormatValue("ThisWeek", date), "今週");
  });
}

TEST_F(RecordValueText, ARelatedValueIsToldOnlyToThoseWhoMayReadItsField) {
  const Relation relation =
      site.Post("taro", [&] { return AddRelation("Type=Number&Unit=円", 7.0); });
  site.Post("taro", [&] {
    // Key "A" matches the related record and "B" matches none, so the second record has nothing to
    // tell.
    AddRecord({{relation.key, "A"}});
    EXPECT_EQ(Tell(AddRecord({{relation.key, "B"}}), relation.field), "");
  });
  EXPECT_EQ(site.Get("hanako", [&] { return Tell(1, relation.field); }), "7円");
  // Hides the source field in the related library; the field in this library is left alone, and
  // still hanako is told nothing.
  site.Post("taro",
            [&] { Hide(dbapp::GetField(GetLibraryRoot(relation.library), relation.source)); });
  EXPECT_EQ(site.Get("hanako", [&] { return Tell(1, relation.field); }), "");
}

TEST_F(RecordValueText, WhatAnotherUserReadsOfARelatedRecordGoesByHisRight) {
  Relation relation;
  site.Post("taro", [&] {
    relation = AddRelation("Type=String", "Secret");
    AddRecord({{relation.key, "A"}});
  });
  // The requests run as taro throughout, so a changed answer for hanako can only come from her own
  // rights and not from the visitor's.
  const auto expect_told = [&](const char* text) {
    site.Get("taro", [&] {
      EXPECT_EQ(Tell(1, relation.field), "Secret");
      EXPECT_EQ(Tell(1, relation.field, "taro"), "Secret");
      EXPECT_EQ(Tell(1, relation.field, "hanako"), text);
    });
  };
  expect_told("Secret");
  site.Post("taro", [&] { SetLibraryAccessEntry(relation.library, "All", 0); });
  expect_told("");
}

TEST_F(RecordValueText, AClosedCompanyOrFileIsRefusedWithoutItsName) {
  uint32_t company = 0;
  uint32_t file = 0;
  site.Post("taro", [&] {
    const Items items = AddItems();
    company = AddField("Type=AppAddress");
    file = AddField("Type=AppFile");
    AddRecord({{company, items.company}, {file, items.file}});
    // Neither item exists here: that gives an empty text, unlike the refusal for an item that
    // exists but is closed to the reader.
    AddRecord({{company, 99999}, {file, items.removed_file}});
  });
  site.Get("taro", [&] {
    EXPECT_EQ(Tell(1, company), "A&B Sales");
    EXPECT_EQ(Tell(1, file), "plan.txt");
    EXPECT_EQ(Tell(2, company) + Tell(2, file), "");
  });
  // The refusal is the same whether taro's request writes for hanako or she asks herself, and it
  // does not contain the name.
  site.Get("taro", [&] {
    EXPECT_EQ(Tell(1, company, "hanako"), "※この会社情報を閲覧する権限はありません。");
    EXPECT_EQ(Tell(1, file, "hanako"), "※このファイルを閲覧する権限はありません。");
  });
  site.Get("hanako", [&] {
    EXPECT_EQ(Tell(1, company), "※この会社情報を閲覧する権限はありません。");
    EXPECT_EQ(Tell(1, file), "※このファイルを閲覧する権限はありません。");
  });
}

}  // namespace
