/*
 * Tests views and what surrounds them in a library: formats, queries, scripts and defaults. The
 * fixture makes three fields and a view, and hides the date from everybody but taro. Tests change
 * the library in Edit and then ask the same question as taro and as hanako, so that a difference
 * in the answers comes from rights. Ids are carried from one request to the next, and the objects
 * are looked up again in each.
 */
#include "dbapp/schema/formats/view_format.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/forms/form_view_changes.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/schema/views/format_lookups.h"
#include "dbapp/schema/views/scripts.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/schema/views/view_changes.h"
#include "library_design.h"

using namespace dbapp;
using namespace test_library;
using Kind = HDBView::Kind;

namespace {

// Only taro reads the date.
class LibraryViews : public LibraryDesign {
 protected:
  LibraryViews() {
    Edit([&] {
      title_ = AddField("String");
      memo_ = AddField("Text");
      date_ = AddField("Date");
      OpenOnlyTo(Field(date_), "taro");
      view_ = CreateLibraryView(library_, "Sales");
    });
  }

  // Looks the view up by its id at each call, so it needs a running request and raises once the
  // view is deleted.
  HDBView& View() { return GetLibraryView(Root(), view_); }
  // The condition has a field but neither text nor operator, which is enough for tests that ask
  // about the rights to the field.
  HDBQuery& AddQueryOn(const HValue& field, int32_t group = 1) {
    HDBQuery& query = GetOrCreateLibraryQueries(library_).AddNew();
    query.AddCondition(group).SetProperty(HDBQuery::kField, field);
    return query;
  }

  uint32_t title_ = 0, memo_ = 0, date_ = 0, view_ = 0;
};

TEST_F(LibraryViews, AViewIsDeniedWithWhatItStandsOn) {
  const uint32_t form = Edit([&] {
    const uint32_t id = CreateFormView(library_, "Form");
    OpenOnlyTo(GetLibraryFormView(Root(), id), "taro");
    OpenOnlyTo(Field(title_), "taro");
    return id;
  });
  const struct {
    Kind kind;
    const char* key;
    HValue value;
    bool for_taro, for_hanako;
    int32_t error;
  } kCases[] = {
      {Kind::kForm, "FVID", "ALL", true, true, 0},
      {Kind::kForm, "FVID", form, true, false, 0},
      {Kind::kForm, "FVID", 9999, false, false, 501},
      {Kind::kCalendar, "DateFID", "CTime", true, true, 0},
      {Kind::kCalendar, "DateFID", date_, true, false, 0},
      {Kind::kCalendar, "DateFID", 9999, false, false, 501},
      {Kind::kCategory, "CategoryFID", title_, true, false, 0},
      {Kind::kCategory, "CategoryFID", {}, false, false, 13755},
      {Kind::kCategory, "CategoryFID", 9999, false, false, 13755},
      {Kind::kCategory, "CategoryFID", memo_, false, false, 13756},
      {Kind::kCategory, "CategoryFID", "CTime", false, false, 13756},
  };
  // All rows use the same view, so the keys of earlier rows stay set and the kind decides which of
  // them counts. The error is the one taro gets: a closed part makes hanako's view unusable, but a
  // part that is missing or of the wrong type does so for both.
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.key + (" " + std::string(test.value.GetString().View())));
    Edit([&] {
      View().SetKind(test.kind);
      View().SetProperty(test.key, test.value);
    });
    const auto is_enabled = [&] { return HasFlag(View(), "EnableAccess"); };
    const auto raise = [&] { IsViewUsable(library_, view_, OnMissingPart::kRaise); };
    EXPECT_EQ(site_.Get("taro", is_enabled), test.for_taro);
    EXPECT_EQ(site_.Get("hanako", is_enabled), test.for_hanako);
    EXPECT_EQ(ErrorOf([&] { site_.Get("taro", raise); }), test.error);
  }

  // The view is still a category view from the last row, yet UseFVID answers with the form view
  // for taro and raises for hanako, who may not open it.
  Edit([&] { View().SetProperty("FVID", form); });
  const auto ask = [&] { return View().GetProperty("UseFVID"); };
  EXPECT_EQ(site_.Get("taro", ask), HValue(form));
  EXPECT_EQ(ErrorOf([&] { site_.Get("hanako", ask); }), 13852);
}

TEST_F(LibraryViews, ACopyHasTheColumnsFormatsRulesAndRightsUnderAFreeName) {
  const uint32_t copy = Edit([&] {
    // Takes the first free name, so the copy has to become "Sales - 2".
    CreateLibraryView(library_, "Sales - 1");
    // Of these five, the copy lists title_ once in spite of its two entries and does not list 1.5.
    // CTime becomes the date of the calendar below and is not among the columns either, which
    // leaves Creator as the only info column.
    for (const HValue& column : {HValue(title_), {title_}, {"Creator"}, {"CTime"}, {1.5}}) {
      AddViewColumnById(library_, view_, column);
    }
    View().SetKind(Kind::kCalendar);
    View().SetDateColumnName("CTime");
    View().SetStartMonth("pos");
    View().SetStartPos(2024, 7);
    SetFontFormat(GetFormatOf(View(), "CTime"), {.size = 2});
    SetFontFormat(GetFormatOf(View(), "Creator"), {.size = 3});
    GetOrCreateViewFieldConditionFormatsById(library_, view_, title_)
        .AddNew()
        .CopyFrom({.field = title_, .value = "x", .operator_name = "NE", .bold = true});
    HDBRowConditionFormat& row = GetViewRowConditionFormatsById(library_, view_).AddNew();
    SetStyleFormat(row, {.italic = 1});
    row.CreateQuery().AddCondition(2).SetProperty(HDBQuery::kField, memo_);
    OpenOnlyTo(View(), "taro");
    return CopyLibraryViewById(library_, view_);
  });
  // With the original gone, what is read below must belong to the copy itself and cannot be shared
  // with it.
  Edit([&] { DeleteLibraryView(library_, view_); });

  site_.Get("hanako", [&] {
    HDBView& view = GetLibraryView(Root(), copy);
    EXPECT_EQ(view.GetName(), "Sales - 2");
    EXPECT_TRUE(view.IsDenied());
    EXPECT_EQ(ListIds(&view.GetFieldColumns()), Numbers{title_});
    EXPECT_EQ(Join(&view.GetInfoColumns()), "Creator");
    EXPECT_EQ(view.GetStartPos(), HDate(2024, 7, 1));
    // The format of Creator is stored under a key spelled "FormatCreater". The lookup needs
    // exactly this spelling.
    for (const auto& [key, size] : {std::pair{"FormatCTime", 2}, {"FormatCreater", 3}}) {
      EXPECT_EQ(Require(view.GetObject(key)).GetObject("Font")->GetProperty("Size"), HValue(size));
    }
    auto* rule = Require(GetViewFieldConditionFormats(library_, copy, title_)).ListParts().at(0);
    EXPECT_EQ(rule->GetOperator(), HDBSearchOperator::kDiffers);
    EXPECT_EQ(rule->GetFieldIdValue(), HValue(title_));
    EXPECT_TRUE(rule->GetBold());
    auto* row = Require(GetViewRowConditionFormats(library_, copy)).ListParts().at(0);
    EXPECT_TRUE(HasFlag(Require(row->GetObject("Style")), "Italic"));
    EXPECT_EQ(Require(Require(row->GetQuery()).GetConditionList(2)).GetCount(), 1);
  });
}

TEST_F(LibraryViews, ColumnsNamesAndTheDefaultViewStayInStep) {
  Edit([&] {
    for (const uint32_t field : {title_, memo_, date_}) AddViewColumnById(library_, view_, field);
    // The columns go from title, memo, date to memo, date, title. Removing memo then leaves date
    // and title, and takes the format of memo along.
    MoveViewColumnToEnd(library_, view_, title_);
    View().GetOrCreateFieldFormat(Field(memo_));
    RemoveFieldFromViews(library_, memo_);
    EXPECT_EQ(ListIds(&View().GetFieldColumns()), (Numbers{date_, title_}));
    EXPECT_EQ(View().FindFieldFormat(Field(memo_)), nullptr);

    View().SetTitleFID(date_);
    // A field has one role in a view. As the date it stops being the title, which falls back to 0,
    // and leaves the columns, so only title_ remains there.
    View().SetDateFID(date_);
    EXPECT_EQ(View().GetTitleFID(), 0u);
    EXPECT_EQ(ListIds(&View().GetFieldColumns()), Numbers{title_});

    const uint32_t other = CreateLibraryView(library_, "Other");
    // A view may be given the name it already has; only the name of another view is refused.
    RenameLibraryView(library_, view_, "Sales");
    EXPECT_EQ(ErrorOf([&] { RenameLibraryView(library_, view_, "Other"); }), 13750);
    Root().SetProperty("VID", view_);
    DeleteLibraryView(library_, other);
    // Id 0 asks for the default view, which VID names. Deleting that view must empty VID, or it
    // would point to nothing.
    EXPECT_EQ(GetLibraryView(Root(), 0).GetOID(), view_);
    DeleteLibraryView(library_, view_);
    EXPECT_TRUE(Root().GetProperty("VID").IsEmpty());
  });
}

TEST_F(LibraryViews, AQueryIsDeniedForAFieldThatIsHiddenOrGone) {
  // The four queries stand for an open field, a field hidden from hanako, a field that is gone,
  // and a query that only hanako may open. The hidden and the missing field sit in groups 3 and 2,
  // so a check of the first group alone would miss them.
  const Numbers ids = Edit([&] {
    HDBQuery& closed = AddQueryOn(title_);
    OpenOnlyTo(closed, "hanako");
    return Numbers{AddQueryOn("CTime").GetOID(), AddQueryOn(date_, 3).GetOID(),
                   AddQueryOn(9999, 2).GetOID(), closed.GetOID()};
  });
  const auto tell = [&](auto test) {
    return site_.Get("hanako", [&] {
      std::string answers;
      for (const uint32_t id : ids)
        answers += test(*GetLibraryQueries(library_)->FindQuery(id)) ? 'y' : '-';
      return answers;
    });
  };
  // One letter for each query, in the order of ids. hanako is denied the hidden and the missing
  // field. The second line asks about taro while hanako is still the visitor: he may read the
  // date, but is denied the missing field and the closed query. CheckAlive fails for the missing
  // field alone, as it does not look at rights.
  EXPECT_EQ(tell([](HDBQuery& query) { return HasFlag(query, "deny"); }), "-yy-");
  EXPECT_EQ(tell([&](HDBQuery& query) { return query.IsDenied(taro_); }), "--yy");
  EXPECT_EQ(tell([](HDBQuery& query) { return HasFlag(query, "CheckAlive"); }), "yy-y");
}

TEST_F(LibraryViews, CopiedConditionsJoinTheTargetsAndItsOtherGroupsGo) {
  Edit([&] {
    HDBQuery& source = AddQueryOn(title_);
    source.SetOrFlag(1, 1);
    HDBQuery& target = AddQueryOn(memo_);
    target.AddCondition(2);
    target.SetFuzzyFlag(2, 1);
    // The condition on title_ goes behind the target's own in group 1, which makes two. The source
    // has nothing in group 2, so the target loses that group together with its fuzzy flag, and the
    // OR flag comes from the source.
    CopyQueryConditions(source, target);
    EXPECT_EQ(target.GetConditionList(1)->GetCount(), 2);
    EXPECT_EQ(target.GetConditionList(1)->GetTail()->GetProperty("FID"), HValue(title_));
    EXPECT_EQ(target.GetConditionList(2), nullptr);
    EXPECT_TRUE(HasFlag(target, "OR"));
    EXPECT_FALSE(HasFlag(target, "Fuzzy2"));
  });
}

TEST_F(LibraryViews, AScriptNeedsItsViewItsQueryAndItsSortField) {
  const auto digits = [](uint32_t id) { return HValue(id).GetString(); };
  const auto [query, hidden_query, sort] = Edit([&] {
    // Leaves everybody with reading rights to queries. Under them the script without a query,
    // "free search", is closed even to taro.
    GetOrCreateLibraryAllAccess(library_).GetOrCreateQueryAccess().ResetTo(HDBRights::kRead);
    // The sort definition orders by the hidden date. A script may name it by its id in sort_field,
    // just as it names a field or "CTime", and is then closed to hanako.
    return std::tuple{AddQueryOn(title_).GetOID(), AddQueryOn(date_).GetOID(),
                      CreateSortDefinition(library_, Form("Name=S&Count=1&FID1=%lu", date_))};
  });
  const struct {
    ScriptSettings settings;
    bool for_taro, for_hanako;
  } kCases[] = {
      {{.name = "word", .query = query, .view = view_, .sort_field = "CTime"}, true, true},
      {{.name = "free search"}, false, false},
      {{.name = "hidden query", .query = hidden_query}, true, false},
      {{.name = "hidden field", .query = query, .sort_field = digits(date_)}, true, false},
      {{.name = "hidden order", .query = query, .sort_field = digits(sort)}, true, false},
      {{.name = "no view", .query = query, .view = 9999}, false, false},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.settings.name);
    const uint32_t id = Edit([&] { return AddLibraryScript(library_, test.settings).GetOID(); });
    const auto is_open = [&] {
      return !HasFlag(*GetLibraryScripts(library_)->FindScript(id), "Deny");
    };
    EXPECT_EQ(site_.Get("taro", is_open), test.for_taro);
    EXPECT_EQ(site_.Get("hanako", is_open), test.for_hanako);
  }
  // The scripts of all cases stay in the library, so "word" is already taken.
  EXPECT_EQ(ErrorOf([&] { Edit([&] { AddLibraryScript(library_, {.name = "word"}); }); }), 13880);
}

TEST_F(LibraryViews, EverybodyGetsTheNearestDefaults) {
  const auto set = [&](const HValue& entry, const char* key) {
    HDBDefault& defaults = GetOrCreateLibraryDefault(library_);
    defaults.GetOrCreateEntry(entry.GetString());
    defaults.SetEntry(entry.GetString(), {.sort_key = key});
  };
  const auto of = [&](const char* user) {
    return site_.Get(user, [&] { return GetDefaultSortKey(library_).GetString(); });
  };
  Edit([&] { Root().SetProperty("SID", "old"); });
  EXPECT_EQ(of("taro"), "old");
  Edit([&] {
    set(site_.GetGroupId("Board"), "board");
    set(site_.GetGroupId("Sales"), "sales");
    set(boss_, "own");
    set("User", "user");
    // Setting up defaults empties the old SID of the library, but its value is not lost: the
    // visitor without a login still gets "old" below.
    EXPECT_TRUE(Root().GetProperty("SID").IsEmpty());
  });
  // An entry of one's own comes before that of a group, a group before "User", and "User" before
  // the old value, which is what remains without a login.
  for (const auto& [user, key] : {std::pair{"boss", "own"},
                                  {"taro", "sales"},
                                  {"hanako", "board"},
                                  {"jiro", "user"},
                                  {"", "old"}}) {
    EXPECT_EQ(of(user), key) << user;
  }

  // From here on the entries stored under user and group ids no longer apply, while "User" and the
  // old value still do. Writing boss's entry anew makes that one count again, but taro's group
  // entry stays out, so he gets "user".
  GiveIdsANewMeaning();
  EXPECT_EQ(of("boss"), "user");
  Edit([&] {
    GetLibraryDefault(library_)->SetEntry(HValue(boss_).GetString(), {.sort_key = "new"});
  });
  EXPECT_EQ(of("boss"), "new");
  EXPECT_EQ(of("taro"), "user");
  EXPECT_EQ(of(""), "old");
}

TEST_F(LibraryViews, ADefaultThatIsGoneOrClosedIsNone) {
  Edit([&] {
    GetOrCreateLibraryDefault(library_).SetEntry("",
                                                 {.view = view_, .query = 9999, .first_tab = "x"});
    OpenOnlyTo(View(), "taro");
    // The entry names a query that does not exist and a tab that is not known. Reading gives 0 and
    // "View" instead of an error.
    EXPECT_EQ(GetDefaultQueryID(library_), 0u);
    EXPECT_EQ(GetDefaultFirstTab(library_), "View");
  });
  EXPECT_EQ(site_.Get("taro", [&] { return GetDefaultViewID(library_); }), view_);
  EXPECT_EQ(site_.Get("hanako", [&] { return GetDefaultViewID(library_); }), 0u);
}

}  // namespace
