#pragma once

#include <cstdint>
#include <source_location>
#include <utility>

#include "foundation/exception.h"
#include "foundation/text/string.h"

// A fault of a page itself, or of what a job was given. The reason is for whoever wrote the page or
// runs the job, not for readers.
class PageError : public HServerException {
 public:
  explicit PageError(int32_t code, HString reason,
                     std::source_location where = std::source_location::current())
      : HServerException(code, where), reason_(std::move(reason)) {}

  const HString& GetReason() const { return reason_; }

 private:
  HString reason_;
};

// Most of these faults; others have the numbers that they have elsewhere.
inline constexpr int32_t kPageIsWrong = 101;
