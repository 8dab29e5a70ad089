#pragma once

#include <cstdint>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

class HObject;

// Who and when, as alerts and histories take them from stored items.
namespace notify {

inline constexpr int32_t kSecondsPerDay = 24 * 60 * 60;

struct Person {
  uint32_t id = 0;
  HString name{};
};

// The person whom two properties of an item name: `GetPerson(memo, "UID", "Writer")`.
Person GetPerson(HObject& item, const char* id_key, const char* name_key);
// The user of this moment; id 0 and no name when nobody acts.
Person GetActingPerson();

// The request's time as a value.
HValue GetNow();
// The seconds of a time stamp; 0 for every other value.
int32_t ToSeconds(const HValue& value);
// The same of a property.
int32_t GetSeconds(HObject& item, const char* key);
// How many seconds ago a property's time stamp was, by SecondsSince.
int64_t GetAge(HObject& item, const char* key);

// The item's "MTime", or its "CTime" when it was never changed.
HValue GetChangeTime(HObject& item);
// Whether a read time is set and not before the event. Times that are still to come are long past
// here too: nothing stays new, or read, until the clock gets there.
bool IsReadSince(const HValue& read_time, const HValue& event_time);

}  // namespace notify
