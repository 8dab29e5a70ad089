/*
 * Checks that sets and maps of unique numbers refuse a second entry for a number, keep the order
 * of adding until sorted, and hand out their entries through iterators.
 */
#include "objectdb/model/unique_numbers.h"

#include <gtest/gtest.h>

TEST(UniqueNumbers, ComeOnceAndInOrder) {
  HUniqueDWordArray numbers;
  EXPECT_TRUE(numbers.Add(5));
  EXPECT_TRUE(numbers.Add(3));
  EXPECT_FALSE(numbers.Add(5));
  const auto list = [&] {
    std::vector<uint32_t> found;
    for (auto it = AsVector(&numbers)->GetIterator(); it->HasNext();) {
      found.push_back(it->Next().GetDWord());
    }
    return found;
  };
  EXPECT_EQ(list(), (std::vector{5u, 3u}));
  // The argument asks for descending order: false gives 3, 5 and true gives 5, 3.
  numbers.Sort(false);
  EXPECT_EQ(list(), (std::vector{3u, 5u}));
  numbers.Sort(true);
  EXPECT_EQ(list(), (std::vector{5u, 3u}));
}

TEST(UniqueNumbers, CarryValues) {
  HUniqueDWordMap map;
  EXPECT_TRUE(map.Add(7, "seven"));
  EXPECT_TRUE(map.Add(2, "two"));
  EXPECT_FALSE(map.Add(7, "again"));
  // The map itself has no such property; its entries do, under names that ignore case.
  EXPECT_TRUE(map.GetProperty("Key").IsEmpty());
  HIterator* it = AsCollection(&map)->GetIterator();
  HObject* entry = it->Next();
  EXPECT_EQ(entry->GetProperty("key"), HValue(7));
  EXPECT_EQ(entry->GetProperty("Value"), HValue("seven"));
  EXPECT_EQ(it->Next()->GetProperty("Key"), HValue(2));
  EXPECT_FALSE(it->HasNext());
}
