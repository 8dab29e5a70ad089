#include "server/split_fields.h"

#include <algorithm>
#include <limits>

#include "foundation/text/text_checks.h"
#include "foundation/values/named_table.h"

namespace {

enum SplitField { kYear, kMonth, kDay, kHour, kMinute, kSecond, kDecimal, kFieldCount };

constexpr Named<SplitField> kFields[] = {
    {"Year", kYear},     {"Month", kMonth},   {"Day", kDay},         {"Hour", kHour},
    {"Minute", kMinute}, {"Second", kSecond}, {"Decimal", kDecimal},
};

struct Part {
  enum State { kAbsent, kBlank, kFilled, kWrong } state = kAbsent;
  int32_t number = 0;

  bool IsPresent() const { return state != kAbsent; }
  int32_t GetNumber(int32_t unset) const { return state == kFilled ? number : unset; }
};

Part ReadPart(const HValue& value, SplitField field) {
  if (value.IsEmpty()) return {Part::kBlank};
  if (value.GetType() != HValue::kLong && !IsDigits(value.View())) return {Part::kWrong};
  const int32_t highest =
      field == kYear ? std::numeric_limits<int16_t>::max() : std::numeric_limits<int8_t>::max();
  const int32_t number = value.GetLong();
  if (number < 0 || number > highest) return {Part::kWrong};
  return {Part::kFilled, number};
}

bool IsAny(const Part* begin, const Part* end, Part::State state) {
  return std::any_of(begin, end, [state](const Part& part) { return part.state == state; });
}

HDate MakeDate(const Part* parts) {
  constexpr HDate kUnset;
  HDate date(parts[kYear].GetNumber(kUnset.year), parts[kMonth].GetNumber(kUnset.month),
             parts[kDay].GetNumber(kUnset.day));
  if (IsAny(parts + kYear, parts + kHour, Part::kWrong)) date.month = 0;
  return date;
}

HTime MakeTime(const Part* parts) {
  constexpr HTime kUnset;
  const Part* const begin = parts + kHour;
  const Part* const end = parts + kFieldCount;
  // Forms without seconds mean the full minute.
  const bool is_filled = IsAny(begin, end, Part::kFilled);
  const auto get_fine = [is_filled](const Part& part) {
    return part.GetNumber(is_filled && !part.IsPresent() ? 0 : -1);
  };
  HTime time(parts[kHour].GetNumber(kUnset.hour), parts[kMinute].GetNumber(kUnset.minute),
             get_fine(parts[kSecond]), get_fine(parts[kDecimal]));
  if (IsAny(begin, end, Part::kWrong)) time.hour = 99;
  return time;
}

}  // namespace

bool IsSplitFieldName(std::string_view name) { return FindNamed(kFields, name) != nullptr; }

std::string_view GetWholeFieldName(std::string_view name) {
  const size_t dot = name.rfind('.');
  return dot != name.npos && IsSplitFieldName(name.substr(dot + 1)) ? name.substr(0, dot) : name;
}

HValue MergeSplitFields(const HCGIArgs& arguments, std::string_view name) {
  Part parts[kFieldCount];
  for (const HProperty& argument : arguments) {
    const std::string_view full_name = argument.name.View();
    if (full_name.size() <= name.size() || full_name[name.size()] != '.' ||
        !IsSameName(full_name.substr(0, name.size()), name)) {
      continue;
    }
    const SplitField* const field = FindNamed(kFields, full_name.substr(name.size() + 1));
    if (field && !parts[*field].IsPresent()) parts[*field] = ReadPart(argument.value, *field);
  }
  const auto is_present = [](const Part& part) { return part.IsPresent(); };
  const bool has_date = std::any_of(parts + kYear, parts + kHour, is_present);
  const bool has_time = std::any_of(parts + kHour, parts + kFieldCount, is_present);
  if (has_date && has_time) return HDateTime(MakeDate(parts), MakeTime(parts));
  if (has_date) return MakeDate(parts);
  return has_time ? HValue(MakeTime(parts)) : HValue();
}
