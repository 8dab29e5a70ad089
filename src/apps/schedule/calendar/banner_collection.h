#pragma once

#include <cstdint>
#include <vector>

#include "apps/schedule/calendar/calendar_wrapper.h"
#include "apps/schedule/calendar/entry_list.h"

class HSharedCalendarMap;

// A banner in a view of several days. "SetDate" is its first day there, and it covers "DateSpan"
// days of the view.
class HBannersEventWrapper final : public HCalendarWrapper {
 public:
  HBannersEventWrapper(HCalendarMap& owner, const HDate& view_start)
      : HCalendarWrapper(owner), view_start_(view_start) {}

  void SetFound(const HCalendarItem& entry, const HDate& day);
  HValue GetProperty(const char* name) override;
  // "5/1-5/3".
  HString FormatTimeText() const override;

 private:
  const HDate& view_start_;
  HDate day_;
};

// The banners from "SetDate" to the day before "EndDate", line by line. Each has a line of its own,
// but with "ViewSor" those that do not overlap share one. Pages read "Count" and "LineCount", and
// during the walk "IsParagraph": 1 after the last banner of a line.
class HBannerCalendarCollection final : public HCalendarEntryList {
 public:
  explicit HBannerCalendarCollection(HSharedCalendarMap& owner);

  // Takes the banners of the days as the calendar lists them.
  void Fill();
  void Clear();
  // False for a banner that is there already.
  using HCollection::Add;
  bool Add(const HDate& day, const HCalendarItem& banner);

  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

  HIterator* GetIterator() override;
  HObject* Next() override;

 private:
  bool IsParagraph() const;

  HSharedCalendarMap& owner_;
  HDate first_day_;
  HDate end_day_;
  HBannersEventWrapper wrapper_;
  bool shares_lines_ = false;
  // Beside each entry, the day on which it was found.
  std::vector<HDate> days_;
  // For each line, the place behind its last entry.
  std::vector<size_t> line_ends_;
};
