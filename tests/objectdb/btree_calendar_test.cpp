#include "objectdb/trees/btree_calendar.h"

#include <gtest/gtest.h>

#include <random>

#include "memory_database.h"

namespace {

class Holidays : public HBTreeCalendar<HBannerItem> {
 public:
  static constexpr char kClassName[] = "Holidays";

  using HBTreeCalendar::HBTreeCalendar;
  const char* GetClassName() const override { return kClassName; }

  using HBTreeCalendar::Rebuild;
  uint32_t Enter(const HDate& first, const HDate& last) {
    HTarget* object = GetDatabase()->NewObject<HTarget>();
    object->MakePersistent();
    HBannerItem item;
    item.oid = object->GetOID();
    item.key = {first, last};
    AddItem(item);
    return item.oid;
  }

 protected:
  const char* GetNodeClass() const override { return HBannerNode::kClassName; }
};

}  // namespace

TEST(BTreeCalendar, FindsEveryStretchThatCoversADay) {
  const uint32_t seed = std::random_device()();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  MemoryDatabase database;
  RegisterClasses<Holidays>();
  auto* calendar = database.NewObject<Holidays>();
  database.SetNamedObject(calendar, "Calendar");
  const auto any_day = [&] {
    const int32_t day = static_cast<int32_t>(random() % 336);
    return HDate(2024, day / 28 + 1, day % 28 + 1);
  };

  std::vector<HBannerItem> model;
  for (int step = 0; step < 3000; ++step) {
    if (model.empty() || random() % 3 != 0) {
      HBannerItem item;
      item.key = std::minmax({any_day(), any_day()});
      if (random() % 10 != 0) item.key.second = item.key.first;
      item.oid = calendar->Enter(item.key.first, item.key.second);
      model.push_back(item);
    } else {
      const size_t at = random() % model.size();
      const HBannerItem item = model[at];
      const HDate outside =
          item.key.first == HDate(2024, 1, 1) ? HDate(2025, 1, 1) : HDate(2024, 1, 1);
      ASSERT_EQ(bool(calendar->FindEntry(outside, item.oid)), item.Covers(outside));
      ASSERT_TRUE(calendar->Remove(item.key.second, item.oid));
      model.erase(model.begin() + static_cast<std::ptrdiff_t>(at));
    }
    if (step % 20 != 0) continue;
    calendar = database.Reload(calendar);
    const HDate day = any_day();
    std::vector<uint32_t> expected;
    for (const HBannerItem& item : model) {
      if (item.Covers(day)) expected.push_back(item.oid);
    }
    std::vector<uint32_t> found;
    for (const HBannerItem& item : calendar->ListCovering(day)) found.push_back(item.oid);
    std::ranges::sort(found);
    ASSERT_EQ(found, expected);
    ASSERT_EQ(AsCalendar(calendar)->ContainsKey(day), !expected.empty());
  }
  EXPECT_EQ(calendar->GetEntryCount(), static_cast<int32_t>(model.size()));
  for (const HBannerItem& item : model) ASSERT_TRUE(calendar->FindCovering(HDate(), item.oid));
}

// The calendars keep their trees in this way.
TEST(BTreeCalendar, MayBeAPartOfAnotherObject) {
  struct Part : Holidays {
    explicit Part(HPersist& owner) : Holidays(owner.GetDatabase()), owner(owner) {}
    HPersist& GetOwner() override { return owner; }
    HPersist& owner;
  };
  MemoryDatabase database;
  Part part(*database.GetRoot());
  const HDate day(2024, 5, 1);
  const uint32_t oid = part.Enter(day, day);
  EXPECT_TRUE(database.GetRoot()->IsModified());
  EXPECT_TRUE(part.Contains(day, oid));
  EXPECT_TRUE(part.Detach(day, database.GetObject(oid)));
  EXPECT_TRUE(database.ContainsOID(oid));
  EXPECT_EQ(part.GetEntryCount(), 0);
}

TEST(BTreeCalendar, ListsADayInOrderAlsoAfterRebuilding) {
  std::mt19937 random(1);
  MemoryDatabase database;
  auto* calendar = database.NewObject<Holidays>();
  database.SetNamedObject(calendar, "Calendar");
  for (int i = 0; i < 1000; ++i) {
    const auto day = [&random] { return static_cast<int32_t>(random() % 28) + 1; };
    calendar->Enter(HDate(2024, 1, day()), HDate(2024, 3, day()));
  }
  for (int round = 0; round < 2; ++round, calendar->Rebuild()) {
    const std::vector<HBannerItem> items = calendar->ListCovering(HDate(2024, 2, 1));
    EXPECT_EQ(items.size(), 1000u);
    EXPECT_TRUE(std::ranges::is_sorted(items, {}, &HBannerItem::key));
  }
}
