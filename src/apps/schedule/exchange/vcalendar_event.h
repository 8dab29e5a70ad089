#pragma once

#include <cstdint>
#include <vector>

#include "apps/schedule/calendar/repeat_rule.h"
#include "foundation/text/string.h"
#include "foundation/values/date_time.h"

// An event as it travels by mail.
struct HVCalendarEvent {
  static constexpr int32_t kNone = -1;

  struct Member {
    HString name;
    HString mail = {};  // is not read

    bool operator==(const Member&) const = default;
  };

  bool is_banner = false;
  bool is_repeating = false;
  // What the event and its day are known by everywhere, and when it was written. Neither is read.
  HString uid = {};
  HDateTime stamp = {};
  // The entry of the event menu, the detail and the memo.
  HString menu = {};
  HString summary = {};
  HString description = {};
  HString location = {};  // is not written
  HDateTime start = {};
  HDateTime end = {};
  // The type of the repeat rule (CalendarRepeatRule::Type) and its day. Reading puts the type into
  // `repeat_detail`, and leaves the period here: daily, weekly for all rules that name a weekday,
  // monthly, or working days. A banner reads as monthly without a day.
  int32_t repeat = kNone;
  int32_t repeat_detail = kNone;
  int32_t day = kNone;
  bool has_limit = false;
  HDate limit = {};
  bool is_private = false;
  std::vector<Member> members = {};
  // What the text tells and reading does not take over: a rule in the form of other programs, a
  // length in place of the end, and the name of an unknown time zone, whose times are read as ours.
  bool has_other_rule = false;
  bool has_duration = false;
  HString unknown_zone = {};
  int32_t further_events = 0;

  // What the text is sent for. Only a proposal is there to be entered.
  enum class Purpose { kProposal, kCancellation, kAnswer };
  Purpose purpose = Purpose::kProposal;
};

// The format has no rules like ours, so one number in "X-TX-DTLOOP-START" stands for them:
//
//   0 every day     10 + d  every week on weekday d          100 + d  every month on day d
//   1 working days  20 + d to 60 + d  first to last week     199      every month's last day
//   1000 a banner
namespace schedule {

inline constexpr int32_t kBannerCode = 1000;

// HVCalendarEvent::kNone for a rule without a code.
int32_t ToRepeatCode(const CalendarRepeatRule& rule);
// Sets the flags, the period, the type and the day.
void ReadRepeatCode(int32_t code, HVCalendarEvent& event);

}  // namespace schedule
