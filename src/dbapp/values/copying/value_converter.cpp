/*
 * Picks, for a source and a target field, the object that turns a value of the one into a value
 * for the other. CreateConverter searches kConverters by both types, and the first row that holds
 * them makes the converter. Converters that depend on a field's settings read these in their
 * constructor, so ConvertFilled needs nothing but the value. A pair without a row gets its value
 * handed on unchanged.
 */
#include "dbapp/values/copying/value_converter.h"

#include "dbapp/schema/fields/field.h"
#include "dbapp/schema/fields/time_calculator.h"
#include "dbapp/schema/text/date_text.h"
#include "dbapp/schema/text/number_text.h"
#include "dbapp/schema/text/span_text.h"
#include "dbapp/schema/text/value_text.h"
#include "server/stored.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

// Only carries the two fields to a constructor. The converters take the settings they need from it
// and do not keep the pair itself.
struct FieldPair {
  HDBField& source;
  HDBField& target;
};

class HDBNoChangeConverter : public HDBValueConverter {
  HValue ConvertFilled(const HValue& value) const override { return value; }
};

class HDBStringToNumberConverter : public HDBValueConverter {
  HValue ConvertFilled(const HValue& value) const override { return value.GetDouble(); }
};

class HDBNumberToStringConverter : public HDBValueConverter {
 public:
  // The decimals are those of the source, because the target is a text field here. A kCalc source
  // comes this way too.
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
  // Whether seconds are written is decided by the source field, once, and holds for each value
  // that this converter formats.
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
    // The stored span is one whole number; the units of the source field decide how it is spelled
    // out.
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
  // Here the target's settings count, unlike in the converters to text: the choices are written
  // against the options of the field that receives them.
  explicit HDBCheckBoxListToCheckBoxListConverter(FieldPair fields)
      : options_(ListValues(fields.target.GetObject(HDBField::kOptions))) {}

 private:
  HValue ConvertFilled(const HValue& value) const override {
    return DBFormatCheckBoxListText(value.GetString(), options_, RepeatedChoices::kKeep);
  }

  std::vector<HValue> options_;
};

template <class Converter>
std::unique_ptr<HDBValueConverter> Make(FieldPair fields) {
  // A constructor that takes a FieldPair takes away the implicit default constructor, so a class
  // chooses its branch by whether it declares one. A converter without settings needs no
  // constructor at all.
  if constexpr (std::is_default_constructible_v<Converter>) {
    return std::make_unique<Converter>();
  } else {
    return std::make_unique<Converter>(fields);
  }
}

constexpr FieldTypes kTexts = {kString, kText};

// Rows are tried from top to bottom. A missing row means that the value is kept as it is: number
// to number has none, and neither has a check box list to kString, since its text row names kText
// alone.
constexpr struct {
  FieldTypes sources;
  FieldTypes targets;
  std::unique_ptr<HDBValueConverter> (*make)(FieldPair fields);
} kConverters[] = {
    {{kString}, {kNumber}, Make<HDBStringToNumberConverter>},
    {{kNumber, kCalc}, kTexts, Make<HDBNumberToStringConverter>},
    {{kDate}, kTexts, Make<HDBDateToStringConverter>},
    {{kTime}, kTexts, Make<HDBTimeToStringConverter>},
    {{kDateTime}, kTexts, Make<HDBDateTimeToStringConverter>},
    {{kTimeSpan}, kTexts, Make<HDBTimeSpanToStringConverter>},
    {{kDateSpan}, kTexts, Make<HDBDateSpanToStringConverter>},
    {{kCheckBoxList}, {kText}, Make<HDBCheckBoxListToTextConverter>},
    {{kCheckBoxList}, {kCheckBoxList}, Make<HDBCheckBoxListToCheckBoxListConverter>},
};

// A time calculation counts as what it computes.
HDBFieldType GetKindOfValues(HDBField& field) {
  const HDBFieldType type = field.GetTypeCode();
  // The table names neither kind of time calculation, so without this step their values would
  // match no row and reach a text field unformatted. kCalc needs no such step, as it stands in the
  // number row itself.
  return type == kTimeCalc || type == kCurTimeCalc ? GetTimeCalcValueKindOf(field) : type;
}

}  // namespace

std::unique_ptr<HDBValueConverter> HDBValueConverterFactory::CreateConverter(HDBField& source,
                                                                             HDBField& target) {
  // Only the source is resolved to what it computes. The target is matched by its own type, so a
  // time calculation as target finds no row.
  const HDBFieldType kind = GetKindOfValues(source);
  for (const auto& [sources, targets, make] : kConverters) {
    if (sources.Has(kind) && targets.Has(target.GetTypeCode())) return make({source, target});
  }
  return std::make_unique<HDBNoChangeConverter>();
}
