/*
 * Checks a list of named values and an argument list built from the same value type. The named
 * list is looked up without regard to case, with the first match winning; it can keep itself
 * sorted until an item enters by another way, and it round-trips through an in-memory archive. The
 * argument list is read by index and by an iterator.
 */
#include "foundation/values/properties.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/values/vector.h"
#include "memory_archive.h"

namespace {

// Copies the names in list order, so a test can check the order and the duplicates at once.
std::vector<std::string> Names(const HProperties& properties) {
  std::vector<std::string> names;
  for (const HProperty& property : properties) names.emplace_back(property.name.View());
  return names;
}

TEST(Properties, AreFoundWithoutRegardToCaseTheFirstOneFirst) {
  HProperties properties;
  properties.Add("b")->value = 1;
  properties.Add("A")->value = 2;
  properties.Add("B")->value = 3;
  // Overwrites the first match, the stored "A", and adds nothing, so "B" keeps its place behind
  // it.
  properties.SetValue("a", "new");
  properties.SetValue("12", "by number");
  EXPECT_EQ(properties.GetValue("B"), HValue(1));
  EXPECT_EQ(properties.GetValue("A"), HValue("new"));
  EXPECT_EQ(properties.GetValue("c"), HValue());
  EXPECT_EQ(properties.GetValueByNumber(12), HValue("by number"));
  EXPECT_THAT(Names(properties), testing::ElementsAre("b", "A", "B", "12"));
}

TEST(Properties, CanStandInTheOrderOfTheirNames) {
  HProperties properties;
  properties.SetSorted(true);
  int number = 0;
  // The values count up in the order of adding: c=1, a=2, B=3, A=4, d=5. Equal names stay in that
  // order, so looking up "A" gives 2, from "a".
  for (const char* name : {"c", "a", "B", "A", "d"}) properties.Add(name)->value = ++number;
  EXPECT_THAT(Names(properties), testing::ElementsAre("a", "A", "B", "c", "d"));
  for (const auto& [name, value] : {std::pair{"A", 2}, {"b", 3}, {"C", 1}, {"D", 5}})
    EXPECT_EQ(properties.GetValue(name), HValue(value)) << name;
  for (const char* name : {"", "aa", "e"}) EXPECT_EQ(properties.Find(name), nullptr) << name;

  // An item that comes in by another way ends the order.
  properties.AddHead(HProperty{"x", 6});
  // With the order ended, "b2" goes to the end instead of between "B" and "c", and lookups still
  // find "X" at the head.
  properties.SetValue("b2", 7);
  EXPECT_THAT(Names(properties), testing::ElementsAre("x", "a", "A", "B", "c", "d", "b2"));
  EXPECT_EQ(properties.GetValue("X"), HValue(6));
}

TEST(Properties, AreStoredWithTheirCount) {
  HProperties properties;
  properties.SetValue("a", 5);
  properties.SetValue("b", HValue());
  const std::string bytes = Bytes(
      "02 00 00 00 "
      "01 00 FE FF 00 00 61 01 00 00 00 05 00 00 00 "
      "01 00 FE FF 00 00 62 00 00 00 00");
  EXPECT_EQ(Stored(properties), bytes);

  MemoryArchive archive(bytes);
  HProperties read;
  // Reading adds to what the list already holds, so "old" stays in front of the two stored items.
  read.SetValue("old", 1);
  read.Read(archive);
  EXPECT_THAT(Names(read), testing::ElementsAre("old", "a", "b"));
  EXPECT_EQ(read.GetValue("a"), HValue(5));
}

TEST(Properties, RefuseACountThatTheBytesCannotHold) {
  MemoryArchive archive(Bytes("FF FF FF 7F 01 00 FE FF 00 00 61"));
  HProperties properties;
  EXPECT_THROW(properties.Read(archive), HToolsException);
  // The refusal must leave no half-read item behind.
  EXPECT_TRUE(properties.IsEmpty());
}

TEST(Arguments, AreReadByIndexAndWalked) {
  const HArgs arguments = {1, "two", 3.0};
  EXPECT_EQ(arguments.GetAt(1), HValue("two"));
  // An index outside 0 to 2 gives an empty value instead of throwing, for GetAt as for the
  // brackets.
  EXPECT_EQ(arguments.GetAt(-1), HValue());
  EXPECT_EQ(arguments[3], HValue());
  EXPECT_TRUE(arguments.Contains(3.0));
  // The integer 3 isn't found although 3.0 is: the type counts, not just the amount.
  EXPECT_FALSE(arguments.Contains(3));

  const auto iterator = arguments.GetIterator();
  for (const HValue& expected : {HValue(1), HValue("two"), HValue(3.0)}) {
    EXPECT_TRUE(iterator->HasNext());
    EXPECT_EQ(iterator->Next(), expected);
  }
  EXPECT_FALSE(iterator->HasNext());
  EXPECT_THROW(iterator->Next(), HInvalidArgumentException);
}

}  // namespace
