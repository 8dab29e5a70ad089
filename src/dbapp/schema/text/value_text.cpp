/*
 * Turns stored field values into text and compares two of them by the type of their field. The
 * functions keep no state and change no field; what depends on a field, such as its options,
 * affixes or rounding, is read from it at each call.
 */
#include "dbapp/schema/text/value_text.h"

#include <algorithm>
#include <vector>

#include "dbapp/schema/fields/field.h"
#include "dbapp/schema/text/number_text.h"
#include "foundation/text/one_line.h"
#include "foundation/values/arrays.h"
#include "server/stored.h"

namespace {

int CompareNumbers(const HValue& a, HDBField& field_a, const HValue& b, HDBField& field_b,
                   NumberPrecision precision) {
  // Unless the comparison is exact, each number is rounded by its own field, so two values that
  // differ only beyond the rounding count as equal.
  const bool is_exact = precision == NumberPrecision::kExact;
  const double x = is_exact ? a.GetDouble() : DBRoundFieldNumber(a.GetDouble(), field_a);
  const double y = is_exact ? b.GetDouble() : DBRoundFieldNumber(b.GetDouble(), field_b);
  return x < y ? -1 : x > y;
}

}  // namespace

HString DBNormalizeLineBreaks(std::string_view text) {
  HString normalized = text;
  // Pairs are reduced to "\n" first; otherwise the next step would turn "\r\n" into "\r\r\n".
  normalized.Replace("\r\n", "\n");
  normalized.Replace("\n", "\r\n");
  return normalized;
}

HString DBFoldLineBreaks(std::string_view text) { return ToOneLine(text); }

HString DBFormatCheckBoxListText(std::string_view chosen, std::span<const HValue> options,
                                 RepeatedChoices repeated) {
  HStringArray parts;
  parts.AddSplit(chosen, ',');
  std::vector<HString> names(parts.begin(), parts.end());
  auto rest = names.begin();
  for (const HValue& option : options) {
    const auto name = std::find(rest, names.end(), option.GetString());
    // Moves the found name to the end of the sorted front part and keeps the order of the others.
    // With the options a, b, c, the choice "c,x,a" becomes a,c,x, so names that are no option come
    // last.
    if (name != names.end()) std::rotate(rest++, name, name + 1);
  }

  HString text;
  for (auto name = names.begin(); name != names.end(); ++name) {
    // Names before rest have each taken up an option and are never dropped; only a later one can
    // be a repetition.
    const bool is_repeated = name >= rest && std::find(names.begin(), name, *name) != name;
    if (is_repeated && repeated == RepeatedChoices::kDrop) continue;
    if (!text.IsEmpty()) text += ',';
    text += *name;
  }
  return text;
}

HString DBFormatFieldCheckBoxListText(std::string_view chosen, HObject& field,
                                      RepeatedChoices repeated) {
  return DBFormatCheckBoxListText(chosen, ListValues(field.GetObject(HDBField::kOptions)),
                                  repeated);
}

HString dbapp::PutChoicesOnLines(HString chosen) {
  chosen.Replace(",", "\r\n");
  return chosen;
}

HString DBStripNumberingAffixes(HObject& field, std::string_view text) {
  const HString prefix = field.GetProperty("Prefix").GetString();
  const HString suffix = field.GetProperty("Suffix").GetString();
  // The prefix is cut off before the suffix is tested, so the two cannot share characters: with
  // "A-" and "-A", the text "A-A" gives an empty result.
  if (!text.starts_with(prefix.View())) return HString();
  text.remove_prefix(prefix.View().size());
  if (!text.ends_with(suffix.View())) return HString();
  text.remove_suffix(suffix.View().size());
  return text;
}

int DBCompareFieldValues(const HValue& a, HDBField& field_a, const HValue& b, HDBField& field_b,
                         NumberPrecision precision) {
  using enum HDBFieldType;
  // An empty value comes before a filled one: an empty a gives 0 - 1 = -1, and two empty values
  // give 0.
  if (a.IsEmpty() || b.IsEmpty()) return int{b.IsEmpty()} - int{a.IsEmpty()};
  // The type of field_a alone decides how to compare; field_b matters only for rounding.
  switch (field_a.GetTypeCode()) {
    case kString:
    case kURL:
    case kRadio:
    case kSelect:
    case kUser:
    case kImage:
    case kCheckBoxList:
      return a.GetString().Compare(b.GetString());
    case kText:
      return DBNormalizeLineBreaks(a.GetString()).Compare(DBNormalizeLineBreaks(b.GetString()));
    case kNumber:
    case kCalc:
      return CompareNumbers(a, field_a, b, field_b, precision);
    default:
      return a.Compare(b);
  }
}
