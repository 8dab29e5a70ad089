#include "apps/schedule/access.h"
#include "apps/schedule/events/candidates.h"
#include "apps/schedule/events/changing.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/events/follows.h"
#include "apps/schedule/events/free_times.h"
#include "apps/schedule/exchange/vcalendar_writer.h"
#include "apps/schedule/notices/event_mail.h"
#include "apps/schedule/notices/read_marks.h"
#include "apps/schedule/people/presence.h"
#include "apps/schedule/schedule_test.h"
#include "commands/calendar_draft.h"
#include "objectdb/model/container_list.h"
#include "objectdb/stores/database_manager.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "support/phone.h"

namespace {

class CalendarCommand : public ScheduleTest {
 protected:
  void Draft(const char* step, const std::string& form) { Call("taro", "Draft", form, {step}); }
  static std::string Name(uint32_t id, int32_t day) {
    return "EID=" + Text(id) + "&Date=" + Text(May(day)) + "&";
  }
  // Dates, title and members in one line.
  std::string Describe(const HValue& id) {
    return site.Get("taro", [&] {
      const ScheduledEvent event = GetEventByIdOrThrow(id.GetDWord());
      HString line = GetEventDateText(event) + " " + event->GetTitle();
      for (const uint32_t user : GetEventUserIds(*event.event)) {
        line += HString(" ") +
                (IsUser(user) ? FindUser(user)->GetProperty("Name").GetString() : "group");
      }
      return Text(line) + (event->HasFacility(room) ? " room" : "");
    });
  }
};

TEST_F(CalendarCommand, ChecksTheDatesOfADraft) {
  const std::string first = "SetDate=da.2024.5.2&", days = first + "EndDate=da.2024.5.3&";
  const std::tuple<const char*, std::string, int32_t> cases[] = {
      {"dt", "EndDate=da.2024.5.2", 10402},
      {"DT", first + "EndDate=da.2024.5.1", 10403},
      {"DT", first + "EndDate=da.2024.5.2&SetTime=tm.10.0.0&EndTime=tm.9.0.0", 10406},
      {"DT", days + "SetTime=tm.10.0.0", 10406},
      {"DT", days + "SetTime=tm.10.0.0&Banner=1", 0},
      {"DT", days + "EndTime=tm.10.0.0", 10411},
      {"DT", first + "EndDate=da.2024.5.2&SetTime.Hour=&SetTime.Minute=30", 10404},
      {"DT", days + "RID=9999&Date=da.2024.5.2", 501},
      {"RP", first + "Type=week&Week=week&WDay=3&Limit=1&LimitDate=da.2024.5.8", 0},
      {"RP", "Type=day", 10401},
      {"RP", "Type=day&Apply=after", 0},
      {"RP", first + "Apply=THIS", 10401},
      {"RP", first + "Limit=1&LimitDate.Year=2024&LimitDate.Month=2&LimitDate.Day=30", 10401},
      {"RP", first + "Type=day&Limit=1&LimitDate=da.2024.5.1", 10401},
      {"RP", first + "Type=week&Week=week&WDay=3&Limit=1&LimitDate=da.2024.5.7", 10410},
      {"RP", first + "SetTime=tm.10.0.0&EndTime=tm.9.0.0", 10406},
      {"RP", first + "EndTime=tm.9.0.0", 10411},
      {"RP", first + "SetTime=tm.9.0.0&EndTime.Hour=&EndTime.Minute=30", 10404},
      {"unknown", "", 0},
  };
  for (const auto& row : cases) {
    EXPECT_EQ(ErrorOf([&] { Draft(std::get<0>(row), std::get<1>(row)); }), std::get<2>(row))
        << std::get<1>(row);
  }
  EXPECT_EQ(ErrorOf([&] { Call("taro", "Entry", ""); }), 10401);
}

TEST_F(CalendarCommand, EntersEachKindFromTheDraft) {
  site.Post("taro", [] { Set(kShowsGroups, 0); });
  Draft("DT", "SetDate=da.2024.5.1&EndDate=da.2024.5.3&SetTime=tm.9.0.0&EndTime=tm.0.0.0");
  EXPECT_EQ(ErrorOf([&] { Call("taro", "Entry", ""); }), 14309);
  Draft("MM", "Event=sred,Meet&Detail=plan&UID=" + Text(taro) + "&FID=" + Text(room));
  Draft("USH",
        "out=" + Text(taro) + "&UID=" + Text(sales) + "&UID=" + Text(ken) + "&UID=" + Text(taro));
  const HValue single = Call("taro", "Entry", "");
  EXPECT_EQ(Describe(single),
            " 5 月 1 日（水） 9:00 ～ 5 月 2 日（木） 24:00 Meet:plan ken taro room");

  site.Post("taro", [] { Set(kShowsGroups, 1); });
  Draft("FSH", "out=" + Text(room));
  Draft("RP", "SetDate=da.2024.5.1&Type=WEEK&Week=2ndweek&WDay=2&Day=9&Limit=0&LimitDate=x");
  EXPECT_EQ(Call("taro", "GetDraftDay", ""), HValue(May(14)));
  EXPECT_EQ(Describe(Call("taro", "Entry", "")),
            "毎月 第２ 火曜日（終日） Meet:plan group ken taro");

  Draft("CL", "");
  Draft("DT",
        "SetDate=da.2024.5.7&EndDate=da.2024.5.8&Banner=1&SetTime=tm.9.0.0&Date=da.2024.5.1&RID=" +
            Text(single));
  EXPECT_EQ(ErrorOf([&] { Call("taro", "Entry", ""); }), 10404);
  Draft("FSH", "out=" + Text(room));
  EXPECT_EQ(Describe(Call("taro", "Entry", "")),
            " 5 月 7 日（火） ～ 5 月 8 日（水） Meet:plan ken taro");

  site.Get("taro", [&] {
    AddArguments({{"ID", room}, {"SH", 1}, {"UID", ken}, {"UID", "x"}, {"FID", hall}});
    EXPECT_THAT(GetSentUsers(), ElementsAre(ken));
    EXPECT_THAT(GetSentFacilities(), ElementsAre(room));
  });
}

TEST_F(CalendarCommand, ChangesOnlyWhatItsModeNames) {
  const uint32_t id =
      Enter("taro", "sync", Every({Rule::kWeekly, 1}, May(1)), {{taro, ken}, {room}});
  const auto modify = [&](const char* mode, const std::string& form) {
    return Describe(Call("taro", "Modify", form, {mode}));
  };
  EXPECT_EQ(modify("MM", Name(id, 13) + "Apply=this&Detail=review"),
            " 5 月 13 日（月） 9:00 ～ 10:00 review taro ken room");
  EXPECT_EQ(
      modify("DT", Name(id, 6) +
                       "SetDate=da.2024.6.1&Type=month&Day=20&SetTime=tm.7.0.0&EndTime=tm.8.0.0"),
      "毎月 20 日7:00 ～ 8:00 sync taro ken room");
  EXPECT_EQ(
      ErrorOf([&] { modify("DT", Name(id, 20) + "Type=day&SetTime.Hour=&SetTime.Minute=30"); }),
      10404);
  Call("taro", "PreSharedDraft", "", {id, May(20)});
  Draft("USH", "out=" + Text(ken) + "&UID=" + Text(jiro));
  EXPECT_EQ(modify("SH", Name(id, 51) + "Apply=after"),
            "毎月 20 日7:00 ～ 8:00 sync taro jiro room");
  EXPECT_EQ(Call("taro", "Modify", Name(id, 20), {"other"}), HValue());
  EXPECT_EQ(ErrorOf([&] { Call("taro", "Modify", Name(id, 51), {"other"}); }), 501);

  Draft("RP",
        "SetDate=da.2024.5.2&Type=day&Limit=1&LimitDate=da.2024.5.4&SetTime=tm.6.0.0&EndTime=tm.7."
        "0.0");
  Draft("MM", "Detail=early");
  EXPECT_EQ(modify("MM", Name(id, 20) + "al=1&Detail=sent"), "毎日6:00 ～ 7:00 sent taro ken room");
  EXPECT_EQ(modify("any", Name(id, 3) + "al=1"), "毎日6:00 ～ 7:00 early taro jiro room");
  Call("jiro", "Delete", Name(id, 3) + "RP=1&Member=single");
  EXPECT_EQ(Describe(id), "毎日6:00 ～ 7:00 early taro room");
  Call("taro", "Delete", Name(id, 3) + "RP=1&Member=ALL&Apply=this");
  EXPECT_THAT(site.Get("taro", [] { return TitlesOn(May(3)); }), IsEmpty());
}

TEST_F(CalendarCommand, MarksTheNoticesThatTheDesktopLeft) {
  const uint32_t id = Enter("taro", "talk", At(May(2)), {{taro}});
  const Ids notices = site.Post("taro", [&] {
    Ids ids;
    for (const HDate& day : {HDate(2024, 4, 29), HDate(2024, 4, 30), May(2)}) {
      HTarget& notice = AddMember(GetOrCreateChild<HContainerList>(GetUserObject(taro), "Items"));
      notice.SetProperty("EID", day == May(2) ? id : 1);
      notice.SetProperty("Date", day);
      GetNotices(GetUserObject(taro)).Add(&notice);
      ids.push_back(notice.GetOID());
    }
    HObject* spare =
        GetOrCreateRelation(&GetUserObject(taro), "Old", kOneToMany, "Profile", "Relation");
    RecycleOldNotifyEntries(GetNotices(GetUserObject(taro)), *AsCollection(spare));
    EXPECT_EQ(AsCollection(spare)->GetCount(), 1);
    return ids;
  });
  EXPECT_EQ(Call("taro", "GetNotifyID", "", {May(2), id}), HValue(notices[2]));
  EXPECT_EQ(Call("taro", "GetNotifyID", "", {May(3), id}), HValue(0));
  EXPECT_EQ(Call("taro", "GetNotifyID", "", {"da.2024.5.2", id}), HValue());
  EXPECT_EQ(Call("taro", "NotifyRead", ""), HValue(0));
  EXPECT_EQ(Call("taro", "NotifyRead", "", {id}), HValue(notices[2]));
  site.Get("taro", [&] {
    EXPECT_EQ(GetNoticeReadTime(notices[2]), GetNow());
    EXPECT_EQ(GetNoticeReadTime(notices[1]), HValue());
  });
}

using SchedulePages = ScheduleTest;

TEST_F(SchedulePages, TheStartPageBeginsWithWhatIsNotOver) {
  for (int32_t hour = 8; hour < 14; ++hour) {
    Enter("taro", "call", At(May(1), {hour, 0}, {hour + 1, 0}), {{taro}});
  }
  Enter("taro", "visit", At(May(1), {16, 0}), {{taro}});
  Phone phone(site);
  site.SetTime({2024, 5, 1, 14, 30});
  const Answer afternoon = phone.LogIn("taro");
  EXPECT_TRUE(afternoon.Shows("visit") && afternoon.Shows("今日のほかの予定"));
  EXPECT_FALSE(afternoon.Shows("call"));
  site.SetTime({2024, 5, 1, 20, 0});
  const Answer evening = phone.Get("p=i");
  EXPECT_TRUE(evening.Shows("終わった予定") && evening.Shows("7件"));
}

TEST_F(SchedulePages, TheStartPageCountsNoNewsOfWhatIsGone) {
  site.Post("hanako",
            [&] { GetOrCreateChild(GetUserObject(hanako), "Notify").SetProperty("Entry", 1); });
  const uint32_t id = Enter("taro", "talk", At(May(2)), {{taro, hanako}});
  site.Post("taro", [&] { DeleteEvent(May(2), id); });
  EXPECT_FALSE(Phone(site).LogIn("hanako").Shows("予定の更新通知"));
}

TEST_F(SchedulePages, AnOlderPlaceHasItsDay) {
  site.Post("hanako", [&] { SetContactMemo(hanako, {"out", "back at 17"}); });
  Phone phone(site);
  phone.LogIn("taro");
  for (const std::string& page : Texts{"board&GID=0", "call&ID=" + Text(hanako)}) {
    site.SetTime({2024, 5, 1, 20, 0});
    const Answer today = phone.Get("p=schedule/" + page);
    EXPECT_TRUE(today.Shows("out back at 17") && !today.Shows("17（"));
    site.SetTime({2024, 6, 3, 8, 0});
    EXPECT_TRUE(phone.Get("p=schedule/" + page).Shows("out back at 17（5/1）"));
  }
}

TEST_F(SchedulePages, GroupsAreCountedApartFromPeople) {
  site.Post("taro", [] { Set(kShowsGroups, 1); });
  Enter("taro", "training", At(May(1)), {{taro, sales}});
  Phone phone(site);
  phone.LogIn("taro");
  EXPECT_TRUE(phone.Get("p=schedule/day").Shows("1名・1グループ"));
}

using Rights = ScheduleTest;

TEST_F(Rights, FollowTheSchedulesOfAnEventsMembers) {
  const uint32_t own = Enter("jiro", "own", At(May(2)), {{jiro}});
  const uint32_t shared = Enter("jiro", "shared", At(May(2)), {{jiro, ken}});
  Administer([&] {
    Restrict(jiro, {{taro, 10}});
    Restrict(room, {{sales, 10}});
  });
  const auto change = [](uint32_t id, Members members) {
    return [=] { StoreNormalEvent({May(2), id, At(May(2), {9, 0}, {10, 0}), {{}, members}}); };
  };
  const std::tuple<std::function<void()>, int32_t, Ids> cases[] = {
      {[&] {
         Add("", At(May(2)), {{taro, jiro, 9999}});
       },
       14302,
       {jiro}},
      {[&] {
         Add("", At(May(2), {9, 0}, {10, 0}), {{taro}, {room}});
       },
       14302,
       {room}},
      {change(own, {{jiro}}), 14303, {jiro}},
      {[&] {
         AddFollow({May(2), own, "text"});
       },
       14303,
       {jiro}},
      {[&] { DeleteEvent(May(2), shared); }, 14304, {jiro}},
      {change(shared, {{jiro, ken}, {room}}), 14305, {room}},
      {change(shared, {{ken}}), 14306, {jiro}},
      {change(shared, {{jiro, taro}}), 0, {}},
  };
  for (const auto& row : cases) {
    site.Get("taro", [&] {
      EXPECT_EQ(ErrorOf(std::get<0>(row)), std::get<1>(row)) << &row - cases;
      EXPECT_EQ(GetSentIds("ErrorUID"), std::get<2>(row)) << &row - cases;
      GetDBDataSystem().CloseStores();  // nothing is to be stored
    });
  }
  site.Get("taro", [&] {
    EXPECT_FALSE(CalendarLogicAccess::IsHiddenFrom(*FindStoredEvent(own)));
    EXPECT_TRUE(CalendarLogicAccess::IsChangeDenied(*FindStoredEvent(own)));
    EXPECT_TRUE(CalendarLogicAccess::IsHiddenFrom(*FindStoredEvent(own), hanako));
    EXPECT_FALSE(CalendarLogicAccess::IsHiddenFrom(*FindStoredEvent(shared), hanako));
    EXPECT_FALSE(CalendarLogicAccess::MayChange(*FindStoredEvent(own)));
    EXPECT_TRUE(CalendarLogicAccess::MayChange(*FindStoredEvent(shared)));
    EXPECT_FALSE(CalendarLogicAccess::MayDelete(*FindStoredEvent(shared)));
  });
}

TEST_F(Rights, LetAParticipantLeaveASeriesThatHeMayNotDelete) {
  const uint32_t series = Enter("jiro", "series", Every({Rule::kDaily}, May(2)), {{taro, jiro}});
  Administer([&] { Restrict(jiro, {{taro, 10}}); });
  const std::string event = "&Date=da.2024.5.2&EID=" + Text(series);
  Phone phone(site);
  phone.LogIn("taro");
  EXPECT_TRUE(phone.Get("p=schedule/event" + event).Shows("schedule/delete"));
  const Answer form = phone.Get("p=schedule/delete" + event);
  EXPECT_TRUE(form.Shows("value=\"Single\" checked"));
  EXPECT_FALSE(form.Shows("value=\"All\""));
  phone.Post("p=schedule/delete&r=Plexon&Delete=1&Apply=all&Member=Single" + event);
  site.Get("jiro",
           [&] { EXPECT_THAT(FindStoredEvent(series)->GetMembers().users, ElementsAre(jiro)); });
}

TEST_F(Rights, KeepOutsidersFromPrivateAndProtectedEvents) {
  const uint32_t secret = Enter("jiro", "secret", At(May(2)), {{sales}}, true);
  const uint32_t closed = Enter("jiro", "closed", At(May(2)), {{jiro}});
  Administer([&] { Restrict(jiro, {}); });
  for (const uint32_t id : {secret, closed}) {
    const std::string copy =
        "SetDate=da.2024.5.9&EndDate=da.2024.5.9&Date=da.2024.5.2&RID=" + Text(id);
    EXPECT_EQ(ErrorOf([&] { Call("ken", "Draft", copy, {"DT"}); }), 14301);
    EXPECT_EQ(ErrorOf([&] { Call("ken", "PreSharedDraft", "", {id, May(2)}); }), 14301);
    EXPECT_EQ(ErrorAs("ken", [&] { MakeEventVCalendar(id, May(2)); }), 10103);
    EXPECT_EQ(Call("ken", "GetEventById", "", {id}).GetType(), HValue::kNone);
    EXPECT_EQ(Call("jiro", "GetEventById", "", {id}).GetType(), HValue::kObject);
  }
  EXPECT_EQ(ErrorAs("hanako", [&] { AddFollow({May(2), secret, "of the group"}); }), 0);

  const uint32_t temporary = site.Post("taro", [&] {
    Set(kProtectsEvents, 1);
    SearchFreeTimes({May(2), May(3), FreeTimeSearch::kAllDays, 9, 10, 60, 60, {{taro}}});
    return EntryFromFreeTimes({{0, 1}, {}, {{taro}}, true});
  });
  EXPECT_EQ(ErrorAs("hanako", [&] { AddFollow({May(2), secret, "of the group"}); }), 14303);
  const auto may_change = [&] { return CalendarLogicAccess::MayChange(*FindStoredEvent(secret)); };
  site.Get("hanako", [&] { EXPECT_FALSE(may_change()); });
  site.Get("jiro", [&] { EXPECT_TRUE(may_change()); });
  EXPECT_EQ(ErrorAs("ken", [&] { FixTempEvent(temporary); }), 14303);
  EXPECT_EQ(ErrorAs("ken", [&] { DeleteTemporaryEvents(May(2), temporary, "ALL"); }), 14304);
  EXPECT_EQ(ErrorAs("taro",
                    [&] {
                      Set(kAllowsPrivate, 0);
                      StoreTemporaryEventChanges(May(2), temporary, {{.is_private = true}});
                    }),
            14326);
  site.Post("taro", [&] {
    StoreTemporaryEventChanges(May(2), temporary, {{.detail = "both"}});
    EXPECT_THAT(TitlesOn(May(3)), ElementsAre("both"));
    DeleteTemporaryEvents(May(2), temporary, "ALL");
    EXPECT_EQ(GetSharedCalendarMap().GetCount(), 2);
  });
}

TEST_F(Rights, StayClosedWhenAllMembersHaveLeftTheCompany) {
  const uint32_t own = Enter("jiro", "own", At(May(2)), {{jiro}});
  const uint32_t planned = Enter("taro", "planned", At(May(2)), {{jiro}});
  const uint32_t shared = Enter("taro", "shared", At(May(2)), {{jiro, ken}});
  Administer([&] {
    Restrict(jiro, {{taro, 100}});
    AsCollection(GetCurrentSystem().GetObject("Users"))->RemoveByOID(jiro);
  });
  const std::tuple<const char*, uint32_t, bool> cases[] = {
      {"ken", own, false},     {"taro", own, false},     {"ken", planned, false},
      {"taro", planned, true}, {"hanako", shared, true},
  };
  for (const auto& [reader, id, is_open] : cases) {
    site.Get(reader, [&] {
      HCalendarEvent& event = *FindStoredEvent(id);
      EXPECT_EQ(!CalendarLogicAccess::IsHiddenFrom(event), is_open) << reader << id;
      EXPECT_EQ(CalendarLogicAccess::MayChange(event), is_open) << reader << id;
      EXPECT_EQ(CalendarLogicAccess::MayDelete(event), is_open) << reader << id;
    });
  }
  EXPECT_EQ(ErrorAs("ken", [&] { DeleteEvent(May(2), planned); }), 14304);
}

TEST_F(Rights, LetNoBookingOutliveWhoeverCouldEndIt) {
  const auto book = [&](const char* account, const char* title, int32_t hour, const Ids& users,
                        bool is_private) {
    return Enter(account, title, Every({Rule::kDaily}, May(1), {}, {hour, 0}, {hour + 1, 0}),
                 {users, {room}}, is_private);
  };
  book("jiro", "private", 9, {jiro}, true);
  book("jiro", "of sales", 10, {sales}, true);
  book("taro", "by taro", 11, {jiro}, true);
  const uint32_t open = book("jiro", "open", 12, {jiro}, false);
  Administer([&] {
    Set(kProtectsEvents, 1);
    AsCollection(GetCurrentSystem().GetObject("Users"))->RemoveByOID(jiro);
  });
  site.Job([&] {
    HQXDataSystem::GetInstance().SetAllStoresMode(HDatabaseEntry::kWrite);
    RemoveClosedEvents();
  });
  site.Get("ken",
           [&] { EXPECT_THAT(TitlesOn(May(2)), ElementsAre("of sales", "by taro", "open")); });
  EXPECT_EQ(ErrorAs("ken", [&] { DeleteEvent(May(2), open); }), 0);
}

TEST_F(Rights, EndWhereTheSettingsSay) {
  site.SetTime({2024, 8, 31, 9, 0});
  const auto book = [&](const char* setting, int32_t value, const EventTimes& when) {
    return ErrorOf([&] {
      site.Get("taro", [&] {
        Set(setting, value);
        Add("", when, {{}, {room}}, true);
      });
    });
  };
  const auto on = [](const HDate& day) { return At(day, {9, 0}, {10, 0}); };
  EXPECT_EQ(book(kAdvanceMonths, 1, on({2024, 9, 30})), 0);
  EXPECT_EQ(book(kAdvanceMonths, 1, on({2024, 10, 1})), 14313);
  EXPECT_EQ(book(kAdvanceMonths, 12, on({2025, 3, 1})), 14313);
  EXPECT_EQ(book(kAdvanceMonths, 12, Every({Rule::kDaily}, May(1))), 14313);
  EXPECT_EQ(book(kAllowsRepeatedBookings, 0, Every({Rule::kDaily}, May(1))), 14325);
  EXPECT_EQ(book(kAllowsPrivate, 0, on(May(1))), 14326);
  site.Configure("UpperLimit", "ScheduleCount", 1);
  Enter("taro", "the last", At(May(1)), {{taro}});
  EXPECT_EQ(book(kAllowsPrivate, 1, on(May(1))), 14337);
}

}  // namespace
