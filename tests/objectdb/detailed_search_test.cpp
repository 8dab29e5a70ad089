/*
 * Judges one record, a list, a map and a query against search conditions, in a store held in
 * memory. A condition is made of a property name or number, a text and an operator number, and it
 * can refuse what it is given. The search then judges an object by a single condition, or by
 * several joined with AND or OR. A condition can be set directly, loaded from form arguments,
 * taken from a query or saved into an object and loaded again. The last test needs no store and
 * checks which typed values a draft condition answers.
 */
#include "objectdb/search/detailed_search.h"

#include <gtest/gtest.h>

#include "memory_database.h"
#include "objectdb/model/record.h"
#include "objectdb/model/value_list.h"
#include "objectdb/search/search_draft_condition.h"
#include "objectdb/trees/number_maps.h"

namespace {

class DetailedSearch : public ::testing::Test {
 protected:
  // A refused Set and a condition that isn't met both give false, so an expected false in the
  // tables can mean either. The operator comes second here but last in Set.
  bool Matches(const HValue& iid, int32_t expr, const HValue& text) {
    HDetailedSearchCondition condition;
    return condition.Set(iid, text, expr) && HDetailedSearch().JudgeCondition(object, condition);
  }

  MemoryDatabase store;
  // Allocated from the store, so it has to stay declared after it.
  HRecord* object = store.NewObject<HRecord>();
};

TEST_F(DetailedSearch, ReadsTextsByTheNameAndTheOperator) {
  int32_t noon = 0;
  // The 30 seconds matter: "12:00" must still equal this time, so a text without seconds is
  // compared by the minute.
  ASSERT_TRUE(HTimeStamp::SetDateTime(noon, HDateTime(2019, 5, 1, 12, 0, 30)));
  object->SetPropertyTimeStamp("CreateTime", noon);
  object->SetPropertyDate("Date", HDate(2019, 5, 1));
  // The leading zero shows that operator 7 compares numbers: 010 counts as 10, which is more than
  // 9 but not more than 10. As plain texts "010" would sort before "9".
  object->SetPropertyText("Count", "010");
  object->SetPropertyText("Zero", "0");
  object->SetPropertyText("Name", "Red Car");
  // A value under a number instead of a name. The rows with 7 and 8 look up one number that has a
  // value and one that has none.
  object->SetValueAt(7, "Blue");
  struct Case {
    HValue iid;
    int32_t expr;
    const char* text;
    bool matches;
  };
  // A text with a day alone is compared by the day, so noon on 2019/5/1 equals "2019/5/1". The
  // year 67555 is 2019 + 65536 and would equal the stored year if it were cut to 16 bits. Texts
  // that are no date or no number match nothing, while a missing property counts as an empty text.
  for (const auto& [iid, expr, text, matches] : std::initializer_list<Case>{
           {"CreateTime", 3, "2019/5/1 12:00", true},
           {"CreateTime", 3, "2019/5/1 12:01", false},
           {"CreateTime", 3, "2019/5/1", true},
           {"CreateTime", 4, "2019/5/2", true},
           {"CreateTime", 5, "2019/5/1 12:01", false},
           {"CreateTime", 6, "2019/5/1 12:01", true},
           {"CreateTime", 3, "yesterday", false},
           {"Date", 5, "2019/5/1", true},
           {"Date", 3, "67555/5/1", false},
           {"Date", 6, "2019/257/1", false},
           {"Count", 7, "9", true},
           {"Count", 7, "10", false},
           {"Count", 9, "10.5", true},
           {"Count", 7, "many", false},
           {"Zero", 8, "0", true},
           {"Name", 1, "red", true},
           {"Name", 2, "blue", true},
           {"Name", 3, "RED CAR", true},
           {"Name", 7, "1", false},
           {"Missing", 1, "", true},
           {"Missing", 3, "", true},
           {"Name", 11, "", false},
           {"Count", 11, "", true},
           {7, 1, "blue", true},
           {8, 2, "blue", false},
           {"", 1, "", false},
       }) {
    EXPECT_EQ(Matches(iid, expr, text), matches) << iid.GetString() << " " << expr << " " << text;
  }
  HDetailedSearchCondition condition;
  // These lie just outside the accepted operators; 1 and 11 are accepted in the table above.
  for (int32_t expr : {0, 13, -1}) EXPECT_FALSE(condition.Set("Name", "x", expr));
}

TEST_F(DetailedSearch, FindsTextInOneOfSeveralValuesButMissesItInAll) {
  HValues* values = store.NewObject<HValues>();
  object->SetObject("Colours", values);
  store.GetRoot()->SetObject("Object", object);
  // Has to run before the values are added: an empty collection doesn't contain "red", yet an
  // empty text is found in it.
  EXPECT_TRUE(Matches("Colours", 2, "red"));
  EXPECT_TRUE(Matches("Colours", 1, ""));
  values->Add("Red");
  values->Add("Blue");
  EXPECT_TRUE(Matches("Colours", 1, "red"));
  // One value with the text is enough to break "doesn't contain", although "Blue" alone would meet
  // it.
  EXPECT_FALSE(Matches("Colours", 2, "red"));
  EXPECT_TRUE(Matches("Colours", 2, "green"));
  // One equal value among several doesn't make the whole collection equal.
  EXPECT_FALSE(Matches("Colours", 3, "red"));
}

TEST_F(DetailedSearch, JudgesTheMembersOfAList) {
  auto* list = store.NewObject<HContainerList>();
  auto* map = store.NewObject<HDWordMap>();
  auto* no_members = store.NewObject<HTarget>();
  store.SetNamedObject(list, "List");
  store.SetNamedObject(map, "Map");
  // The last argument turns the judgement to the members of the container. The result of Set is
  // dropped, so a refused condition would show up just as a wrong judgement.
  const auto judge = [](HObject* container, int32_t expr, const char* text) {
    HDetailedSearchCondition condition;
    condition.Set("Colour", text, expr);
    return HDetailedSearch().JudgeCondition(container, condition, true);
  };
  // With no members, "contains" fails because it needs one member that fits, and "equals" holds
  // because no member contradicts it.
  for (HObject* container : {static_cast<HObject*>(list), static_cast<HObject*>(map)}) {
    EXPECT_FALSE(judge(container, 1, "red")) << "there is none";
    EXPECT_TRUE(judge(container, 3, "red"));
  }
  // Both containers get their own red and blue member, so one table of expectations serves for
  // both.
  for (uint32_t key : {1, 2}) {
    for (bool in_list : {true, false}) {
      HTarget* member = store.NewObject<HTarget>();
      member->SetPropertyText("Colour", key == 1 ? "Red" : "Blue");
      EXPECT_TRUE(in_list ? list->Add(member) : map->Add(key, member));
    }
  }
  // Left standing behind the red member while the judgements below walk the same list. If they
  // moved this iterator, the last check would not get the blue one.
  HIterator* page = list->GetIterator();
  page->Next();
  struct Case {
    int32_t expr;
    const char* text;
    bool matches;
  };
  // Red and Blue together fail "equals red", since one member differs, but pass "differs from
  // green". An empty text is not found in the members here, unlike in a single missing property.
  for (const auto& [expr, text, matches] : std::initializer_list<Case>{
           {1, "red", true},
           {1, "green", false},
           {2, "red", false},
           {2, "green", true},
           {3, "red", false},
           {4, "green", true},
           {1, "", false},
           {2, "", true},
       }) {
    EXPECT_EQ(judge(list, expr, text), matches) << expr << text;
    EXPECT_EQ(judge(map, expr, text), matches) << expr << text;
    // An object that holds no members is never a match, not even for the negative operators.
    EXPECT_FALSE(judge(no_members, expr, text)) << expr << text;
  }
  EXPECT_EQ(page->Next()->GetProperty("Colour"), HValue("Blue")) << "the page's own walk goes on";
}

TEST_F(DetailedSearch, CombinesTheConditionsOfASearchForm) {
  object->SetPropertyText("A", "x");
  HDetailedSearch search;
  HProperties args;
  for (const auto& [name, value] :
       {std::pair{"IID0", "A"}, {"Text0", "x"}, {"IID1", "A"}, {"Text1", "y"}}) {
    args.SetValue(name, value);
  }
  args.SetValue("Expr0", 1);
  // One incomplete condition makes the whole load fail and leaves none behind, not even the
  // complete first one. A search without conditions then matches nothing.
  EXPECT_FALSE(search.LoadFromArgs(2, args));  // the second has no operator
  EXPECT_EQ(search.GetConditionCount(), 0);
  EXPECT_FALSE(search.JudgeConditions(object));
  args.SetValue("Expr1", 1);
  EXPECT_TRUE(search.LoadFromArgs(2, args));
  // Joined with AND by default: A is "x", so the first condition holds and the second, which looks
  // for "y", does not.
  EXPECT_FALSE(search.JudgeConditions(object));
  args.SetValue("OR", 1);
  EXPECT_TRUE(search.LoadFromArgs(2, args));
  EXPECT_TRUE(search.JudgeConditions(object));
}

TEST_F(DetailedSearch, TakesItsConditionsFromAQuery) {
  HDetailedSearchQuery query;
  query.SetPropertyText("Title", "all");
  // The name is found in whatever case it is written, and an empty text leaves the property
  // without a value.
  query.SetProperty("title", "");
  EXPECT_EQ(query.GetProperty("Title"), HValue());
  auto* conditions = static_cast<HDetailedSearchConditionColl*>(query.GetObject("Conditions"));

  HDetailedSearch search;
  search.SetConditionsSource(&query);
  object->SetPropertyText("A", "x");
  // This text and item would match the record on their own, which shows below that the query takes
  // precedence.
  search.SetSearchText("x");
  search.GetSearchItems().Add("A");
  EXPECT_FALSE(search.Match(object));  // the query decides, and has no condition yet

  HDetailedSearchCondition condition;
  EXPECT_EQ(condition.CallMethod("Set", {"A", "x", 3}), HValue(1));
  // A call with too few arguments answers an empty value. The condition set by the call before
  // stays usable, as it is copied next.
  EXPECT_EQ(condition.CallMethod("Set", {"A", "x"}), HValue());
  conditions->AddCopy(condition);
  conditions->Add(object);  // no condition at all, and never met
  search.ParseSearchText();
  // The foreign object is counted too, so the search would fail if all conditions had to be met;
  // hence the change to matching any of them.
  EXPECT_EQ(search.GetConditionCount(), 2);
  search.SetMatchAll(false);
  EXPECT_TRUE(search.Match(object));
  search.SetConditionsSource(nullptr);
  // Without a source, the search text and item set earlier decide again.
  EXPECT_TRUE(search.Match(object));

  // A stored query may keep them in a map.
  HTarget* stored = store.NewObject<HTarget>();
  auto* map = store.NewObject<HDWordMap>();
  stored->SetObject("Conditions", map);
  store.GetRoot()->SetObject("Query", stored);
  HTarget* entry = store.NewObject<HTarget>();
  EXPECT_TRUE(condition.Save(entry));
  EXPECT_TRUE(map->Add(1, entry));
  search.SetConditionsSource(stored);
  EXPECT_TRUE(search.Match(object));
}

TEST_F(DetailedSearch, SavesConditionsReadyForUse) {
  HDetailedSearchCondition condition;
  condition.SetPropertyText("IID", "CreateDate");
  condition.SetPropertyText("Text", "2019/5/1");
  condition.SetPropertyLong("Expr", 3);
  // Save turns the text into a date because of the property it is compared with, so the object
  // holds a typed value afterwards.
  EXPECT_EQ(condition.CallMethod("Save", {static_cast<HObject*>(object)}), HValue(1));
  EXPECT_EQ(object->GetProperty("Text"), HValue(HDate(2019, 5, 1)));
  HDetailedSearchCondition loaded;
  EXPECT_TRUE(loaded.Load(object));
  // A text that is a date already must survive being loaded and saved once more.
  EXPECT_TRUE(loaded.Save(object));
  EXPECT_EQ(object->GetProperty("Text"), HValue(HDate(2019, 5, 1)));
  // The other properties are still valid, so it is the operator alone that makes Load refuse.
  object->SetPropertyLong("Expr", 13);
  EXPECT_FALSE(loaded.Load(object));
  condition.SetPropertyText("Text", "today");
  EXPECT_FALSE(condition.Save(object));
}

TEST(SearchDraftCondition, AnswersTypedValues) {
  HDBSearchDraftCondition condition;
  // Names that are known but not set and the unknown "X" answer alike.
  for (const char* name : {"FID", "Text", "Expr", "DaySpanValue", "DaySpanExpr", "DayValue", "X"}) {
    EXPECT_EQ(condition.GetProperty(name), HValue()) << name;
  }
  condition.SetFID("12");
  condition.SetText("da.2019.5.1");
  condition.SetExpr("12");
  condition.SetDaySpanValue(3);
  // FID comes back as a number and the "da." text as a date, while the operator stays a text.
  EXPECT_EQ(condition.GetProperty("fid"), HValue(12));
  EXPECT_EQ(condition.GetProperty("Text"), HValue(HDate(2019, 5, 1)));
  EXPECT_EQ(condition.GetProperty("Expr"), HValue("12"));
  // An empty text and a span of 0 count as not set, so both answer an empty value again.
  condition.SetText("");
  condition.SetDaySpanValue(0);
  EXPECT_EQ(condition.GetProperty("Text"), HValue());
  EXPECT_EQ(condition.GetProperty("DaySpanValue"), HValue());
}

}  // namespace
