#pragma once

#include <cstdint>

#include "foundation/values/value.h"

namespace todos {

// What pages can ask of both lists: a "Category" (byte for byte; empty for any), a
// "SearchPriority" (-1 for any), and the days from "SearchSetDate" to "SearchEndDate", which count
// once both are valid. Which of its dates must lie in these days is the list's matter.
class Filter {
 public:
  // False for any other name.
  bool Set(const char* name, const HValue& value);

  bool IsSet() const { return !category_.IsEmpty() || priority_ != kAnyPriority || HasDays(); }
  bool AcceptsCategoryAndPriority(HObject& item) const;
  // Without days every date does; with them no invalid one.
  bool AcceptsDay(const HDate& day) const;

 private:
  static constexpr int32_t kAnyPriority = -1;

  bool HasDays() const { return first_day_.IsValid() && last_day_.IsValid(); }

  HString category_;
  int32_t priority_ = kAnyPriority;
  HDate first_day_;
  HDate last_day_;
};

}  // namespace todos
