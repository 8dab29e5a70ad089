#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "apps/schedule/calendar/event_times.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

// Entries of a calendar as a collection that pages walk. It keeps copies, so the calendar may
// change meanwhile; nothing can be added to it or removed from it.
class HCalendarEntryList : public HObject, public HCollection, public HIterator {
 public:
  HView GetInterface(HInterfaceKind kind) override {
    return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
  }
  int32_t GetCount() override { return static_cast<int32_t>(entries_.size()); }
  bool IsEmpty() override { return entries_.empty(); }
  bool ContainsOID(uint32_t oid) override { return FindEntry(oid) != nullptr; }
  bool HasNext() override { return next_ < entries_.size(); }

 protected:
  const HCalendarItem* FindEntry(uint32_t oid) const {
    for (const HCalendarItem& entry : entries_) {
      if (entry.oid == oid) return &entry;
    }
    return nullptr;
  }

  std::vector<HCalendarItem> entries_;
  // The entry that the walk comes to next.
  size_t next_ = 0;
};
