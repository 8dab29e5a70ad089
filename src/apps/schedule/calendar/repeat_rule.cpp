#include "apps/schedule/calendar/repeat_rule.h"

#include <iterator>

#include "foundation/values/named_table.h"

namespace {

using Rule = CalendarRepeatRule;

constexpr int32_t kDaysPerWeek = 7;
constexpr int32_t kShortestMonth = 28;
constexpr int32_t kLongestMonth = 31;

struct TypeTexts {
  const char* name;
  const char* code;
};

// By type.
constexpr TypeTexts kTypes[] = {
    {"day", "d"},     {"week", "w"},    {"twoweek", "t"},  {"1stweek", "1"}, {"2ndweek", "2"},
    {"3rdweek", "3"}, {"4thweek", "4"}, {"lastweek", "l"}, {"month", "m"},   {"weekday", "n"},
};

bool HasName(int32_t type) { return type >= 0 && type < std::ssize(kTypes); }

int32_t FindType(const char* TypeTexts::*form, std::string_view text) {
  for (int32_t type = 0; HasName(type); ++type) {
    if (IsSameName(kTypes[type].*form, text)) return type;
  }
  return Rule::kUnknown;
}

bool NamesWeekDay(const Rule& rule) {
  return rule.type >= Rule::kWeekly && rule.type <= Rule::kLastWeek;
}

bool Occurs(const Rule& rule) { return HasName(rule.type) && rule.type != Rule::kFortnightly; }

// A rule is two conditions that are independent of each other: one on the weekday, and one on the
// place of the day in its month.
bool AllowsWeekDay(const Rule& rule, int32_t week_day) {
  if (rule.type == Rule::kWorkingDays) return week_day >= 1 && week_day <= 5;
  return !NamesWeekDay(rule) || week_day == rule.day;
}

bool AllowsDayOfMonth(const Rule& rule, int32_t day, int32_t month_length) {
  if (rule.type >= Rule::kFirstWeek && rule.type <= Rule::kFourthWeek) {
    return (day - 1) / kDaysPerWeek == rule.type - Rule::kFirstWeek;
  }
  if (rule.type == Rule::kLastWeek) return day > month_length - kDaysPerWeek;
  if (rule.type != Rule::kMonthly) return true;
  return day == (rule.day == Rule::kLastDayOfMonth ? month_length : rule.day);
}

bool ShareWeekDay(const Rule& a, const Rule& b) {
  for (int32_t week_day = 0; week_day < kDaysPerWeek; ++week_day) {
    if (AllowsWeekDay(a, week_day) && AllowsWeekDay(b, week_day)) return true;
  }
  return false;
}

bool ShareDayOfMonth(const Rule& a, const Rule& b) {
  for (int32_t length = kShortestMonth; length <= kLongestMonth; ++length) {
    for (int32_t day = 1; day <= length; ++day) {
      if (AllowsDayOfMonth(a, day, length) && AllowsDayOfMonth(b, day, length)) return true;
    }
  }
  return false;
}

}  // namespace

bool CalendarRepeatRule::IsValid() const {
  if (NamesWeekDay(*this)) return day >= 0 && day < kDaysPerWeek;
  if (type == kMonthly) return day >= 0 && day <= kLongestMonth;
  return type >= kDaily && type <= kNever;
}

bool CalendarRepeatRule::MatchesDate(const HDate& date) const {
  return Occurs(*this) && AllowsWeekDay(*this, date.GetWeekDay()) &&
         AllowsDayOfMonth(*this, date.day, date.GetDaysInMonth());
}

bool CalendarRepeatRule::CanMeet(const CalendarRepeatRule& planned) const {
  // Rules whose days are not known keep a facility on every day on which they might fall.
  const bool goes_by_week_day = type == kWeekly || type == kWorkingDays;
  if (goes_by_week_day && planned.type == kFortnightly) return ShareWeekDay(*this, planned);
  if (!Occurs(*this) || !Occurs(planned)) return true;
  return ShareWeekDay(*this, planned) && ShareDayOfMonth(*this, planned);
}

const char* CalendarRepeatRule::GetTypeName() const {
  return HasName(type) ? kTypes[type].name : nullptr;
}

const char* CalendarRepeatRule::GetTypeCode() const {
  return HasName(type) ? kTypes[type].code : nullptr;
}

int32_t RepeatTypeFromName(std::string_view name) { return FindType(&TypeTexts::name, name); }

int32_t RepeatTypeFromCode(std::string_view code) { return FindType(&TypeTexts::code, code); }
