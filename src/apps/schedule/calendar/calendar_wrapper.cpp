#include "apps/schedule/calendar/calendar_wrapper.h"

#include "apps/schedule/calendar/calendar_map.h"
#include "apps/schedule/calendar/days.h"

using namespace schedule;

namespace {

using Series = EventTimes::Series;
using Self = const HCalendarWrapper&;

HValue TextOrNothing(const char* text) { return text ? HValue(text) : HValue(); }

constexpr Named<HValue (*)(const Series&)> kSeriesProperties[] = {
    {"Regular", [](const Series&) -> HValue { return "*"; }},
    {"SetDate", [](const Series& series) -> HValue { return series.first; }},
    {"EndDate", [](const Series& series) -> HValue { return series.limit; }},
    {"LimitDate", [](const Series& series) -> HValue { return series.limit; }},
    {"Limit", [](const Series& series) -> HValue { return series.limit.IsValid(); }},
    {"Type", [](const Series& series) { return TextOrNothing(series.rule.GetTypeName()); }},
    {"TypeOmit", [](const Series& series) { return TextOrNothing(series.rule.GetTypeCode()); }},
    {"Day", [](const Series& series) -> HValue { return series.rule.day; }},
};

// The time of a moment on that day, else its day.
HString FormatMoment(const HDateTime& moment, const HDate& day) {
  return moment.date == day ? HString::Formatted("%d:%02d", moment.time.hour, moment.time.minute)
                            : HString::Formatted("%d/%d", moment.date.month, moment.date.day);
}

}  // namespace

constexpr Named<HCalendarWrapper::Getter> HCalendarWrapper::kProperties[] = {
    {"OverDay",
     [](Self self) {
       return TextOrNothing(self.entry_ && !self.HasStartTime() ? "<li>" : nullptr);
     }},
    {"Time", [](Self self) { return self.HasStartTime() ? self.FormatTimeText() : HValue(); }},
    {"SetTime", [](Self self) { return self.start_; }},
    {"EndTime", [](Self self) { return self.end_; }},
    {"Critical", [](Self self) -> HValue { return self.HasStartTime(); }},
    {"Span", [](Self self) -> HValue { return self.span_; }},
    {"DateSpan", [](Self self) { return self.GetDateSpan(); }},
    {"Conflict", [](Self self) -> HValue { return self.GetLane() != 0; }},
    {"ConflictPos", [](Self self) -> HValue { return std::max(self.GetLane() - 1, 0); }},
    {"IsRegular", [](Self self) -> HValue { return self.entry_ && self.entry_->IsRegular(); }},
};

void HCalendarWrapper::SetEntry(const HCalendarItem& entry) {
  entry_ = entry;
  start_ = GetStartValue(entry);
  end_ = GetEndValue(entry);
}

void HCalendarWrapper::SetFreeSlot(const HTime& start, const HTime& end) {
  const HDate day = owner_.GetDayCollection().GetDate();
  entry_.reset();
  start_ = HDateTime(day, start);
  end_ = HDateTime(day, end);
}

HObject* HCalendarWrapper::GetEvent() const {
  return entry_ ? owner_.GetDatabase()->GetObject(entry_->oid) : nullptr;
}

uint32_t HCalendarWrapper::GetOID() const { return GetEvent() ? entry_->oid : 0; }

HValue HCalendarWrapper::GetProperty(const char* name) {
  if (const Getter* get = FindNamed(kProperties, name)) return (*get)(*this);
  if (entry_ && entry_->series) {
    if (const auto* get = FindNamed(kSeriesProperties, name)) return (*get)(*entry_->series);
  }
  HObject* event = GetEvent();
  return event ? event->GetProperty(name) : HValue();
}

void HCalendarWrapper::SetProperty(const char* name, const HValue& value) {
  if (HObject* event = GetEvent()) event->SetProperty(name, value);
}

void HCalendarWrapper::PutProperty(const char* name, const HValue& value) {
  if (HObject* event = GetEvent()) event->PutProperty(name, value);
}

void HCalendarWrapper::RemoveProperty(const char* name) {
  if (HObject* event = GetEvent()) event->RemoveProperty(name);
}

HObject* HCalendarWrapper::GetObject(const char* name) {
  HObject* event = GetEvent();
  if (!event || !name) return nullptr;
  return IsSameName(name, "Inner") ? event : event->GetObject(name);
}

HValue HCalendarWrapper::CallMethod(const char* name, const HArgs& arguments) {
  HObject* event = GetEvent();
  if (!event || !name) return HValue();
  if (!IsSameName(name, "View")) return event->CallMethod(name, arguments);
  owner_.ViewEntry(*entry_, *this, arguments);
  return HValue();
}

HString HCalendarWrapper::FormatTimeText() const {
  return entry_ ? FormatTimeTextOn(*entry_, owner_.GetDayCollection().GetDate()) : HString();
}

HString HCalendarWrapper::FormatTimeTextOn(const EventTimes& times, const HDate& day) const {
  const HDateTime& start = times.start;
  if (!times.end.IsTimeValid()) return FormatMoment(start, start.date);
  const HDate shown_day = start.date == times.end.date ? start.date : day;
  const HString text = FormatMoment(start, shown_day);
  if (owner_.GetDayCollection().ShowsEndTime()) {
    return text + "-" + FormatMoment(times.end, shown_day);
  }
  return start.date == shown_day ? text : text + "-";
}

HValue HCalendarWrapper::GetDateSpan() const {
  return entry_ ? HValue(CountDaysInView(owner_.GetDayCollection().GetDate())) : HValue();
}

int32_t HCalendarWrapper::CountDaysInView(const HDate& first_day) const {
  return CountCommonDays(first_day, owner_.GetViewLength(), entry_->start.date, entry_->end.date);
}

HValue schedule::GetStartValue(const EventTimes& times) {
  return times.IsRegular() ? HValue(times.start.time) : HValue(times.start);
}

HValue schedule::GetEndValue(const EventTimes& times) {
  return times.IsRegular() ? HValue(times.end.time) : HValue(times.end);
}
