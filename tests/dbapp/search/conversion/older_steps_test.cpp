// Each step of the conversion that does work, on values written by hand.
#include "dbapp/schema/test_library.h"
#include "older_objects.h"
#include "older_site.h"

namespace older {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ConversionStep : public testing::Test {
 protected:
  ConversionStep() {
    site_.Connect(Connection::kShared);
    site_.Edit([&] {
      library_ = test_library::MakeLibrary();
      text_ = AddField(HDBFieldType::kString);
      number_ = AddField(HDBFieldType::kNumber);
      date_ = AddField(HDBFieldType::kDate);
      box_ = AddField(HDBFieldType::kBoolean);
      file_ = AddField(HDBFieldType::kFile);
    });
  }

  // Converts what `write` makes of the library in that version, and shows its root to `check`.
  void Convert(const char* version, const std::function<void(HObject&)>& write,
               const std::function<void(HObject&)>& check) {
    // The version is written both at the store and at the library, in the same request as the data
    // that belongs to it.
    site_.Edit([&] {
      GetDBStore().SetProperty("Version", version);
      write(Put(GetLibraryRoot(library_), "", {{"Version", version}}));
    });
    site_.ConvertSoundly();
    // A new request, as the conversion has put other files in the place of the old ones. The
    // checks run as boss, so IsDenied in them speaks of his rights.
    site_.Get("boss", [&] { check(GetLibraryRoot(library_)); });
  }

  uint32_t AddField(HDBFieldType type) const { return CreateLibraryField(library_, type).GetOID(); }
  HObject& Field(uint32_t id) const { return dbapp::GetField(GetLibraryRoot(library_), id); }
  static HObject& AddView(HObject& root, const std::vector<HValue>& columns) {
    HObject& view = Append(Put(root, "Views", {}, "DBViews"), {{"Name", "List"}}, "DBView");
    PutItems(view, "FIDs", columns);
    return view;
  }
  static HObject& PutFormat(HObject& view, uint32_t field, Properties properties = {}) {
    return PutEntry(Put(view, "Formats", {}, "DWordMap"), field, properties);
  }
  static HObject& Format(HObject& view, uint32_t field) {
    return *Entries(view.GetObject("Formats")).at(field);
  }
  static HObject& First(HObject& root, const char* list) {
    return *Members(Find(root, list)).at(0);
  }
  template <class... Arguments>
  static std::string Say(const char* format, const Arguments&... arguments) {
    return HString::Formatted(format, arguments...).GetText();
  }

  const Site site_;
  uint32_t library_ = 0;
  uint32_t text_ = 0;
  uint32_t number_ = 0;
  uint32_t date_ = 0;
  uint32_t box_ = 0;
  uint32_t file_ = 0;
};

TEST_F(ConversionStep, CodesOfRightsBecomeMasks) {
  const auto write = [&](HObject& root) {
    // 10, 20, 30 and 100 are codes and become 1, 3, 7 and 15, while 25 is none and stays as it is.
    PutAccess(root, "Access", {{"All", 10}}, {{901, 20}, {902, 30}, {903, 100}, {904, 25}});
    PutAccess(Field(text_), "Access", {{"User", 100}, {"Guest", 10}}, {{901, 100}});
    PutAccess(Put(root, "View", {}, "DBView"), "Access", {{"All", 100}});
    PutAccess(GetLibrary(library_), "EditAccess", {{"User", 100}});
    PutAccess(*GetLibraryFolder(library_), "Access", {{"All", 10}}, {{901, 100}});
  };
  Convert("", write, [&](HObject& root) {
    EXPECT_EQ(Show(root, "Access"), "All=1 901=3 902=7 903=15 904=25");
    // On a field 100 becomes 3 and not 15. The entry of User ends up as All, and that of Guest is
    // gone.
    EXPECT_EQ(Show(Field(text_), "Access"), "All=3 901=3");
    EXPECT_EQ(Show(First(root, "Views"), "Access"), "All=15");
    EXPECT_EQ(Show(GetLibrary(library_), "EditAccess"), "All=15");
    EXPECT_EQ(Show(*GetLibraryFolder(library_), "Access"), "All=1 901=15");
    EXPECT_EQ(GetDBStore().GetProperty("StartTime").GetType(), HValue::kTimeStamp);
  });
}

TEST_F(ConversionStep, IdsThatHadLostTheirMeaningDoNotCountAgain) {
  const auto write = [&](HObject& root) {
    const int32_t now = site_.GetTimeStamp();
    GetDBStore().SetPropertyTimeStamp("ConnectTime", now);
    // Both lists were last changed 60 seconds before ConnectTime, so the ids in them no longer
    // count as those of the present users.
    const HValue earlier = HValue::TimeStamp(now - 60);
    PutAccess(root, "Access", {{"All", 10}, {"MTime", earlier}}, {{site_.boss, 30}});
    PutItems(Put(root, "Notification", {{"AddRecord", 1}, {"MTime", earlier}}), "Addresses",
             {HValue(site_.taro).GetString(), "desk@example.org"});
  };
  Convert("", write, [&](HObject& root) {
    // He can read because of All=10, which becomes 1. Had his own entry of 30 still counted, he
    // would have the mask 7.
    EXPECT_FALSE(GetDBAccess(root)->IsDenied(HDBRights::kRead));
    EXPECT_TRUE(GetDBAccess(root)->IsDenied(HDBRights::kWrite));
    HObject& rule = First(root, "Notification/Conditions");
    EXPECT_THAT(ListValues(rule.GetObject("UIDs")), IsEmpty());
    // The plain address goes too, so the older list is dropped as a whole.
    EXPECT_THAT(ListValues(rule.GetObject("Addresses")), IsEmpty());
  });
}

TEST_F(ConversionStep, TheSingleViewAndFormViewJoinListsAndBecomeTheDefaults) {
  const auto write = [&](HObject& root) {
    // Written out of order and with an id that no field has. The fields come back in the order of
    // the library, text before date, and 900 goes to the end.
    PutItems(Put(root, "View", {}, "DBView"), "FIDs", {900, date_, text_});
    PutItems(Put(root, "FormView", {}, "DBFormView"), "FIDs", {box_, number_});
    root.SetProperty("TotalCount", "on");
  };
  Convert("", write, [&](HObject& root) {
    HObject& view = First(root, "Views");
    HObject& form_view = First(root, "FormViews");
    EXPECT_EQ(Text(view, "Name"), "標準ビュー");
    EXPECT_EQ(Show(view, "FIDs"), Say("%lu %lu 900", text_, date_));
    EXPECT_EQ(Show(&form_view),
              "CTime=1 Creator=1 MTime=1 Modifier=1 Name=標準入力ビュー RNumber=1");
    EXPECT_EQ(Show(form_view, "FIDs"), Say("%lu %lu", number_, box_));
    // The blank before VID matters, as "VID=" is also the end of "FVID=".
    EXPECT_THAT(Show(root, "Default"), AllOf(HasSubstr(Say("FVID=%lu", form_view.GetOID())),
                                             HasSubstr(Say(" VID=%lu", view.GetOID()))));
    EXPECT_FALSE(root.GetObject("View") || root.GetObject("FormView"));
    EXPECT_EQ(Text(*Find(root, "Customize"), "TotalCount"), "on");
  });
}

TEST_F(ConversionStep, FormatsOfTheDefaultViewMoveIntoTheFields) {
  const auto write = [&](HObject& root) {
    HObject& view = AddView(root, {number_, 900, date_, file_});
    // Comma and Minus are what a number's column hands to its field, so a Type there stays in the
    // view. For a date, Type is what moves, and it becomes ViewFormat.
    PutFormat(view, number_, {{"Comma", 1}, {"Minus", 2}, {"Type", "Kept"}});
    PutFormat(view, date_, {{"Type", "Short"}});
    PutFormat(view, file_, {{"Inline", 1}});
    Put(root, "", {{"VID", view.GetOID()}, {"SID", number_}, {"Rev", 1}});
  };
  Convert("3", write, [&](HObject& root) {
    EXPECT_THAT(Show(&Field(number_)), AllOf(HasSubstr("Comma=1"), HasSubstr("Minus=2")));
    EXPECT_EQ(Text(Field(date_), "ViewFormat"), "Short");
    EXPECT_EQ(Text(Field(file_), "Inline"), "1");
    HObject& view = First(root, "Views");
    EXPECT_EQ(Show(&Format(view, number_)), "Type=Kept");
    EXPECT_EQ(Show(&Format(view, date_)) + Show(&Format(view, file_)), "");
    EXPECT_THAT(Show(root, "Default"), HasSubstr(Say("Rev=1 SID=%lu", number_)));
    // The three texts are joined, so one property left at the root is enough to fail.
    EXPECT_EQ(Text(root, "VID") + Text(root, "SID") + Text(root, "Rev"), "");
  });
}

TEST_F(ConversionStep, EachSwitchOfTheNotificationBecomesARule) {
  const auto write = [&](HObject& root) {
    HObject& settings = Put(root, "Notification",
                            {{"AddRecord", 1},
                             {"ModifyRecord", 1},
                             {"DeleteRecord", 1},
                             {"URL", 1},
                             {"Record", 1},
                             {"Footer", "Bye"}});
    // The first text is a plain number and so the id of a user, which ends in UIDs as the number
    // 12. The second only begins with digits and stays an address.
    PutItems(settings, "Addresses", {"12", "12@example.org"});
    PutItems(settings, "FIDs", {date_});
  };
  Convert("3", write, [&](HObject& root) {
    std::vector<std::string> rules;
    for (HObject* rule : Members(Find(root, "Notification/Conditions"))) {
      // Record is on for all switches, but the rule for deletion must come without it, so the mark
      // shows in two of the three.
      rules.push_back(Text(*rule, "Type") + Text(*rule, "Name") +
                      (HasFlag(*rule, "Record") ? " with record" : ""));
      EXPECT_THAT(Show(rule), AllOf(HasSubstr("Footer=Bye"), HasSubstr("Subject=[Plexon] %L - %E"),
                                    HasSubstr("URL=1")));
      EXPECT_FALSE(HasFlag(*rule, "Event"));
      EXPECT_THAT(ListValues(rule->GetObject("UIDs")), ElementsAre(HValue(12)));
      EXPECT_EQ(Show(*rule, "Addresses"), "12@example.org");
      EXPECT_EQ(Show(*rule, "FIDs"), Say("%lu", date_));
    }
    EXPECT_THAT(rules, ElementsAre("1レコード追加 with record", "2レコード編集 with record",
                                   "3レコード削除"));
    EXPECT_EQ(Show(root, "Notification"), "");
    EXPECT_FALSE(Find(root, "Notification/Addresses") || Find(root, "Notification/FIDs"));
  });
}

TEST_F(ConversionStep, MenusAndAdvancedRightsGrowWithTheReleases) {
  const auto write = [&](HObject& root) {
    PutItems(Put(root, "Customize", {{"Advanced", "on"}, {"Memo", "on"}}), "Menus", {"delete"});
    PutAccess(root, "AdvancedAccess", {{"Guest", 15}}, {{site_.taro, 15}});
  };
  Convert("3", write, [&](HObject& root) {
    // Advanced is replaced by two switches, FieldLayout and LibDetail, while Memo is left alone.
    EXPECT_EQ(Show(root, "Customize"), "FieldLayout=on LibDetail=on Memo=on");
    EXPECT_EQ(Show(root, "Customize/Menus"), "delete csv replace lookup recordcopy feed");
    // 15 grows by 16 to 31, and 32 is given to everybody. The entry of Guest is dropped.
    EXPECT_EQ(Show(GetAdvancedAccess(GetLibraryRoot(library_))), Say("All=32 %lu=31", site_.taro));
    EXPECT_EQ(Show(GetDBCreateAccess()), "All=3");
  });
}

TEST_F(ConversionStep, ALibraryGoesOnlyThroughTheStepsAfterItsRelease) {
  const auto write = [&](HObject& root) {
    PutItems(Put(root, "Customize", {{"Advanced", "on"}}), "Menus", {"csv"});
    PutAccess(root, "Access", {{"All", 10}});
  };
  // Much the same data as in the test above, but the steps up to version 5 are left out: Advanced
  // stays, the code 10 is not turned into 1, and of the menu entries only feed is added.
  Convert("5", write, [&](HObject& root) {
    EXPECT_EQ(Show(root, "Customize"), "Advanced=on");
    EXPECT_EQ(Show(root, "Customize/Menus"), "csv feed");
    EXPECT_EQ(Show(root, "Access"), "All=10");
  });
}

TEST_F(ConversionStep, RulesOnAValueGetTheirOperator) {
  const auto write = [&](HObject& root) {
    HObject& rules = Put(root, "Notification/Conditions", {}, "DBNotificationConditionList");
    const auto add = [&](int32_t type, uint32_t field, const HValue& value, const char* test) {
      Append(rules, {{"Type", type}, {"FID", field}, {"Value", value}, {"Expr", test}},
             "DBNotificationCondition");
    };
    // The test comes from the field and the value. A box with 1 gives ON and loses the value, an
    // empty one gives NO, and a text gives EQ. A test that is there, like GT, is kept.
    add(8, box_, 1, "");
    add(8, box_, {}, "");
    add(8, text_, "Ink", "");
    add(8, number_, 5, "GT");
    // With no field to go by, the rule stays without a test. So does the next one, which is not of
    // type 8.
    add(8, 900, "Ink", "");
    add(9, text_, {}, "");
  };
  Convert("4", write, [&](HObject& root) {
    std::vector<std::string> tests;
    for (HObject* rule : Members(Find(root, "Notification/Conditions"))) {
      tests.push_back(Text(*rule, "Expr") + ":" + Text(*rule, "Value"));
    }
    EXPECT_THAT(tests, ElementsAre("ON:", "NO:", "EQ:Ink", "GT:5", ":Ink", ":"));
  });
}

TEST_F(ConversionStep, RedNegativesBecomeAConditionalFormatAndHeadsStopWrapping) {
  const auto write = [&](HObject& root) {
    HObject& view = AddView(root, {text_, number_, 900});
    PutItems(view, "RIs", {"CTime", "Unknown"});
    HObject& format = PutFormat(view, number_, {{"Red", 1}});
    // Background, size, bold and underline go along into the new rule, but the blue of the font
    // gives way to red.
    Put(format, "Cell", {{"BgColor", "#eeeeee"}, {"Width", 80}});
    Put(format, "Font", {{"Size", 3}, {"Color", "#0000ff"}});
    Put(format, "Style", {{"Bold", 1}, {"Underline", 1}});
    // Red on a text field makes no rule.
    PutFormat(view, text_, {{"Red", 1}});
  };
  Convert("4", write, [&](HObject& root) {
    HObject& view = First(root, "Views");
    HObject& format = Format(view, number_);
    EXPECT_THAT(
        ShowMembers(format.GetObject("Conditions")),
        ElementsAre(AllOf(
            HasSubstr("BgColor=#eeeeee Bold=1 Color=#ff0000"),
            HasSubstr(Say("Expr=LT FID=%lu Name=マイナスは赤字にする Size=3 Underline=1 Value=0",
                          number_)))));
    EXPECT_EQ(Show(&format), "");
    EXPECT_FALSE(Format(view, text_).GetObject("Conditions"));

    // Headings get NoWrap for the text and for the built-in CTime, whose format stands at the view
    // as FormatCTime. The number's heading is left without it, and the name Unknown and the id 900
    // get no format at all.
    EXPECT_EQ(Show(Format(view, text_), "FieldName"), "NoWrap=1");
    EXPECT_EQ(Show(view, "FormatCTime/FieldName"), "NoWrap=1");
    EXPECT_THAT(Show(format, "FieldName"), testing::Not(HasSubstr("NoWrap=1")));
    EXPECT_FALSE(view.GetObject("FormatUnknown") ||
                 Entries(view.GetObject("Formats")).contains(900));
  });
}

TEST_F(ConversionStep, WhatUsersHadIsForEverybodyAndWhatGuestsHadGoes) {
  const auto write = [&](HObject& root) {
    // User's 6 is joined to All's 1, which gives 7. Guest's 8 goes, and Creator and the single
    // entry are left as they are.
    PutAccess(root, "Access", {{"All", 1}, {"User", 6}, {"Guest", 8}, {"Creator", 8}}, {{901, 2}});
    // Guest is the only entry, so nothing is left of this list and it no longer counts as valid.
    PutAccess(Field(text_), "Access", {{"Guest", 3}});
    HObject& defaults = Put(root, "Default", {{"SID", 1}, {"Rev", 1}}, "DBDefault");
    // What User had wins over the general value, so SID becomes 2 and QID is added, while Rev
    // stays because User has none. Guest's VID disappears.
    Put(defaults, "User", {{"SID", 2}, {"QID", 3}});
    Put(defaults, "Guest", {{"VID", 4}});
    Put(root, "MailRecord", {}, "DBMailRecordConf");
  };
  Convert("8", write, [&](HObject& root) {
    EXPECT_EQ(Show(root, "Access"), "All=7 Creator=8 901=2");
    EXPECT_FALSE(GetDBAccess(Field(text_))->IsValid());
    EXPECT_EQ(Show(root, "Default"), "QID=3 Rev=1 SID=2");
    EXPECT_FALSE(Find(root, "Default/User") || Find(root, "Default/Guest"));
    EXPECT_TRUE(Find(root, "MailRecord/Access"));
    EXPECT_EQ(Text(root, "Plexon"), "1");
  });
}

}  // namespace
}  // namespace older
