/*
 * Checks what becomes of a value when it moves from a field of one type to a field of another.
 * Each row of the table gets two new fields, and the converter made for that pair has to give the
 * expected value.
 */
#include "dbapp/core/fields/value_converter.h"

#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/schema/library_design.h"

using namespace dbapp;
using namespace test_library;

namespace {

using ValueConverters = LibraryDesign;

TEST_F(ValueConverters, GoByBothTypesAndTheSettingsOfTheSource) {
  // Text gives the number it begins with, commas left out, and 0 if there is none; a blank becomes
  // no value, while "" stays as it is. Decimals shape text only, so a number keeps 3.14159.
  // Without a unit for days, 90061 seconds are 25 hours, 1 minute and 1 second.
  const struct {
    const char* source;
    const char* settings;
    const char* target;
    HValue value;
    HValue expected;
  } kCases[] = {
      {"String", "", "Number", "12abc", 12.0},
      {"String", "", "Number", "-1,234,567.5", -1234567.5},
      {"String", "", "Number", "a,1", 0.0},
      {"String", "", "Number", " ", {}},
      {"String", "", "Number", "", ""},
      {"Number", "Decimal=2", "Text", 3.14159, "3.14"},
      {"Number", "Decimal=2", "Number", 3.14159, 3.14159},
      {"Calc", "", "String", 7.0, "7"},
      {"Date", "", "String", HDate(2024, 5, 1), "2024/5/1"},
      {"Date", "", "String", {}, {}},
      {"Time", "", "String", HTime(9, 5, 7), "9:05"},
      {"Time", "Second=1", "Text", HTime(9, 5, 7), "9:05:07"},
      {"DateTime", "Second=1", "Text", HDateTime(2024, 5, 1, 9, 5, 7), "2024/5/1 9:05:07"},
      {"TimeSpan", "UnitHour=1&UnitMinute=1&UnitSecond=1", "Text", 90061, "25:01:01"},
      {"CurTimeCalc", "UnitYear=1&UnitMonth=1", "Text", 20300, "2,3"},
      {"CheckBoxList", "", "Text", "c,a", "c\r\na"},
      {"CheckBoxList", "", "String", "c,a", "c,a"},
      {"CheckBoxList", "", "CheckBoxList", "c,b,a", "a,b,c"},
  };
  Edit([&] {
    const uint32_t birthday = AddField("Date");
    for (const auto& [source_type, settings, target_type, value, expected] : kCases) {
      HDBField& source = Field(AddField(source_type));
      for (const auto& setting : Form(settings)) source.SetProperty(setting.name, setting.value);
      // This type needs a calculation to be complete: now minus the birthday.
      if (source.GetTypeCode() == HDBFieldType::kCurTimeCalc) {
        HDBTimeCalculator& age = GetOrCreateFieldTimeCalculator(source);
        age.SetProperty("Operand1", HDBTimeCalculator::kNow);
        age.SetProperty("CalcType", "Operation");
        age.SetProperty("Operator", "Minus");
        age.SetProperty("Operand2", birthday);
      }
      HDBField& target = Field(AddField(target_type));
      // The value "c" is not among the options, so a checkbox target puts it last: "c,b,a" becomes
      // "a,b,c".
      for (const char* option : {"a", "b"})
        GetOrCreateChild<HValues>(target, "Options").Add(option);

      EXPECT_EQ(HDBValueConverterFactory::CreateConverter(source, target)->Convert(value), expected)
          << source_type << " to " << target_type;
    }
  });
}

}  // namespace
