#include "apps/schedule/calendar/banner_collection.h"

#include <algorithm>

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/event.h"
#include "apps/schedule/calendar/shared_calendar.h"

using namespace schedule;

void HBannersEventWrapper::SetFound(const HCalendarItem& entry, const HDate& day) {
  SetEntry(entry);
  day_ = day;
}

HValue HBannersEventWrapper::GetProperty(const char* name) {
  if (!entry_ || !name) return HValue();
  if (IsSameName(name, "SetDate")) return day_;
  if (IsSameName(name, "DateSpan")) return CountDaysInView(view_start_);
  return HCalendarWrapper::GetProperty(name);
}

HString HBannersEventWrapper::FormatTimeText() const {
  if (!entry_) return HString();
  const HDate first = entry_->start.date;
  const HDate last = entry_->end.date;
  return HString::Formatted("%d/%d-%d/%d", first.month, first.day, last.month, last.day);
}

HBannerCalendarCollection::HBannerCalendarCollection(HSharedCalendarMap& owner)
    : owner_(owner), wrapper_(owner, first_day_) {}

void HBannerCalendarCollection::Fill() {
  Clear();
  for (const HDate day : Days(first_day_, DayBefore(end_day_))) {
    for (const HCalendarItem& entry : owner_.ListSelected(day)) {
      HCalendarEvent* event = LoadEvent(*owner_.GetDatabase(), entry.oid);
      if (event && event->IsBanner()) Add(day, entry);
    }
  }
}

void HBannerCalendarCollection::Clear() {
  entries_.clear();
  days_.clear();
  line_ends_.clear();
  next_ = 0;
}

bool HBannerCalendarCollection::Add(const HDate& day, const HCalendarItem& banner) {
  if (ContainsOID(banner.oid)) return false;
  auto line = std::ranges::find_if(line_ends_, [&](size_t end) {
    return shares_lines_ && entries_[end - 1].end.date < banner.start.date;
  });
  if (line == line_ends_.end()) line = line_ends_.insert(line, entries_.size());
  const auto place = static_cast<std::ptrdiff_t>(*line);
  entries_.insert(entries_.begin() + place, banner);
  days_.insert(days_.begin() + place, day);
  for (; line != line_ends_.end(); ++line) ++*line;
  return true;
}

HValue HBannerCalendarCollection::GetProperty(const char* name) {
  const Named<int32_t> numbers[] = {
      {"Count", GetCount()},
      {"LineCount", static_cast<int32_t>(line_ends_.size())},
      {"IsParagraph", IsParagraph()},
  };
  const int32_t* number = FindNamed(numbers, name);
  return number ? HValue(*number) : HValue();
}

void HBannerCalendarCollection::SetProperty(const char* name, const HValue& value) {
  if (!name) return;
  if (IsSameName(name, "SetDate")) first_day_ = value.GetDate();
  if (IsSameName(name, "EndDate")) end_day_ = value.GetDate();
  if (IsSameName(name, "ViewSor")) shares_lines_ = value.GetLong() != 0;
}

bool HBannerCalendarCollection::IsParagraph() const {
  return next_ >= entries_.size() || std::ranges::binary_search(line_ends_, next_);
}

HIterator* HBannerCalendarCollection::GetIterator() {
  next_ = 0;
  return this;
}

HObject* HBannerCalendarCollection::Next() {
  if (!HasNext()) return nullptr;
  wrapper_.SetFound(entries_[next_], days_[next_]);
  ++next_;
  return &wrapper_;
}
