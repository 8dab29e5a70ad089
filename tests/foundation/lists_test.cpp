/*
 * Exercises the growing arrays and the linked lists of the value library. Arrays are reached by
 * index: writing beyond the end fills the gap, while impossible indexes throw. Lists are reached
 * by positions, which are pointers to nodes and stay usable while neighbours come and go. The
 * string lists add reading of numbers and a stable sort with a matching search for the place of a
 * new text.
 */
#include "foundation/values/lists.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/values/arrays.h"

namespace {

using testing::ElementsAre;

template <typename List>
List ListOf(std::initializer_list<const char*> texts) {
  List list;
  for (const char* text : texts) list.AddTail(text);
  return list;
}

TEST(Array, FillsTheWayToAnIndexWithEmptyElements) {
  HValueArray values;
  // Index 4 of an empty array: places 0 to 3 become empty values, and the two copies take 4 and 5.
  values.InsertAt(4, HValue("x"), 2);
  EXPECT_THAT(values,
              ElementsAre(HValue(), HValue(), HValue(), HValue(), HValue("x"), HValue("x")));
  // The argument refers to an element of the array itself, which may move its storage while
  // growing, so the value must be secured first.
  values.InsertAt(5, values[4]);
  values.RemoveAt(0, 4);
  EXPECT_THAT(values, ElementsAre(HValue("x"), HValue("x"), HValue("x")));
  // The count is cut to what is there. The second call starts right at the end and removes
  // nothing.
  values.RemoveAt(2, 10);
  values.RemoveAt(2, 10);
  values.SetAtGrow(3, 7);
  EXPECT_THAT(values, ElementsAre(HValue("x"), HValue("x"), HValue(), HValue(7)));
}

TEST(Array, RefusesPlacesThatCannotBe) {
  HStringArray texts;
  EXPECT_THROW(texts.GetAt(0), HInvalidArgumentException);
  EXPECT_THROW(texts[-1], HInvalidArgumentException);
  EXPECT_THROW(texts.SetSize(-1), HInvalidArgumentException);
  EXPECT_THROW(texts.SetAtGrow(-1, "a"), HInvalidArgumentException);
}

TEST(Array, TakesThePartsOfAText) {
  HDWordArray numbers;
  // Prefixes choose the base, so 0x1F is 31 and 010 is 8. Empty parts, "abc", "5 apples" and the
  // number too large for 32 bits are left out, and four remain.
  EXPECT_EQ(numbers.AddNumbers("10,0x1F,,abc,010,5 apples,3000000000,99999999999", ','), 4);
  EXPECT_THAT(numbers, ElementsAre(10, 31, 8, 3000000000u));
  HStringArray texts;
  EXPECT_EQ(texts.AddSplit(",a,,b c,", ','), 2);
  EXPECT_THAT(texts, ElementsAre("a", "b c"));
  HValueArray values;
  EXPECT_EQ(values.AddParsed("7;x;da.2019.5.1", ';'), 3);
  EXPECT_THAT(values, ElementsAre(HValue(7), HValue("x"), HValue(HDate(2019, 5, 1))));
}

TEST(List, KeepsPositionsWhileOthersComeAndGo) {
  HStringList list = ListOf<HStringList>({"a", "b", "c"});
  const auto b = list.Find("b");
  list.InsertBefore(b, "1");
  list.InsertAfter(b, "2");
  list.RemoveAt(list.GetHeadPosition());
  list.RemoveAt(list.GetTailPosition());
  EXPECT_EQ(list.GetAt(b), "b");
  EXPECT_THAT(list, ElementsAre("1", "b", "2"));
  EXPECT_EQ(list.GetCount(), 3);
  EXPECT_TRUE(list.IsValidPosition(b));
  // A copied list has nodes of its own, so a position of the original means nothing to it.
  EXPECT_FALSE(HStringList(list).IsValidPosition(b));
  // Without a position nothing is inserted, and null is returned.
  EXPECT_EQ(list.InsertBefore(nullptr, "x"), nullptr);
  EXPECT_EQ(list.InsertAfter(nullptr, HString("x")), nullptr);
  // The last argument is a length, so only the first character of "xyz" is taken.
  EXPECT_EQ(list.GetAt(list.InsertBefore(b, "xyz", 1)), "x");
  list.RemoveAt(b->prev);
  list.RemoveAt(list.InsertAfter(nullptr, "xyz", 1));
  EXPECT_EQ(list.GetTailPosition()->element, "2");

  // GetNext advances this variable and leaves b alone. Behind the last element GetNext throws,
  // while GetNextOrEmpty gives an empty text.
  auto position = b;
  EXPECT_EQ(list.GetNext(position), "b");
  EXPECT_EQ(list.GetNext(position), "2");
  EXPECT_THROW(list.GetNext(position), HInvalidArgumentException);
  EXPECT_EQ(list.GetNextOrEmpty(position), "");
}

TEST(List, IsReachedByIndex) {
  const HStringList list = ListOf<HStringList>({"a", "b", "c"});
  // A negative index gives the first element, but one past the end gives an empty text.
  EXPECT_EQ(list.GetAtOrEmpty(-1), "a");
  EXPECT_EQ(list.GetAtOrEmpty(2), "c");
  EXPECT_EQ(list.GetAtOrEmpty(3), "");
  EXPECT_EQ(HStringList().GetAtOrEmpty(0), "");
}

TEST(StringList, ReadsNumbersOnlyFromDigits) {
  const HStringList list = ListOf<HStringList>({"12", "-3", "", "4x", "007"});
  auto position = list.GetHeadPosition();
  // The second argument is the answer for a text that is not all digits. The sixth call is already
  // behind the end and gives it too. "007" is read as decimal.
  for (const int32_t number : {12, -1, -1, -1, 7, -1})
    EXPECT_EQ(list.GetNextNumber(position, -1), number);
}

TEST(StringList, SortsAndKeepsTheOrderOfEqualTexts) {
  struct {
    bool ascending, ignore_case;
    // Equal texts keep their order from the input "b", "A", "a", "B" even when descending, so
    // sorting down is not the reverse of sorting up.
    std::vector<const char*> sorted;
  } const kCases[] = {
      {true, true, {"A", "a", "b", "B"}},
      {true, false, {"A", "B", "a", "b"}},
      {false, true, {"b", "B", "A", "a"}},
  };
  for (const auto& [ascending, ignore_case, sorted] : kCases) {
    HStringList list = ListOf<HStringList>({"b", "A", "a", "B"});
    list.Sort(ascending, ignore_case);
    EXPECT_THAT(list, testing::ElementsAreArray(sorted));
    // A new text belongs behind its equals.
    const auto next = list.FindSortedPosition("a", ascending, ignore_case);
    // The position found is the element to insert before; null means the end of the list.
    EXPECT_EQ(next ? next->element : "", ascending ? "b" : "");
  }
}

}  // namespace
