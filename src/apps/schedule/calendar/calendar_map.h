#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "apps/schedule/calendar/calendar_wrapper.h"
#include "apps/schedule/calendar/day_collection.h"
#include "apps/schedule/calendar/event_trees.h"

// A stored calendar: it tells which events take place on a day, and files, moves, shortens and
// removes them. It owns its events, which know nothing of their dates.
//
// An event is named by its id and a day on which it takes place; the unset date stands for any day,
// and costs a search through all entries. What is not found answers false or null and changes
// nothing. Dates and times that cannot be raise what EventTimes tells.
//
// Pages use the calendar view, whose answers all come through one wrapper and one day collection:
// each call replaces what the last one showed. Code uses the operations that answer entries by
// value.
class HCalendarMap : public HPersist, public HCalendar {
 public:
  static constexpr char kClassName[] = "CalendarMap";

  explicit HCalendarMap(HDatabase* database);
  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;

  // Pages read "Count", set "Days" (the length of their view), and walk the trees "Spot" and
  // "Regular".
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;

  int32_t GetCount() const { return spots_.GetEntryCount() + series_.GetEntryCount(); }
  std::optional<HCalendarItem> FindEntry(const HDate& day, uint32_t oid);
  // Single events by start and end, and the series among them by their times.
  std::vector<HCalendarItem> ListDay(const HDate& day);

  // Files a new object; false for one that is stored already or belongs to another store.
  bool AddEvent(const EventTimes& times, HObject* event);
  // A single event stays single and a series stays a series.
  bool MoveEvent(const HDate& day, uint32_t oid, const EventTimes& times);
  // Whether the series has no day up to that one, so that SetRepeatLimit would remove it.
  bool EndsBeforeItOccurs(const HCalendarItem& series, const HDate& limit);
  bool UpdateRegularItem(uint32_t oid, const HTime& start, const HTime& end,
                         const CalendarRepeatRule& rule);
  // Mends counts that differ from what the trees hold.
  void RecountItems();

  // The calendar view. Keys are dates, and values are those of EventTimes::FromValues.
  bool Remove(const HValue& key, uint32_t oid) override;
  void RemoveAll() override;
  bool Contains(const HValue& key, uint32_t oid) override;
  bool ContainsKey(const HValue& key) override;
  // The wrapper, on that event and that day.
  HObject* GetObject(const HValue& key, uint32_t oid) override;
  // The day collection, filled with that day.
  HObject* Seek(const HValue& key) override;
  // There is no walk over both trees: HToolsException 1.
  HIterator* GetIterator() override;
  bool Detach(const HValue& key, HObject* event) override;
  bool AddRange(const HArgs& values, HObject* event) override;
  bool LinkRange(const HArgs& values, HObject* event) override;
  bool ChangeRange(const HDate& day, uint32_t oid, const HArgs& values) override;
  // Ends a series with that day. One that does not occur until then is removed with its event.
  bool SetRepeatLimit(const HDate& day, uint32_t oid, const HDate& limit) override;
  // False also for a day that is left out already.
  bool AddExceptionDate(const HDate& day, uint32_t oid, const HDate& exception) override;
  // Appends those from one day to another, or to the end of the series, to a list of values.
  bool CopyExceptionDates(const HDate& day, uint32_t oid, const HDate& from, const HDate& to,
                          HObject* target) override;
  // Drops those that lie outside the series.
  bool PruneExceptionDates(const HDate& day, uint32_t oid) override;
  // Removes at most 151 events, the single ones first, so that no request pays for years.
  bool RemoveEndedBefore(const HDate& day) override;

  // For the trees, the wrapper and the collection.
  HSpotMap& GetSpots() { return spots_; }
  HRegularMap& GetSeries() { return series_; }
  HCalendarCollection& GetDayCollection() { return day_; }
  HCalendarWrapper& GetWrapper() { return wrapper_; }
  HCalendarWrapper* WrapEntry(const HCalendarItem& entry);
  int32_t GetViewLength() const { return view_length_; }
  // What the wrapper's method "View" does.
  virtual void ViewEntry(const HCalendarItem&, HCalendarWrapper&, const HArgs&) {}
  virtual bool CanDeleteEventObject(HPersist&) { return true; }

  // Removes the calendar with all its events.
  bool Remove() override;
  void ReadBody(HDatabaseBuffer& buffer) override;
  void WriteBody(HDatabaseBuffer& buffer) const override;

 protected:
  // Every entry comes in through one of these.
  virtual void NewSpotItem(const EventTimes& times, HPersist& event);
  virtual void NewRegularItem(const EventTimes& times, HPersist& event);
  // RemoveEndedBefore is about to remove the event. True keeps it.
  virtual bool PrepareRemoveEvent(const HDate&, uint32_t) { return false; }
  // A single event is about to move. False removes it instead.
  virtual bool AcceptDateChange(const HDate&, const EventTimes&, HPersist&) { return true; }

 private:
  void NewItem(const EventTimes& times, HPersist& event);
  // The entry of an event that can be loaded.
  std::optional<HCalendarItem> FindLoadable(const HDate& day, uint32_t oid);
  HVector* FindExceptionDates(uint32_t oid);

  HSpotMap spots_;
  HRegularMap series_;
  HCalendarCollection day_{*this};
  HCalendarWrapper wrapper_{*this};
  int32_t view_length_ = 7;
};
