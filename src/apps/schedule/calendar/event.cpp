#include "apps/schedule/calendar/event.h"

#include "foundation/text/one_line.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "objectdb/stores/database.h"
#include "server/named_objects.h"
#include "system/stamps.h"

namespace {

using Event = HCalendarEvent;

HValue GetLineMemo(Event& event) { return ToOneLine(event.GetText(Event::kMemo)); }

HValue CountMembers(Event& event) {
  const HVector* users = event.FindList(Event::kUsers);
  const HVector* facilities = event.FindList(Event::kFacilities);
  return users ? HValue(users->GetCount() + (facilities ? facilities->GetCount() : 0)) : HValue();
}

constexpr Named<HValue (*)(Event&)> kProperties[] = {
    {"Title", [](Event& event) -> HValue { return event.GetTitle(); }},
    {"LineMemo", GetLineMemo},
    {"Shared", [](Event& event) { return CountMembers(event).GetLong() > 1 ? "+" : HValue(); }},
    {"MembersCount", CountMembers},
    {"TempMark", [](Event& event) { return event.IsTemporary() ? "【仮】" : HValue(); }},
};

}  // namespace

HValue HCalendarEvent::GetProperty(const char* name) {
  if (const auto* get = FindNamed(kProperties, name)) return (*get)(*this);
  return HTarget::GetProperty(name);
}

HString HCalendarEvent::GetTitle() {
  const HString menu = GetText(kMenuName);
  const HString detail = GetText(kDetail);
  if (menu.IsEmpty()) return detail.IsEmpty() ? "--" : detail;
  return detail.IsEmpty() ? menu : menu + ":" + detail;
}

schedule::Members HCalendarEvent::GetMembers() {
  return {GetEventUserIds(*this), GetEventFacilityIds(*this)};
}

void HCalendarEvent::StampChange() {
  StampModifier(*this);
  SetProperty(kVersion, GetProperty("MTime"));
}

bool HCalendarEvent::Lists(const char* list, uint32_t id) {
  const HVector* ids = FindList(list);
  return ids && ids->Contains(id);
}

schedule::Ids GetEventUserIds(HCalendarEvent& event) {
  return ListIds(event.GetObject(Event::kUsers));
}

schedule::Ids GetEventFacilityIds(HCalendarEvent& event) {
  return ListIds(event.GetObject(Event::kFacilities));
}

HCalendarEvent* schedule::LoadEvent(HDatabase& store, uint32_t id) {
  return dynamic_cast<Event*>(store.GetObject(id));
}

HCalendarEvent* schedule::AsEvent(HObject* object) {
  if (auto* event = dynamic_cast<Event*>(object)) return event;
  return object ? dynamic_cast<Event*>(object->GetObject("Inner")) : nullptr;
}
