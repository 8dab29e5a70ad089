/*
 * Measures the day page, the entering of an event and a start page with unread notices. Prepare
 * fills the calendar with single events, then with weekly series, and lastly with announced events
 * for hanako, whose notices are read in from the spool before anything is timed. Jiro enters them
 * all, and taro takes part in every tenth of the single events and series.
 */
#include "apps/notify/alerts/spool.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/events/entering.h"
#include "apps/schedule/stored_data.h"
#include "growth.h"

namespace {

using namespace schedule;

// Named because Prepare compares its count with it to tell the large calendar, whose series begin
// ten years back.
constexpr int32_t kMany = 200000;
constexpr int32_t kEventsPerDay = 50;
constexpr int32_t kSeries = 200;
constexpr int32_t kEventsPerRequest = 10000;

// What the pages of an entry do, in one request.
constexpr char kEntryPage[] = R"(% include "_kit"
% Gate("Schedule")
% Command.Calendar.Draft("DT")
% Command.Calendar.Draft("MM")
% Command.Calendar.Entry()
% Done("schedule/day")
)";

void Enter(const EventTimes& when, uint32_t user_id, Announcement announcement) {
  CalendarLogic::CreateEvent({.when = when,
                              .content = {{.detail = "meeting"}, {{user_id}}},
                              .announcement = announcement,
                              .is_read = false});
}

// So many events from today on, of which every tenth is taro's, and open series that are new in the
// small calendar and ten years old in the large one. Hanako has one unread notice for every 200.
std::vector<Figure> Prepare(Installation& site, int32_t count) {
  const uint32_t taro = site.GetUserId("taro"), jiro = site.GetUserId("jiro");
  const HDate today = site.Get("taro", GetToday);
  // One day early, because the loop moves on before the first event: the first 50 then fall on
  // today.
  HDate day = DayBefore(today);
  for (int32_t done = 0; done < count; done += kEventsPerRequest) {
    site.Post("jiro", [&] {
      for (int32_t i = done; i < std::min(count, done + kEventsPerRequest); ++i) {
        if (i % kEventsPerDay == 0) day = DayAfter(day);
        // Starts run from 8 to 16 o'clock, each for an hour. Of the 50 events of a day five are
        // taro's, so his day page has a meeting to show.
        Enter(EventTimes::OnDay(day, {8 + i % 9, 0}, {9 + i % 9, 0}), i % 10 ? jiro : taro,
              Announcement::kNone);
      }
    });
  }
  // 2,000 events give 10 notices and 200,000 give 1,000, the numbers in the figure's name.
  const int32_t notices = count / 200;
  site.Post("jiro", [&] {
    // Ten years back from 29 February 2024 the month has only 28 days, hence the clamp.
    const HDate first = ClampToMonth(MoveByMonths(today, count == kMany ? -120 : 0));
    for (int32_t i = 0; i < kSeries; ++i) {
      // The series are spread over the seven weekdays, so each day meets only about a seventh of
      // them.
      const CalendarRepeatRule weekly = {CalendarRepeatRule::kWeekly, i % 7};
      Enter(EventTimes::Repeating({first, {}, weekly}, {7, 0}, {8, 0}), i % 10 ? jiro : taro,
            Announcement::kNone);
    }
    for (int32_t i = 0; i < notices; ++i) {
      Enter(EventTimes::OnDay(DaysLater(today, 2 + i), {}, {}), site.GetUserId("hanako"),
            Announcement::kEntry);
    }
  });
  // Allows for 50 notices in each call, with one call to spare: 10 notices take one, 1,000 take
  // 21.
  for (int32_t i = 0; i <= notices / 50; ++i) site.Post("hanako", [] { ReadNotifySpool(); });

  site.WritePage("enter", kEntryPage);
  const std::string tomorrow = HValue(DayAfter(today)).GetString().GetText();
  std::vector<Figure> figures{GetPage(site, "taro", "the day page", "p=schedule/day", "meeting"),
                              PostForm(site, "taro", "entering an event",
                                       "p=enter&Detail=new&UID=" + std::to_string(jiro) +
                                           "&SetDate=" + tomorrow + "&EndDate=" + tomorrow),
                              GetPage(site, "hanako", "start page, 10 and 1,000 unread notices",
                                      "p=i", std::to_string(notices) + "件")};
  // Marks the start page, whose notices grow with the count, so it has to stay last in the list.
  figures.back().is_linear = true;
  return figures;
}

const bool kAdded = AddGrowth({"schedule", 2000, kMany, Prepare});

}  // namespace
