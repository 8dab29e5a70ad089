/*
 * Checks the shared calendar below its pages: how ranges are filed, moved and purged, how a day, a
 * search or a set of banners is listed, and how a title line is written. Most tests enter events
 * and then work on the calendar inside a request: they set properties on it, call Seek for a day,
 * and compare what Walk reads from the list. The properties shape what Seek answers, so they have
 * to be set before it. Errors are compared by number, while a plain refusal shows as false, as
 * null or as the id 0. The last test does the same for a separate map whose ranges may not
 * overlap.
 */
#include "apps/address/editing/companies.h"
#include "apps/schedule/calendar/banner_map.h"
#include "apps/schedule/schedule_test.h"
#include "objectdb/model/value_list.h"
#include "server/stored.h"
#include "server/uploads.h"

namespace {

using Calendar = ScheduleTest;

// The object is in the database but on no day of the calendar until a range is added for it.
HObject* NewEvent() { return GetCalendarRoot().GetDatabase()->NewObject<HCalendarEvent>(); }

// Answers 0 when AddRange refuses the values without an error, as it does for a lone day.
uint32_t File(const HArgs& values) {
  HObject* event = NewEvent();
  return GetSharedCalendarMap().AddRange(values, event) ? event->GetOID() : 0;
}

void SetAll(HObject& object, std::initializer_list<std::pair<const char*, HValue>> values) {
  for (const auto& [name, value] : values) object.SetProperty(name, value);
}

template <class Item>
std::string ToBytes(const Item& item) {
  HDatabaseBuffer buffer;
  item.Write(buffer);
  // Cut to the minimum size, so only that many bytes are compared.
  return {reinterpret_cast<const char*>(buffer.GetData()), static_cast<size_t>(Item::kMinimumSize)};
}

TEST(CalendarItems, AreStoredAsTwentyAndThirtySixBytes) {
  using namespace std::string_literals;
  EXPECT_EQ(ToBytes(HSpotItem::From({EventTimes::WholeDays(May(1), May(3)), 7})),
            "\7\0\0\0\xE8\7\5\1\xFF\xFF\xFF\xFF\xE8\7\5\3\xFF\xFF\xFF\xFF"s);
  EXPECT_EQ(ToBytes(HRegularItem::From({Every({Rule::kLastWeek, 5}, May(2), {}, {9, 5}), 7})),
            "\7\0\0\0"
            "\0\x80\xFF\xFF\x09\5\0\0"
            "\0\x80\xFF\xFF\x0A\0\0\0"
            "\xE8\7\5\2\0\x80\xFF\xFF\7\0\0\0\5\0\0\0"s);
}

TEST_F(Calendar, RefusesValuesThatCannotBe) {
  const HValue day = May(1), nine = HTime(9, 0), ten = HTime(10, 0), none = HTime();
  const HValue moment = HDateTime(May(1), {9, 0}), whole_day = HDateTime(May(1), {});
  // Each row is a list of values and the error it must raise, 0 for none. The shapes are a day
  // with two times, two moments, and a series with two days, two times, a kind and a number. The
  // kind may be in capitals, but a week has no day 7 and a month no day 32. A range with a time at
  // only one end is refused like one that ends before it starts.
  const std::pair<HArgs, int32_t> cases[] = {
      {{day, nine, ten}, 0},
      {{day, 1, nine, ten, "WEEK", 1}, 0},
      {{day, ten, nine}, 10411},
      {{whole_day, moment}, 10411},
      {{HDateTime(May(2), {}), whole_day}, 10411},
      {{day, day, none, ten, "day", 0}, 10411},
      {{HDate(2024, 2, 30), nine, ten}, 10401},
      {{1, nine, ten}, 10401},
      {{May(2), day, nine, ten, "day", 0}, 10401},
      {{day, day, nine, ten, "yearly", 0}, 10401},
      {{day, day, nine, ten, "week", 7}, 10401},
      {{day, day, nine, ten, "month", 32}, 10401},
      {{1, day, nine, ten, "day", 0}, 10402},
      {{day, 9, ten}, 10405},
      {{day, day, nine, 10, "day", 0}, 10406},
      {{day, moment}, 10407},
      {{moment, day}, 10408},
      {{day, day, nine, ten, 1, 0}, 10409},
      {{day, day, nine, ten, "day", "0"}, 10410},
  };
  for (const auto& row : cases) {
    // The distance from the first row tells which row failed.
    EXPECT_EQ(ErrorAs("taro", [&] { File(row.first); }), row.second) << &row - cases;
  }
  site.Post("taro", [&] {
    // A single value raises no error and files nothing. The count of 2 shows that of all the rows
    // above only the two accepted ones left an entry.
    EXPECT_EQ(File({day}), 0u);
    EXPECT_EQ(GetSharedCalendarMap().GetCount(), 2);
  });
}

TEST_F(Calendar, DetachesLinksAndMovesByValues) {
  site.Post("taro", [] {
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    const HArgs first = {May(1), HTime(9, 0), HTime(10, 0)};
    const uint32_t id = File(first);
    HObject* event = FindStoredEvent(id);
    // An event that is already in the calendar can be neither added nor linked a second time.
    EXPECT_FALSE(calendar.AddRange(first, event));
    EXPECT_FALSE(calendar.LinkRange(first, event));
    // Detaching works with an empty key and empties the day, but the event itself remains, so it
    // can be linked again below.
    EXPECT_TRUE(calendar.Detach(HValue(), event));
    EXPECT_FALSE(calendar.ContainsKey(May(1)));
    EXPECT_TRUE(calendar.LinkRange(first, event));
    // The entry is named by one of its days and its id. It moves from 1 May to 3, 4 and 5 May.
    EXPECT_TRUE(calendar.ChangeRange(May(1), id, {HDateTime(May(3), {}), HDateTime(May(5), {})}));
    for (int32_t day = 1; day <= 6; ++day) {
      EXPECT_EQ(calendar.Contains(May(day), id), day >= 3 && day <= 5) << day;
    }

    // Mondays, from a Wednesday on.
    const uint32_t series = File({May(1), HValue(), HTime(), HTime(), "week", 1});
    // The values of a single event cannot replace those of a series.
    EXPECT_FALSE(calendar.ChangeRange(May(6), series, first));
    // The series is named by a day on which it occurs, 6 May. Entering the same exception twice is
    // refused.
    EXPECT_TRUE(calendar.AddExceptionDate(May(6), series, May(13)));
    EXPECT_FALSE(calendar.AddExceptionDate(May(6), series, May(13)));
    // Moves the series from Mondays to Tuesdays at 7:00, which is why it is next looked up on 7
    // May.
    EXPECT_TRUE(calendar.UpdateRegularItem(series, {7, 0}, {}, {Rule::kWeekly, 2}));
    EXPECT_EQ(Text(calendar.GetObject(May(7), series)->GetProperty("Time")), "7:00");
    EXPECT_FALSE(calendar.Remove(May(1), series));
    // Without this mark the removal just above was refused; with it, the series and its stored
    // event both go.
    calendar.GetObject("Regular")->SetProperty("Direct", 1);
    EXPECT_TRUE(calendar.Remove(May(1), series));
    EXPECT_FALSE(FindStoredEvent(series));
    calendar.RecountItems();
    // What is left is the event that was moved to 3 May.
    EXPECT_EQ(calendar.GetCount(), 1);
  });
}

TEST_F(Calendar, PurgesOldEventsInBatchesAsOthersAreEntered) {
  site.Post("taro", [&] {
    // 200 single days, all in 2022, and a daily series that ended on 30 April 2023.
    for (int32_t i = 0; i < 200; ++i) File({DaysLater({2022, 1, 1}, i), HTime(), HTime()});
    File({HDate(2022, 1, 1), HDate(2023, 4, 30), HTime(), HTime(), "day", 0});
    const uint32_t lost = File({HDate(2022, 1, 1), HDate(2022, 2, 1), HTime(), HTime(), "day", 0});
    // The event is removed behind the calendar's back, so its entry stays and has to be purged as
    // well.
    FindStoredEvent(lost)->Remove();
    // These reach the first day that is kept.
    File({HDate(2022, 1, 1), HDate(2023, 5, 1), HTime(), HTime(), "day", 0});
    File({HDate(2022, 1, 1), HValue(), HTime(), HTime(), "day", 0});
    File({HDateTime({2021, 1, 1}, {}), HDateTime({2023, 5, 1}, {})});
  });
  // Each call enters one event and then counts within the same request, so the new event is in the
  // number and whatever the entry purged is not.
  const auto count_after_entry = [&](int32_t months) {
    return site.Post("taro", [&] {
      Set(kSaveMonths, months);
      Add("new", At(May(1)), {{taro}});
      return GetSharedCalendarMap().GetCount();
    });
  };
  // The first day only notes that it was there. So does one that a wrong clock tells, and the one
  // on which it is put right.
  site.SetTime({2024, 4, 29, 9, 0});
  // The 205 entries made above and this one. Nothing is purged up to the fourth call, so the count
  // rises by one each time.
  EXPECT_EQ(count_after_entry(0), 206);
  EXPECT_EQ(count_after_entry(12), 207);
  site.SetTime({2034, 4, 29, 9, 0});
  EXPECT_EQ(count_after_entry(12), 208);
  site.SetTime({2024, 4, 30, 9, 0});
  EXPECT_EQ(count_after_entry(12), 209);

  // Twelve months back from here is 1 May 2023, so the series that ended a day earlier is old and
  // the three that reach that day are kept.
  site.SetTime({2024, 5, 1, 9, 0});
  // Of 210 entries 202 are old: the 200 single days, the ended series and the one without an
  // event. This entry takes away 151 of them.
  EXPECT_EQ(count_after_entry(12), 210 - 151);
  // The other 51 go now: 59 and the new one make 60, and 9 remain. They are the three kept from
  // the start and the six entered by these calls.
  EXPECT_EQ(count_after_entry(12), 3 + 6);
}

TEST_F(Calendar, TellsTheTimesOfAnEntryAsSeenFromEachDay) {
  site.Post("taro", [&] {
    Add("trip", {{May(1), {9, 0}}, {May(3), {17, 0}}}, {{taro}});
    Add("talk", At(May(2), {9, 0}, {10, 30}), {{taro}});
    // `with_end` switches EndTime. An end or a start that lies on another day is given as a date,
    // and the second number counts the days from the one looked at to the last: 3, 2 and 1 for the
    // trip.
    const auto times = [](int32_t day, int32_t with_end) {
      HObject* list = GetSharedCalendarMap().Seek(May(day));
      list->SetProperty("EndTime", with_end);
      return Walk(list, {"Time", "DateSpan"});
    };
    EXPECT_THAT(times(1, 0), ElementsAre("9:00 3"));
    EXPECT_THAT(times(1, 1), ElementsAre("9:00-5/3 3"));
    EXPECT_THAT(times(2, 0), ElementsAre("5/1- 2", "9:00 1"));
    EXPECT_THAT(times(2, 1), ElementsAre("5/1-5/3 2", "9:00-10:30 1"));
    EXPECT_THAT(times(3, 1), ElementsAre("5/1-17:00 1"));

    Add("weekly", Every({Rule::kWeekly, 1}, May(1), {}, {}, {}), {{taro, hanako}});
    // SetDate gives 1 May, where the series starts, and not the Monday on which it is met.
    EXPECT_THAT(Walk(GetSharedCalendarMap().Seek(May(6)),
                     {"OverDay", "Critical", "Regular", "Type", "TypeOmit", "Day", "Limit",
                      "SetDate", "Shared", "title"}),
                ElementsAre("<li> 0 * week w 1 0 da.2024.5.1 + weekly"));
  });
}

TEST_F(Calendar, WalksADayAsRowsAndAsTimedEntries) {
  site.Post("taro", [&] {
    Add("night", {{May(1), {22, 0}}, {May(2), {9, 20}}}, {{taro}});
    Add("all day", At(May(2)), {{taro}});
    Add("a", At(May(2), {10, 10}, {10, 50}), {{taro}});
    Add("b", At(May(2), {10, 30}, {11, 30}), {{taro}});
    Add("late", At(May(2), {13, 0}), {{taro}});
    HObject* day = GetSharedCalendarMap().Seek(May(2));
    // The events "a" and "b" share the time from 10:30 to 10:50, so both are in conflict and take
    // the places 0 and 1. The others overlap nothing that has a time on this day.
    EXPECT_THAT(Walk(day, {"Title", "Conflict", "ConflictPos"}),
                ElementsAre("night 0 0", "all day 0 0", "a 1 0", "b 1 1", "late 0 0"));
    // The event at 13:00 is missing from the rows, so the end hour is not included. The one from
    // the night before still runs at 9 and leads them.
    SetAll(*day, {{"SetHour", 9}, {"EndHour", 13}, {"Unit", 0}});
    EXPECT_THAT(Walk(day, {"Title", "Span"}),
                ElementsAre("night 1", " 1", "a 2", " 0", "b 1", " 3", " 0", " 0"));
    day->SetProperty("AllEvents", 1);
    EXPECT_THAT(Walk(day, {"Title", "Span"}), ElementsAre("a 1", "b 2", " 0"));
    // Both words must occur, in any case and any place: "all day" has an a and a y, while "a" and
    // "late" have no y.
    SetAll(*day, {{"List", 1}, {"SearchText", "A y"}});
    AsVector(day->GetObject("SearchItems"))->Add("Detail");
    EXPECT_THAT(Walk(day, {"Title"}), ElementsAre("all day"));
  });
}

TEST_F(Calendar, ListsPrivateEventsByWhoLooks) {
  site.Post("taro", [&] {
    Add("timed", At(May(2), {9, 0}, {10, 0}), {{taro}, {room}}, true);
    Add("untimed", At(May(2)), {{taro, sales}}, true);
    Add("of jiro", At(May(2), {11, 0}), {{jiro}});
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    const auto list = [&](std::initializer_list<std::pair<const char*, HValue>> values) {
      SetAll(calendar, values);
      return Walk(calendar.Seek(May(2)), {"Title"});
    };
    // Ken looks at taro's events: he is shown the private one with a time, but not the private one
    // without.
    EXPECT_THAT(list({{"SID", taro}, {"LID", ken}}), ElementsAre("timed"));
    EXPECT_THAT(list({{"NoPrivate", 1}}), IsEmpty());
    EXPECT_THAT(list({{"SID", room}}), ElementsAre("timed"));
    EXPECT_THAT(list({{"SID", sales}, {"LID", hanako}}), ElementsAre("untimed"));
    // With the number 1 ken was left with nothing; here, with the text "1" and hanako looking,
    // both private events are listed. The one without a time comes first.
    EXPECT_THAT(list({{"SID", taro}, {"NoPrivate", "1"}}), ElementsAre("untimed", "timed"));

    auto* ids = calendar.GetDatabase()->NewObject<HValues>();
    // The same two ids are used twice. As UIDs they find only jiro's event; the one in the room
    // joins it once they are set as FIDs too.
    SetIds(*ids, Ids{jiro, room});
    calendar.SetObject("UIDs", ids);
    EXPECT_THAT(list({{"MultiSearch", 1}}), ElementsAre("of jiro"));
    calendar.SetObject("FIDs", ids);
    EXPECT_THAT(list({}), ElementsAre("timed", "of jiro"));
  });
}

TEST_F(Calendar, SearchesInPagesAndTellsTheDayOfEachResult) {
  Enter("taro", "sync", Every({Rule::kDaily}, May(1), May(25)), {{taro}});
  Enter("taro", "secret sync", At(May(1)), {{taro}}, true);
  site.Get("hanako", [] {
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    SetAll(calendar, {{"SearchText", "sync"}, {"AddSearchItem", "Detail"}});
    // A search needs a range of days, and without one it is an error, not an empty list.
    EXPECT_EQ(ErrorOf([&] { calendar.Seek(May(1)); }), 10404);
    SetAll(calendar, {{"SearchSetDate", May(1)}, {"SearchEndDate", May(31)}});
    // A page holds 20 results, so 5 of the 25 days are left and IsNext is 1.
    EXPECT_EQ(Walk(calendar.Seek(May(1)), {"Title"}), Texts(20, "sync"));
    EXPECT_EQ(calendar.Seek(May(1))->GetProperty("IsNext"), 1);
    // Positions count from 0, so 23 leaves the results of 24 and 25 May. The total of 25 shows
    // that the private event is not counted for hanako.
    calendar.SetProperty("Position", 23);
    HObject* found = calendar.Seek(May(1));
    EXPECT_THAT(Walk(found, {"SetDate", "Time"}),
                ElementsAre("da.2024.5.24 9:00", "da.2024.5.25 9:00"));
    EXPECT_EQ(found->GetProperty("ItemCount"), 25);
    EXPECT_EQ(found->GetProperty("IsNext"), 0);
    // With IDCheck the whole series is one result, at position 0, so nothing is left from position
    // 1 on.
    SetAll(calendar, {{"IDCheck", 1}, {"Position", 1}});
    EXPECT_THAT(Walk(calendar.Seek(May(1)), {"Title"}), IsEmpty());
  });
}

TEST_F(Calendar, ALimitedSearchGoesOnAtADayAndMeetsEachEventOnce) {
  Enter("taro", "sync daily", Every({Rule::kDaily}, May(1), May(25)), {{taro}});
  for (const int32_t day : {2, 3, 9})
    Enter("taro", ("sync " + Text(day)).c_str(), At(May(day)), {{taro}});
  site.Get("taro", [&] {
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    SetAll(calendar, {{"SID", taro}, {"SearchText", "sync"}, {"AddSearchItem", "Detail"}});
    SetAll(calendar, {{"SearchSetDate", May(1)}, {"SearchEndDate", May(12)}, {"IDCheck", 1}});
    // Makes the search stop early, so that it has to be taken up again from the day given in Rest.
    calendar.SetProperty("SearchNum", 4);
    Texts found;
    int parts = 0;
    // Goes on until Rest is empty, which tells that the range has been searched to its end.
    for (HValue from = May(1); !from.IsEmpty(); ++parts) {
      calendar.SetProperty("SearchFrom", from);
      HObject* part = calendar.Seek(May(1));
      for (const std::string& title : Walk(part, {"Title"})) found.push_back(title);
      from = part->GetProperty("Rest");
      // Ends the loop if Rest should never become empty.
      ASSERT_LT(parts, 12);
    }
    // The series occurs on all twelve days and is met in several parts, yet it may be named only
    // once. The order is left open.
    EXPECT_THAT(found, testing::UnorderedElementsAre("sync daily", "sync 2", "sync 3", "sync 9"));
    EXPECT_GT(parts, 3);
  });
}

TEST_F(Calendar, FindsAnEventByTheNameOfItsCompanyAndNotByItsId) {
  const uint32_t company = site.Post("taro", [&] {
    AddArguments("CompanyName=Sakura&CompanyYomi=a");
    const uint32_t id = AddressLogic::CreateCompanyFromArguments(
        0, {HCGIArgs::GetInstance(), &HMultiPart::GetInstance()});
    // The company is tied to the event by its id alone; "Sakura" appears nowhere in the event's
    // own text.
    EntryNormalEvent(At(May(1)), {{.detail = "visit"}, {{taro}}, {}, id});
    return id;
  });
  site.Get("taro", [&] {
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    SetAll(calendar, {{"SearchSetDate", May(1)}, {"SearchEndDate", May(1)}});
    // Although the item is called CompanyID, the text is compared with the company's name, in any
    // case; the id itself finds nothing below.
    SetAll(calendar, {{"AddSearchItem", "CompanyID"}, {"SearchText", "sakura"}});
    EXPECT_THAT(Walk(calendar.Seek(May(1)), {"Title"}), ElementsAre("visit"));
    calendar.SetProperty("SearchText", company);
    EXPECT_THAT(Walk(calendar.Seek(May(1)), {"Title"}), IsEmpty());
  });
}

TEST_F(Calendar, PacksBannersIntoLines) {
  site.Post("taro", [&] {
    EntryBannerEvent({2024, 4, 28}, May(3), {{.detail = "A"}, {{taro}}});
    EntryBannerEvent(May(2), May(5), {{.detail = "B"}, {{taro}}});
    EntryBannerEvent(May(4), May(12), {{.detail = "C"}, {{taro}}});
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    // The last day is not included: C starts on 4 May and is given 4 days, 4 to 7 May.
    SetAll(calendar, {{"GetBanners", 1}, {"BannerSetDate", May(1)}, {"BannerEndDate", May(8)}});
    EXPECT_EQ(calendar.Seek(May(1))->GetProperty("LineCount"), 3);
    // Sorted this way, C follows A on the same line, since it starts on the day after A ends, and
    // B takes a line of its own.
    calendar.SetProperty("BannersSort", 1);
    HObject* banners = calendar.Seek(May(1));
    EXPECT_THAT(Walk(banners, {"Title", "SetDate", "DateSpan"}),
                ElementsAre("A da.2024.5.1 3", "C da.2024.5.4 4", "B da.2024.5.2 4"));
    // SetDate is cut to the first day shown, 1 May, but SetTime keeps the banner's true start on
    // 28 April. The plain search below must tell the same.
    const std::string own_start = Text(GetStartValue(EventTimes::WholeDays({2024, 4, 28}, May(3))));
    EXPECT_EQ(Walk(banners, {"SetTime"})[0], own_start);
    SetAll(calendar, {{"GetBanners", 0}, {"SearchText", "A"}, {"AddSearchItem", "Detail"}});
    SetAll(calendar, {{"SearchSetDate", May(1)}, {"SearchEndDate", May(1)}});
    EXPECT_THAT(Walk(calendar.Seek(May(1)), {"SetDate", "SetTime"}),
                ElementsAre("da.2024.5.1 " + own_start));
    std::string line_ends;
    // IsParagraph speaks of the banner just passed, so it is read after each step. "011" means
    // that A does not end its line, while C and B do.
    for (HIterator* walk = AsCollection(banners)->GetIterator(); walk->HasNext();) {
      walk->Next();
      line_ends += Text(banners->GetProperty("IsParagraph"));
    }
    EXPECT_EQ(line_ends, "011");
  });
}

TEST_F(Calendar, MakesTitleLinesThatKeepPrivateTitlesAndEncodeTheirArguments) {
  const uint32_t open = Enter("taro", "<a&b>", Every({Rule::kDaily}, May(1)), {{taro}, {room}});
  const uint32_t closed = Enter("taro", "secret", At(May(2), {13, 0}), {{sales}}, true);
  // The event is looked up inside the reader's own request, so the line is made for that reader.
  const auto line = [&](const char* reader, uint32_t id, const HArgs& arguments) {
    return site.Get(reader, [&] {
      const ScheduledEvent event = GetEvent(May(2), id);
      return Text(MakeTitleLine(event.entry, *event.event, "TIME", {}, arguments));
    });
  };
  // The id of the page is encoded for a link and the title for HTML, as each goes to a different
  // place. Empty arguments leave no parameter behind.
  EXPECT_THAT(line("ken", open, {1, "\"><b>", May(2), May(1), "", "x", "", 1, "size=1"}),
              testing::EndsWith(
                  "?page=CalendarView&id=1&gid=%22%3E%3Cb%3E&date=da.2024.5.2&eid=" + Text(open) +
                  "&bp=x&bdate=da.2024.5.1\" class=event><font size=1>"
                  "TIME&lt;a&amp;b&gt;*+</font></a><br>"));
  // Ken may not read the private event, so he gets the time and a fixed text, with neither the
  // title nor a link.
  EXPECT_EQ(line("ken", closed, {sales, 0, 0, 0}), "TIME<font size=\"-1\">（非公開）</font>");
  EXPECT_THAT(line("hanako", closed, {sales, 0, 0, 0}), testing::HasSubstr("TIMEsecret<font"));
  // Three arguments are too few, which gives an empty line and no error.
  EXPECT_EQ(line("taro", open, {1, 2, 3}), "");
}

TEST_F(Calendar, KeepsBannerMapsFreeOfOverlaps) {
  site.Post("taro", [] {
    HBannerMap& map = GetOrCreateChild<HBannerMap>(GetCalendarRoot(), "Holidays");
    const auto add = [&](const HDate& first, const HDate& last) {
      return ErrorOf([&] { map.AddRange({first, last}, map.GetDatabase()->NewObject<HTarget>()); });
    };
    EXPECT_EQ(add(May(3), May(10)), 0);
    // Both ends belong to a range, so 10 May is already taken.
    EXPECT_EQ(add(May(10), May(11)), 10412);
    EXPECT_EQ(add(May(12), May(11)), 10411);
    EXPECT_EQ(add(HDate(), May(11)), 10401);
    // Goes from late to early, so each range is put in before those of the previous rounds. Only
    // even days are used, and the next loop checks that the odd ones between them stay free.
    for (int32_t day = 400; day > 10; day -= 2) ASSERT_EQ(add(May(day), May(day)), 0);
    for (int32_t day = 11; day < 402; ++day) ASSERT_EQ(map.ContainsKey(May(day)), day % 2 == 0);

    map.SetProperty("SetDate", May(1));
    // The range runs to 10 May, but from 3 May only 5 days are counted, up to 7 May, the seventh
    // day from SetDate.
    EXPECT_EQ(map.Seek(May(3))->GetProperty("Span"), 5);
    // On a later day of the same range Span is empty, while EndDate still tells where it ends.
    EXPECT_EQ(map.Seek(May(4))->GetProperty("Span"), HValue());
    EXPECT_EQ(map.Seek(May(4))->GetProperty("EndDate"), HValue(May(10)));
    EXPECT_FALSE(map.RemoveByKey(HDate()));
    // Any day of a range can name it, here its second. After the move to 13 May its old days are
    // free.
    EXPECT_TRUE(map.ChangeKey(May(4), map.Seek(May(4))->GetOID(), May(13)));
    EXPECT_FALSE(map.Seek(May(4)));
    EXPECT_TRUE(map.RemoveEndedBefore(May(398)));
    // Ranges that end before day 398 are gone, and those on 398 and 400 remain.
    EXPECT_EQ(map.GetEntryCount(), 2);
  });
}

}  // namespace
