#include "apps/schedule/calendar/calendar_map.h"

#include <algorithm>

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/errors.h"
#include "foundation/error_codes.h"
#include "objectdb/model/value_list.h"

using namespace schedule;

namespace {

constexpr size_t kMostRemovals = 151;

void RequireValid(const HDate& day, const HDate& other) {
  if (!day.IsValid() || !other.IsValid()) throw HServerException(kErrorBadDate);
}

// Whether an occurrence of a series is listed before that entry of its day.
bool StandsBefore(const HCalendarItem& series, const HCalendarItem& entry, const HDate& day) {
  const HDateTime start = entry.GetStartOn(day);
  if (start.date != day) return false;
  if (start.time != series.start.time) return start.time > series.start.time;
  return entry.GetEndOn(day) >= series.GetEndOn(day);
}

}  // namespace

HCalendarMap::HCalendarMap(HDatabase* database)
    : HPersist(database), spots_(*this, database), series_(*this, database) {}

HView HCalendarMap::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kMap) return static_cast<HMap*>(this);
  if (kind == HInterfaceKind::kCalendar) return static_cast<HCalendar*>(this);
  return HPersist::GetInterface(kind);
}

HValue HCalendarMap::GetProperty(const char* name) {
  return name && IsSameName(name, "Count") ? HValue(GetCount()) : HValue();
}

void HCalendarMap::SetProperty(const char* name, const HValue& value) {
  if (name && IsSameName(name, "Days")) view_length_ = value.GetLong();
}

HObject* HCalendarMap::GetObject(const char* name) {
  const Named<HObject*> trees[] = {{"Spot", &spots_}, {"Regular", &series_}};
  HObject* const* tree = FindNamed(trees, name);
  return tree ? *tree : nullptr;
}

std::optional<HCalendarItem> HCalendarMap::FindEntry(const HDate& day, uint32_t oid) {
  // Without a day every node is read, so the cheap answers come first: there are few series.
  if (day == HDate() && !GetDatabase()->ContainsOID(oid)) return std::nullopt;
  if (auto series = series_.Find(day, oid)) return series;
  return spots_.Find(day, oid);
}

std::optional<HCalendarItem> HCalendarMap::FindLoadable(const HDate& day, uint32_t oid) {
  return GetDatabase()->GetObject(oid) ? FindEntry(day, oid) : std::nullopt;
}

std::vector<HCalendarItem> HCalendarMap::ListDay(const HDate& day) {
  if (!day.IsValid()) return {};
  std::vector<HCalendarItem> entries = spots_.CollectCovering(day);
  const std::vector<HCalendarItem> all_series = series_.CollectCovering(day);
  // Each goes before its equals, so the last one comes first.
  for (auto series = all_series.rbegin(); series != all_series.rend(); ++series) {
    const auto follows = [&](const HCalendarItem& entry) {
      return StandsBefore(*series, entry, day);
    };
    entries.insert(std::ranges::find_if(entries, follows), *series);
  }
  return entries;
}

bool HCalendarMap::AddEvent(const EventTimes& times, HObject* event) {
  HPersist* member = AsNeighbour(event);
  if (GetOID() == 0 || !member || !member->MakePersistent()) return false;
  NewItem(times, *member);
  return true;
}

void HCalendarMap::NewItem(const EventTimes& times, HPersist& event) {
  times.IsRegular() ? NewRegularItem(times, event) : NewSpotItem(times, event);
}

void HCalendarMap::NewSpotItem(const EventTimes& times, HPersist& event) {
  spots_.Insert({times.Checked(), event.GetOID()});
}

void HCalendarMap::NewRegularItem(const EventTimes& times, HPersist& event) {
  series_.Insert({times.Checked(), event.GetOID()});
}

bool HCalendarMap::MoveEvent(const HDate& day, uint32_t oid, const EventTimes& times) {
  if (!(times.IsRegular() ? series_.Take(day, oid) : spots_.Take(day, oid))) return false;
  HPersist* event = GetDatabase()->GetObject(oid);
  if (!event) return false;
  if (times.IsRegular() || AcceptDateChange(day, times, *event)) {
    NewItem(times, *event);
    return true;
  }
  if (CanDeleteEventObject(*event)) event->Remove();
  return false;
}

bool HCalendarMap::UpdateRegularItem(uint32_t oid, const HTime& start, const HTime& end,
                                     const CalendarRepeatRule& rule) {
  return series_.Update(oid, start, end, rule);
}

void HCalendarMap::RecountItems() {
  spots_.Recount();
  series_.Recount();
}

bool HCalendarMap::Remove(const HValue& key, uint32_t oid) {
  return spots_.Remove(key, oid) || series_.Remove(key, oid);
}

void HCalendarMap::RemoveAll() {
  spots_.RemoveAll();
  series_.RemoveAll();
}

bool HCalendarMap::Contains(const HValue& key, uint32_t oid) {
  return HSpotItem::IsKey(key) && FindEntry(key.GetDate(), oid);
}

bool HCalendarMap::ContainsKey(const HValue& key) {
  return spots_.ContainsKey(key) || series_.ContainsKey(key);
}

HObject* HCalendarMap::GetObject(const HValue& key, uint32_t oid) {
  const auto entry = HSpotItem::IsKey(key) ? FindLoadable(key.GetDate(), oid) : std::nullopt;
  if (!entry) return nullptr;
  day_.SetDate(key.GetDate());
  return WrapEntry(*entry);
}

HObject* HCalendarMap::Seek(const HValue& key) {
  if (!HSpotItem::IsKey(key) || !key.GetDate().IsValid()) return nullptr;
  day_.Fill(key.GetDate(), ListDay(key.GetDate()));
  return &day_;
}

HIterator* HCalendarMap::GetIterator() { throw HToolsException(1); }

bool HCalendarMap::Detach(const HValue&, HObject* event) {
  const HPersist* member = AsNeighbour(event);
  if (!member) return false;
  return series_.Take(HDate(), member->GetOID()) || spots_.Take(HDate(), member->GetOID());
}

bool HCalendarMap::AddRange(const HArgs& values, HObject* event) {
  const std::optional<EventTimes> times = EventTimes::FromValues(values);
  return times && AddEvent(*times, event);
}

bool HCalendarMap::LinkRange(const HArgs& values, HObject* event) {
  HPersist* member = AsNeighbour(event);
  if (GetOID() == 0 || !member || member->GetOID() == 0) return false;
  if (Contains(values[0].GetDate(), member->GetOID())) return false;
  const std::optional<EventTimes> times = EventTimes::FromValues(values);
  if (times) NewItem(*times, *member);
  return times.has_value();
}

bool HCalendarMap::ChangeRange(const HDate& day, uint32_t oid, const HArgs& values) {
  const std::optional<HCalendarItem> entry = FindEntry(day, oid);
  if (!entry) return false;
  // For a single event, the values of a series would be taken as a date and two times.
  const bool has_surplus = !entry->IsRegular() && values.GetCount() > 3;
  const std::optional<EventTimes> times =
      EventTimes::FromValues(has_surplus ? HArgs{values[0], values[1], values[2]} : values);
  return times && MoveEvent(day, oid, *times);
}

bool HCalendarMap::EndsBeforeItOccurs(const HCalendarItem& series, const HDate& limit) {
  const HDate first = series.GetFirstDay();
  if (!first.IsValid()) return false;
  const HDate day = series.FindDayFrom(first, GetDatabase()->GetObject(series.oid));
  return !day.IsValid() || day > limit;
}

bool HCalendarMap::SetRepeatLimit(const HDate& day, uint32_t oid, const HDate& limit) {
  RequireValid(day, limit);
  std::optional<HCalendarItem> entry = series_.Find(day, oid);
  if (!entry) return false;
  if (EndsBeforeItOccurs(*entry, limit)) return series_.Remove(day, oid);
  entry->series->limit = limit;
  return MoveEvent(day, oid, *entry);
}

HVector* HCalendarMap::FindExceptionDates(uint32_t oid) {
  HObject* event = GetDatabase()->GetObject(oid);
  return event ? AsVector(event->GetObject(kExceptionDates)) : nullptr;
}

bool HCalendarMap::AddExceptionDate(const HDate& day, uint32_t oid, const HDate& exception) {
  RequireValid(day, exception);
  HObject* event = series_.Find(day, oid) ? GetDatabase()->GetObject(oid) : nullptr;
  if (!event || IsExceptionDate(event, exception)) return false;
  if (!FindExceptionDates(oid) &&
      !event->SetObject(kExceptionDates, GetDatabase()->NewObject<HValues>())) {
    throw HServerException(kErrorInternal);
  }
  return FindExceptionDates(oid)->Add(exception);
}

bool HCalendarMap::CopyExceptionDates(const HDate& day, uint32_t oid, const HDate& from,
                                      const HDate& to, HObject* target) {
  const std::optional<HCalendarItem> entry = FindLoadable(day, oid);
  HVector* copies = AsVector(target);
  if (!entry || !copies) return false;
  const HDate first = std::max(from.IsValid() ? from : HDate(), entry->GetFirstDay());
  const HDate last = std::min(to.IsValid() ? to : kLastDate, entry->GetLastDay());
  if (!first.IsValid()) return false;
  const HVector* dates = FindExceptionDates(oid);
  for (int32_t i = 0; dates && i < dates->GetCount(); ++i) {
    const HDate date = dates->GetAt(i).GetDate();
    if (first <= date && date <= last) copies->Add(date);
  }
  return true;
}

bool HCalendarMap::PruneExceptionDates(const HDate& day, uint32_t oid) {
  const std::optional<HCalendarItem> entry = FindLoadable(day, oid);
  if (!entry) return false;
  HVector* dates = FindExceptionDates(oid);
  for (int32_t i = dates ? dates->GetCount() : 0; i-- > 0;) {
    const HDate date = dates->GetAt(i).GetDate();
    if (date < entry->GetFirstDay() || date > entry->GetLastDay()) dates->RemoveAt(i);
  }
  return true;
}

bool HCalendarMap::RemoveEndedBefore(const HDate& day) {
  if (!day.IsValid()) return false;
  std::vector<HCalendarItem> ended;
  const auto collect = [&](const HCalendarItem& entry) {
    if (entry.GetLastDay() < day) ended.push_back(entry);
    return ended.size() >= kMostRemovals;
  };
  if (!spots_.VisitSpan(HDate(), DayBefore(day), collect)) {
    series_.VisitSpan(HDate(), DayBefore(day), collect);
  }
  for (const HCalendarItem& entry : ended) {
    const HDate key = entry.GetKey();
    if (PrepareRemoveEvent(key, entry.oid)) continue;
    entry.IsRegular() ? series_.Remove(key, entry.oid) : spots_.Remove(key, entry.oid);
  }
  return true;
}

HCalendarWrapper* HCalendarMap::WrapEntry(const HCalendarItem& entry) {
  wrapper_.SetEntry(entry);
  return &wrapper_;
}

bool HCalendarMap::Remove() {
  RemoveAll();
  return HPersist::Remove();
}

void HCalendarMap::ReadBody(HDatabaseBuffer& buffer) {
  spots_.ReadBody(buffer);
  series_.ReadBody(buffer);
}

void HCalendarMap::WriteBody(HDatabaseBuffer& buffer) const {
  spots_.WriteBody(buffer);
  series_.WriteBody(buffer);
}
