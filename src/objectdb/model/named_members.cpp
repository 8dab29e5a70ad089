#include "objectdb/model/named_members.h"

HString ShareName(std::string_view name, uint32_t hash) {
  constexpr size_t kLongestName = 32;
  constexpr uint32_t kNames = 512;
  static HString* const names = new HString[kNames];  // each where its hash leads, the latest stays

  if (name.size() > kLongestName) return name;
  HString& latest = names[(hash ^ hash >> 16) % kNames];
  if (latest != name) latest = name;
  return latest;
}
