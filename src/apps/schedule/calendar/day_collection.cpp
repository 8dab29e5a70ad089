#include "apps/schedule/calendar/day_collection.h"

#include <algorithm>
#include <utility>

#include "apps/schedule/calendar/calendar_map.h"
#include "apps/schedule/calendar/days.h"

using namespace schedule;

namespace {

constexpr int32_t kUsualFirstHour = 8;
constexpr int32_t kUsualLastHour = 20;
constexpr int32_t kUsualUnit = 30;

int32_t HourToMinutes(const HValue& hour) {
  return std::clamp(hour.GetLong(), 0, kHoursPerDay) * kMinutesPerHour;
}

}  // namespace

int32_t HCalendarCollection::RoundUnit(int32_t minutes) {
  if (minutes < 1) return kUsualUnit;
  for (const int32_t unit : {5, 10, 15, 30}) {
    if (minutes <= unit) return unit;
  }
  return kMinutesPerHour;
}

void HCalendarCollection::Fill(const HDate& day, std::vector<HCalendarItem> entries) {
  date_ = day;
  entries_ = std::move(entries);
  lanes_are_due_ = has_lanes_;
}

HValue HCalendarCollection::GetProperty(const char* name) {
  const bool wants_count = name && IsSameName(name, "BannersCount");
  if (!wants_count && !(name && IsSameName(name, "HasBanner"))) return HValue();
  const auto count = static_cast<int32_t>(
      std::ranges::count_if(entries_, [&](const auto& entry) { return IsLoadedBanner(entry); }));
  return wants_count ? count : count > 0;
}

void HCalendarCollection::SetProperty(const char* name, const HValue& value) {
  using Self = HCalendarCollection&;
  using Value = const HValue&;
  static constexpr Named<void (*)(Self, Value)> kSetters[] = {
      {"List",
       [](Self self, Value on) {
         if (on.GetLong() != 0) self.hours_.reset();
       }},
      {"SetHour", [](Self self, Value hour) { self.GetHours().start = HourToMinutes(hour); }},
      {"EndHour", [](Self self, Value hour) { self.GetHours().end = HourToMinutes(hour); }},
      {"Unit", [](Self self, Value minutes) { self.unit_ = RoundUnit(minutes.GetLong()); }},
      {"EndTime", [](Self self, Value on) { self.shows_end_time_ = on.GetLong() != 0; }},
      {"AllEvents", [](Self self, Value on) { self.walks_all_events_ = on.GetLong() != 0; }},
      {"SearchText",
       [](Self self, Value text) {
         self.search_.SetSearchText(text.GetString());
         self.search_.ParseSearchText();
       }},
  };
  if (const auto* set = FindNamed(kSetters, name)) (*set)(*this, value);
}

void HCalendarCollection::RemoveProperty(const char* name) {
  if (name && (IsSameName(name, "SetHour") || IsSameName(name, "EndHour"))) hours_.reset();
}

HObject* HCalendarCollection::GetObject(const char* name) {
  if (name && IsSameName(name, "SearchItems")) return &search_.GetSearchItems();
  if (!name || !IsSameName(name, "Banner")) return nullptr;
  for (const HCalendarItem& entry : entries_) {
    if (IsLoadedBanner(entry)) return owner_.WrapEntry(entry);
  }
  return nullptr;
}

bool HCalendarCollection::Contains(HObject* event) {
  return owner_.AsNeighbour(event) && ContainsOID(event->GetOID());
}

HObject* HCalendarCollection::GetByOID(uint32_t oid) {
  const HCalendarItem* entry = FindEntry(oid);
  return entry && owner_.GetDatabase()->GetObject(oid) ? owner_.WrapEntry(*entry) : nullptr;
}

HIterator* HCalendarCollection::GetIterator() {
  if (std::exchange(lanes_are_due_, false)) ComputeLanes();
  next_ = 0;
  remaining_ = hours_;
  is_first_step_ = true;
  if (remaining_) FindNextSlotEntry();
  return this;
}

bool HCalendarCollection::HasNext() {
  if (remaining_) return remaining_->start < remaining_->end;
  while (next_ < entries_.size() && !IsShown(entries_[next_])) ++next_;
  return next_ < entries_.size();
}

HObject* HCalendarCollection::Next() {
  if (remaining_) return walks_all_events_ ? NextTimedEntry() : NextRow();
  if (!HasNext()) throw HInvalidArgumentException();
  return owner_.WrapEntry(entries_[next_++]);
}

HCalendarCollection::Stretch& HCalendarCollection::GetHours() {
  if (!hours_) hours_ = {kUsualFirstHour * kMinutesPerHour, kUsualLastHour * kMinutesPerHour};
  return *hours_;
}

bool HCalendarCollection::IsShown(const HCalendarItem& entry) {
  HObject* event = owner_.GetDatabase()->GetObject(entry.oid);
  return event && (search_.GetSearchText().IsEmpty() || search_.Match(event));
}

bool HCalendarCollection::IsLoadedBanner(const HCalendarItem& entry) const {
  HObject* event = owner_.GetDatabase()->FindLoaded(entry.oid);
  return event && event->GetProperty("Banner") == HValue(1);
}

void HCalendarCollection::ComputeLanes() {
  for (auto later = entries_.begin(); later != entries_.end(); ++later) {
    later->lane = 0;
    for (auto earlier = entries_.begin(); earlier != later; ++earlier) {
      if (!earlier->OverlapsOn(date_, *later)) continue;
      earlier->lane = std::max(earlier->lane, 1);
      later->lane = std::max(later->lane, earlier->lane + 1);
    }
  }
}

HCalendarCollection::Stretch HCalendarCollection::GetRows(const HCalendarItem& entry) const {
  const HDateTime start = entry.GetStartOn(date_);
  const HDateTime end = entry.GetEndOn(date_);
  Stretch rows = {start.date == date_ ? ToMinutes(start.time) / unit_ * unit_ : 0, kMinutesPerDay};
  if (end.date != date_) return rows;
  const int32_t rounding = walks_all_events_ ? 0 : unit_ - 1;
  rows.end = end.IsTimeValid() ? (ToMinutes(end.time) + rounding) / unit_ * unit_ : 0;
  rows.end = std::max(rows.end, rows.start + unit_);
  return rows;
}

void HCalendarCollection::FindNextSlotEntry() {
  coming_.reset();
  while (next_ < entries_.size()) {
    const HCalendarItem& entry = entries_[next_++];
    if (!entry.HasStartTime() || !IsShown(entry)) continue;
    const Stretch rows = GetRows(entry);
    if (rows.start >= remaining_->end) break;
    if (rows.end <= remaining_->start) continue;
    coming_ = entry;
    coming_rows_ = {rows.start, std::min(rows.end, remaining_->end)};
    return;
  }
  next_ = entries_.size();
  coming_rows_ = {remaining_->end, remaining_->end};
  if (walks_all_events_) remaining_->start = remaining_->end;
}

HObject* HCalendarCollection::NextRow() {
  const int32_t row = remaining_->start;
  const bool follows_entry = row == coming_rows_.end;
  if (follows_entry) FindNextSlotEntry();
  const bool begins_stretch = std::exchange(is_first_step_, false) || follows_entry;
  remaining_->start += unit_;

  if (row == coming_rows_.start || (begins_stretch && row > coming_rows_.start)) {
    return SetSlotEntry(coming_, row, coming_rows_.end);
  }
  return SetSlotEntry(std::nullopt, row, begins_stretch ? coming_rows_.start : row);
}

HObject* HCalendarCollection::NextTimedEntry() {
  if (std::exchange(is_first_step_, false)) {
    return SetSlotEntry(coming_, std::max(coming_rows_.start, remaining_->start), coming_rows_.end);
  }
  FindNextSlotEntry();
  return SetSlotEntry(coming_, coming_rows_.start, coming_rows_.end);
}

HObject* HCalendarCollection::SetSlotEntry(const std::optional<HCalendarItem>& entry, int32_t start,
                                           int32_t end) {
  HCalendarWrapper& wrapper = owner_.GetWrapper();
  entry ? wrapper.SetEntry(*entry) : wrapper.SetFreeSlot(FromMinutes(start), FromMinutes(end));
  wrapper.SetSpan((end - start) / unit_);
  return &wrapper;
}
