#include "apps/notify/stamps.h"

#include "objectdb/model/target.h"
#include "server/system.h"

namespace notify {

Person GetPerson(HObject& item, const char* id_key, const char* name_key) {
  return {item.GetProperty(id_key).GetDWord(), item.GetProperty(name_key).GetString()};
}

Person GetActingPerson() {
  HTarget* user = GetCurrentLoginUser();
  return user ? Person{user->GetOID(), user->GetProperty("Name").GetString()} : Person{};
}

HValue GetNow() { return HValue::TimeStamp(GetCurrentSystem().GetRequestTime()); }

int32_t ToSeconds(const HValue& value) {
  return value.GetType() == HValue::kTimeStamp ? value.GetLong() : 0;
}

int32_t GetSeconds(HObject& item, const char* key) { return ToSeconds(item.GetProperty(key)); }

int64_t GetAge(HObject& item, const char* key) {
  return SecondsSince(GetSeconds(item, key), GetCurrentSystem().GetRequestTime());
}

HValue GetChangeTime(HObject& item) {
  const HValue changed = item.GetProperty("MTime");
  return changed.IsEmpty() ? item.GetProperty("CTime") : changed;
}

bool IsReadSince(const HValue& read_time, const HValue& event_time) {
  const int32_t now = GetCurrentSystem().GetRequestTime();
  return !read_time.IsEmpty() &&
         SecondsSince(read_time.GetLong(), now) <= SecondsSince(event_time.GetLong(), now);
}

}  // namespace notify
