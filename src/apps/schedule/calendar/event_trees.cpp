#include "apps/schedule/calendar/event_trees.h"

#include "apps/schedule/calendar/calendar_map.h"

namespace {

template <class Item>
std::optional<HCalendarItem> ToEntry(const std::optional<Item>& item) {
  return item ? std::optional(item->ToEntry()) : std::nullopt;
}

}  // namespace

template <class Item>
HObject* HEventTree<Item>::GetItemObject(const Item& item) {
  return owner_.WrapEntry(item.ToEntry());
}

template <class Item>
HPersist& HEventTree<Item>::GetOwner() {
  return owner_;
}

template <class Item>
std::optional<HCalendarItem> HEventTree<Item>::Find(const HDate& day, uint32_t oid) {
  if (!day.IsValid()) return ToEntry(this->FindEntry(day, oid));
  // The id is compared first: to ask a series about a day, its event must be loaded.
  std::optional<HCalendarItem> found;
  VisitSpan(day, day, [&](const HCalendarItem& entry) {
    if (entry.oid == oid && this->OccursOn(Item::From(entry), day)) found = entry;
    return found.has_value();
  });
  return found;
}

template <class Item>
std::optional<HCalendarItem> HEventTree<Item>::Take(const HDate& day, uint32_t oid) {
  return ToEntry(this->TakeCovering(day, oid));
}

template <class Item>
std::vector<HCalendarItem> HEventTree<Item>::CollectCovering(const HDate& day) {
  std::vector<HCalendarItem> entries;
  for (const Item& item : this->ListCovering(day)) entries.push_back(item.ToEntry());
  return entries;
}

template <class Item>
bool HEventTree<Item>::VisitSpan(const HDate& first, const HDate& last, const Visitor& visit) {
  return this->LoadRoot() && VisitBelow(this->LoadNode(this->root_oid_), first, last, visit);
}

template <class Item>
bool HEventTree<Item>::VisitBelow(const HBTreeNode<Item>& node, const HDate& first,
                                  const HDate& last, const Visitor& visit) {
  return std::ranges::any_of(node.items, [&](const Item& item) {
    if (item.GetLastDay() < first || item.GetFirstDay() > last) return false;
    if (node.IsLeaf()) return visit(item.ToEntry());
    return VisitBelow(this->LoadNode(item.oid, node.level), first, last, visit);
  });
}

template <class Item>
void HEventTree<Item>::Recount() {
  this->SetCanIterate(false);
  this->count_ = 0;
  HBTreeCursor<Item> cursor(*this);
  for (cursor.SeekStart(false); cursor.Get(); cursor.Move(false)) ++this->count_;
  owner_.SetModified();
}

template class HEventTree<HSpotItem>;
template class HEventTree<HRegularItem>;

void HSpotMap::OnRemove(const HSpotItem& item) {
  HPersist* event = GetDatabase()->GetObject(item.oid);
  if (event && owner_.CanDeleteEventObject(*event)) event->Remove();
}

void HRegularMap::SetProperty(const char* name, const HValue& value) {
  if (name && IsSameName(name, "Direct")) {
    is_direct_ = value.GetLong() != 0;
  } else {
    HEventTree::SetProperty(name, value);
  }
}

bool HRegularMap::Remove(const HValue& key, uint32_t oid) {
  const std::optional<HCalendarItem> series = is_direct_ ? Find(HDate(), oid) : std::nullopt;
  const bool is_first_day = series && key == HValue(series->GetFirstDay());
  return HEventTree::Remove(is_first_day ? HDate() : key, oid);
}

bool HRegularMap::Update(uint32_t oid, const HTime& start, const HTime& end,
                         const CalendarRepeatRule& rule) {
  return VisitCovering(HDate(), [&](const HRegularItem& item, const Path& path) {
    if (item.oid != oid) return false;
    Node& leaf = LoadNode(path.back().node);
    leaf.items[path.back().index] = {oid, {item.key.first, item.key.limit, rule}, start, end};
    leaf.SetModified();
    return true;
  });
}
