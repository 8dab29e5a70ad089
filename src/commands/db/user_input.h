#pragma once

#include "commands/db/field_input.h"

namespace dbapp {

// The list of a User field: the present name, no name, the visitor, and then all whom the field
// offers, group by group. The worker field of a task ends with the record's creator, whom the
// argument "RegisterCaption" says what to call.
void WriteUserSelect(const FieldInput& input);

}  // namespace dbapp
