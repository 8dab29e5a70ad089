// The viewers of numbers.
#pragma once

#include <cstdint>
#include <memory>

#include "dbapp/values/unreached/viewers/value_viewer.h"

class HDBField;

// A number with its decimals, grouping, sign and unit. The unit stands inside the parentheses of a
// negative number, and outside any other sign: "(1,234.5円)", "¥△1,234.5".
class HDBNumberValueViewer : public dbapp::FilledValueViewer {
 public:
  enum class MinusStyle { kMinus, kWhiteTriangle, kBlackTriangle, kParentheses };
  enum class UnitPosition { kNone, kBefore, kAfter };

  struct HDBNumberValueFormat {
    MinusStyle minus_style = MinusStyle::kMinus;
    UnitPosition unit_position = UnitPosition::kNone;
    HString unit;
    int32_t decimals = 0;
    bool comma = false;
  };
  // From a field's "Minus", "Unit", "UnitPos", "Decimal" and "Comma".
  struct HDBRecordNumberValueFormat : HDBNumberValueFormat {
    explicit HDBRecordNumberValueFormat(HDBField& field);
  };
  // The bare digits of a record's number.
  struct HDBRecordInfoNumberValueFormat : HDBNumberValueFormat {};

  // A link of the chain that writes a number: the digits, or what stands around an inner link.
  class HDBNumberValueViewerComponent {
   public:
    virtual ~HDBNumberValueViewerComponent() = default;
    virtual void WriteNumber(double number) const = 0;
  };

  HDBNumberValueViewer(HDBValueGetter& getter, const HDBNumberValueFormat& format);

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;

 private:
  std::unique_ptr<HDBNumberValueViewerComponent> writer_;
};

// A calculated number. A record without a result asks to check the field's settings.
class HDBCalculateValueViewer : public HDBNumberValueViewer {
 public:
  HDBCalculateValueViewer(HDBCalculateValueGetter& getter, const HDBNumberValueFormat& format)
      : HDBNumberValueViewer(getter, format), calculation_(getter) {}

  void WriteValue(HRecord& record) override;

 private:
  HDBCalculateValueGetter& calculation_;
};
