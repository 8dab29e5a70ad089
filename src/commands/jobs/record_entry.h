// Records as people write them in a table.
#pragma once

#include <cstdint>

class HProperties;

namespace jobs {

// Adds a record with these values, each under the name of its field, and answers its number. Dates
// and times are typed as on phones, or as spreadsheets write them, like numbers; spans of time as
// "1:30" in the units that the field offers, and the choices of a check box list with commas
// between them. Yes and no have the words and signs that are usual in tables, and people go by
// their accounts or names. kErrorBadValue, with the field and the value, for what is not
// understood.
uint32_t AddRecord(uint32_t library, const HProperties& values);

}  // namespace jobs
