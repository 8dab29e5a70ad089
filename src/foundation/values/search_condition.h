#pragma once

#include <cstdint>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

// One condition of a detailed search: what is looked at, how, and what it is compared with.
struct HSearchCondition {
  // The numbers come from search pages and are stored with saved searches. Letters count without
  // regard to their ASCII case.
  enum Operator : int32_t {
    kContains = 1,  // no text to look for means: is empty
    kContainsNot = 2,
    kEquals = 3,
    kDiffers = 4,
    kOnOrAfter = 5,  // dates and time stamps only
    kOnOrBefore = 6,
    kGreater = 7,  // numbers, also written as text
    kAtLeast = 8,
    kLess = 9,
    kAtMost = 10,
    kIsSet = 11,  // as a number other than 0
    kIsNotSet = 12,
  };

  HString name;       // of the field, or
  int32_t field = 0;  // the number of a field that users have defined
  int32_t operation = 0;
  HValue value;

  // Whether a field's value meets the condition. An unknown operation is never met.
  //
  // A date is compared with dates and the local days of time stamps, a time stamp with time stamps
  // to the minute; neither is equal to, nor different from, a value of any other type.
  bool Match(const HValue& candidate) const;
};

// What people mean by a typed number: "007" is 7 and "1.50" is 1.5. Values other than text, and
// text that is no number, are answered as they are, the latter without zeros before a digit.
HValue ParseNumericValue(const HValue& value);
