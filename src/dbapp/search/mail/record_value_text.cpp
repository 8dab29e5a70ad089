#include "dbapp/search/mail/record_value_text.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/core/text/keywords.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/core/text/span_text.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/search/notices/record_alerts.h"
#include "dbapp/values/getters/value_getter.h"
#include "dbapp/values/linked_item.h"
#include "dbapp/values/relations/lookup.h"
#include "server/stored.h"

using enum HDBFieldType;

namespace {

constexpr char kCheckSettings[] = "設定を確認してください";

// By HDBRelativeDate, and by HDBRelativeDateUnit.
constexpr const char* kRelativeDates[] = {"今日", "昨日", "明日", "今週", "先週", "来週",
                                          "今月", "先月", "来月", "今年", "昨年", "来年"};
constexpr const char* kDistanceUnits[] = {"日後", "日前", "月後", "月前", "年後", "年前"};

bool IsText(const HValue& value) { return value.GetType() == HValue::kString; }

HString NumberText(const HValue& value, HDBField& field) {
  const HString number = DBFormatValueText(value, field.GetDecimals());
  const HString unit = field.GetProperty("Unit").GetString();
  return HasFlag(field, "UnitPos") ? unit + number : number + unit;
}

HString CalcText(const HValue& value, HDBField& field) {
  if (DBFormatValueText(value, field.GetDecimals()).IsEmpty()) return kCheckSettings;
  return NumberText(value, field);
}

HString UrlText(const HValue& value, HDBField& field, HRecord& record) {
  const HValue alias = GetHiddenFieldValue(record, field.GetOID());
  if (alias.IsEmpty()) return value.GetString();
  return HString::Formatted("%s\n%s", alias.GetString(), value.GetString());
}

HString TimeText(const HValue& value, HDBField& field) {
  const HTime time = value.GetTime();
  return time.IsValid() ? DBFormatFieldTimeText(time, field) : HString();
}

HString TimeSpanText(const HValue& value, HDBField& field) {
  return DBFormatFieldTimeSpanText(value.GetLong(), field);
}

HString DateSpanText(const HValue& value, HDBField& field) {
  return DBFormatFieldDateSpanText(value.GetLong(), field);
}

// Older records hold the item's name in the place of its id.
HString LinkedItemText(const HValue& value, HDBFieldType type, uint32_t reader) {
  if (IsText(value)) return value.GetString();
  const auto item = dbapp::FindLinkedItem(type, value.GetDWord(), reader);
  return item ? item->label : HString();
}

HString CountButtonText(const HValue& value) {
  const HString count = DBFormatValueText(value, 0);
  return (count.IsEmpty() ? HString("0") : count) + "名";
}

}  // namespace

// How the values of a type are written, and what stands for a missing one.
struct HDBMailRecordValueGenerator::TypeText {
  using Generator = HDBMailRecordValueGenerator;

  HString (*write)(const Generator& generator, const HValue& value, HDBField& field);
  const char* missing = "";

  static HString WriteNothing(const Generator&, const HValue&, HDBField&) { return {}; }
  static HString WriteString(const Generator&, const HValue& value, HDBField&) {
    return value.GetString();
  }
  static HString WriteItem(const Generator& generator, const HValue& value, HDBField& field) {
    return LinkedItemText(value, field.GetTypeCode(), generator.reader_);
  }
  template <HString (*kWrite)(const HValue& value, HDBField& field)>
  static HString WriteBy(const Generator&, const HValue& value, HDBField& field) {
    return kWrite(value, field);
  }
  template <HString (Generator::*kWrite)(const HValue& value, HDBField& field) const>
  static HString WriteBy(const Generator& generator, const HValue& value, HDBField& field) {
    return (generator.*kWrite)(value, field);
  }

  static const dbapp::ByFieldType<TypeText> kByType;
};

constexpr dbapp::ByFieldType<HDBMailRecordValueGenerator::TypeText>
    HDBMailRecordValueGenerator::TypeText::kByType({
        {kString, {WriteString}},
        {kText, {WriteString}},
        {kNumber, {WriteBy<NumberText>}},
        {kURL, {WriteString}},
        {kBoolean, {[](auto&, auto&, auto&) { return HString("on"); }}},
        {kRadio, {WriteString}},
        {kSelect, {WriteString}},
        {kUser, {WriteString}},
        {kDate, {[](auto& generator, auto& value, auto&) { return generator.DateText(value); }}},
        {kTime, {WriteBy<TimeText>}},
        {kDateTime, {WriteBy<&Generator::DateTimeText>}},
        {kFile, {WriteString}},
        {kImage, {WriteString}},
        {kCalc, {WriteBy<CalcText>, kCheckSettings}},
        {kNumbering, {WriteString}},
        {kTimeSpan, {WriteBy<TimeSpanText>}},
        {kTimeCalc, {WriteBy<&Generator::TimeCalcText>, kCheckSettings}},
        {kRelation, {WriteNothing}},
        {kAppAddress, {WriteItem}},
        {kAppFile, {WriteItem}},
        {kCountButton, {[](auto&, auto& value, auto&) { return CountButtonText(value); }, "0名"}},
        {kCurTimeCalc, {WriteNothing}},
        {kCheckBoxList, {WriteString}},
    });

HString HDBMailRecordValueGenerator::FormatFieldValue(HRecord& record, HDBField& field) const {
  const HDBFieldType type = field.GetTypeCode();
  if (type == kRelation) return RelationText(field, record);
  if (type == kCurTimeCalc) return CurTimeCalcText(field, record);
  const HValue value = record.GetValueAt(field.GetOID());
  if (type == kURL && !value.IsEmpty()) return UrlText(value, field, record);
  return FormatValue(value, field);
}

HString HDBMailRecordValueGenerator::FormatValue(const HValue& value, HDBField& field) const {
  const TypeText* text = TypeText::kByType.Find(field.GetTypeCode());
  if (!text) return {};
  return value.IsEmpty() ? HString(text->missing) : text->write(*this, value, field);
}

HString HDBMailRecordValueGenerator::RelativeDateText(const HValue& value) const {
  const auto code = static_cast<size_t>(GetRelativeDateCode(value.GetString()));
  return code < std::size(kRelativeDates) ? kRelativeDates[code] : "";
}

HString HDBMailRecordValueGenerator::DateText(const HValue& value) const {
  if (IsText(value)) return RelativeDateText(value);
  const HDate date = value.GetDate();
  return date.IsValid() ? DBFormatDateText(date) : HString();
}

HString HDBMailRecordValueGenerator::DateTimeText(const HValue& value, HDBField& field) const {
  if (IsText(value)) return RelativeDateText(value);
  const HDateTime moment = value.GetDateTime();
  return moment.IsValid() ? DBFormatFieldDateTimeText(moment, field) : HString();
}

HString HDBMailRecordValueGenerator::TimeCalcText(const HValue& value, HDBField& field) const {
  const HDBFieldType kind = GetTimeCalcValueKindOf(field);
  if (kind == kDateSpan) return DateSpanText(value, field);
  const TypeText* text = TypeText::kByType.Find(kind);
  return text ? text->write(*this, value, field) : HString();
}

HString HDBMailRecordValueGenerator::CurTimeCalcText(HDBField& field, HRecord& record) const {
  const HValue value = HDBFieldValueGetter(field).GetValue(&record);
  return value.IsEmpty() ? HString(kCheckSettings) : TimeCalcText(value, field);
}

HString HDBMailRecordValueGenerator::RelationText(HDBField& field, HRecord& record) const {
  HDBField* shown = dbapp::FindShownField(field);
  if (!shown) return {};
  HDBFieldRelation& relation = *field.GetLookupRelation();
  HDBRecord* related = FindRelatedRecords(root_, relation, record);
  if (!related) return {};
  HTarget& root = *relation.GetRelatedRoot();
  if (reader_ != 0 &&
      !(IsReadPermitted(*shown, reader_) &&
        dbapp::MayReadRecord(dbapp::GetLibraryIdOf(root), related->GetNumber(), reader_))) {
    return {};
  }
  return HDBMailRecordValueGenerator(root, reader_).FormatFieldValue(*related, *shown);
}

HString HDBNotificationMailRecordValueGenerator::RelativeDateText(const HValue& value) const {
  if (GetRelativeDateCode(value.GetString()) != HDBRelativeDate::kDaySpan)
    return HDBMailRecordValueGenerator::RelativeDateText(value);
  const auto unit = static_cast<size_t>(GetDateUnitCode(condition_.GetDaySpanExpr()));
  return HString::Formatted("%ld%s", condition_.GetDaySpanValue(), kDistanceUnits[unit]);
}
