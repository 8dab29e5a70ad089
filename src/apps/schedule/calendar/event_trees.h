#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "apps/schedule/calendar/tree_items.h"
#include "objectdb/trees/btree_calendar.h"

class HCalendarMap;

// One of the two trees of a calendar. It is no stored object of its own: its count and its root are
// written with the calendar. Its walk hands out the calendar's wrapper.
template <class Item>
class HEventTree : public HBTreeCalendar<Item> {
 public:
  // Answers true to end the walk.
  using Visitor = std::function<bool(const HCalendarItem&)>;

  HEventTree(HCalendarMap& owner, HDatabase* database)
      : HBTreeCalendar<Item>(database), owner_(owner) {}

  HObject* GetItemObject(const Item& item) override;

  void Insert(const HCalendarItem& entry) { this->AddItem(Item::From(entry)); }
  // The entry of the event that takes place on the day, or on any day for the unset date. The
  // second takes it out, and leaves its event stored.
  std::optional<HCalendarItem> Find(const HDate& day, uint32_t oid);
  std::optional<HCalendarItem> Take(const HDate& day, uint32_t oid);

  // The entries that take place on the day, in the order of the tree.
  std::vector<HCalendarItem> CollectCovering(const HDate& day);
  // Visits the entries whose span touches those days, whatever their rule, and loads no node that
  // cannot hold one. True when the visitor has ended the walk. It must not change the tree.
  bool VisitSpan(const HDate& first, const HDate& last, const Visitor& visit);

  // Counts the entries anew.
  void Recount();

 protected:
  HPersist& GetOwner() override;

  HCalendarMap& owner_;

 private:
  bool VisitBelow(const HBTreeNode<Item>& node, const HDate& first, const HDate& last,
                  const Visitor& visit);
};

extern template class HEventTree<HSpotItem>;
extern template class HEventTree<HRegularItem>;

// The single events.
class HSpotMap final : public HEventTree<HSpotItem> {
 public:
  using HEventTree::HEventTree;
  const char* GetClassName() const override { return "SpotMap"; }

 protected:
  const char* GetNodeClass() const override { return HSpotNode::kClassName; }
  void OnRemove(const HSpotItem& item) override;
};

// The series. One is found only on the days on which it takes place, and under the unset date.
class HRegularMap final : public HEventTree<HRegularItem> {
 public:
  using HEventTree::HEventTree;
  const char* GetClassName() const override { return "RegularMap"; }

  // Also "Direct": a series can then be removed under its first day, even if its rule skips that.
  void SetProperty(const char* name, const HValue& value) override;
  using HEventTree::Remove;
  bool Remove(const HValue& key, uint32_t oid) override;

  // Changes the times and the rule of a series in its place, unchecked. False without that series.
  bool Update(uint32_t oid, const HTime& start, const HTime& end, const CalendarRepeatRule& rule);

 protected:
  const char* GetNodeClass() const override { return HRegularNode::kClassName; }
  bool OccursOn(const HRegularItem& item, const HDate& day) override {
    return item.OccursOn(*GetDatabase(), day);
  }

 private:
  bool is_direct_ = false;
};
