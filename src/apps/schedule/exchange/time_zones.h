#pragma once

#include <optional>
#include <string_view>

#include "foundation/values/date_time.h"

namespace schedule {

// That moment of universal time in the installation's time zone.
HDateTime FromUniversalTime(const HDateTime& moment);

// The reverse. Nothing beyond the years of time stamps, or without a time.
std::optional<HDateTime> ToUniversalTime(const HDateTime& moment);

// The same of a moment in the zone of that name: "America/New_York", or as Windows calls it,
// "Eastern Standard Time". Nothing for a zone that nobody knows.
std::optional<HDateTime> FromTimeOfZone(const HDateTime& moment, std::string_view zone);

}  // namespace schedule
