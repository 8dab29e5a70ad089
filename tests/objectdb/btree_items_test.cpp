#include "objectdb/trees/btree_items.h"

#include <gtest/gtest.h>

#include <iterator>
#include <string>

namespace {

using namespace std::string_literals;

template <class Item>
Item MakeItem(const decltype(Item::key)& key) {
  Item item;
  item.oid = 7;
  item.key = key;
  return item;
}

// The item's bytes, after they have been read and written again.
template <class Item>
std::string Store(const Item& item) {
  HDatabaseBuffer written, copy;
  item.Write(written);
  HDatabaseBuffer stored;
  stored.LoadFrom(written.GetWritten().data(), static_cast<int32_t>(written.GetWritten().size()));
  Item read;
  read.Read(stored);
  EXPECT_EQ(stored.GetRemaining(), 0);
  read.Write(copy);
  EXPECT_EQ(copy.GetWritten(), written.GetWritten());
  return std::string(written.GetWritten());
}

}  // namespace

TEST(TreeItems, AreStoredAsIdAndKey) {
  const std::string id = "\7\0\0\0"s;
  const HDate day(2024, 2, 29);
  EXPECT_EQ(Store(MakeItem<HTimeStampItem>(-2)), id + "\xFE\xFF\xFF\xFF"s);
  EXPECT_EQ(Store(MakeItem<HDateItem>(day)), id + "\xE8\x07\x02\x1D"s);
  EXPECT_EQ(Store(MakeItem<HDateItem>({})), id + "\x00\x80\xFF\xFF"s);
  EXPECT_EQ(Store(MakeItem<HBannerItem>({day, {}})), id + "\xE8\x07\x02\x1D\x00\x80\xFF\xFF"s);
  EXPECT_EQ(Store(MakeItem<HAddressItem>("a")), id + "\1\0\xFE\xFF\0\0a"s);
  EXPECT_EQ(Store(MakeItem<HDBIndexItem>(5)), id + "\1\0\0\0\5\0\0\0"s);
  EXPECT_EQ(Store(MakeItem<HDBCompositeIndexItem>({})), id + "\0\0\0\0"s);
  EXPECT_EQ(Store(MakeItem<HDBCompositeIndexItem>({5, HValue()})),
            id + "\2\0\0\0\1\0\0\0\5\0\0\0\0\0\0\0"s);
}

TEST(TreeItems, OrderAddressesWithBlanksFirst) {
  const char* const kOrder[] = {"", "Sato", "Sato Ken", "Satoあ", "Sato!", "Satoko", "a"};
  const int count = std::size(kOrder);
  for (int a = 0; a < count; ++a) {
    for (int b = 0; b < count; ++b) {
      const auto item = MakeItem<HAddressItem>(kOrder[a]);
      EXPECT_EQ(item.Compare(MakeItem<HAddressItem>(kOrder[b])), (a > b) - (a < b)) << a << b;
    }
  }
}
