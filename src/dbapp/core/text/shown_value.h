#pragma once

#include "foundation/values/value.h"

class HDBField;

namespace dbapp {

// What a record's form shows of a field's value: a number with the field's decimals, as text; a
// moment without the seconds, and a span without the units, that the form does not ask for; a line
// without line breaks. The inputs write this, and an edit that brings it back has changed nothing.
HValue GetShownValue(HDBField& field, const HValue& value);

}  // namespace dbapp
