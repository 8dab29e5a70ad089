/*
 * Checks that the hash map keeps its entries in the order they were added, can compare keys
 * without regard to letter case, and answers an absent key in a way that depends on the method. A
 * long random run compares it with a simple model, and small tests fix the special cases.
 */
#include "foundation/values/hash_map.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

namespace {

template <typename V>
std::vector<std::string> Keys(const HHashMap<V>& map) {
  std::vector<std::string> keys;
  for (const auto& entry : map) keys.emplace_back(entry.key.View());
  return keys;
}

// Random steps on the map and on a plain list of pairs leave the same entries in the same order.
TEST(HashMap, AgreesWithAListOfPairs) {
  // The seed changes with every run and is printed when a check fails; put it here to repeat that
  // run.
  const unsigned seed = std::random_device()();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  HHashMapStringToValue map;
  std::vector<std::pair<std::string, int32_t>> model;
  for (int32_t step = 0; step < 20000; ++step) {
    // With 700 keys in 20000 steps a key comes up about 28 times, so keys are often removed and
    // added again.
    const std::string key = "k" + std::to_string(random() % 700);
    const auto found = std::ranges::find(model, key, &std::pair<std::string, int32_t>::first);
    switch (random() % 3) {
      case 0:
        ASSERT_EQ(map.RemoveKey(std::string_view(key)), found != model.end());
        if (found != model.end()) model.erase(found);
        break;
      case 1:
        map.SetAt(key.c_str(), step);
        // A new key goes to the end, while a known one keeps its place and only changes its
        // number.
        found == model.end() ? void(model.emplace_back(key, step)) : void(found->second = step);
        break;
      default: {
        HValue value;
        ASSERT_EQ(map.Lookup(std::string_view(key), value), found != model.end());
        ASSERT_EQ(value, found != model.end() ? HValue(found->second) : HValue());
      }
    }
  }
  ASSERT_EQ(map.GetCount(), static_cast<int32_t>(model.size()));
  // The original is emptied at once, so the copy must own its entries.
  const HHashMapStringToValue copy = map;
  map.RemoveAll();
  auto position = copy.GetStartPosition();
  for (const auto& [key, number] : model) {
    HString entry_key;
    HValue value;
    copy.GetNextAssoc(position, entry_key, value);
    ASSERT_EQ(entry_key, key);
    ASSERT_EQ(value, HValue(number));
  }
  EXPECT_THROW(copy.GetNextKey(position), HInvalidArgumentException);
}

TEST(HashMap, MayIgnoreTheCaseOfLetters) {
  HHashMapStringToString map;
  map["Name"] = "x";
  EXPECT_EQ(map.FindNode("name"), nullptr);
  map.SetCaseSensitive(false);
  EXPECT_EQ(map.GetValue("name"), "x");
  map["NAME"] = "y";
  map["[AME"] = "another key";
  // "NAME" reached the entry "Name", which keeps its first spelling and takes the new value.
  EXPECT_THAT(Keys(map), testing::ElementsAre("Name", "[AME"));
  EXPECT_EQ(map.GetValue("Name"), "y");
  map.SetCaseSensitive(true);
  EXPECT_EQ(map.FindNode("NAME"), nullptr);
}

TEST(HashMap, ThrowsForAKeyThatMustBeThere) {
  HHashMapStringToPtr map;
  map[""] = &map;
  // A null key is the same as the empty key.
  EXPECT_EQ(map.GetValue(static_cast<const char*>(nullptr)), &map);
  EXPECT_THROW(map.GetValue("a"), HInvalidArgumentException);
  // Unlike GetValue, removing an absent key gives null and does not throw.
  EXPECT_EQ(map.RemoveKey("a"), nullptr);
  EXPECT_EQ(map.RemoveKey(""), &map);
}

}  // namespace
