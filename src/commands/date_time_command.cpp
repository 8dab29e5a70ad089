/*
 * Makes dates and times from numbers that a page passes, and repairs the date and time fields of a
 * request. Numbers are limited before they reach the value types, and a moment that is not valid
 * is answered as the empty value. The two Regulate methods work through Field and write their
 * verdict back into the request's arguments, so a page must call them before it reads the field.
 */
#include "commands/date_time_command.h"

#include <algorithm>

#include "script/script.h"
#include "server/arguments.h"
#include "server/system.h"

namespace {

// A number too large for its field must not become another one.
int32_t Clamp(const HValue& number, int32_t limit) {
  // Cut to eight bits, a minute of 300 would pass as 44; held at 127 it stays impossible. Negative
  // numbers become -1 for the same reason.
  return std::clamp(number.GetLong(), -1, limit);
}

HDate ReadDate(const HArgs& arguments) {
  const int32_t year = arguments[0].GetLong();
  // The year is compared and not clamped: cast to 16 bits, 67560 would come back as 2024.
  if (year != static_cast<int16_t>(year)) return HDate();
  return HDate(year, Clamp(arguments[1], 127), Clamp(arguments[2], 127));
}

// The hour stands at the index "first": 0 for GetTime, 3 for GetDateTime, where the date comes
// before it.
HTime ReadTime(const HArgs& arguments, int32_t first) {
  return HTime(Clamp(arguments[first], 127), Clamp(arguments[first + 1], 127),
               Clamp(arguments[first + 2], 127));
}

template <class Moment>
HValue AnswerValid(const Moment& moment) {
  return moment.IsValid() ? HValue(moment) : HValue();
}

// A form's date or time, which the request may carry in several fields.
class Field {
 public:
  explicit Field(const HValue& name) : name_(name.GetString()) {}

  HValue GetPart(const char* part) const {
    return HScript::GetValue(HString::Formatted("%s.%s", name_, part).GetText());
  }
  bool IsPartEmpty(const char* part) const { return GetPart(part).IsEmpty(); }
  HValue GetMerged() const { return HScript::GetValue(name_); }
  HValue GetSent() const { return HCGIArgs::GetInstance().GetValue(name_.View()); }

  void Set(const HValue& value) const { HCGIArgs::GetInstance().SetValue(name_, value); }
  void SetEmpty() const { Set(HValue("")); }

 private:
  HString name_;
};

HValue RegulateDate(const HArgs& arguments) {
  const Field field(arguments[0]);
  const HDate today = GetCurrentSystem().GetRequestDate();
  if (field.IsPartEmpty("Year")) {
    const HValue sent = field.GetSent();
    // With a blank year the field is left alone only if month and day are blank too and the
    // request holds nothing, or a finished date, under the name itself. Anything else was filled
    // in by half.
    const bool is_untouched = field.IsPartEmpty("Month") && field.IsPartEmpty("Day") &&
                              (sent.IsEmpty() || sent.GetType() == HValue::kDate);
    if (!is_untouched) field.SetEmpty();
  } else if (field.IsPartEmpty("Month") || field.IsPartEmpty("Day")) {
    field.SetEmpty();
  } else if (const int32_t year = field.GetPart("Year").GetLong(); year < 1 || year > 10000) {
    field.Set(today);
  } else if (const HValue date = field.GetMerged(); !date.IsEmpty()) {
    // Parts that do not merge into a date at all empty the field. Parts that merge into an
    // impossible one, such as 30 February, give today.
    if (date.GetType() != HValue::kDate) {
      field.SetEmpty();
    } else if (!date.GetDate().IsValid()) {
      field.Set(today);
    }
  }
  return HValue();
}

HValue RegulateTime(const HArgs& arguments) {
  const Field field(arguments[0]);
  const HTime midnight(0, 0);
  // A blank second counts only when the page passes a second argument, so forms without seconds
  // keep their times. A time left wholly blank is set to empty as well.
  if (field.IsPartEmpty("Hour") || field.IsPartEmpty("Minute") ||
      (!arguments[1].IsEmpty() && field.IsPartEmpty("Second"))) {
    field.SetEmpty();
  } else if (field.GetPart("Hour").GetLong() > 23) {
    // The hour is tested before the parts are merged, so 24:10 becomes 0:00 whatever the merge
    // would make of it.
    field.Set(midnight);
  } else if (const HValue time = field.GetMerged(); !time.IsEmpty()) {
    if (time.GetType() != HValue::kTime) {
      field.SetEmpty();
    } else if (!time.GetTime().IsValid()) {
      field.Set(midnight);
    }
  }
  return HValue();
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"GetDate", [](const HArgs& arguments) { return AnswerValid(ReadDate(arguments)); }},
    {"GetTime", [](const HArgs& arguments) { return AnswerValid(ReadTime(arguments, 0)); }},
    {"GetDateTime",
     [](const HArgs& arguments) {
       return AnswerValid(HDateTime(ReadDate(arguments), ReadTime(arguments, 3)));
     }},
    {"RegulateDate", RegulateDate},
    {"RegulateTime", RegulateTime},
    {"GetTermYear",
     [](const HArgs&) {
       const int32_t year = GetCurrentSystem().GetRequestDate().year;
       // 1992 and 1993 both give 2000, so the answer never drops from one year to the next; 2024
       // gives 2031.
       return HValue(year <= 1992 ? 2000 : year + 7);
     }},
};

}  // namespace

HDateTimeCommand::HDateTimeCommand() : HCommandBase(kMethods) {}
