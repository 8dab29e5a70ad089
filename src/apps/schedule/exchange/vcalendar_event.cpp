#include "apps/schedule/exchange/vcalendar_event.h"

#include <iterator>

namespace schedule {
namespace {

using Rule = CalendarRepeatRule;

constexpr int32_t kNone = HVCalendarEvent::kNone;
constexpr int32_t kDailyCode = 0;
constexpr int32_t kWorkingDaysCode = 1;
constexpr int32_t kMonthlyCodes = 100;
constexpr int32_t kLastDayCode = 199;
constexpr int32_t kLongestMonth = 31;

// By the tens of their codes, from 1 on.
constexpr Rule::Type kWeekDayTypes[] = {Rule::kWeekly,    Rule::kFirstWeek,  Rule::kSecondWeek,
                                        Rule::kThirdWeek, Rule::kFourthWeek, Rule::kLastWeek};

Rule ToRule(int32_t code) {
  if (code == kDailyCode) return {Rule::kDaily, kNone};
  if (code == kWorkingDaysCode) return {Rule::kWorkingDays, kNone};
  if (code == kLastDayCode) return {Rule::kMonthly, Rule::kLastDayOfMonth};
  if (code > kMonthlyCodes) {
    const int32_t day = code - kMonthlyCodes;
    return {Rule::kMonthly, day <= kLongestMonth ? day : kNone};
  }
  const int32_t tens = code / 10;
  if (tens < 1 || tens > std::ssize(kWeekDayTypes)) return {kNone, kNone};
  return {kWeekDayTypes[tens - 1], code % 10};
}

}  // namespace

int32_t ToRepeatCode(const CalendarRepeatRule& rule) {
  if (rule.type == Rule::kDaily) return kDailyCode;
  if (rule.type == Rule::kWorkingDays) return kWorkingDaysCode;
  if (rule.type == Rule::kMonthly) {
    return rule.day == Rule::kLastDayOfMonth ? kLastDayCode : kMonthlyCodes + rule.day;
  }
  for (int32_t i = 0; i < std::ssize(kWeekDayTypes); ++i) {
    if (kWeekDayTypes[i] == rule.type) return (i + 1) * 10 + rule.day;
  }
  return kNone;
}

void ReadRepeatCode(int32_t code, HVCalendarEvent& event) {
  if (code < 0) return;
  const Rule rule = ToRule(code);
  const bool is_own_period =
      rule.type == Rule::kDaily || rule.type == Rule::kWorkingDays || rule.type == Rule::kMonthly;
  event.is_banner = code == kBannerCode;
  event.is_repeating = !event.is_banner;
  event.repeat = is_own_period ? rule.type : Rule::kWeekly;
  event.repeat_detail = rule.type;
  event.day = rule.day;
}

}  // namespace schedule
