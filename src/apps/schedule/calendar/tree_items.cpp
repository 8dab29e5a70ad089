#include "apps/schedule/calendar/tree_items.h"

#include <algorithm>

#include "objectdb/stores/database.h"

void HSpotItem::Read(HDatabaseBuffer& buffer) {
  oid = buffer.ReadDWord();
  key.first.Read(buffer);
  key.second.Read(buffer);
}

void HSpotItem::Write(HDatabaseBuffer& buffer) const {
  buffer.WriteDWord(oid);
  key.first.Write(buffer);
  key.second.Write(buffer);
}

bool HSpotItem::Widen(const HSpotItem& other) {
  if (key.first <= other.key.first && other.key.second <= key.second) return false;
  key = {std::min(key.first, other.key.first), std::max(key.second, other.key.second)};
  return true;
}

void HRegularItem::Read(HDatabaseBuffer& buffer) {
  HSpotItem times;
  times.Read(buffer);
  oid = times.oid;
  start = times.key.first.time;
  end = times.key.second.time;
  key.first.Read(buffer);
  key.limit.Read(buffer);
  key.rule.type = buffer.ReadLong();
  key.rule.day = buffer.ReadLong();
}

void HRegularItem::Write(HDatabaseBuffer& buffer) const {
  HSpotItem::From(ToEntry()).Write(buffer);
  key.first.Write(buffer);
  key.limit.Write(buffer);
  buffer.WriteLong(key.rule.type);
  buffer.WriteLong(key.rule.day);
}

int HRegularItem::Compare(const HRegularItem& other) const {
  const int by_end = GetLastDay().Compare(other.GetLastDay());
  return by_end != 0 ? by_end : key.first.Compare(other.key.first);
}

bool HRegularItem::Widen(const HRegularItem& other) {
  const EventTimes::Series before = key;
  key.first = std::min(key.first, other.key.first);
  if (other.GetLastDay() > GetLastDay()) key.limit = other.key.limit;
  return key != before;
}

bool HRegularItem::OccursOn(HDatabase& database, const HDate& day) const {
  return key.rule.MatchesDate(day) && !schedule::IsExceptionDate(database.GetObject(oid), day);
}
