#include "dbapp/core/text/value_text.h"

#include <algorithm>
#include <vector>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/text/number_text.h"
#include "foundation/text/one_line.h"
#include "foundation/values/arrays.h"
#include "server/stored.h"

using enum HDBFieldType;

namespace {

struct ComparedValue {
  const HValue& value;
  HDBField& field;
};
using Comparison = int (*)(ComparedValue a, ComparedValue b, NumberPrecision precision);

int CompareAsStored(ComparedValue a, ComparedValue b, NumberPrecision) {
  return a.value.Compare(b.value);
}

int CompareTexts(ComparedValue a, ComparedValue b, NumberPrecision) {
  return a.value.GetString().Compare(b.value.GetString());
}

int CompareLines(ComparedValue a, ComparedValue b, NumberPrecision) {
  return DBNormalizeLineBreaks(a.value.GetString())
      .Compare(DBNormalizeLineBreaks(b.value.GetString()));
}

int CompareNumbers(ComparedValue a, ComparedValue b, NumberPrecision precision) {
  const auto read = [precision](ComparedValue each) {
    const double number = each.value.GetDouble();
    return precision == NumberPrecision::kExact ? number : DBRoundFieldNumber(number, each.field);
  };
  const double x = read(a);
  const double y = read(b);
  return x < y ? -1 : x > y;
}

constexpr dbapp::ByFieldType<Comparison> kComparisons({
    {kString, CompareTexts},         {kText, CompareLines},
    {kNumber, CompareNumbers},       {kURL, CompareTexts},
    {kBoolean, CompareAsStored},     {kRadio, CompareTexts},
    {kSelect, CompareTexts},         {kUser, CompareTexts},
    {kDate, CompareAsStored},        {kTime, CompareAsStored},
    {kDateTime, CompareAsStored},    {kFile, CompareAsStored},
    {kImage, CompareTexts},          {kCalc, CompareNumbers},
    {kNumbering, CompareAsStored},   {kTimeSpan, CompareAsStored},
    {kTimeCalc, CompareAsStored},    {kRelation, CompareAsStored},
    {kAppAddress, CompareAsStored},  {kAppFile, CompareAsStored},
    {kCountButton, CompareAsStored}, {kCurTimeCalc, CompareAsStored},
    {kCheckBoxList, CompareTexts},
});

}  // namespace

HString DBNormalizeLineBreaks(std::string_view text) {
  HString normalized = text;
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
    if (name != names.end()) std::rotate(rest++, name, name + 1);
  }

  HString text;
  for (auto name = names.begin(); name != names.end(); ++name) {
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
  if (!text.starts_with(prefix.View())) return HString();
  text.remove_prefix(prefix.View().size());
  if (!text.ends_with(suffix.View())) return HString();
  text.remove_suffix(suffix.View().size());
  return text;
}

int DBCompareFieldValues(const HValue& a, HDBField& field_a, const HValue& b, HDBField& field_b,
                         NumberPrecision precision) {
  if (a.IsEmpty() || b.IsEmpty()) return int{b.IsEmpty()} - int{a.IsEmpty()};
  const Comparison* compare = kComparisons.Find(field_a.GetTypeCode());
  return (compare ? *compare : CompareAsStored)({a, field_a}, {b, field_b}, precision);
}
