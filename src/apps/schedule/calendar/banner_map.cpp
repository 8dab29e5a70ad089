#include "apps/schedule/calendar/banner_map.h"

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/errors.h"

using namespace schedule;

namespace {

bool AreDates(const HArgs& values) {
  return HBannerItem::IsKey(values[0]) && HBannerItem::IsKey(values[1]);
}

}  // namespace

HObject* HBannerWrapper::GetEntryObject() const {
  return owner_.GetDatabase()->GetObject(item_.oid);
}

HValue HBannerWrapper::GetProperty(const char* name) {
  HObject* object = GetEntryObject();
  if (!object || !name) return HValue();
  const auto& [first, last] = item_.key;
  if (IsSameName(name, "SetDate")) return first;
  if (IsSameName(name, "EndDate")) return last;
  if (!IsSameName(name, "Span")) return object->GetProperty(name);
  if (!day_.IsValid() || (day_ != owner_.view_start_ && day_ != first)) return HValue();
  return CountCommonDays(owner_.view_start_, owner_.view_length_, first, last);
}

void HBannerWrapper::SetProperty(const char* name, const HValue& value) {
  if (HObject* object = GetEntryObject()) object->SetProperty(name, value);
}

void HBannerMap::SetProperty(const char* name, const HValue& value) {
  if (name && IsSameName(name, "SetDate")) {
    if (IsValidKey(value)) view_start_ = value.GetDate();
  } else if (name && IsSameName(name, "Days")) {
    view_length_ = value.GetLong();
  } else {
    HBTreeCalendar::SetProperty(name, value);
  }
}

bool HBannerMap::AddRange(const HArgs& values, HObject* object) {
  HPersist* member = AsMember(object);
  if (!AreDates(values) || !member || member->GetOID() != 0) return false;
  AddBannerItem(values[0].GetDate(), values[1].GetDate(), *member);
  return true;
}

bool HBannerMap::ChangeKey(const HValue& key, uint32_t oid, const HValue& new_key) {
  return IsValidKey(key) && ChangeRange(key.GetDate(), oid, {new_key, new_key});
}

bool HBannerMap::ChangeRange(const HDate& day, uint32_t oid, const HArgs& values) {
  const std::optional<HBannerItem> item = AreDates(values) ? FindEntry(day, oid) : std::nullopt;
  if (!item) return false;
  const std::pair range(values[0].GetDate(), values[1].GetDate());
  if (item->key == range) return true;
  TakeCovering(day, oid);
  HPersist* object = GetDatabase()->GetObject(oid);
  if (object) AddBannerItem(range.first, range.second, *object);
  return object != nullptr;
}

bool HBannerMap::RemoveByKey(const HValue& key) {
  const std::optional<HBannerItem> item = FindFirst(key);
  return item && Remove(key, item->oid);
}

bool HBannerMap::RemoveEndedBefore(const HDate& day) {
  if (!day.IsValid()) return false;
  bool has_entries = false;
  for (const HBannerItem& item : ListCovering(HDate())) {
    if (!item.key.first.IsValid()) continue;
    has_entries = true;
    if (item.key.second < day) Remove(item.key.first, item.oid);
  }
  return has_entries;
}

HObject* HBannerMap::GetObject(const HValue& key, uint32_t oid) {
  return Wrap(FindEntry(key, oid), key.GetDate());
}

HObject* HBannerMap::Seek(const HValue& key) { return Wrap(FindFirst(key), key.GetDate()); }

std::optional<HBannerItem> HBannerMap::FindFirst(const HValue& key) {
  return key.GetDate().IsValid() ? HBTreeCalendar::FindFirst(key) : std::nullopt;
}

void HBannerMap::ValidateRange(const HDate& first, const HDate& last) {
  if (!first.IsValid() || !last.IsValid()) throw HServerException(kErrorBadDate);
  if (first > last) throw HServerException(kErrorEndBeforeStart);
  for (const HDate day : Days(first, last)) {
    if (ContainsKey(day)) throw HServerException(kErrorDayTaken);
  }
}

void HBannerMap::AddBannerItem(const HDate& first, const HDate& last, HPersist& object) {
  ValidateRange(first, last);
  object.MakePersistent();
  AddItem({{object.GetOID(), {first, last}}});
}

HObject* HBannerMap::Wrap(const std::optional<HBannerItem>& item, const HDate& day) {
  if (!item) return nullptr;
  wrapper_.SetEntry(*item, day);
  return &wrapper_;
}

HObject* HAnniversaryMap::Seek(const HValue& key) {
  const HDate day = key.GetDate();
  return HBannerMap::Seek(HDate(kYear, day.month, day.day));
}
