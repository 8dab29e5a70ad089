/*
 * Tests what surrounds the calendar itself: menus, holidays, imported rows, event marks, presence,
 * public addresses and values read from requests. The fixture's clock stands at 1 May 2024, 8:00,
 * unless a test sets another time, and empty dates are resolved against it. Several answers are
 * often joined into one string before they are compared, so "PreComeOut" is three statuses in a
 * row and an empty answer adds nothing.
 */
#include <filesystem>

#include "apps/schedule/events/changing.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/holidays.h"
#include "apps/schedule/people/preferences.h"
#include "apps/schedule/people/presence.h"
#include "apps/schedule/schedule_test.h"
#include "apps/schedule/unreached/event_marks.h"
#include "apps/schedule/unreached/request_values.h"
#include "foundation/values/lists.h"
#include "platform/environment.h"
#include "server/resources.h"
#include "server/stored.h"
#include "support/mail_servers.h"
#include "system/personal_logic.h"

namespace {

using Settings = ScheduleTest;

HStringList Row(std::initializer_list<const char*> fields) {
  HStringList row;
  for (const char* field : fields) row.AddTail(field);
  return row;
}

TEST_F(Settings, MenuKeysNameTheirKindColourAndEntry) {
  // A key is a short code, a comma and the title. The first comma ends the code, so "Meet, eat"
  // keeps its own. A d before another code is dropped, as in dsred. Words that merely begin with p
  // or d are titles and get dd, also with a comma later on, since "pens" is no code.
  const std::pair<const char*, const char*> cases[] = {
      {"p,Own", "p,Own"},      {"dsred,Meet, eat", "sred,Meet, eat"},
      {"ddd,Free", "dd,Free"}, {"party", "dd,party"},
      {"dinner", "dd,dinner"}, {"pens, ink", "dd,pens, ink"},
  };
  site.Post("taro", [&] {
    HCalendarEvent& event = *FindStoredEvent(Add(" 　", At(May(1)), {{taro}}));
    EXPECT_EQ(event.GetTitle(), "--");
    for (const auto& [key, canonical] : cases) {
      ParseEventMenuKey(event, key);
      EXPECT_EQ(GetEventMenuKey(event), canonical);
      EXPECT_EQ(event.GetTitle(), StripEventMenuKey(key));
    }
    AddEventMenu("Meet", "red");
    AddEventMenu("Own", "blue");
    SetPersonalEventMenus("Own\r\n\r\n");
    // Names are found whatever their case. Own is in both menus, and the personal one wins, giving
    // p instead of the colour; an unknown name gets dd.
    EXPECT_EQ(ResolveEventMenuKey("MEET") + ResolveEventMenuKey("own") + ResolveEventMenuKey("x"),
              "sred,Meetp,Owndd,x");
    EXPECT_EQ(ErrorOf([] { SetEventMenu(9999, "", ""); }), 501);
  });
}

TEST_F(Settings, AnUpgradeConvertsTheOlderMenu) {
  Administer([] { GetOrCreateValues(GetCalendarRoot(), "Events").Add("Meet"); });
  site.UpgradeFrom(8);
  // The older entry has a name but no colour, so nothing stands between s and the comma.
  EXPECT_EQ(site.Get("taro", [] { return ResolveEventMenuKey("meet"); }), "s,Meet");
}

TEST_F(Settings, MonthsEndOnTheirLastDay) {
  site.Get("taro", [] {
    EXPECT_EQ(GetDefaultLimitDate({2024, 1, 31}, 1), HDate(2024, 2, 29));
    EXPECT_EQ(GetDefaultLimitDate({2024, 11, 30}, 0), HDate(2025, 2, 28));
    // Going back from 31 March meets 31 February, which does not exist, and gives 1 March, while
    // going forward from 31 January gives 29 February. An empty date stands for today, 1 May.
    EXPECT_EQ(MonthsBefore(HDate(2024, 3, 31), 1), HDate(2024, 3, 1));
    EXPECT_EQ(MonthsBefore(HValue(), 5), HDate(2023, 12, 1));
    EXPECT_EQ(MonthsAfterEnd(HDate(2024, 1, 31), 1), HDate(2024, 2, 29));
    EXPECT_EQ(MonthsAfterEnd(HValue(), 1), May(31));
    // The point itself counts as reached: at 1:59 the latest one is still that of December, at
    // 2:00 it is the same day's. Without a time, now is taken.
    EXPECT_EQ(GetHolidayUpdatePoint({2024, 3, 1, 1, 59}), HDateTime(2023, 12, 1, 2, 0));
    EXPECT_EQ(GetHolidayUpdatePoint({2024, 3, 1, 2, 0}), HDateTime(2024, 3, 1, 2, 0));
    EXPECT_EQ(GetHolidayUpdatePoint({}), HDateTime(2024, 3, 1, 2, 0));
  });
}

TEST_F(Settings, RowsBecomeHolidaysAnniversariesAndEvents) {
  site.Post("taro", [&] {
    const auto name_on = [](HObject* map, const HDate& day) {
      HObject* entry = AsMap(map)->Seek(day);
      return entry ? Text(entry->GetProperty("Name")) : "";
    };
    HProperties parameters;
    // A date without a year needs the Date parameter, from which 5/2 gets 2024. Before that is
    // set, the row fails with 101.
    EXPECT_EQ(ImportHolidayRow(Row({"5/2", "x"}), &parameters), 101);
    parameters.SetValue("Date", May(1));
    for (const auto& [date, error] : {std::pair{"2024-05-02", 0},
                                      {"2024/5/6", 0},
                                      {"5/7", 0},
                                      {"5/2", 0},
                                      {"2024-02-30", 10401},
                                      {"261/7", 10401},
                                      {"7", 10401}}) {
      EXPECT_EQ(ImportHolidayRow(Row({date, date}), &parameters), error) << date;
    }
    HObject* holidays = GetCalendarRoot().GetObject("Holidays");
    // The second row for 2 May gave no error, but the name from the first stays.
    EXPECT_EQ(name_on(holidays, May(2)) + name_on(holidays, May(7)), "2024-05-025/7");
    std::string working;
    for (const HDate day : Days(May(1), May(8))) working += IsWorkingDay(day) ? 'w' : '-';
    // 1 May is a Wednesday. The 2nd, 6th and 7th are holidays and the 4th and 5th a weekend, which
    // leaves the 1st, 3rd and 8th.
    EXPECT_EQ(working, "w-w----w");
    EXPECT_EQ(ErrorOf([] { ReplaceHoliday(May(1), "x"); }), 501);
    RemoveHolidaysOfYear(2024);
    EXPECT_TRUE(IsWorkingDay(May(2)));

    // The year does not bind an anniversary: the one from 2020 is found in 2028. A second one on
    // the same day is refused, unlike a second holiday row.
    EXPECT_EQ(ImportAnniversaryRow(Row({"2020/2/29", "leap"})), 0);
    EXPECT_EQ(ImportAnniversaryRow(Row({"2/30", "none"})), 10401);
    EXPECT_EQ(ErrorOf([] { AddAnniversary(2, 29, "second"); }), 10412);
    EXPECT_EQ(name_on(FindPersonalChild("Anniversaries"), {2028, 2, 29}), "leap");

    const auto import = [](const char* date, const char* time, const char* name) {
      const HStringList row = Row({"", date, time, "2024/5/2", "", "party", "hats", "", name});
      return ImportEventRecord(&row);
    };
    EXPECT_EQ(import("2024/5/32", "", "ken"), 10401);
    EXPECT_EQ(import("2024/5/2", "25:00", "ken"), 10404);
    // An unknown name gives no error but enters nothing: the walk below shows the one event of
    // Sales, which is found in spite of blanks and case.
    EXPECT_EQ(import("2024/5/2", "", "nobody") + import("2024/5/2", "9:00", " SALES "), 0);
    EXPECT_THAT(Walk(GetSharedCalendarMap().Seek(May(2)), {"Time", "Title", "Creator"}),
                ElementsAre("9:00 party:hats Sales"));
  });
}

TEST_F(Settings, HolidayDataIsReplacedOnlyByAGoodAnswer) {
  const TempDirectory files;
  files.Write("holidays", "5/3,x");
  const ReservedPort port;
  const auto server = StartServer(
      {kPython, "-m", "http.server", "-b", "127.0.0.1", "-d", files / "", port.ToString()});
  WaitForServer(port);
  files.Write("resource.ini",
              "[Calendar]\nHolidayDataURL=http://127.0.0.1:" + port.ToString() + "/holidays");
  const auto download = [&] {
    return ErrorAs("taro", [&] {
      SetResourceDirectory(files / "");
      DownloadHolidayData();
    });
  };
  EXPECT_EQ(download(), 0);
  std::filesystem::remove(files / "holidays");
  // The server still runs but no longer has the file. The download fails, and the data from the
  // first one must stay.
  EXPECT_EQ(download(), 14327);
  EXPECT_EQ(site.Read("xn5/file/Calendar/Holiday"), "5/3,x");
}

TEST_F(Settings, MarksFollowTheirEvents) {
  site.Post("taro", [&] {
    const auto mark = [](int32_t day, uint32_t id) { return GetEventMark(GetEvent(May(day), id)); };
    const uint32_t single = Add("", At(May(2)), {{taro}});
    const uint32_t banner = EntryBannerEvent(May(2), May(9), {{}, {{taro}}});
    const uint32_t series = Add("", Every({Rule::kDaily}, May(2)), {{taro}});
    SetEventMark(May(2), single, MarkedKind::kSingle, "A");
    SetEventMark(May(2), banner, MarkedKind::kBanner, "B:b");
    SetEventMark(May(3), series, MarkedKind::kSeries, "C");
    SetEventMark(May(8), series, MarkedKind::kSeries, "D");
    StoreNormalEvent({May(2), single, At(May(7)), {{}, {{taro}}}});
    // The mark of the single event has moved with it to 7 May. A banner has one mark for its whole
    // length, while a mark on a series belongs to one day, so 4 May adds nothing.
    EXPECT_EQ(mark(7, single) + mark(7, banner) + mark(3, series) + mark(4, series), "AB:bC");

    // The day is split off twice, and its first ancestor is deleted.
    const uint32_t rest = StoreRegularEvent(
        {May(6), series, Every({Rule::kDaily}, {}), {{}, {{taro}}}}, ApplyMode::kFromThisDay, {});
    const uint32_t day = SplitOffOccurrence(May(8), rest);
    DeleteEvent(May(2), series);
    EXPECT_EQ(mark(8, day), "D");

    PurgeEventMarks(May(7));
    // Purging includes 7 May itself. The banner's mark, set on the 2nd, goes as well, though the
    // banner lasts until the 9th; the mark of 8 May stays.
    EXPECT_EQ(mark(7, single) + mark(7, banner) + mark(8, day), "D");
    EXPECT_FALSE(GetDateMarkRecord(May(3), IfMissing::kNull));
    SetEventMark(May(8), day, MarkedKind::kSingle, "");
    EXPECT_EQ(mark(8, day), "");
  });
}

TEST_F(Settings, TheCurrentEventIsTheFirstThatFits) {
  site.Post("taro", [&] {
    Set(kTimeUnit, 20);
    Add("open end", At(May(2), {10, 40}), {{taro}});
    Add("secret", At(May(2), {12, 0}, {13, 0}), {{taro}}, true);
    Add("secret day", At(May(2)), {{taro}}, true);
    Add("daily", Every({Rule::kDaily}, May(1)), {{taro}});
    EntryBannerEvent(May(1), May(3), {{.detail = "banner"}, {{taro}}});
  });
  const auto current = [&](const char* reader, HTime time, const CurrentEventRule& rule) {
    return site.Get(reader, [&] {
      const auto event = GetCurrentEvent(taro, {May(2), time}, rule);
      return event ? Text(event->event->GetTitle()) : "";
    });
  };
  EXPECT_EQ(current("ken", {9, 0}, {}), "daily");
  // An event without an end lasts one time unit, here 20 minutes from 10:40. It is current at
  // 10:59 and no longer at 11:00.
  EXPECT_EQ(current("ken", {10, 59}, {}), "open end");
  EXPECT_EQ(current("ken", {11, 0}, {.takes_untimed = true}), "");
  EXPECT_EQ(current("taro", {11, 0}, {false, true, true}), "secret day");
  EXPECT_EQ(current("ken", {12, 0}, {}), "secret");
  EXPECT_EQ(current("ken", {12, 0}, {true, true, true}), "banner");
  site.Get("ken", [&] {
    const HValue event =
        CallCommand("Calendar", "GetCurrentEvent", {taro, May(2), HTime(9, 30), 1, 0, 0});
    EXPECT_EQ(event.GetObject()->GetProperty("Time"), "9:00-10:00");
  });
}

TEST_F(Settings, ANewPlaceClearsTheDetailAndKeepsTheContact) {
  const auto whereabouts = [&] {
    return site.Get("ken", [&] {
      // Place and detail are read from Where, the contact from the user itself, so it can outlast
      // a change of place.
      HObject* where = FindUserObject(taro)->GetObject("Where");
      return Texts{Text(where->GetProperty("Place")), Text(where->GetProperty("Detail")),
                   Text(FindUserObject(taro)->GetProperty("Contact"))};
    });
  };
  Call("taro", "SetContactMemo", "UID=" + Text(taro) + "&Place=out&Detail=until+3&Memo=mobile");
  EXPECT_THAT(whereabouts(), ElementsAre("out", "until 3", "mobile"));
  site.Post("taro", [&] { SetUserPlace(taro, "desk"); });
  EXPECT_THAT(whereabouts(), ElementsAre("desk", "", "mobile"));
}

TEST_F(Settings, EntriesOfLostEventsArePurged) {
  site.Post("taro", [&] {
    const uint32_t kept = Add("kept", At(May(2)), {{taro}});
    const Ids lost = {Add("lost", At(May(2)), {{taro}}), Add("lost", At(May(2)), {{taro}}),
                      Add("lost", Every({Rule::kDaily}, May(1)), {{taro}})};
    // Removing the objects directly leaves their entries in the calendar. Purging for the kept
    // event does nothing, for lost[0] it takes one of the four entries away, and without an id it
    // clears the other two, the series included.
    for (const uint32_t id : lost) FindStoredEvent(id)->Remove();
    PurgeDateEntries(May(2), kept);
    PurgeDateEntries(May(2), lost[0]);
    EXPECT_EQ(GetSharedCalendarMap().GetCount(), 3);
    EXPECT_FALSE(PurgeDateEntries(HDate()));
    EXPECT_TRUE(PurgeDateEntries(May(2)));
    ASSERT_EQ(GetSharedCalendarMap().GetCount(), 1);
    EXPECT_THAT(TitlesOn(May(2)), ElementsAre("kept"));
  });
}

TEST_F(Settings, PresenceComesFromMarkersAndTheTimeCard) {
  site.Write("xn5/file/Where/" + Text(ken) + "/20240501073000.Out", "");
  site.Write("xn5/file/TimeCard/" + Text(ken) + "/20240501071500.Come", "");
  site.Post("taro", [&] {
    EXPECT_EQ(GetTimeCardStatus(taro) + GetTimeCardStatus(ken) + GetPresenceStatus(ken),
              "PreComeOut");
    EXPECT_EQ(Sent("CardTime"), HValue(HTime(7, 15)));
    EXPECT_EQ(Sent("StatusTime").GetTime(), HTime(7, 30));
    ClearPresenceStatus(ken);
  });
  EXPECT_EQ(Call("taro", "GetSyncData", "", {ken}), "");

  site.SetTime({2024, 5, 2, 3, 30});
  site.Post("taro", [] {
    // At 3:30 the day before still counts, so stamps on 1 May change the status read on 2 May. One
    // after the other they lead from Pre to Come, Out, Come and Quit.
    HString words = GetStoredTimeCardStatus(HPersonalLogic::GetPersonalRoot());
    for (const char* stamp : {"PIn", "Out", "In", "POut"}) {
      HPersonalLogic::GetTimeCardDay(May(1)).SetProperty(stamp, HTime(9, 0));
      words += GetStoredTimeCardStatus(HPersonalLogic::GetPersonalRoot());
    }
    EXPECT_EQ(words, "PreComeOutComeQuit");
    SetDayHours(9, 9);
    // Equal start and end hours do not give an empty day; the end becomes 20.
    EXPECT_EQ(GetPersonalCalendar().GetProperty("EndHour"), 20);
  });
}

TEST_F(Settings, APublicKeyIsKeptUntilItIsRenewed) {
  const auto address = [&](const char* host) {
    return site.Get("taro", [&] {
      platform::SetEnvironment("HTTP_HOST", host);
      return Text(GetPublicCalendarUrl());
    });
  };
  std::string key;
  Administer([&] {
    EXPECT_FALSE(GetPublicUrlKey(taro, KeyRenewal::kKeep));
    // Asking for the key through the configuration creates it: the call before finds none, the one
    // after does.
    const HString first = GetIcalConfig(taro).GetProperty("Key").GetString();
    EXPECT_EQ(GetPublicUrlKey(taro, KeyRenewal::kKeep)->GetProperty("UID"), HValue(taro));
    GetPublicUrlKey(taro, KeyRenewal::kRenew);
    key = Text(GetIcalConfig(taro).GetProperty("Key"));
    HMap* keys = AsMap(GetCurrentGeneralSystem().GetMainRoot()->GetObject("PublicUrlKeyMap"));
    EXPECT_TRUE(key.size() == 40 && keys->Seek(HString(key)) && !keys->Seek(first));
  });
  EXPECT_EQ(address("acme.example.com"), "");
  site.Configure("Server", "HostedDomain", "example.net");
  EXPECT_EQ(address("acme.example.com"), "https://acme.p.example.net/o/" + key);
  EXPECT_EQ(address(".example.com"), "");
}

TEST(RequestValues, AreReadByNameAndResourcesFoundBelowTheirBase) {
  HProperties form;
  for (const auto& [name, value] :
       {std::pair<const char*, HValue>{"id", "x"}, {"ID", 12}, {"7", "on"}, {"8", ""}}) {
    form.Add(name)->value = value;
  }
  // Both id and ID match, and the text x is passed over for the number 12. Limited to texts, no
  // number is left and the default -1 comes back.
  EXPECT_EQ(FirstNumericItem(CollectArgStrings("Id", form), -1), 12);
  EXPECT_EQ(FirstNumericItem(CollectArgStrings("Id", form, ArgumentTypes::kTextsOnly), -1), -1);
  // Here the names are the numbers, and an entry counts if it has a value: 7 is on, 8 is empty.
  EXPECT_THAT(CollectNumericItems(form), ElementsAre(7));

  const TempDirectory directory;
  directory.Write("theme/a.png", "");
  const ResourceBase base = {directory / "", "theme"};
  // Full and rooted addresses pass unchanged. A bare name is looked for in the theme, and if the
  // file is missing the fallback is given, without a look for it: none.png does not exist here
  // either.
  for (const auto& [target, address] : {std::pair{"HTTP://x/y", "HTTP://x/y"},
                                        {"a.png", "theme/a.png"},
                                        {"/theme/a.png", "/theme/a.png"},
                                        {"b.png", "theme/none.png"}}) {
    EXPECT_EQ(ResolveResourceUrl(base, target, "none.png"), address);
  }
}

}  // namespace
