// The inputs for dates, times and spans of time.
#pragma once

#include "commands/db/field_input.h"

namespace dbapp {

// Lists named "ID.Year" to "ID.Second". A field with the setting "Text" has one box, "TextID",
// instead. With "Current" the form of a new record starts with the time of the request.
void WriteDateInput(const FieldInput& input);
void WriteTimeInput(const FieldInput& input);
void WriteDateTimeInput(const FieldInput& input);

// A box for each unit of the field, named "ID_Day" to "ID_Second".
void WriteSpanBoxes(const FieldInput& input);

}  // namespace dbapp
