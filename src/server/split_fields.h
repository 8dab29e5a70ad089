#pragma once

#include <string_view>

#include "foundation/values/value.h"
#include "server/arguments.h"

// Forms send a date or a time in several fields, named "SetDate.Year", "SetDate.Month" and so on.

// Whether it is one of the names behind the dot.
bool IsSplitFieldName(std::string_view name);
// The name of the whole: "SetDate" for "SetDate.Year", and any other name as it is.
std::string_view GetWholeFieldName(std::string_view name);

// The date, time or date-time that the request's fields of that name make up; nothing when there
// are none. What was left blank stays unset. Nothing is corrected: what was typed wrong, or does
// not fit its field, comes out as an invalid date or time.
HValue MergeSplitFields(const HCGIArgs& arguments, std::string_view name);
