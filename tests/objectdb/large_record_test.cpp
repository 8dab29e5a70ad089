/*
 * Checks a record that keeps values under 32-bit numbers. Random changes are mirrored in a
 * std::map and compared with it, across several reloads from the store. A second test counts how
 * many stored records one changed value rewrites.
 */
#include "objectdb/trees/large_record.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "memory_database.h"

TEST(LargeRecord, KeepsValuesUnderNumbers) {
  const uint32_t seed = std::random_device()();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  MemoryDatabase database;
  auto* record = database.NewObject<HBTreeRecord>();
  ASSERT_TRUE(database.SetNamedObject(record, "Read"));
  std::map<uint32_t, HValue> model;
  for (int step = 0; step < 5000; ++step) {
    // The subtraction wraps around: 0 becomes 4294966896 and 799 becomes 399, so the numbers lie
    // at both ends of the range.
    const uint32_t index = random() % 800 - 400;
    if (random() % 3 != 0) {
      // An empty value still takes up its number, so HasValueAt must tell it from a missing one.
      const HValue value = random() % 5 == 0 ? HValue() : HValue(step);
      ASSERT_TRUE(record->SetValueAt(index, value));
      model[index] = value;
    } else {
      ASSERT_EQ(record->RemoveValueAt(index), model.erase(index) == 1);
    }
    // Reloading replaces the object, so the old pointer must not be used afterwards.
    if (step % 500 == 0) record = database.Reload(record);
  }
  EXPECT_EQ(record->GetProperty("count"), HValue(static_cast<int32_t>(model.size())));
  for (uint32_t index = 0; index < 800; ++index) {
    const auto entry = model.find(index - 400);
    ASSERT_EQ(record->HasValueAt(index - 400), entry != model.end());
    ASSERT_EQ(record->GetValueAt(index - 400), entry != model.end() ? entry->second : HValue());
  }

  record->RemoveAllValues();
  EXPECT_TRUE(record->IsEmpty());
  EXPECT_FALSE(record->SetValueAt(1, HValue(record))) << "no object could be read back";
  record->SetValueAt(1, 1);
  database.RemoveNamedObject("Read");
  database.Commit();
  // Just the root is left, so the record's own parts went with it.
  EXPECT_EQ(database.records.size(), 1u);
}

TEST(LargeRecord, WritesOnlyTheValuesBesideAChange) {
  MemoryDatabase database;
  auto* record = database.NewObject<HBTreeRecord>();
  database.SetNamedObject(record, "Read");
  for (uint32_t index = 0; index < 1000; ++index) record->SetValueAt(index, 1);
  database.Commit();
  const auto before = database.records;
  record->SetValueAt(500, 2);
  database.Commit();
  int changed = 0;
  for (const auto& [oid, bytes] : database.records) changed += before.at(oid) != bytes;
  EXPECT_EQ(changed, 1);
}
