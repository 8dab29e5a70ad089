/*
 * Exercises reports that are written about calendar events: how a draft is filled from an event,
 * how the two stay linked while the event moves, and who may hold the link. The fixture plans
 * events for two members and enters reports on the 10th, while the site's clock stands at the
 * 20th, so a date shows where it was taken from. Further cases cover saved drafts, excused days,
 * two writers at once and killed entries.
 */
#include "apps/address/cards.h"
#include "apps/reports/draft.h"
#include "apps/reports/event_links.h"
#include "apps/reports/saved_drafts.h"
#include "apps/schedule/events/changing.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/events/entering.h"
#include "apps/schedule/limits.h"
#include "office.h"
#include "server/stored.h"
#include "support/phone.h"
#include "support/processes.h"

namespace {

using namespace HReportLogic;

constexpr HDate kDay{2024, 5, 10};

EventTimes On(const HDate& day) { return EventTimes::OnDay(day, {10, 0}, {11, 0}); }

class ReportEvents : public ReportOffice {
 protected:
  schedule::EventContent Describe(bool is_private = false) const {
    return {.texts = {.detail = "Visit", .is_private = is_private},
            .members = {.users = {site.GetUserId("taro"), site.GetUserId("hanako")}},
            .company_id = company};
  }
  uint32_t Plan(const EventTimes& when, bool is_private = false) {
    return site.Post("taro", [&] {
      CalendarLogic::GetCalendarRoot().SetProperty(schedule::kAllowsPrivate, 1);
      return CalendarLogic::CreateEvent({.when = when, .content = Describe(is_private)});
    });
  }
  // Date is fixed to the 10th whatever the event's own time is; for a series it picks the
  // occurrence that is meant.
  static std::string For(uint32_t event_id) {
    return Field("EID", event_id) + "&Date=da.2024.5.10";
  }
  // Write appends a SetDate of the 20th, but the first one in the form counts, so the report is
  // dated the 10th.
  uint32_t Report(uint32_t event_id) {
    return Write("taro", "SetDate=da.2024.5.10" + For(event_id));
  }
  HValue FindDay(uint32_t report_id) {
    return site.Post("taro",
                     [&] { return CallCommand("Report", "SearchScheduleDate", {report_id}); });
  }
  uint32_t ReportOf(uint32_t event_id) {
    return site.Get(
        "taro", [&] { return CalendarLogic::FindStoredEvent(event_id)->GetNumber("ReportID"); });
  }

  const uint32_t company = AddCompany("Asahi");
};

TEST_F(ReportEvents, ADayOfASeriesGetsAReportAndIsFollowedWhereverItMoves) {
  const uint32_t series =
      Plan(EventTimes::Repeating({{2024, 5, 1}, {2024, 5, 31}, {}}, {10, 0}, {11, 0}));
  const uint32_t id = Report(series);
  const uint32_t event = Tell(id, "SID").GetDWord();
  // The day was split off on entry, so the link sits on the new event and the series stays free
  // for its other days.
  EXPECT_EQ(ReportOf(series), 0u);
  EXPECT_EQ(ReportOf(event), id);
  EXPECT_EQ(ErrorOf([&] { Report(event); }), 16722);
  // Asking through the series for the same day meets the report that already exists, just as
  // asking through the split-off event does.
  EXPECT_EQ(ErrorOf([&] { Report(series); }), 16722);

  HDate day = kDay;
  // The days are the event's own, the next, one in an earlier month, one in the previous year and
  // one after the series has ended on 31 May.
  for (const HDate& next :
       {kDay, HDate(2024, 5, 11), HDate(2024, 4, 20), HDate(2023, 5, 11), HDate(2024, 7, 1)}) {
    site.Post("taro", [&] { CalendarLogic::StoreNormalEvent({day, event, On(next), Describe()}); });
    day = next;
    EXPECT_EQ(FindDay(id), HValue(day));
  }
  EXPECT_TRUE(Tell(id, "NoEvent").IsEmpty());
  site.Post("taro", [&] { CalendarLogic::DeleteEvent(day, event); });
  EXPECT_EQ(Tell(id, "NoEvent"), HValue(1));
  EXPECT_TRUE(FindDay(id).IsEmpty());
  // A lost event does not stand in the way of deleting its report; 0 means that nothing was
  // refused.
  EXPECT_EQ(Refusal("taro", Field("RID", id), {"Delete"}), 0);
}

TEST_F(ReportEvents, ADraftTakesWhatItsWriterMaySeeOfTheEvent) {
  // Private, and from 23:00 until 1:00 of the next day. A draft has one date, so the end time
  // stays empty even for a member.
  const uint32_t event = Plan({{kDay, {23, 0}}, {{2024, 5, 11}, {1, 0}}}, true);
  for (const std::string who : {"hanako", "ken"}) {
    site.Post(who, [&] {
      AddArguments("SSID=report");
      InitDraftFromEvent(event, kDay);
      HReport& draft = GetReportDraft();
      const bool sees = who == "hanako";
      // A member gets the event's day, 10. For an outsider the draft falls back to the present
      // day, 20, and reveals nothing of the event.
      EXPECT_EQ(draft.GetProperty("SetDate").GetDate().day, sees ? 10 : 20);
      EXPECT_EQ(draft.GetProperty("SetTime"), sees ? HValue(HTime(23, 0)) : HValue());
      EXPECT_TRUE(draft.GetProperty("EndTime").IsEmpty());
      EXPECT_EQ(draft.IsPrivate(), sees);
      // The other participant is to be notified; the writer herself is left out.
      EXPECT_EQ(reports::IdList(draft, "Notify").Get(), sees ? Ids{site.GetUserId("taro")} : Ids());
      EXPECT_EQ(reports::IdList(draft, "Companies").Contains(company), sees);
    });
  }
  EXPECT_EQ(ErrorOf([&] { Write("ken", For(event)); }), 16721);
}

TEST_F(ReportEvents, WhoMayOnlyLookAtAnEventBeginsAReportOfItsOwn) {
  const uint32_t event = Plan(On(kDay));
  site.Post("taro", [&] {
    HProperties levels;
    levels.SetValue("User", 10);
    for (const char* who : {"taro", "hanako"}) {
      CalendarLogic::StoreUserAccess(site.GetUserId(who), levels);
    }
  });
  for (const char* who : {"taro", "ken"}) {
    // Both may open the event, which is not private, but the draft keeps the event's id for the
    // member alone. For the outsider EID stays empty, so his report would not take the link.
    const HValue linked = site.Post(who, [&] {
      AddArguments("SSID=report");
      InitDraftFromEvent(event, kDay);
      return GetReportDraft().GetProperty("EID");
    });
    EXPECT_EQ(linked, std::string(who) == "taro" ? HValue(event) : HValue()) << who;
  }
}

TEST_F(ReportEvents, ALinkThatHasPassedToAnotherReportIsLeftToIt) {
  const uint32_t event = Plan(On(kDay));
  const uint32_t saved = site.Post("hanako", [&] {
    AddArguments("SSID=report");
    InitDraftFromEvent(event, kDay);
    return SaveDraft();
  });
  // Tells whether the saved draft still finds its event, and checks that the personal map from
  // events to drafts agrees with that answer.
  const auto is_filed = [&] {
    return site.Post("hanako", [&] {
      const bool is_found = SearchScheduleDate(*FindSavedDraft(saved)).has_value();
      EXPECT_EQ(AsMap(GetPersonalReport().GetRelation("DraftEventMap"))->ContainsKey(event),
                is_found);
      return is_found;
    });
  };
  EXPECT_TRUE(is_filed());
  const uint32_t first = Report(event);
  // Once a report is entered for the event, the saved draft has to let go of it.
  EXPECT_FALSE(is_filed());

  // Taking the link off by hand frees the event for a second report, while the first report still
  // exists.
  site.Post("taro", [&] { CalendarLogic::FindStoredEvent(event)->RemoveProperty("ReportID"); });
  const uint32_t second = Report(event);
  EXPECT_TRUE(FindDay(first).IsEmpty());
  // Deleting the first report must not clear a link that now names the second. Deleting the second
  // does clear it.
  Send("taro", Field("RID", first), {"Delete"});
  EXPECT_EQ(ReportOf(event), second);
  Send("taro", Field("RID", second), {"Delete"});
  EXPECT_EQ(ReportOf(event), 0u);
}

TEST_F(ReportEvents, WhoReportsTooLateIsToldAndEntersAReportOfItsOwn) {
  const uint32_t event = Plan(On(kDay));
  Phone phone(site);
  phone.LogIn("hanako");
  // The draft is begun while the event is still free; the other report comes in before it is
  // confirmed.
  phone.Post("p=reports/start&Begin=1" + For(event));
  phone.Post("p=reports/write&Next=1&Subject=Late&SetDate=da.2024.5.10");
  const uint32_t first = Report(event);
  // The first confirmation shows the notice and enters nothing, so the count stays at 1. The
  // second enters the report without the link, which makes 2.
  for (const int32_t count : {1, 2}) {
    EXPECT_EQ(phone.Post("p=reports/confirm&Save=1").Shows("予定とは別の報告書"), count == 1);
    EXPECT_EQ(site.Get("taro", [] { return GetReports().GetCount(); }), count);
  }
  EXPECT_EQ(ReportOf(event), first);
}

TEST_F(ReportEvents, ExceptionsAreKeptForTwoWeeks) {
  // Seen from the 20th, the 5th is 15 days back and is dropped, while the 6th is exactly 14 days
  // back and is kept. The form also carries a name that is no number and a value that is no date,
  // which must not upset the others.
  Send("taro", "7=da.2024.5.5&8=da.2024.5.6&9=da.2024.5.6&p=da.2024.5.6&10=x", {"SetException"});
  site.Get("taro", [] {
    EXPECT_FALSE(IsException({2024, 5, 5}, 7));
    EXPECT_TRUE(IsException({2024, 5, 6}, 8));
    EXPECT_TRUE(IsException({2024, 5, 6}, 9));
    // An exception holds for its own day and not for the event as a whole.
    EXPECT_FALSE(IsException({2024, 5, 7}, 9));
  });
}

TEST_F(ReportEvents, ADayThatLeavesItsSeriesStaysExcused) {
  const uint32_t series =
      Plan(EventTimes::Repeating({{2024, 5, 1}, {2024, 5, 31}, {}}, {10, 0}, {11, 0}));
  Send("taro", std::to_string(series) + "=da.2024.5.10", {"SetException"});
  for (const auto& [day, is_excused] : {std::pair{kDay, true}, {HDate(2024, 5, 11), false}}) {
    site.Post("taro", [&] {
      // The excuse was stored under the series' id, yet must be found under the new id of the
      // split-off day. The 11th was not excused and must not become so by being split off.
      EXPECT_EQ(IsException(day, CalendarLogic::SplitOffOccurrence(day, series)), is_excused);
    });
  }
}

TEST_F(ReportEvents, OfTwoWhoReportAtOnceOneIsRefused) {
  site.WritePage("enter", "% Command.Report.Entry()\n");
  std::vector<Phone> phones(2, Phone(site));
  const char* const people[] = {"taro", "hanako"};
  for (int i : {0, 1}) phones[i].LogIn(people[i]);
  for (int round = 1; round <= 4; ++round) {
    const uint32_t event = Plan(On(kDay));
    // Drafts are filled before the race. The phones post with the same SSID, which is how Entry
    // finds them.
    for (const char* who : people) Send(who, Completed(For(event)), {"InitDraft", "SetDraft"});
    EXPECT_TRUE(RunInParallel(2, [&](int i) {
      const int error = phones[i].Post("p=enter&r=Plexon&SSID=report").error;
      site.Write("outcome" + std::to_string(i), std::to_string(error));
    }));
    EXPECT_THAT((std::vector{site.Read("outcome0"), site.Read("outcome1")}),
                testing::UnorderedElementsAre("0", "16722"));
    // One report more after each round: the refused writer leaves none behind.
    EXPECT_EQ(site.Get("taro", [] { return GetReports().GetCount(); }), round);
  }
}

TEST_F(ReportEvents, AKilledEntryChangesReportCardAndEventTogetherOrNotAtAll) {
  int32_t entered = 0, lost = 0;
  for (const KillPoint point : {KillPoint::kBeforeCommit, KillPoint::kBeforeFileSteps}) {
    bool is_killed = true;
    for (int nth = 1; is_killed; ++nth) {
      const uint32_t event = Plan(On(kDay));
      // Each run has a new event, since one that got its report would refuse the next. Counting
      // nth up moves the kill further along until a run ends by itself.
      is_killed = RunAndKill(point, nth, [&] { Report(event); });
      // The event's link decides how the run is counted, and the collection and the company's card
      // must then agree with that count. The company is shared by all runs, so its links add up.
      ++(ReportOf(event) != 0 ? entered : lost);
      site.Get("taro", [&] {
        EXPECT_EQ(GetReports().GetCount(), entered);
        EXPECT_EQ(std::ssize(ListMembers(AddressLogic::FindCard(company)->GetObject("Reports"))),
                  entered);
      });
    }
  }
  // At least one run must have left nothing, or the loop would not have shown an undone entry.
  EXPECT_GT(lost, 0);
}

}  // namespace
