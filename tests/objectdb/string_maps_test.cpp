/*
 * Runs string-keyed maps on an in-memory database and checks the order of their keys, which keys
 * count as equal, the bytes of their header and the repair of entries stored out of order. Each
 * test has its own MemoryDatabase, gets a map from NewMap and mostly reads the order back through
 * Keys. Where a test reloads the map, it goes on with the new pointer and so checks the stored
 * form.
 */
#include "objectdb/trees/string_maps.h"

#include <gtest/gtest.h>

#include "memory_database.h"

namespace {

template <class Map>
Map* NewMap(MemoryDatabase& database) {
  Map* map = database.NewObject<Map>();
  database.SetNamedObject(map, "Map");
  return map;
}

std::vector<HString> Keys(HStringMap& map) {
  std::vector<HString> keys;
  HBTreeCursor<HStringItem> cursor(map);
  // The empty value starts the walk at the first entry; it ends when the cursor has no entry left.
  for (map.SeekKey(cursor, HValue()); cursor.Get(); cursor.Move(map.IsReverse())) {
    keys.push_back(cursor.Get()->key);
  }
  return keys;
}

}  // namespace

TEST(StringMap, OrdersByBytesUnlessToldOtherwise) {
  MemoryDatabase database;
  auto* map = NewMap<HStringMap>(database);
  for (const char* key : {"b", "", "あ", "B", "a"}) {
    ASSERT_TRUE(map->Add(key, database.NewObject<HTarget>()));
  }
  // B is 0x42, a is 0x61 and b is 0x62, so the capital comes first; あ lies above all of ASCII.
  EXPECT_EQ(Keys(*map), (std::vector<HString>{"", "B", "a", "b", "あ"}));

  auto* collated = NewMap<HStringMap>(database);
  collated->SetCollationLevel(6);
  for (const char* key : {"item10", "Item2", "item1"}) {
    ASSERT_TRUE(collated->Add(key, database.NewObject<HTarget>()));
  }
  collated = database.Reload(collated);
  EXPECT_EQ(collated->GetCollationLevel(), 6);
  // By bytes Item2 would come first and item10 before it could be compared as ten. Here case is
  // ignored and digits count as numbers: 1, 2, 10.
  EXPECT_EQ(Keys(*collated), (std::vector<HString>{"item1", "Item2", "item10"}));
}

TEST(UniqueStringMap, TakesNormalisedKeysAsOne) {
  MemoryDatabase database;
  auto* map = NewMap<HUniqueStringMap>(database);
  map->SetNormalizationForm(5);
  HTarget* object = database.NewObject<HTarget>();
  // These are full-width letters, which the form set above makes equal to plain ABC.
  EXPECT_TRUE(map->Add("ＡＢＣ", object));
  EXPECT_FALSE(map->Add("ABC", database.NewObject<HTarget>()));
  EXPECT_EQ(map->Seek("ABC"), object);
  EXPECT_TRUE(map->ChangeKey("ABC", object->GetOID(), "12"));
  EXPECT_EQ(map->Seek(12), object) << "a number stands for its text";
  EXPECT_FALSE(map->ContainsKey(12));
}

TEST(StringMap, StoresItsHeader) {
  MemoryDatabase database;
  auto* map = NewMap<HStringMap>(database);
  map->SetNormalizationForm(8);
  database.Commit();
  using namespace std::string_literals;
  // The last four bytes hold the 8 set above and then a 2, low byte first. The s suffix keeps the
  // zeros, at the first of which a plain literal would end.
  EXPECT_TRUE(
      database.records[map->GetOID()].ends_with("\x01\0\xFE\xFF"
                                                "\0\0\0\0"
                                                "\0\0\0\0"
                                                "\x08\0\x02\0"s));
}

// Maps of the oldest form hold their entries in an order of another time.
TEST(StringMap, IsRebuiltWhenItsOrderIsOld) {
  MemoryDatabase database;
  auto* map = NewMap<HUniqueStringMap>(database);
  const uint32_t oid = map->GetOID();
  HTarget* a = database.NewObject<HTarget>();
  HTarget* b = database.NewObject<HTarget>();
  ASSERT_TRUE(map->Add("a", a));
  ASSERT_TRUE(map->Add("b", b));
  const uint32_t objects[] = {a->GetOID(), b->GetOID()};
  for (const uint32_t node_oid : database.ListOIDs(1, 100)) {
    auto* node = dynamic_cast<HStringNode*>(database.GetObject(node_oid));
    if (!node) continue;
    // Puts b before a in the node, so that a search relying on the order would go wrong.
    std::swap(node->items[0], node->items[1]);
    node->SetModified();
    database.Commit();
    std::string& record = database.records[oid];
    // Of the last 16 bytes, taken as four groups 0 1 2 3, the record keeps group 2 and then group
    // 1. Groups 0 and 3 go, and with them the form and the level.
    const std::string body = record.substr(record.size() - 16);
    record.resize(record.size() - 8);
    record.replace(record.size() - 8, 8, body.substr(8, 4) + body.substr(4, 4));
    record[0] = static_cast<char>(record.size());
    break;
  }
  database.CommitAndReload();

  // Fetched by its id, since the reload has replaced the objects the old pointers meant.
  map = dynamic_cast<HUniqueStringMap*>(database.GetObject(oid));
  EXPECT_EQ(map->GetEntryCount(), 2);
  EXPECT_EQ(map->Seek("b"), database.GetObject(objects[1]));
  EXPECT_EQ(Keys(*map), (std::vector<HString>{"a", "b"}));
  // A second reload shows that the repaired map also reads well from its record.
  map = database.Reload(map);
  EXPECT_EQ(map->GetCollationLevel(), 2);
  EXPECT_EQ(map->Seek("a"), database.GetObject(objects[0]));
}
