#include "dbapp/core/text/keywords.h"

#include <algorithm>
#include <span>

#include "foundation/values/named_table.h"

namespace {

// Each in the order of its codes.
constexpr const char* kOperators[] = {"CO", "NC", "ST", "NS", "FI", "NF", "EQ", "NE", "AE", "BE",
                                      "GR", "GE", "LT", "LE", "ON", "NO", "IN", "NI", "CA"};
constexpr const char* kDateUnits[] = {"DA", "DB", "MA", "MB", "YA", "YB"};
constexpr const char* kRelativeDates[] = {
    "Today",     "Yesterday", "Tomorrow", "ThisWeek", "LastWeek", "NextWeek", "ThisMonth",
    "LastMonth", "NextMonth", "ThisYear", "LastYear", "NextYear", "DaySpan",  "Day"};
constexpr const char* kTotalingTypes[kTotalingTypeCount] = {"Total", "Ave", "Max", "Min", "Count"};

template <class Code>
Code FindCode(std::span<const char* const> words, std::string_view name, Code unknown) {
  const auto word = std::ranges::find_if(words, [&](const char* w) { return IsSameName(w, name); });
  return word == words.end() ? unknown : static_cast<Code>(word - words.begin());
}

bool IsOneOf(std::string_view name, std::initializer_list<const char*> words) {
  return FindCode(words, name, -1) >= 0;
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
  const auto code = static_cast<size_t>(type);
  return code < std::size(kTotalingTypes) ? kTotalingTypes[code] : nullptr;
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
