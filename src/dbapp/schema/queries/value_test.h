#pragma once

#include <cstdint>

#include "dbapp/core/text/keywords.h"
#include "dbapp/schema/queries/query.h"

namespace dbapp {

// The test of one value that conditional formats and notification rules both hold, under the keys
// of a query's condition. dbapp/search makes a search condition of it.
template <class Part>
class ValueTest : public Part {
 public:
  static constexpr char kValue[] = "Value";

  using Part::Part;

  // What the record's value is compared with; for dates also a word of HDBRelativeDate.
  HValue GetValue() { return this->Read(kValue); }
  void SetValue(const HValue& value) { this->SetProperty(kValue, value); }

  // Equality unless something else is said.
  HDBSearchOperator GetOperator() {
    const HString name = this->ReadText(HDBQuery::kOperator);
    return name.IsEmpty() ? HDBSearchOperator::kEquals : GetSearchOperatorCode(name);
  }
  void SetOperator(const HString& name) { this->SetPropertyString(HDBQuery::kOperator, name); }

  // A distance from today, and its unit as a word of HDBRelativeDateUnit.
  uint32_t GetDaySpanValue() { return this->ReadId(HDBQuery::kDaySpanValue); }
  void SetDaySpanValue(uint32_t count) { this->SetPropertyDWord(HDBQuery::kDaySpanValue, count); }
  HString GetDaySpanExpr() { return this->ReadText(HDBQuery::kDaySpanUnit); }
  void SetDaySpanExpr(const HString& unit) {
    this->SetPropertyString(HDBQuery::kDaySpanUnit, unit);
  }

  // One day of a relative week or month; 0 for all of it.
  int32_t GetDayValue() { return this->ReadNumber(HDBQuery::kDayValue); }
  void SetDayValue(int32_t day) { this->SetPropertyLong(HDBQuery::kDayValue, day); }

 protected:
  void CopyTestTo(HObject& other) {
    CopyProperties(other, *this,
                   {HDBQuery::kField, kValue, HDBQuery::kOperator, HDBQuery::kDaySpanValue,
                    HDBQuery::kDaySpanUnit, HDBQuery::kDayValue});
  }
};

}  // namespace dbapp
