#pragma once

#include <cstdint>
#include <optional>

#include "apps/schedule/calendar/event_times.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/object.h"

class HCalendarMap;

// An entry of a calendar as pages see it: the event, with what only the calendar knows of it. Names
// that it does not answer go to the event, which is also its child "Inner".
//
//   SetTime, EndTime      date-times; for a series, times
//   Time, OverDay         the times as a text; "<li>" for an entry without a start time
//   Critical, IsRegular   1 with a start time, and for a series
//   Span, DateSpan        the rows of the day table and the days of the view that it covers
//   Conflict, ConflictPos 1 when it overlaps another; its column from 0 on
//
// A series also answers "Regular" ("*"), "SetDate", "EndDate", "LimitDate", "Limit", "Type",
// "TypeOmit" and "Day". In a day table the wrapper may stand for a free stretch, without an event.
class HCalendarWrapper : public HObject {
 public:
  explicit HCalendarWrapper(HCalendarMap& owner) : owner_(owner) {}

  void SetEntry(const HCalendarItem& entry);
  // On the day of the calendar's day collection.
  void SetFreeSlot(const HTime& start, const HTime& end);
  void SetSpan(int32_t rows) { span_ = rows; }
  // When it takes place; null for a free stretch.
  const EventTimes* GetTimes() const { return entry_ ? &*entry_ : nullptr; }

  uint32_t GetOID() const override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  void PutProperty(const char* name, const HValue& value) override;
  void RemoveProperty(const char* name) override;
  HObject* GetObject(const char* name) override;
  // Also "View", which is the calendar's ViewEntry.
  HValue CallMethod(const char* name, const HArgs& arguments) override;

  // "9:00", with the end "9:00-10:30"; a day stands for a time that lies on another one.
  virtual HString FormatTimeText() const;

 protected:
  HString FormatTimeTextOn(const EventTimes& times, const HDate& day) const;
  // How many days of the view that begins on that day the entry covers.
  int32_t CountDaysInView(const HDate& first_day) const;

  HCalendarMap& owner_;
  std::optional<HCalendarItem> entry_;

 private:
  using Getter = HValue (*)(const HCalendarWrapper& self);
  static const Named<Getter> kProperties[];

  HObject* GetEvent() const;
  bool HasStartTime() const { return entry_ && entry_->HasStartTime(); }
  int32_t GetLane() const { return entry_ ? entry_->lane : 0; }
  HValue GetDateSpan() const;

  HValue start_;
  HValue end_;
  int32_t span_ = 0;
};

namespace schedule {

// The start or the end of an event as pages and alerts get it: for a series, the time alone.
HValue GetStartValue(const EventTimes& times);
HValue GetEndValue(const EventTimes& times);

}  // namespace schedule
