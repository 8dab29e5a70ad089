#pragma once

#include <cstdint>
#include <exception>

#include "foundation/text/string.h"

// What something that was thrown means for the request.
struct HThrown {
  explicit HThrown(std::exception_ptr thrown);

  // The number that error pages tell.
  int32_t code = 101;
  // The line of the source that threw it; 0 when unknown.
  int32_t line = 0;
  // For the log; empty when nothing is known.
  HString message;
  // The page that runs instead, and whether that page ends like any other, with a commit.
  HString page;
  bool commits = false;
};

// The number of whatever was thrown, as error pages and long-running jobs tell it.
int32_t GetErrorCode(std::exception_ptr thrown);
