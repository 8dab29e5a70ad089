#pragma once

#include "foundation/text/string.h"

class HArgs;
class HCalendarEvent;
struct HCalendarItem;

namespace schedule {

// What stands before an event that overlaps another, and behind a private one. Both are markup.
struct TitleMarks {
  HString conflict = "×";
  HString privacy = "（非公開）";
};

// The markup of an event's line in a calendar: its time and its title, as a link to the page
// "CalendarView". Of a private event that the login user may not read, only the time.
//
// The arguments are those of the page's call; the first four are needed:
//
//   0 to 6   "id", "gid", "date", "bdate", "tp", "bp" and "sp" of the link. When "id" is a group,
//            its members read the private titles.
//   7        a line break follows
//   8        attributes of a font around the text
//   9        no time
//   10       "LongTitle" in place of the title
//   11       attributes of the link to a temporary event
HString MakeTitleLine(const HCalendarItem& entry, HCalendarEvent& event, const HString& time_text,
                      const TitleMarks& marks, const HArgs& arguments);

}  // namespace schedule
