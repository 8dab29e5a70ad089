#include "objectdb/model/map.h"

bool HMap::Add(const HValue&, HObject*) { return false; }
bool HMap::Remove(const HValue&, uint32_t) { return false; }
bool HMap::RemoveByKey(const HValue&) { return false; }
void HMap::RemoveAll() {}
bool HMap::Contains(const HValue&, uint32_t) { return false; }
bool HMap::ContainsKey(const HValue&) { return false; }
HObject* HMap::GetObject(const HValue&, uint32_t) { return nullptr; }
HObject* HMap::Seek(const HValue&) { return nullptr; }
bool HMap::ChangeKey(const HValue&, uint32_t, const HValue&) { return false; }
bool HMap::AddLink(const HValue&, HObject*) { return false; }
bool HMap::Detach(const HValue&, HObject*) { return false; }

bool HCalendar::AddRange(const HArgs&, HObject*) { return false; }
bool HCalendar::ChangeRange(const HDate&, uint32_t, const HArgs&) { return false; }
bool HCalendar::CheckConflict(const HArgs&) { return false; }
bool HCalendar::SetRepeatLimit(const HDate&, uint32_t, const HDate&) { return false; }
bool HCalendar::AddExceptionDate(const HDate&, uint32_t, const HDate&) { return false; }
bool HCalendar::RemoveEndedBefore(const HDate&) { return false; }
bool HCalendar::LinkRange(const HArgs&, HObject*) { return false; }
bool HCalendar::CopyExceptionDates(const HDate&, uint32_t, const HDate&, const HDate&, HObject*) {
  return false;
}
bool HCalendar::PruneExceptionDates(const HDate&, uint32_t) { return false; }
