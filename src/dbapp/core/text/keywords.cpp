#include "dbapp/core/text/keywords.h"

#include <algorithm>

#include "foundation/values/by_enum.h"
#include "foundation/values/named_table.h"

namespace {

constexpr ByEnum<HDBSearchOperator, const char*> kOperators({
    {HDBSearchOperator::kContains, "CO"},    {HDBSearchOperator::kContainsNot, "NC"},
    {HDBSearchOperator::kStartsWith, "ST"},  {HDBSearchOperator::kStartsNotWith, "NS"},
    {HDBSearchOperator::kEndsWith, "FI"},    {HDBSearchOperator::kEndsNotWith, "NF"},
    {HDBSearchOperator::kEquals, "EQ"},      {HDBSearchOperator::kDiffers, "NE"},
    {HDBSearchOperator::kOnOrAfter, "AE"},   {HDBSearchOperator::kOnOrBefore, "BE"},
    {HDBSearchOperator::kGreater, "GR"},     {HDBSearchOperator::kAtLeast, "GE"},
    {HDBSearchOperator::kLess, "LT"},        {HDBSearchOperator::kAtMost, "LE"},
    {HDBSearchOperator::kOn, "ON"},          {HDBSearchOperator::kOff, "NO"},
    {HDBSearchOperator::kIncludes, "IN"},    {HDBSearchOperator::kIncludesNot, "NI"},
    {HDBSearchOperator::kContainsAll, "CA"},
});
constexpr ByEnum<HDBRelativeDateUnit, const char*> kDateUnits({
    {HDBRelativeDateUnit::kDaysAfter, "DA"},
    {HDBRelativeDateUnit::kDaysBefore, "DB"},
    {HDBRelativeDateUnit::kMonthsAfter, "MA"},
    {HDBRelativeDateUnit::kMonthsBefore, "MB"},
    {HDBRelativeDateUnit::kYearsAfter, "YA"},
    {HDBRelativeDateUnit::kYearsBefore, "YB"},
});
constexpr ByEnum<HDBRelativeDate, const char*> kRelativeDates({
    {HDBRelativeDate::kToday, "Today"},
    {HDBRelativeDate::kYesterday, "Yesterday"},
    {HDBRelativeDate::kTomorrow, "Tomorrow"},
    {HDBRelativeDate::kThisWeek, "ThisWeek"},
    {HDBRelativeDate::kLastWeek, "LastWeek"},
    {HDBRelativeDate::kNextWeek, "NextWeek"},
    {HDBRelativeDate::kThisMonth, "ThisMonth"},
    {HDBRelativeDate::kLastMonth, "LastMonth"},
    {HDBRelativeDate::kNextMonth, "NextMonth"},
    {HDBRelativeDate::kThisYear, "ThisYear"},
    {HDBRelativeDate::kLastYear, "LastYear"},
    {HDBRelativeDate::kNextYear, "NextYear"},
    {HDBRelativeDate::kDaySpan, "DaySpan"},
    {HDBRelativeDate::kDay, "Day"},
});
constexpr ByEnum<HDBTotalingType, const char*> kTotalingTypes({
    {HDBTotalingType::kTotal, "Total"},
    {HDBTotalingType::kAverage, "Ave"},
    {HDBTotalingType::kMax, "Max"},
    {HDBTotalingType::kMin, "Min"},
    {HDBTotalingType::kCount, "Count"},
});

template <class Code>
Code FindCode(const ByEnum<Code, const char*>& words, std::string_view name, Code unknown) {
  return words.FindMember([name](const char* word) { return IsSameName(word, name); }, unknown);
}

bool IsOneOf(std::string_view name, std::initializer_list<const char*> words) {
  return std::ranges::any_of(words, [name](const char* word) { return IsSameName(word, name); });
}

}  // namespace

HDBSearchOperator GetSearchOperatorCode(std::string_view name) {
  return FindCode(kOperators, name, HDBSearchOperator::kContains);
}

HDBRelativeDateUnit GetDateUnitCode(std::string_view name) {
  return FindCode(kDateUnits, name, HDBRelativeDateUnit::kDaysAfter);
}

HDBRelativeDate GetRelativeDateCode(std::string_view name) {
  return FindCode(kRelativeDates, name, HDBRelativeDate::kNone);
}

HDBTotalingType GetTotalingTypeCode(std::string_view name) {
  return FindCode(kTotalingTypes, name, HDBTotalingType::kUnknown);
}

const char* GetTotalingTypeName(HDBTotalingType type) {
  const char* const* name = kTotalingTypes.Find(type);
  return name ? *name : nullptr;
}

bool IsGraphType(std::string_view name) {
  return IsStackableGraphType(name) || IsOneOf(name, {"line", "table", "pie", "pivot"});
}
bool IsStackableGraphType(std::string_view name) {
  return IsOneOf(name, {"bar", "column", "area"});
}
bool IsAxisGraphType(std::string_view name) { return !IsOneOf(name, {"pie", "pivot"}); }
bool IsTableGraphType(std::string_view name) { return IsSameName(name, "table"); }
bool IsPivotGraphType(std::string_view name) { return IsSameName(name, "pivot"); }
bool IsStackType(std::string_view name) { return IsOneOf(name, {"", "normal", "percent"}); }

HDBRecordInfo::Code HDBRecordInfo::GetInfoCode(std::string_view name) {
  static constexpr Named<Code> kNames[] = {
      {"RNumber", kNumber},      {"CTime", kCreationTime}, {"Creater", kCreator},
      {"Creator", kCreator},     {"MTime", kChangeTime},   {"Modifier", kModifier},
      {"LRCTime", kCommentTime},
  };
  const Code* code = FindNamed(kNames, name);
  return code ? *code : kNone;
}
