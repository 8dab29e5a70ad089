// The texts that records hold, and whether two values of a field are the same.
#pragma once

#include <span>
#include <string_view>

#include "foundation/values/value.h"

class HDBField;

// Puts a CR before every LF that has none.
HString DBNormalizeLineBreaks(std::string_view text);
// One blank for every line break.
HString DBFoldLineBreaks(std::string_view text);

// A check box list holds the chosen names with "," between them. These put them into the order of
// the options; what is no option follows in its own order.
enum class RepeatedChoices { kKeep, kDrop };
HString DBFormatCheckBoxListText(std::string_view chosen, std::span<const HValue> options,
                                 RepeatedChoices repeated);
HString DBFormatFieldCheckBoxListText(std::string_view chosen, HObject& field,
                                      RepeatedChoices repeated);

// A running number without the field's "Prefix" and "Suffix"; empty when it lacks one of them.
HString DBStripNumberingAffixes(HObject& field, std::string_view text);

// Below, equal or above 0, by the type of the first field. Empty values come first, the kind of a
// line break does not count, and numbers count as their fields show them unless asked otherwise.
enum class NumberPrecision { kAsShown, kExact };
int DBCompareFieldValues(const HValue& a, HDBField& field_a, const HValue& b, HDBField& field_b,
                         NumberPrecision precision = NumberPrecision::kAsShown);

namespace dbapp {

// Every choice of a check box list on a line of its own.
HString PutChoicesOnLines(HString chosen);

}  // namespace dbapp
