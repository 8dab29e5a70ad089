#include "apps/schedule/unreached/event_marks.h"

#include "apps/schedule/events/split_family.h"
#include "objectdb/model/record.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/time_maps.h"
#include "server/stored.h"

using namespace schedule;

namespace CalendarLogic {
namespace {

constexpr char kMark[] = "Mark";
constexpr char kDay[] = "Date";

HDateMap& GetDays() { return GetOrCreateChild<HDateMap>(GetEventMarkObject(), "DateMap"); }

HDWordMap& GetSingles() { return GetOrCreateChild<HDWordMap>(GetEventMarkObject(), "EventMap"); }

HValue MarkOrNothing(const HString& mark) { return mark.IsEmpty() ? HValue() : HValue(mark); }

struct BannerMark {
  HDate day;
  HString mark;
};

BannerMark ParseBannerMark(const HValue& stored) {
  const HString text = stored.GetString();
  const int32_t colon = text.FindChar(':');
  if (colon < 0) return {};
  return {HValue::FromText(text.Left(colon)).GetDate(), text.MidFrom(colon + 1)};
}

HString ReadBannerMark(const ScheduledEvent& banner) {
  const auto [day, mark] = ParseBannerMark(GetEventMarkRecord().GetValueAt(banner.GetId()));
  if (!mark.IsEmpty() && day != banner.day) {
    SetEventMark(banner.day, banner.GetId(), MarkedKind::kBanner, mark);
  }
  return mark;
}

HString ReadSingleMark(const ScheduledEvent& event, HObject& entry) {
  const HString mark = entry.GetProperty(kMark).GetString();
  if (entry.GetProperty(kDay).GetDate() != event.day) {
    SetEventMark(event.day, event.GetId(), MarkedKind::kSingle, mark);
  }
  return mark;
}

HString InheritMark(const ScheduledEvent& event, HRecord& marks) {
  const uint32_t parent_id = FindMarkedSplitParent(event.event, &marks);
  if (parent_id == 0) return HString();
  const HString mark = marks.GetValueAt(parent_id).GetString();
  marks.RemoveValueAt(parent_id);
  SetEventMark(event.day, event.GetId(),
               event.entry.IsRegular() ? MarkedKind::kSeries : MarkedKind::kSingle, mark);
  return mark;
}

void StoreSingleMark(const HDate& day, uint32_t event_id, const HString& mark) {
  HObject& entry = *GetEventMarkEntry(event_id, IfMissing::kCreate);
  if (HRecord* former = GetDateMarkRecord(entry.GetProperty(kDay).GetDate(), IfMissing::kNull)) {
    former->RemoveValueAt(event_id);
  }
  entry.SetPropertyDate(kDay, day);
  entry.SetPropertyString(kMark, mark);
  if (mark.IsEmpty()) GetSingles().RemoveByKey(event_id);
}

// The marks of single events that have moved beyond the last day stay.
void PurgeDay(HRecord& marks, const HDate& last_day) {
  for (const HValueItem& mark : std::vector(marks.GetValues())) {
    HObject* entry = GetEventMarkEntry(mark.index, IfMissing::kNull);
    if (entry && entry->GetProperty(kDay).GetDate() > last_day) continue;
    GetSingles().RemoveByKey(mark.index);
    marks.RemoveValueAt(mark.index);
  }
}

}  // namespace

void SetEventMark(const HDate& day, uint32_t event_id, MarkedKind kind, const HString& mark) {
  if (!day.IsValid() || event_id == 0) throw HServerException(kErrorObjectMissing);
  if (kind == MarkedKind::kBanner) {
    const HString dated = mark.IsEmpty() ? mark : HValue(day).GetString() + ":" + mark;
    GetEventMarkRecord().SetValueAt(event_id, MarkOrNothing(dated));
    return;
  }
  if (kind == MarkedKind::kSingle) StoreSingleMark(day, event_id, mark);
  GetDateMarkRecord(day, IfMissing::kCreate)->SetValueAt(event_id, MarkOrNothing(mark));
}

HString GetEventMark(const ScheduledEvent& event) {
  if (!event.day.IsValid()) return HString();
  if (event->IsBanner()) return ReadBannerMark(event);
  HObject* entry = GetEventMarkEntry(event.GetId(), IfMissing::kNull);
  if (entry && !event.entry.IsRegular()) return ReadSingleMark(event, *entry);
  HRecord* marks = GetDateMarkRecord(event.day, IfMissing::kNull);
  if (!marks) return HString();
  const HValue mark = marks->GetValueAt(event.GetId());
  return mark.IsEmpty() ? InheritMark(event, *marks) : mark.GetString();
}

void PurgeEventMarks(const HDate& last_day) {
  HDateMap& days = GetDays();
  HDateMap::Cursor cursor(days);
  for (cursor.SeekStart(false); cursor.Get() && cursor.Get()->key <= last_day;) {
    const HDateItem day = *cursor.Get();
    cursor.Move(false);
    HRecord* marks = AsRecord(days.GetItemObject(day));
    if (marks) PurgeDay(*marks, last_day);
    if (!marks || marks->IsEmpty()) days.Remove(day.key, day.oid);
  }
  HRecord& banners = GetEventMarkRecord();
  for (const HValueItem& mark : std::vector(banners.GetValues())) {
    if (ParseBannerMark(mark.value).day <= last_day) banners.RemoveValueAt(mark.index);
  }
}

HTarget& GetEventMarkObject() { return GetOrCreateChild(GetPersonalCalendar(), "EventMark"); }

HObject& GetEventMarkDateMap() { return GetDays(); }

HObject& GetEventMarkEventMap() { return GetSingles(); }

HRecord& GetEventMarkRecord() { return GetOrCreateChild<HRecord>(GetEventMarkObject(), "Record"); }

HRecord* GetDateMarkRecord(const HDate& day, IfMissing if_missing) {
  HDateMap& days = GetDays();
  if (const auto item = days.FindFirst(day)) return AsRecord(days.GetItemObject(*item));
  if (if_missing == IfMissing::kNull) return nullptr;
  return &AddEntry<HRecord>(days, day);
}

HObject* GetEventMarkEntry(uint32_t event_id, IfMissing if_missing) {
  HObject* entry = GetSingles().Seek(event_id);
  return entry || if_missing == IfMissing::kNull ? entry : &AddEntry(GetSingles(), event_id);
}

}  // namespace CalendarLogic
