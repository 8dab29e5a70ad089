/*
 * Turns the values of a field into what a field of another type holds, with one small converter
 * object for each pair of fields. Both factory methods end in MakeConverter, which has
 * FindConversion look up the row for the type of the values and calls the row's `make`, or takes
 * the converter that changes nothing. The constructors copy what they need out of the fields, so
 * one converter can serve many values. Convert hands over filled values only, so ConvertFilled
 * never has to deal with an empty one.
 */
#include "dbapp/core/fields/value_converter.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/core/text/span_text.h"
#include "dbapp/core/text/value_text.h"
#include "foundation/text/text_keys.h"
#include "server/stored.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

// Both may be the same field, as in CreateForNewType. The references are used only while a
// converter is made.
struct FieldPair {
  HDBField& source;
  HDBField& target;
};

class HDBNoChangeConverter : public HDBValueConverter {
  HValue ConvertFilled(const HValue& value) const override { return value; }
};

class HDBStringToNumberConverter : public HDBValueConverter {
  HValue ConvertFilled(const HValue& value) const override {
    const HString text = DBRemoveDigitGrouping(NarrowTypedText(value.GetString()));
    // A filled text can come out empty here. It then becomes an empty value and not 0.
    return text.IsEmpty() ? HValue() : HValue(HValue(text).GetDouble());
  }
};

class HDBNumberToStringConverter : public HDBValueConverter {
 public:
  explicit HDBNumberToStringConverter(FieldPair fields) : decimals_(fields.source.GetDecimals()) {}

 private:
  HValue ConvertFilled(const HValue& value) const override {
    return DBFormatValueText(value.GetDouble(), decimals_);
  }

  int32_t decimals_;
};

class HDBDateToStringConverter : public HDBValueConverter {
  HValue ConvertFilled(const HValue& value) const override {
    return DBFormatDateText(value.GetDate());
  }
};

class HDBTimeToStringConverter : public HDBValueConverter {
 public:
  explicit HDBTimeToStringConverter(FieldPair fields)
      : with_seconds_(HasFlag(fields.source, "Second")) {}

 private:
  HValue ConvertFilled(const HValue& value) const override {
    return DBFormatTimeText(value.GetTime(), with_seconds_);
  }

  bool with_seconds_;
};

class HDBDateTimeToStringConverter : public HDBValueConverter {
 public:
  explicit HDBDateTimeToStringConverter(FieldPair fields)
      : with_seconds_(HasFlag(fields.source, "Second")) {}

 private:
  HValue ConvertFilled(const HValue& value) const override {
    return DBFormatDateTimeText(value.GetDateTime(), with_seconds_);
  }

  bool with_seconds_;
};

class HDBTimeSpanToStringConverter : public HDBValueConverter {
 public:
  explicit HDBTimeSpanToStringConverter(FieldPair fields)
      : units_(TimeSpanUnits::Of(fields.source)) {}

 private:
  HValue ConvertFilled(const HValue& value) const override {
    return DBFormatTimeSpanText(value.GetLong(), units_);
  }

  TimeSpanUnits units_;
};

class HDBDateSpanToStringConverter : public HDBValueConverter {
 public:
  explicit HDBDateSpanToStringConverter(FieldPair fields)
      : units_(DateSpanUnits::Of(fields.source)) {}

 private:
  HValue ConvertFilled(const HValue& value) const override {
    return DBFormatDateSpanText(value.GetLong(), units_);
  }

  DateSpanUnits units_;
};

class HDBCheckBoxListToTextConverter : public HDBValueConverter {
  HValue ConvertFilled(const HValue& value) const override {
    return PutChoicesOnLines(value.GetString());
  }
};

class HDBCheckBoxListToCheckBoxListConverter : public HDBValueConverter {
 public:
  // The options are those of the target, since its order counts. When a field changes its own
  // type, they are its present ones.
  explicit HDBCheckBoxListToCheckBoxListConverter(FieldPair fields)
      : options_(ListValues(fields.target.GetObject(HDBField::kOptions))) {}

 private:
  HValue ConvertFilled(const HValue& value) const override {
    return DBFormatCheckBoxListText(value.GetString(), options_, RepeatedChoices::kKeep);
  }

  std::vector<HValue> options_;
};

// Gives all converters the one signature that the table can store. A constructor that takes a
// FieldPair leaves a class without a default one, and that alone decides which branch is compiled.
template <class Converter>
std::unique_ptr<HDBValueConverter> Make(FieldPair fields) {
  if constexpr (std::is_default_constructible_v<Converter>) {
    return std::make_unique<Converter>();
  } else {
    return std::make_unique<Converter>(fields);
  }
}

std::unique_ptr<HDBValueConverter> MakeForChoices(FieldPair fields) {
  // The row for check box lists has only Text and CheckBoxList as targets, so whatever is not Text
  // is a list.
  const bool is_text = fields.target.GetTypeCode() == kText;
  return is_text ? Make<HDBCheckBoxListToTextConverter>(fields)
                 : Make<HDBCheckBoxListToCheckBoxListConverter>(fields);
}

// What becomes of the values of a type, and in which others. Everywhere else they stay as they are.
struct Conversion {
  // A row without targets is never returned by FindConversion, so its null `make` is never called.
  FieldTypes targets = {};
  std::unique_ptr<HDBValueConverter> (*make)(FieldPair fields) = nullptr;
};

constexpr FieldTypes kTexts = {kString, kText};
constexpr Conversion kKept;

constexpr ByFieldType<Conversion> kConversions({
    {kString, {{kNumber}, Make<HDBStringToNumberConverter>}},
    {kText, kKept},
    {kNumber, {kTexts, Make<HDBNumberToStringConverter>}},
    {kURL, kKept},
    {kBoolean, kKept},
    {kRadio, kKept},
    {kSelect, kKept},
    {kUser, kKept},
    {kDate, {kTexts, Make<HDBDateToStringConverter>}},
    {kTime, {kTexts, Make<HDBTimeToStringConverter>}},
    {kDateTime, {kTexts, Make<HDBDateTimeToStringConverter>}},
    {kFile, kKept},
    {kImage, kKept},
    {kCalc, {kTexts, Make<HDBNumberToStringConverter>}},
    {kNumbering, kKept},
    {kTimeSpan, {kTexts, Make<HDBTimeSpanToStringConverter>}},
    {kTimeCalc, kKept},  // its values are of the kind that it calculates
    {kRelation, kKept},
    {kAppAddress, kKept},
    {kAppFile, kKept},
    {kCountButton, kKept},
    {kCurTimeCalc, kKept},  // the same
    {kCheckBoxList, {{kText, kCheckBoxList}, MakeForChoices}},
});

// kDateSpan has no row in the table, so FindConversion must choose this one before it looks there.
constexpr Conversion kDateSpans = {kTexts, Make<HDBDateSpanToStringConverter>};

// Null when the values stay as they are.
const Conversion* FindConversion(HDBFieldType from, HDBFieldType to) {
  // From kDate to kString this gives the row for dates. From kDate to kNumber there is a row too,
  // but kNumber is not among its targets, so the result is null and the values stay.
  const Conversion* conversion = from == kDateSpan ? &kDateSpans : kConversions.Find(from);
  return conversion && conversion->targets.Has(to) ? conversion : nullptr;
}

std::unique_ptr<HDBValueConverter> MakeConverter(HDBFieldType from, FieldPair fields) {
  const Conversion* conversion = FindConversion(from, fields.target.GetTypeCode());
  return conversion ? conversion->make(fields) : std::make_unique<HDBNoChangeConverter>();
}

}  // namespace

std::unique_ptr<HDBValueConverter> HDBValueConverterFactory::CreateConverter(HDBField& source,
                                                                             HDBField& target) {
  // The row for kTimeCalc itself would keep the values. GetTypeOfValues names the calculated kind
  // instead: a field that calculates a kTimeSpan gets the time span converter for a String target,
  // with the units of the source.
  return MakeConverter(GetTypeOfValues(source), {source, target});
}

std::unique_ptr<HDBValueConverter> HDBValueConverterFactory::CreateForNewType(
    HDBField& field, HDBFieldType old_type) {
  // The field must have its new type by now, because MakeConverter reads the target's type from
  // it. Only the old type has to be handed in.
  return MakeConverter(old_type, {field, field});
}

bool dbapp::AreValuesConverted(HDBFieldType from, HDBFieldType to) {
  // Uses the same lookup as the factory, so the two cannot disagree. Equal types may still count
  // as converted: kCheckBoxList to kCheckBoxList is true, while kString to kText is false.
  return FindConversion(from, to);
}
