#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "apps/schedule/calendar/entry_list.h"
#include "objectdb/search/search.h"

class HCalendarMap;

// The entries of one day, which pages walk in one of three ways. Every step hands out the
// calendar's wrapper.
//
// As a list: every entry, or those that have the "SearchText" in their "SearchItems".
//
// With "SetHour" or "EndHour", as a table: one row for every "Unit" minutes between those hours.
// The row in which an entry or a free stretch begins tells its "Span"; the rows that it covers have
// none. An entry that lies within the one before it gets no row. "List" returns to the list.
//
// With the hours and "AllEvents": each entry with a start time once, with its "Span" between the
// hours, and then one step without an entry.
//
// What a page sets stays from one day to the next. "EndTime" lets the wrapper's "Time" tell the
// end.
class HCalendarCollection final : public HCalendarEntryList {
 public:
  explicit HCalendarCollection(HCalendarMap& owner) : owner_(owner) {}

  // The length of a row nearest to the wish: 5, 10, 15, 30 or 60 minutes.
  static int32_t RoundUnit(int32_t minutes);

  void Fill(const HDate& day, std::vector<HCalendarItem> entries);
  const HDate& GetDate() const { return date_; }
  void SetDate(const HDate& day) { date_ = day; }
  bool ShowsEndTime() const { return shows_end_time_; }
  // From now on entries that overlap get lanes.
  void EnableLanes() { has_lanes_ = true; }

  // "HasBanner", "BannersCount" and the child "Banner" look only at events that are loaded.
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  void RemoveProperty(const char* name) override;
  HObject* GetObject(const char* name) override;

  bool Contains(HObject* event) override;
  HObject* GetByOID(uint32_t oid) override;
  HIterator* GetIterator() override;
  bool HasNext() override;
  // HInvalidArgumentException behind the end of a list.
  HObject* Next() override;

 private:
  // In minutes since midnight.
  struct Stretch {
    int32_t start = 0;
    int32_t end = 0;
  };

  Stretch& GetHours();
  bool IsShown(const HCalendarItem& entry);
  bool IsLoadedBanner(const HCalendarItem& entry) const;
  void ComputeLanes();

  // Where the entry lies in the rows of this day.
  Stretch GetRows(const HCalendarItem& entry) const;
  // Goes on to the next entry that reaches beyond the present row.
  void FindNextSlotEntry();
  HObject* NextRow();
  HObject* NextTimedEntry();
  HObject* SetSlotEntry(const std::optional<HCalendarItem>& entry, int32_t start, int32_t end);

  HCalendarMap& owner_;
  HDate date_;
  HSearch search_;
  std::optional<Stretch> hours_;
  int32_t unit_ = 30;
  bool shows_end_time_ = false;
  bool walks_all_events_ = false;
  bool has_lanes_ = false;
  bool lanes_are_due_ = false;

  // Only in a walk by hours: what is left of them, and the entry that is shown or comes next.
  std::optional<Stretch> remaining_;
  std::optional<HCalendarItem> coming_;
  Stretch coming_rows_;
  bool is_first_step_ = false;
};
