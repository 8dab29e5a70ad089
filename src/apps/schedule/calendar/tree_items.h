#pragma once

#include <cstdint>

#include "apps/schedule/calendar/event_times.h"
#include "objectdb/trees/btree_node.h"

// What the two trees of a calendar keep of an event, so that a day can be listed without loading
// one. In an inner node the dates span all that lies below.

// A single event, in the order of start and end.
struct HSpotItem : HTreeItem<std::pair<HDateTime, HDateTime>> {
  static constexpr int32_t kMinimumSize = 20;

  static HSpotItem From(const HCalendarItem& item) { return {{item.oid, {item.start, item.end}}}; }
  HCalendarItem ToEntry() const { return {{key.first, key.second}, oid}; }

  // The id, the start, the end.
  void Read(HDatabaseBuffer& buffer);
  void Write(HDatabaseBuffer& buffer) const;
  HValue GetKey() const { return HValue(); }
  void SetKey(const HValue&) {}
  static bool IsKey(const HValue& value) { return value.GetType() == HValue::kDate; }

  HDate GetFirstDay() const { return key.first.date; }
  HDate GetLastDay() const { return key.second.date; }
  bool Covers(const HDate& day) const { return GetFirstDay() <= day && day <= GetLastDay(); }
  bool Widen(const HSpotItem& other);
};

// A series, in the order of its last and then of its first day; those without an end come last.
struct HRegularItem {
  static constexpr int32_t kMinimumSize = 36;

  uint32_t oid = 0;
  EventTimes::Series key;
  HTime start;
  HTime end;

  static HRegularItem From(const HCalendarItem& item) {
    return {item.oid, *item.series, item.start.time, item.end.time};
  }
  HCalendarItem ToEntry() const { return {EventTimes::Repeating(key, start, end), oid}; }

  // The id, the two times as date-times without a date, the first and the last day, the rule.
  void Read(HDatabaseBuffer& buffer);
  void Write(HDatabaseBuffer& buffer) const;
  HValue GetKey() const { return HValue(); }
  void SetKey(const HValue&) {}
  static bool IsKey(const HValue& value) { return HSpotItem::IsKey(value); }
  int Compare(const HRegularItem& other) const;

  HDate GetFirstDay() const { return key.first; }
  HDate GetLastDay() const { return key.GetLastDay(); }
  bool Covers(const HDate& day) const { return GetFirstDay() <= day && day <= GetLastDay(); }
  bool Widen(const HRegularItem& other);

  // Whether the rule gives the day and the event does not leave it out. The first and the last day
  // are the caller's business.
  bool OccursOn(HDatabase& database, const HDate& day) const;
};

using HSpotNode = HNamedBTreeNode<HSpotItem, "SpotNode">;
using HRegularNode = HNamedBTreeNode<HRegularItem, "RegularNode">;
