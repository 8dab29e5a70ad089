/*
 * Writes numbers through a chain of small writers: one for the digits at the centre, wrapped by
 * one for the sign and one for the unit. The format settles the nesting when the viewer is
 * constructed; after that a value just runs down the chain, and each link writes straight to the
 * page around its call of the next. The order of nesting is therefore the order of the text. A
 * calculated number takes the same path once it is known to have a result.
 */
#include "dbapp/values/unreached/viewers/number_viewers.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/values/unreached/viewers/markup.h"
#include "foundation/values/named_table.h"
#include "server/html/html_writer.h"
#include "server/response.h"
#include "server/stored.h"

namespace {

using Component = HDBNumberValueViewer::HDBNumberValueViewerComponent;
using Format = HDBNumberValueViewer::HDBNumberValueFormat;
using MinusStyle = HDBNumberValueViewer::MinusStyle;
using UnitPosition = HDBNumberValueViewer::UnitPosition;
using Writer = std::unique_ptr<Component>;

// The plain minus has no entry: a "Minus" that matches none of these names leaves the format at
// its default, kMinus.
constexpr Named<MinusStyle> kMinusStyles[] = {
    {"Triangle1", MinusStyle::kWhiteTriangle},
    {"Triangle2", MinusStyle::kBlackTriangle},
    {"Parentheses", MinusStyle::kParentheses},
};

// What stands around the magnitude of a negative number, by MinusStyle.
constexpr struct {
  // The style's numeric value picks the row, so the rows must keep the order of the enum, and a
  // new style needs its row at the same place.
  const char* before;
  const char* after;
} kSigns[] = {{"-", ""}, {"△", ""}, {"▲", ""}, {"(", ")"}};

class HDBNormalNumberValueViewerComponent : public Component {
 public:
  explicit HDBNormalNumberValueViewerComponent(int32_t decimals) : decimals_(decimals) {}
  void WriteNumber(double number) const override {
    WriteOutput(DBFormatValueText(number, decimals_));
  }

 private:
  int32_t decimals_;
};

class HDBCommaNumberValueViewerComponent : public Component {
 public:
  explicit HDBCommaNumberValueViewerComponent(int32_t decimals) : decimals_(decimals) {}
  void WriteNumber(double number) const override {
    // The separators go into the finished text, so the decimals come first: 1234.5 with one
    // decimal is "1234.5" and then "1,234.5".
    HString digits = DBFormatValueText(number, decimals_);
    DBInsertDigitGrouping(digits);
    WriteOutput(digits);
  }

 private:
  int32_t decimals_;
};

// Each decorator owns the link within it, so destroying the outermost one frees the whole chain.
class HDBNumberValueViewerDecorator : public Component {
 protected:
  explicit HDBNumberValueViewerDecorator(Writer inner) : inner_(std::move(inner)) {}
  void WriteInner(double number) const { inner_->WriteNumber(number); }

 private:
  Writer inner_;
};

class HDBMinusNumberValueViewerDecorator : public HDBNumberValueViewerDecorator {
 public:
  HDBMinusNumberValueViewerDecorator(Writer inner, MinusStyle style)
      : HDBNumberValueViewerDecorator(std::move(inner)), style_(style) {}

  void WriteNumber(double number) const override {
    // Zero counts as not negative and gets no sign.
    if (number >= 0) return WriteInner(number);
    const auto& sign = kSigns[static_cast<size_t>(style_)];
    WriteOutput(sign.before);
    // The inner links see only the magnitude, so the digits bring no minus of their own: -5 in
    // parentheses is "(", then 5, then ")".
    WriteInner(-number);
    WriteOutput(sign.after);
  }

 private:
  MinusStyle style_;
};

class HDBUnitNumberValueViewerDecorator : public HDBNumberValueViewerDecorator {
 public:
  HDBUnitNumberValueViewerDecorator(Writer inner, UnitPosition position, const HString& unit)
      : HDBNumberValueViewerDecorator(std::move(inner)), position_(position), unit_(unit) {}

  void WriteNumber(double number) const override {
    // The unit is text from the field's settings and has to be escaped, unlike the digits. With
    // kNone neither line writes it.
    if (position_ == UnitPosition::kBefore) WriteHtmlEscaped(unit_);
    WriteInner(number);
    if (position_ == UnitPosition::kAfter) WriteHtmlEscaped(unit_);
  }

 private:
  UnitPosition position_;
  HString unit_;
};

Writer MakeDigits(const Format& format) {
  if (format.comma) return std::make_unique<HDBCommaNumberValueViewerComponent>(format.decimals);
  return std::make_unique<HDBNormalNumberValueViewerComponent>(format.decimals);
}

Writer AddSign(Writer inner, const Format& format) {
  return std::make_unique<HDBMinusNumberValueViewerDecorator>(std::move(inner), format.minus_style);
}

Writer AddUnit(Writer inner, const Format& format) {
  return std::make_unique<HDBUnitNumberValueViewerDecorator>(std::move(inner), format.unit_position,
                                                             format.unit);
}

// The outermost link writes first. For -5 with parentheses and 円 after it, the sign is outermost
// and gives "(5円)"; with a black triangle and ¥ before it, the unit is outermost and gives "¥▲5".
Writer MakeChain(const Format& format) {
  if (format.minus_style == MinusStyle::kParentheses)
    return AddSign(AddUnit(MakeDigits(format), format), format);
  return AddUnit(AddSign(MakeDigits(format), format), format);
}

}  // namespace

HDBNumberValueViewer::HDBRecordNumberValueFormat::HDBRecordNumberValueFormat(HDBField& field) {
  if (auto* style = FindNamed(kMinusStyles, field.GetProperty("Minus").GetString().View()))
    minus_style = *style;
  unit = field.GetProperty("Unit").GetString();
  // Without a unit the position stays kNone, whatever "UnitPos" says.
  if (!unit.IsEmpty())
    unit_position = HasFlag(field, "UnitPos") ? UnitPosition::kBefore : UnitPosition::kAfter;
  decimals = field.GetDecimals();
  comma = HasFlag(field, "Comma");
}

// The chain copies what it needs from the format, which may go away once the viewer is made.
HDBNumberValueViewer::HDBNumberValueViewer(HDBValueGetter& getter, const Format& format)
    : FilledValueViewer(getter), writer_(MakeChain(format)) {}

void HDBNumberValueViewer::WriteFilled(const HValue& value, HRecord&) {
  writer_->WriteNumber(value.GetDouble());
}

void HDBCalculateValueViewer::WriteValue(HRecord& record) {
  // This has to come first, since the base class only tells empty values from filled ones and
  // knows nothing of a calculation without a result.
  if (calculation_.IsValueMissing(&record)) return dbapp::markup::WriteCalcError();
  HDBNumberValueViewer::WriteValue(record);
}
