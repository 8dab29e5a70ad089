/*
 * Checks that a report and the calendar event behind it keep naming each other. A draft is begun
 * from an event and filled in, Entry stores it, and one helper then reads the link back from the
 * event, the report collection and the company's card together. The cases move and delete the
 * event, let two writers enter at once, and kill Entry before its commits.
 */
#include "apps/schedule/events/changing.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/stored_data.h"
#include "report_desk.h"
#include "support/processes.h"

namespace {

constexpr HDate kDay = {2024, 5, 8};

EventTimes MorningOf(const HDate& day) { return EventTimes::OnDay(day, {9, 0}, {10, 0}); }

class ReportOfEvent : public ReportDesk {
 protected:
  schedule::EventContent Visit() const {
    return {.texts = {.detail = "Visit"},
            .members = {.users = {taro, hanako}},
            .company_id = *cards.begin()};
  }

  uint32_t EnterEvent(const EventTimes& when) const {
    return site.Post(taro, [&] { return CalendarLogic::CreateEvent({when, Visit()}); });
  }

  void Prepare(uint32_t user, uint32_t event) const {
    Begin(user, 0, {{"EID", event}, {"Date", kDay}});
    Call(user, 0, "SetDraft", {{"Subject", "Visit"}, {"SetDate", kDay}});
  }

  HValue Read(uint32_t report, const char* key) const {
    return site.Get(taro, [&] { return FindReport(report)->GetProperty(key); });
  }

  // The report that the event names, which must be the only one, also on the company's card.
  uint32_t GetLinkedReport(uint32_t event) const {
    // The id decides what the other two places must hold, so the same check serves before a report
    // exists, after it is entered and after it is deleted.
    return site.Get(taro, [&] {
      const uint32_t id = CalendarLogic::FindStoredEvent(event)->GetProperty("ReportID").GetDWord();
      HCollection* reports = AsCollection(GetRoot().GetObject("Reports"));
      EXPECT_EQ(reports ? reports->GetCount() : 0, id ? 1 : 0);
      EXPECT_EQ(ListLinks(*cards.begin()).size(), id ? 1u : 0u);
      return id;
    });
  }
};

TEST_F(ReportOfEvent, FollowsADayOfASeriesUntilItIsDeleted) {
  const CalendarRepeatRule daily = {CalendarRepeatRule::kDaily, 0};
  const uint32_t series =
      EnterEvent(EventTimes::Repeating({{2024, 5, 1}, {}, daily}, {9, 0}, {10, 0}));
  Prepare(taro, series);
  const uint32_t report = Call(taro, 0, "Entry").GetDWord();
  const uint32_t event = Read(report, "SID").GetDWord();
  // Entry gives the chosen day an event id of its own. If it were still the series' id, the moves
  // below would store over the whole series.
  ASSERT_NE(event, series);
  EXPECT_EQ(GetLinkedReport(event), report);

  HDate day = kDay;
  // The first round stores the event on its own day, the next moves it one day on, and the last
  // moves it into the previous year.
  for (const HDate& new_day : {kDay, HDate{2024, 5, 9}, HDate{2023, 5, 20}}) {
    site.Post(taro, [&] {
      CalendarLogic::StoreNormalEvent({day, event, MorningOf(new_day), Visit()});
    });
    // The next store and the final deletion name the event by the day it lies on now, so this must
    // follow each move.
    day = new_day;
    EXPECT_EQ(Call(taro, report, "SearchScheduleDate").GetDate(), day);
    EXPECT_TRUE(Read(report, "NoEvent").IsEmpty());
  }

  site.Post(taro, [&] { CalendarLogic::DeleteEvent(day, event); });
  EXPECT_FALSE(Read(report, "NoEvent").IsEmpty());
  EXPECT_TRUE(Call(taro, report, "SearchScheduleDate").IsEmpty());
}

TEST_F(ReportOfEvent, IsWrittenByOneOfTwoWhoTryAtOnce) {
  const uint32_t event = EnterEvent(MorningOf(kDay));
  const uint32_t writers[] = {taro, hanako};
  // Both drafts are ready beforehand, so that nothing but the two Entry calls competes.
  for (const uint32_t writer : writers) Prepare(writer, event);
  ASSERT_TRUE(RunInParallel(2, [&](int index) {
    const int32_t error = ErrorOf([&] { Call(writers[index], 0, "Entry"); });
    site.Write("outcome" + std::to_string(index), std::to_string(error));
  }));
  // Either writer may win, hence no order: one gets 0, the other is refused with 16722.
  EXPECT_THAT((std::vector{site.Read("outcome0"), site.Read("outcome1")}),
              testing::UnorderedElementsAre("0", "16722"));
  EXPECT_NE(GetLinkedReport(event), 0u);
}

TEST_F(ReportOfEvent, ChangesReportCardAndEventTogetherOrNotAtAll) {
  const uint32_t event = EnterEvent(MorningOf(kDay));
  Prepare(taro, event);
  int nth = 1;
  // The nth run is killed at its nth commit and must leave no link behind. The draft is prepared
  // just once, so it has to survive the killed runs. The loop ends with the first run that gets
  // through, and that run enters the report.
  for (; RunAndKill(KillPoint::kBeforeCommit, nth, [&] { Call(taro, 0, "Entry"); }); ++nth) {
    EXPECT_EQ(GetLinkedReport(event), 0u);
  }
  EXPECT_GT(nth, 1);
  const uint32_t report = GetLinkedReport(event);
  ASSERT_NE(report, 0u);

  Call(taro, report, "Delete");
  EXPECT_EQ(GetLinkedReport(event), 0u);
}

}  // namespace
