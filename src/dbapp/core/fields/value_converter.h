// What the values of a field become in a field of another type: in copies of records, in lookups,
// and when the field itself gets that type.
#pragma once

#include <memory>

#include "dbapp/core/fields/field_type.h"
#include "foundation/values/value.h"

class HDBField;

// It has read all settings when it is made, and keeps neither field. Nothing is checked: of a text
// that is no number, the digits that it begins with count, and 0 without any.
class HDBValueConverter {
 public:
  virtual ~HDBValueConverter() = default;

  // An empty value stays as it is.
  HValue Convert(const HValue& value) const {
    return value.IsEmpty() ? value : ConvertFilled(value);
  }

 private:
  virtual HValue ConvertFilled(const HValue& value) const = 0;
};

class HDBValueConverterFactory {
 public:
  HDBValueConverterFactory() = delete;

  // For a String or Text field, numbers, dates, times and spans become text as the source's
  // settings say. A String becomes a Number. The choices of a check box list go on lines of their
  // own in a Text field, and into the target's order in another list. Any other pair keeps its
  // values.
  static std::unique_ptr<HDBValueConverter> CreateConverter(HDBField& source, HDBField& target);
  // The same for the values that a field had before it got its present type, with the settings that
  // it still has from then. `old_type` is that of dbapp::GetTypeOfValues.
  static std::unique_ptr<HDBValueConverter> CreateForNewType(HDBField& field,
                                                             HDBFieldType old_type);
};

namespace dbapp {

// Whether values change on their way from one type to the other.
bool AreValuesConverted(HDBFieldType from, HDBFieldType to);

}  // namespace dbapp
