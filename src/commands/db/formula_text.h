#pragma once

#include <optional>

#include "foundation/text/string.h"

class HDBField;

namespace dbapp {

// How a Calc, TimeCalc or CurTimeCalc field is calculated, in the names of the fields that it uses:
// "(Price) × (Count)". Nothing when its settings make no formula; the empty text for a kind of
// calculation that is not known.
std::optional<HString> DescribeFormula(HDBField& field);

}  // namespace dbapp
