#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

#include "objectdb/trees/btree_map.h"

// A map whose entries cover stretches of days; any day of its stretch finds an entry. Inner nodes
// keep the stretch of all that lies below them, so that a day is looked for only where it can be.
//
// Besides what every tree needs, an item tells whether it covers a day (`Covers`) and can be
// widened to cover what another one does (`Widen`, true when that changed it). The unset date
// stands for any day.
template <class Item>
class HBTreeCalendar : public HBTreeMap<Item> {
 public:
  explicit HBTreeCalendar(HDatabase* database) : HBTreeMap<Item>(database) {
    this->SetReverse(false);
  }

  HView GetInterface(HInterfaceKind kind) override {
    if (kind == HInterfaceKind::kCalendar) return static_cast<HCalendar*>(this);
    return HBTreeMap<Item>::GetInterface(kind);
  }

  using HBTreeMap<Item>::Remove;
  bool Remove(const HValue& key, uint32_t oid) override;

  std::optional<Item> FindEntry(const HValue& key, uint32_t oid) override {
    return oid != 0 && this->IsValidKey(key) ? FindCovering(key.GetDate(), oid) : std::nullopt;
  }
  std::optional<Item> FindFirst(const HValue& key) override {
    return this->IsValidKey(key) ? FindCovering(key.GetDate(), 0) : std::nullopt;
  }

  // The entry of that object on that day; 0 means any, and the last of several.
  std::optional<Item> FindCovering(const HDate& day, uint32_t oid);
  // The entries of a day, in order.
  std::vector<Item> ListCovering(const HDate& day);

 protected:
  using Path = typename HBTree<Item>::Path;
  using Node = typename HBTree<Item>::Node;

  // Whether an entry that covers the day really falls on it: repeating events say more.
  virtual bool OccursOn(const Item&, const HDate&) { return true; }

  // Takes an entry out, without a word to its object.
  std::optional<Item> TakeCovering(const HDate& day, uint32_t oid);

  // Hands the entries of a day to `visit`, the last one first, until that answers true.
  template <class Visit>
  bool VisitCovering(const HDate& day, const Visit& visit) {
    if (day != HDate() && !day.IsValid()) return false;
    Path path;
    return this->LoadRoot() && VisitNode(this->LoadNode(this->root_oid_), day, visit, path);
  }

  void SetItemKey(Item&, const HValue&) const override {}
  int CompareKey(const Item&, const Item&) const override { return 0; }
  Item MakeSeparator(const Node& child) const override {
    Item separator = HBTreeMap<Item>::MakeSeparator(child);
    for (const Item& item : child.items) separator.Widen(item);
    return separator;
  }
  bool LowerSeparator(Item& separator, const Item& item) const override {
    return separator.Widen(item);
  }

 private:
  template <class Visit>
  bool VisitNode(Node& node, const HDate& day, const Visit& visit, Path& path) {
    for (size_t index = node.items.size(); index-- > 0;) {
      const Item& item = node.items[index];
      if (day != HDate() && !item.Covers(day)) continue;
      path.push_back({node.GetOID(), index});
      if (!node.IsLeaf()) {
        if (VisitNode(this->LoadNode(item.oid, node.level), day, visit, path)) return true;
      } else if ((day == HDate() || OccursOn(item, day)) && visit(item, path)) {
        return true;
      }
      path.pop_back();
    }
    return false;
  }
};

template <class Item>
bool HBTreeCalendar<Item>::Remove(const HValue& key, uint32_t oid) {
  const std::optional<Item> item =
      oid != 0 && this->IsValidKey(key) ? TakeCovering(key.GetDate(), oid) : std::nullopt;
  if (item) this->OnRemove(*item);
  return item.has_value();
}

template <class Item>
std::optional<Item> HBTreeCalendar<Item>::FindCovering(const HDate& day, uint32_t oid) {
  std::optional<Item> found;
  VisitCovering(day, [&](const Item& item, const Path&) {
    if (oid == 0 || item.oid == oid) found = item;
    return found.has_value();
  });
  return found;
}

template <class Item>
std::vector<Item> HBTreeCalendar<Item>::ListCovering(const HDate& day) {
  std::vector<Item> items;
  VisitCovering(day, [&](const Item& item, const Path&) {
    items.push_back(item);
    return false;
  });
  // A separator spans its leaf, so that an entry may have come into the leaf before its own. Among
  // equal ones the ids tell which came first.
  std::ranges::sort(items, [this](const Item& a, const Item& b) {
    const int order = this->CompareItems(a, b);
    return order != 0 ? order < 0 : a.oid < b.oid;
  });
  return items;
}

template <class Item>
std::optional<Item> HBTreeCalendar<Item>::TakeCovering(const HDate& day, uint32_t oid) {
  std::optional<Item> taken;
  Path way;
  VisitCovering(day, [&](const Item& item, const Path& path) {
    if (item.oid != oid) return false;
    taken = item;
    way = path;
    return true;
  });
  if (!taken) return taken;
  this->Erase(way);
  this->DropCount();
  return taken;
}
