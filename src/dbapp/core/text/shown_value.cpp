#include "dbapp/core/text/shown_value.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/core/text/span_text.h"
#include "dbapp/core/text/value_text.h"
#include "server/stored.h"

using enum HDBFieldType;

namespace dbapp {
namespace {

HValue ShowAsStored(HDBField&, const HValue& value) { return value; }

// Browsers drop line breaks in the value of a text box.
HValue ShowLine(HDBField&, const HValue& value) {
  HString text = value.GetString();
  text.RemoveChar('\r');
  text.RemoveChar('\n');
  return text;
}

HValue ShowLines(HDBField&, const HValue& value) {
  return DBNormalizeLineBreaks(value.GetString());
}

HValue ShowNumber(HDBField& field, const HValue& value) {
  return DBFormatValueText(value, field.GetDecimals());
}

HValue ShowMoment(HDBField& field, const HValue& value) {
  const HTime time = value.GetTime();
  if (time.hour < 0 || HasFlag(field, "Second")) return value;
  const HTime cut(time.hour, time.minute);
  return value.GetType() == HValue::kTime ? HValue(cut) : HValue(HDateTime(value.GetDate(), cut));
}

HValue ShowSpan(HDBField& field, const HValue& value) {
  const TimeSpanUnits units = TimeSpanUnits::Of(field);
  if (!units.day && !units.hour && !units.minute && !units.second) return value;
  return ToSpanValue(DBRoundTimeSpan(value.GetLong(), units, SpanRounding::kDown));
}

constexpr ByFieldType<HValue (*)(HDBField&, const HValue&)> kShown({
    {kString, ShowLine},
    {kText, ShowLines},
    {kNumber, ShowNumber},
    {kURL, ShowLine},
    {kBoolean, ShowAsStored},
    {kRadio, ShowAsStored},
    {kSelect, ShowAsStored},
    {kUser, ShowAsStored},
    {kDate, ShowAsStored},
    {kTime, ShowMoment},
    {kDateTime, ShowMoment},
    {kFile, ShowAsStored},
    {kImage, ShowLine},
    {kCalc, ShowAsStored},
    {kNumbering, ShowAsStored},
    {kTimeSpan, ShowSpan},
    {kTimeCalc, ShowAsStored},
    {kRelation, ShowAsStored},
    {kAppAddress, ShowAsStored},
    {kAppFile, ShowAsStored},
    {kCountButton, ShowAsStored},
    {kCurTimeCalc, ShowAsStored},
    {kCheckBoxList, ShowAsStored},
});

}  // namespace

HValue GetShownValue(HDBField& field, const HValue& value) {
  const auto* show = kShown.Find(field.GetTypeCode());
  return show && !value.IsEmpty() ? (*show)(field, value) : value;
}

}  // namespace dbapp
