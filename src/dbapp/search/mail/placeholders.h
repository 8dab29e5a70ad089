// Patterns that a library's designer writes, for the subject of a mail and for the extra column of
// the log: "%12F" stands for the record's value of field 12.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "foundation/text/string.h"

class HTarget;

namespace dbapp {

// What else "%" and one letter stand for.
struct Placeholder {
  char letter;
  HString text;
};

// A value comes on one line and cut to 20 characters, and is empty when there is no such record.
// What names no field and no letter stays as it is. The pattern is read once, so nothing that is
// put in counts as a placeholder itself. The reader is the user who is to read it; 0 is the
// visitor.
HString FillPlaceholders(std::string_view pattern, HTarget& root, uint32_t record,
                         std::span<const Placeholder> letters = {}, uint32_t reader = 0);

}  // namespace dbapp
