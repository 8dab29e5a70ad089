#include "server/stored.h"

#include <algorithm>

#include "server/system.h"

HCollection& GetOrCreateList(HObject& parent, const char* name) {
  return *AsCollection(
      GetOrCreateObject(&parent, name, HInterfaceKind::kCollection, HContainerList::kClassName));
}

HVector& GetOrCreateValues(HObject& parent, const char* name) {
  return *AsVector(GetOrCreateObject(&parent, name, HInterfaceKind::kVector, HValues::kClassName));
}

std::vector<HValue> ListValues(HObject* list) {
  std::vector<HValue> values;
  if (const HVector* vector = AsVector(list)) {
    for (int32_t i = 0; i < vector->GetCount(); ++i) values.push_back(vector->GetAt(i));
  }
  return values;
}

void MoveValueToTail(HVector& list, const HValue& value) {
  const int32_t place = list.Find(value);
  if (place < 0) return;
  list.RemoveAt(place);
  list.Add(value);
}

bool AddOnce(HVector& list, const HValue& value) {
  return !list.Contains(value) && list.Add(value);
}

void SetIds(HVector& list, std::span<const uint32_t> ids) {
  list.RemoveAll();
  for (const uint32_t id : ids) list.Add(id);
}

bool HasId(std::span<const uint32_t> ids, uint32_t id) {
  return std::ranges::find(ids, id) != ids.end();
}

bool HasStayedFor(HObject& object, const char* key, int64_t seconds) {
  const int32_t now = GetCurrentSystem().GetRequestTime();
  const int32_t time = object.GetProperty(key).GetLong();
  if (IsStillToCome(time, now)) object.SetPropertyTimeStamp(key, now);
  return !IsStillToCome(time, now) && SecondsSince(time, now) > seconds;
}

bool MayDeleteByAge(HObject& settings, const char* key) {
  constexpr char kIsDoubted[] = "ClockIsDoubted";
  constexpr int64_t kDay = 24 * 60 * 60;
  constexpr int64_t kMonth = 28 * kDay;
  const int64_t now = GetCurrentSystem().GetRequestTime();
  const int64_t last = settings.GetProperty(key).GetLong();
  const int64_t pause = now - last;
  if (pause < 0 && pause >= -kDay) return false;
  // A clock that has run on for the day of doubt is right, however long nobody has asked since.
  const bool was_doubted = HasFlag(settings, kIsDoubted);
  const bool is_plausible = last == 0 || (pause >= 0 && (was_doubted || pause <= kMonth));
  if (is_plausible && !was_doubted && pause <= kDay) return true;
  const int64_t next = is_plausible ? now : std::min<int64_t>(now + kDay, INT32_MAX);
  settings.SetPropertyTimeStamp(key, static_cast<int32_t>(next));
  SetFlag(settings, kIsDoubted, !is_plausible);
  return is_plausible;
}

void CopyProperties(HObject& target, HObject& source, std::initializer_list<const char*> keys) {
  for (const char* key : keys) {
    if (const HValue value = source.GetProperty(key); value.GetType() != HValue::kNone) {
      target.PutProperty(key, value);
    } else {
      target.RemoveProperty(key);
    }
  }
}
