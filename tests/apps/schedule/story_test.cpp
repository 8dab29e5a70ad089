/*
 * Plays whole stories on a schedule application: several accounts enter, change, comment on and
 * delete events, and the checks look at what others learn of it and what is left in storage. A
 * step runs as a request of one account, mostly through a helper that first moves the clock, so
 * the order of steps decides the order of the notices. Reading the news takes in the waiting
 * alerts but leaves them unread, and opening an event is what settles them. The mailed stories
 * also start a local SMTP process and read back the files it writes, one number after another.
 * Counts of threads and files show whether anything outlives its event.
 */
#include <filesystem>
#include <fstream>
#include <map>

#include "apps/comments/follows.h"
#include "apps/comments/message_database.h"
#include "apps/notify/alerts/spool.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/counts.h"
#include "apps/notify/notifications/reading.h"
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/events/candidates.h"
#include "apps/schedule/events/changing.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/events/follows.h"
#include "apps/schedule/events/free_times.h"
#include "apps/schedule/events/split_family.h"
#include "apps/schedule/notices/event_links.h"
#include "apps/schedule/notices/event_mail.h"
#include "apps/schedule/notices/follow_notice_list.h"
#include "apps/schedule/notices/follow_notices.h"
#include "apps/schedule/notices/read_marks.h"
#include "apps/schedule/people/phone_memos.h"
#include "apps/schedule/schedule_test.h"
#include "mailnet/mime_entity.h"
#include "server/stored.h"
#include "support/mail_servers.h"
#include "system/system_logic.h"

namespace {

using testing::HasSubstr;
using testing::UnorderedElementsAre;

class Story : public ScheduleTest {
 protected:
  // A minute later than whatever came before.
  template <class Work>
  auto Act(const char* account, Work work) {
    // The clock moves before the work, so no two steps share a time and "newest first" has one
    // answer. Helpers built on this cost a minute too, even those that just look.
    site.PassTime(60);
    return site.Post(account, work);
  }

  // What is unread once he has taken in his alerts, newest first.
  Texts News(const char* account) {
    return Act(account, [] {
      // Alerts wait in a spool until their reader takes them in. Without this the list would lack
      // whatever happened since his last visit.
      ReadNotifySpool();
      Texts news;
      HCalendarFollowNotifyList& list = GetFollowNotifyList();
      for (list.GetIterator(); list.HasNext();) {
        HObject& notice = *list.Next();
        // Notices already read stay in the list, so they have to be passed over here.
        if (!HCalendarFollowNotifyList::IsUnread(notice)) continue;
        std::string line;
        // A line is made of the filled fields in this order, as in "event_follow sync da.2024.5.13
        // jiro running late". A notice without Data simply ends after the user.
        for (const char* key : {"Type", "Title", "Date", "User", "Data"}) {
          if (!notice.GetProperty(key).IsEmpty()) line += " " + Text(notice.GetProperty(key));
        }
        // Drops the leading space. A notice with none of these fields would leave an empty string,
        // for which substr(1) throws.
        news.push_back(line.substr(1));
      }
      // The list keeps its own count of unread notices, and every call checks it against the
      // notices found. A story therefore fails here if a change lets the two drift apart, even
      // when its texts are right.
      EXPECT_EQ(list.GetProperty("DataCount").GetLong(), std::ssize(news));
      return news;
    });
  }
  // Stands for a visit to the event's page. Waiting alerts are taken in first, so that they are in
  // the list when the event is marked as read; afterwards the event's notices no longer show up in
  // News.
  void Open(const char* account, uint32_t id) {
    Act(account, [&] {
      ReadNotifySpool();
      ReadMentionNotifications("Schedule", id);
      SetEventReadTime(HDate(), id);
    });
  }

  // The event and the day to which a notice leads.
  std::pair<uint32_t, HDate> FollowLink(const char* account, const HDate& day, uint32_t id) {
    // The day returned is the one where the event was found, which may differ from the day asked
    // for: a link to a day that was taken out leads to one that is left. The page must be sent
    // that same day as FirstDate. Use this just for links that lead somewhere, since the result is
    // taken without a test.
    return Act(account, [&] {
      const std::optional<ScheduledEvent> found = FollowEventLink(day, id);
      EXPECT_EQ(Sent("FirstDate"), HValue(found->day));
      return std::pair(found->GetId(), found->day);
    });
  }

  uint32_t Propose(const Members& members) {
    return Act("taro", [&] {
      // The search has to run in the same request, since the entry picks its results by index. May
      // 2 to 4 from 16 to 17 o'clock gives one result a day, so 0, 1 and 2 become three candidates
      // at 16:00.
      SearchFreeTimes({May(2), May(4), FreeTimeSearch::kAllDays, 16, 17, 60, 60, members});
      return EntryFromFreeTimes({{0, 1, 2}, {.detail = "pricing"}, members, true});
    });
  }
  Ids GetCandidates(uint32_t id) {
    // The ids come in the order of the days: index 0 is May 2, 1 is May 3 and 2 is May 4.
    return site.Get("taro", [&] { return ListIds(FindStoredEvent(id)->GetObject("TempEvents")); });
  }
  uint32_t Comment(const char* account, const HDate& day, uint32_t id, const char* text,
                   const Ids& mentioned = {}) {
    // Every comment brings a file, so CountFiles can tell whether files go when comments do. The
    // id returned is that of the event that holds the comment; for a day of a series this is the
    // single event split off for that day, not the series.
    return Act(account, [&] {
      AddArguments({{"File", Upload("note.txt")}});
      return AddFollow({day, id, text, mentioned});
    });
  }

  int32_t CountThreads() {
    // Goes through the message databases themselves, numbered from 1, rather than through the
    // events. A thread whose event is gone is thus still counted, which is what the stories look
    // for.
    return site.Get("taro", [] {
      int32_t count = 0;
      for (uint32_t number = 1; number <= GetMessageDatabaseCount(); ++number) {
        // A database may hold no calendar threads; it then adds nothing.
        HObject* calendar = FindCalendarRootOf(number);
        if (calendar) count += GetEventFollows(*calendar).GetCount();
      }
      return count;
    });
  }
  size_t CountFiles() { return site.ListFiles("xn5/file/Calendar").size(); }
};

// With a real server that takes the system's mail. Everybody but ken has asked for it.
class MailedStory : public Story {
 protected:
  MailedStory() {
    // The process was started by the member initializers and may not be listening yet. Mail sent
    // before it does would be lost to the story.
    WaitForServer(port_);
    Administer([&] {
      HObject& settings = *HSystemLogic::GetMailConfig();
      settings.SetProperty("SMTP", "127.0.0.1");
      settings.SetProperty("SMTPPort", uint16_t{port_});
      settings.SetProperty("Mail", "system@example.com");
      settings.SetProperty("AvailableRedizarForward", 1);
      // An address alone brings no mail about events, so ken stays out of those recipients
      // although he is a participant. Mail about a phone memo does reach him here.
      FindUser(ken)->SetProperty("Mail", "ken@example.com");
    });
    for (const char* name : {"taro", "hanako", "jiro"}) {
      site.Post(name, [&] { SetNotifyForward({1, "Other", HString(name) + "@example.com"}); });
    }
  }

  // The mails since the last call, each as its recipients and subject. `body` is that of the last.
  Texts TakeMails() {
    Texts mails;
    // The server numbers its files from 1, and `taken_` is how many were read before. With two
    // taken, the loop looks for 3.eml and stops at the first number that does not exist.
    for (; std::filesystem::exists(sink_ / (std::to_string(taken_ + 1) + ".eml")); ++taken_) {
      const std::string envelope = ReadMail(".json");
      CMIMEEntity mail;
      mail.Load(ReadMail(".eml"));
      std::string line;
      // Recipients come from the envelope, not from the mail's headers, and are named in this
      // fixed order. An expected "hanako jiro" therefore does not depend on the order in which the
      // server got them.
      for (const char* name : {"taro", "hanako", "jiro", "ken"}) {
        if (envelope.find(std::string(name) + "@") != envelope.npos)
          line += name + std::string(" ");
      }
      mails.push_back(line + Text(*mail.GetHeader("Subject")));
      // Emptied for each mail, so that the last one alone remains. If no mail has come, the text
      // of an earlier call stays in place.
      body.clear();
      mail.GetDecodedBody(body);
    }
    return mails;
  }

  std::string body;

 private:
  std::string ReadMail(const char* extension) {
    std::ifstream file(sink_ / (std::to_string(taken_ + 1) + extension));
    return {std::istreambuf_iterator<char>(file), {}};
  }

  // The order of these members matters: the directory and the port must exist before the server is
  // started with them, and the server, declared after them, is destroyed before them.
  const TempDirectory sink_;
  const ReservedPort port_;
  const std::unique_ptr<platform::Process> server_ =
      StartServer({kPython, GetTestFile("support/smtp_sink.py"), port_.ToString(), sink_ / ""});
  // Mails already returned by TakeMails. It rises only after a mail has been handled, hence the +
  // 1 wherever a file is named.
  int taken_ = 0;
};

TEST_F(MailedStory, ASeriesIsEnteredChangedCommentedAndCut) {
  // May 1, 2024 is a Wednesday, so the first Monday is May 6. That is the date notices about the
  // whole series carry.
  const EventTimes mondays = Every({Rule::kWeekly, 1}, May(1));
  EventContent content = {{.detail = "sync", .memo = "agenda"},
                          {{taro, hanako, ken, sales}, {room}}};
  const uint32_t id = Act("taro", [&] { return EntryRegularEvent(mondays, content); });
  // taro entered the series himself and ken has not asked for mail, which leaves hanako.
  EXPECT_THAT(TakeMails(), ElementsAre("hanako [登録] sync"));
  EXPECT_THAT(body, HasSubstr("月曜日9:00"));
  EXPECT_THAT(body, HasSubstr("予定　　:sync\r\n参加者　:taro,hanako,ken\r\n設備　　:Room\r\n"
                              "メモ　　:\r\nagenda"));
  EXPECT_THAT(News("hanako"), ElementsAre("event_entry sync da.2024.5.6 taro"));

  // Replaces the whole list: jiro is new, ken and sales are out. The same change is thus an entry
  // to jiro, a change to taro and a deletion to ken.
  content.members.users = {taro, hanako, jiro};
  Act("hanako", [&] { StoreRegularEvent({May(6), id, mondays, content}, ApplyMode::kAll, {}); });
  EXPECT_THAT(TakeMails(), ElementsAre("jiro [登録] sync", "taro [変更] sync"));
  // By changing the series herself she has also settled the entry notice she had not read.
  EXPECT_THAT(News("hanako"), IsEmpty());
  EXPECT_THAT(News("taro"), ElementsAre("event_modify sync da.2024.5.6 hanako"));
  EXPECT_THAT(News("ken"), ElementsAre("event_delete sync da.2024.5.6 hanako"));
  // Clears what these two have heard so far, so that the later checks show just the news that
  // follows.
  Open("taro", id);
  Open("jiro", id);

  // Splits May 13 off the series. Later cuts of the series do not touch this day, and it has to be
  // deleted under its own id.
  const uint32_t single = Comment("jiro", May(13), id, "running\r\nlate");
  EXPECT_THAT(TakeMails(), IsEmpty());
  // The line break of the comment has become a space in the notice.
  EXPECT_THAT(News("taro"), ElementsAre("event_follow sync da.2024.5.13 jiro running late"));
  EXPECT_EQ(CountFiles(), 1u);

  Act("taro", [&] { DeleteEventOccurrences(May(27), id, ApplyMode::kThisDay); });
  EXPECT_THAT(TakeMails(), ElementsAre("hanako jiro [削除] sync"));
  EXPECT_THAT(body, HasSubstr(" 5 月 27 日（月） 9:00 ～ 10:00"));
  Act("taro", [&] { DeleteEventOccurrences(May(20), id, ApplyMode::kFromThisDay); });
  EXPECT_THAT(TakeMails(), ElementsAre("hanako jiro [削除] sync"));
  // The deletion of May 27 is no longer listed: the later one of May 20 has taken its place, since
  // both concern the series. The comment belongs to the split-off day and keeps a notice of its
  // own.
  EXPECT_THAT(News("hanako"), ElementsAre("event_delete sync da.2024.5.20 taro",
                                          "event_follow sync da.2024.5.13 jiro running late"));
  EXPECT_THAT(News("jiro"), ElementsAre("event_delete sync da.2024.5.20 taro"));

  Act("taro", [&] { DeleteEvent(May(13), single); });
  EXPECT_THAT(News("taro"), IsEmpty());
  // The notice has been listed before and is still unread, as News marks nothing as read.
  EXPECT_THAT(News("ken"), ElementsAre("event_delete sync da.2024.5.6 hanako"));
  EXPECT_EQ(CountFiles(), 0u);
  EXPECT_EQ(CountThreads(), 0);
}

TEST_F(MailedStory, ATemporaryEventIsAnnouncedOnceAndFixed) {
  const uint32_t first = Propose({{taro, hanako}, {room}});
  const Ids candidates = GetCandidates(first);
  // One mail covers the three days, and here the one who proposes them gets it as well.
  EXPECT_THAT(TakeMails(), ElementsAre("taro hanako [登録] pricing"));
  EXPECT_THAT(body, testing::StartsWith("日付候補: 5 月 2 日（木） 16:00"));
  EXPECT_THAT(body, HasSubstr("\r\n　　　 　 5 月 4 日（土） 16:00"));
  EXPECT_THAT(News("hanako"), ElementsAre("event_entry pricing da.2024.5.2 taro"));

  Comment("taro", May(2), first, "which day?");
  // Takes out May 4. The comment was made under May 2, yet it is counted under May 3 next, because
  // the candidates share one thread.
  Act("taro", [&] { DeleteTemporaryEvents(May(2), first, Text(candidates[2])); });
  EXPECT_THAT(TakeMails(), ElementsAre("hanako [削除] pricing"));
  EXPECT_EQ(site.Get("taro", [&] { return CountEventFollows(May(3), candidates[1]); }), 1);
  // A candidate cannot be stored as if it were an ordinary event; it has to be fixed first.
  EXPECT_EQ(ErrorAs("taro",
                    [&] {
                      StoreNormalEvent({May(2), first, At(May(2)), {{}, {{taro}}}});
                    }),
            14315);

  // The next step is a plain form call and not an Act, so the minute has to be added by hand.
  site.PassTime(60);
  // The form names the candidate in the key itself, "TempFix" followed by its id. EID is the event
  // the page was opened for, here another candidate than the one that is fixed.
  EXPECT_EQ(Call("taro", "FixTempEvent",
                 "Date=da.2024.5.2&EID=" + Text(first) + "&TempFix" + Text(candidates[1]) + "=1"),
            HValue(candidates[1]));
  EXPECT_THAT(TakeMails(), ElementsAre("hanako [確定] pricing"));
  // Fixing May 3 drops May 2 as well, but no deletion is announced for that: the fix has replaced
  // the entry notice. The deletion of May 4 came before and remains.
  EXPECT_THAT(News("hanako"), ElementsAre("event_fix pricing da.2024.5.3 taro",
                                          "event_delete pricing da.2024.5.4 taro"));
  site.Get("taro", [&] {
    // The other candidates must be gone both from the shared map and from the list of events,
    // while the comment has to survive under the one that was fixed.
    EXPECT_EQ(GetSharedCalendarMap().GetCount(), 1);
    EXPECT_EQ(FindEventList()->GetCount(), 1);
    EXPECT_FALSE(FindStoredEvent(candidates[1])->IsTemporary());
    EXPECT_EQ(CountEventFollows(May(3), candidates[1]), 1);
  });
  EXPECT_EQ(ErrorAs("taro", [&] { FixTempEvent(candidates[1]); }), 14317);
}

TEST_F(MailedStory, APhoneMemoIsStoredAnnouncedAndSentOn) {
  // The form carries the labels for the mail along with the values, and a plus sign stands for a
  // space. It ends with "ID=" so that a recipient can be appended. The Writer it claims is
  // ignored: the mail names the account that sent the form.
  const std::string form =
      "Whom=Aoki&Request=Call+back&Tel=03-1&Memo=soon&LID=1&Writer=forged&MemoDate=da.2024.4.30"
      "&MemoTime.Hour=9&MemoTime.Minute=5&Title=Memo&TitleWhom=+called&TitleTime=At&TitleTel=+Tel"
      "&TitleMemo=Note&TitleWriter=By&ID=";
  Call("taro", "EntryMemo", form + Text(ken));
  EXPECT_THAT(TakeMails(), ElementsAre("ken Memo : Aoki called"));
  EXPECT_EQ(body,
            "At : 4/30（火） 9:05\r\n\r\nAoki called\r\nCall back Tel : 03-1\r\nNote : soon\r\n"
            "\r\nBy : taro");
  // Runs after the first memo, so taro's is mailed and the later ones are not. The last two calls
  // restrict who sees ken's memos, which the read states below depend on.
  site.Post("ken", [&] {
    EXPECT_TRUE(CanForwardMemo(ken));
    SetMemoForwarding({0});
    EXPECT_FALSE(CanForwardMemo(ken));
    AddArguments({{"UID", ken}});
    SetPrivateMemoUsers();
  });
  Call("hanako", "EntryMemo", form + Text(ken));
  Call("hanako", "EntryMemo", form + Text(room));
  EXPECT_THAT(TakeMails(), IsEmpty());

  site.Post("ken", [&] {
    ReadNotifySpool();
    // Two memos are for ken, one from taro and one from hanako; the one for the room does not
    // count.
    EXPECT_EQ(GetUserObject(ken).GetProperty("UnreadMemos"), 2);
    // Marks the oldest memo, taro's, directly on the object. The stored number is not adjusted by
    // that, so the validating count has to look at the memos to arrive at 1.
    AsCollection(GetUserObject(ken).GetObject("Memos"))->GetHead()->SetProperty("Read", 1);
    EXPECT_EQ(CountPhoneMemoNotifications({NotificationCheck::kValidate}), 1);
  });
  // The states follow from who wrote what: taro's memo has been read, hanako's has not, jiro has
  // left none, and ken sees his own as unread while one of them is.
  for (const auto& [reader, state] :
       {std::pair{"taro", "Read"}, {"hanako", "Unread"}, {"jiro", "None"}, {"ken", "Unread"}}) {
    EXPECT_EQ(site.Get(reader, [&] { return GetMemoReadState(ken); }), state) << reader;
  }
  EXPECT_EQ(ErrorAs("ken", [] { SetMemoForwarding({1, "Other", std::string(101, 'a')}); }), 10201);
}

TEST_F(Story, TellsDatesInWords) {
  // Whole days, open ends and rules each have their own wording. Without an end the text stops
  // after the start time, with a space; day 0 of a monthly rule is the last of the month; weekday
  // 5 is Friday.
  const std::pair<EventTimes, const char*> cases[] = {
      {At(May(2), {9, 0}, {10, 5}), " 5 月 2 日（木） 9:00 ～ 10:05"},
      {At(May(2), {9, 0}), " 5 月 2 日（木） 9:00 "},
      {At(May(2)), " 5 月 2 日（木）（終日）"},
      {{{May(2), {9, 0}}, {May(4), {8, 0}}}, " 5 月 2 日（木） 9:00 ～ 5 月 4 日（土） 8:00"},
      {EventTimes::WholeDays(May(2), May(4)), " 5 月 2 日（木） ～ 5 月 4 日（土）（終日）"},
      {Every({Rule::kWorkingDays}, May(1), {}, {}, {}), "毎日（土日を除く）（終日）"},
      {Every({Rule::kMonthly, 15}, May(1), {}, {9, 0}, {}), "毎月 15 日9:00"},
      {Every({Rule::kMonthly, 0}, May(1), {}, {9, 0}, {}), "毎月 末日9:00"},
      {Every({Rule::kLastWeek, 5}, May(1)), "毎月 最終 金曜日9:00 ～ 10:00"},
  };
  site.Post("taro", [&] {
    for (const auto& [times, text] : cases) {
      EXPECT_EQ(GetEventDateText(GetEventByIdOrThrow(Add("", times, {{taro}}))), text);
    }
    // A banner over the same days as the whole-day event above is worded without the mark for "all
    // day".
    EXPECT_EQ(
        GetEventDateText(GetEventByIdOrThrow(EntryBannerEvent(May(2), May(4), {{}, {{taro}}}))),
        " 5 月 2 日（木） ～ 5 月 4 日（土）");
  });
}

TEST_F(Story, EachUserHearsWhatHeHasAskedFor) {
  // Once she has settings of her own, what they do not name is silent. She is therefore told
  // neither of the entry nor of ken joining, which counts as a change, but does hear of the
  // deletion.
  site.Post("hanako",
            [&] { GetOrCreateChild(GetUserObject(hanako), "Notify").SetProperty("Delete", 1); });
  const uint32_t id = Enter("taro", "talk", At(May(2)), {{hanako, jiro}});
  Act("ken", [&] { JoinEvent(May(2), id); });
  EXPECT_THAT(News("hanako"), IsEmpty());
  Act("taro", [&] { DeleteEvent(May(2), id); });
  EXPECT_THAT(News("hanako"), ElementsAre("event_delete talk da.2024.5.2 taro"));
}

TEST_F(Story, JoiningDaysOfASeriesIsAnnounced) {
  const uint32_t id = Enter("taro", "sync", Every({Rule::kWeekly, 1}, May(1)), {{taro}});
  const uint32_t one =
      Act("ken", [&] { return JoinEventOccurrences(May(13), id, ApplyMode::kThisDay); });
  // Joining all days keeps the id of the series, even when asked for from May 20. The notice then
  // names the first day, May 6.
  Act("jiro", [&] { EXPECT_EQ(JoinEventOccurrences(May(20), id, ApplyMode::kAll), id); });
  EXPECT_THAT(News("taro"), ElementsAre("event_modify sync da.2024.5.6 jiro",
                                        "event_modify sync da.2024.5.13 ken"));
  // The day ken joined had left the series before jiro came, so jiro is not in it, and ken is not
  // in the series.
  site.Get("taro", [&] {
    EXPECT_THAT(GetEventUserIds(*FindStoredEvent(one)), ElementsAre(taro, ken));
    EXPECT_THAT(GetEventUserIds(*FindStoredEvent(id)), ElementsAre(taro, jiro));
  });
}

TEST_F(Story, WhoIsDroppedFromADayOfASeriesHearsOfIt) {
  const EventTimes mondays = Every({Rule::kWeekly, 1}, May(1));
  const uint32_t id = Enter("taro", "sync", mondays, {{taro, hanako}});
  Open("hanako", id);
  Act("taro", [&] {
    // The last argument is the day's new date: May 13 moves to May 14 and keeps taro alone.
    // hanako's notice must still name May 13, the day she has lost.
    StoreRegularEvent({May(13), id, mondays, {{.detail = "sync"}, {{taro}}}}, ApplyMode::kThisDay,
                      May(14));
  });
  EXPECT_THAT(News("hanako"), ElementsAre("event_delete sync da.2024.5.13 taro"));
  // The others still have that day.
  EXPECT_EQ(FollowLink("hanako", May(13), id), std::pair(id, May(6)));
}

TEST_F(Story, ADayThatHasLeftItsSeriesIsFoundWhereItIsNow) {
  EventTimes daily = Every({Rule::kDaily}, May(2), May(20));
  const EventContent content = {{.detail = "sync"}, {{taro, hanako}, {room}}};
  // Uses `daily` by reference, so a limit set later applies to later calls. `new_day` moves a
  // single day; changes from a day onward leave the dates as they are.
  const auto change = [&](int32_t day, uint32_t id, ApplyMode mode, int32_t new_day = 1) {
    return Act("hanako", [&] {
      return StoreRegularEvent({May(day), id, daily, content}, mode, May(new_day));
    });
  };
  const uint32_t series = Act("taro", [&] { return EntryRegularEvent(daily, content); });
  const uint32_t commented = Comment("hanako", May(3), series, "first");
  const uint32_t moved = change(4, series, ApplyMode::kThisDay, 25);
  const uint32_t rest = change(10, series, ApplyMode::kFromThisDay);
  Act("taro", [&] { DeleteEventOccurrences(May(5), series, ApplyMode::kThisDay); });
  const auto expect_days = [&](uint32_t first_days) {
    // Each case is the day asked for, the id expected there and the day on which that event is
    // now. The question is put with the id of the first series throughout, and 0 means that the
    // day no longer exists.
    const std::tuple<int32_t, uint32_t, int32_t> cases[] = {{2, first_days, 2}, {3, commented, 3},
                                                            {4, moved, 25},     {5, 0, 0},
                                                            {6, first_days, 6}, {12, rest, 12}};
    site.Get("taro", [&] {
      for (const auto& [day, id, day_now] : cases) {
        const std::optional<ScheduledEvent> found = LocateEvent(May(day), series);
        ASSERT_EQ(found ? found->GetId() : 0, id) << day;
        if (!found) continue;
        EXPECT_EQ(found->day, May(day_now));
        // hanako made the changes, but the events split off still belong to taro.
        EXPECT_EQ(found->event->GetCreatorId(), taro);
      }
      Ids family;
      // The family leaves out the event it is asked for and runs from the latest day to the
      // earliest: May 25, 10 and 3.
      for (const HCalendarItem& entry : ListSplitFamily(*FindStoredEvent(first_days))) {
        family.push_back(entry.oid);
      }
      EXPECT_THAT(family, ElementsAre(moved, rest, commented));
    });
  };
  expect_days(series);

  // The series goes, and the event that takes its place from the first day on is known by its id.
  daily.series->limit = May(9);
  // Days from May 10 on are already an event of their own, hence the limit of May 9. Changing from
  // the first day leaves nothing to the old series, so it is removed, yet lookups with its id must
  // go on working.
  const uint32_t successor = change(2, series, ApplyMode::kFromThisDay);
  EXPECT_FALSE(site.Get("taro", [&] { return FindStoredEvent(series); }));
  expect_days(successor);
  // The old id with May 3 leads to the event split off before, so the comment joins it and no new
  // split is made. The moved day is likewise found by its former date, while a deleted day is an
  // error.
  EXPECT_EQ(Comment("taro", May(3), series, "second"), commented);
  EXPECT_EQ(Comment("taro", May(4), moved, "third"), moved);
  EXPECT_EQ(ErrorOf([&] { Comment("taro", May(5), series, "lost"); }), 501);
}

TEST_F(Story, ASeriesIsKnownHoweverManyOfItsNextDaysWereTakenOut) {
  const EventTimes monthly = Every({Rule::kMonthly, 15}, May(1));
  EventContent content = {{.detail = "board"}, {{taro, hanako}}};
  const uint32_t id = Act("taro", [&] { return EntryRegularEvent(monthly, content); });
  Comment("taro", {2024, 5, 15}, id, "bring the figures");
  // With May split off by its comment, and June and July deleted, the first day left is August 15.
  // Finding it means stepping over three days in a row.
  for (const HDate day : {HDate(2024, 6, 15), HDate(2024, 7, 15)}) {
    Act("taro", [&] { DeleteEventOccurrences(day, id, ApplyMode::kThisDay); });
  }
  Open("hanako", id);

  const HDate next = {2024, 8, 15};
  content.members.users = {taro, hanako, jiro};
  Act("taro", [&] { StoreRegularEvent({next, id, monthly, content}, ApplyMode::kAll, {}); });
  EXPECT_THAT(News("hanako"), testing::Contains("event_modify board da.2024.8.15 taro"));
  EXPECT_THAT(News("jiro"), ElementsAre("event_entry board da.2024.8.15 taro"));
  // June 15 was deleted, so the link leads to the next day there is.
  EXPECT_EQ(FollowLink("jiro", {2024, 6, 15}, id), std::pair(id, next));

  const uint32_t successor = Act("taro", [&] {
    return StoreRegularEvent({next, id, monthly, content}, ApplyMode::kFromThisDay, {});
  });
  // June 1 was never a day of this series and the id is that of the replaced one; the link must
  // still reach the successor.
  EXPECT_EQ(FollowLink("jiro", {2024, 6, 1}, id), std::pair(successor, next));
}

TEST_F(Story, ASeriesGoesWithItsLastDay) {
  // Gives the Mondays May 6, 13 and 20, so two deletions leave a single day.
  const EventTimes mondays = Every({Rule::kWeekly, 1}, May(1), May(24));
  const EventContent content = {{.detail = "sync"}, {{taro, hanako}, {room}}};
  const auto enter = [&] {
    const uint32_t id = Act("taro", [&] { return EntryRegularEvent(mondays, content); });
    Act("taro", [&] {
      AddArguments({{"File", Upload("plan.txt")}});
      // Without a split the comment and its file belong to the whole series. A day that leaves it
      // later takes the comment along.
      AddFollow({.day = May(6), .event_id = id, .text = "for all days", .splits_series = false});
    });
    return id;
  };
  const auto delete_day = [&](int32_t day, uint32_t id) {
    Act("taro", [&] { DeleteEventOccurrences(May(day), id, ApplyMode::kThisDay); });
  };
  const auto expect_heir = [&](uint32_t series, uint32_t heir, int32_t comments) {
    // Expects that the last day has just left the series, which must then be gone, with the heir
    // found under its old id. One event and one thread may remain. Deleting the heir at the end
    // clears the ground for the next round.
    site.Get("taro", [&] {
      EXPECT_FALSE(FindStoredEvent(series));
      EXPECT_EQ(LocateEvent(May(20), series)->GetId(), heir);
      EXPECT_EQ(CountEventFollows(May(20), heir), comments);
      EXPECT_EQ(GetSharedCalendarMap().GetCount(), 1);
    });
    EXPECT_EQ(CountThreads(), 1);
    delete_day(20, heir);
  };

  uint32_t series = enter();
  delete_day(6, series);
  delete_day(13, series);
  // The split happens while the arguments are worked out, before the checks run. The heir has two
  // comments, the one for all days and its own.
  expect_heir(series, Comment("hanako", May(20), series, "the last one"), 2);

  series = enter();
  delete_day(6, series);
  delete_day(13, series);
  expect_heir(series,
              Act("hanako",
                  [&] {
                    // The new date equals the old one, so the day stays where it is but becomes an
                    // event of its own, with just the inherited comment.
                    return StoreRegularEvent({May(20), series, mondays, content},
                                             ApplyMode::kThisDay, May(20));
                  }),
              1);

  series = enter();
  // All that is left of it would be the days that were taken out.
  delete_day(6, series);
  // Up to May 7 the rule yields May 6 alone, which was deleted above.
  EventTimes first_week = mondays;
  first_week.series->limit = May(7);
  EXPECT_EQ(
      ErrorAs("taro",
              [&] {
                StoreRegularEvent({May(13), series, first_week, content}, ApplyMode::kAll, {});
              }),
      10410);
  // The refused change has left the series as it was, so both days can still be deleted. The last
  // of them takes the series, its thread and its file along.
  for (const int32_t day : {13, 20}) delete_day(day, series);
  EXPECT_EQ(site.Get("taro", [] { return GetSharedCalendarMap().GetCount(); }), 0);
  EXPECT_EQ(CountThreads(), 0);
  EXPECT_EQ(CountFiles(), 0u);
}

TEST_F(Story, AnUnreadInvitationToASeriesOutlivesItsFirstDay) {
  const uint32_t series = Enter("taro", "sync", Every({Rule::kDaily}, May(2)), {{taro, hanako}});
  const uint32_t single = Comment("taro", May(2), series, "bring the plan");
  // The comment splits off May 2, the first day, so the unread invitation moves on to May 3 and
  // stands beside the notice of the comment.
  EXPECT_THAT(News("hanako"), ElementsAre("event_follow sync da.2024.5.2 taro bring the plan",
                                          "event_entry sync da.2024.5.3 taro"));
  EXPECT_EQ(FollowLink("hanako", May(2), series), std::pair(series, May(3)));
  // While the invitation is unread, a link to May 2 leads to the series. Once it has been read,
  // the same link leads to the single event on that day.
  Open("hanako", series);
  EXPECT_EQ(FollowLink("hanako", May(2), series), std::pair(single, May(2)));
}

TEST_F(Story, AnUnreadInvitationHidesNoDeletion) {
  const uint32_t series = Enter("taro", "sync", Every({Rule::kDaily}, May(2)), {{taro, hanako}});
  const auto cut = [&](int32_t day, ApplyMode mode) {
    Act("taro", [&] { DeleteEventOccurrences(May(day), series, mode); });
    // The deletion takes the place of the unread invitation, and each later one replaces the one
    // before, so there is one notice at a time.
    EXPECT_THAT(News("hanako"), ElementsAre("event_delete sync " + Text(May(day)) + " taro"));
    return Act("hanako", [&] {
      // The validating count runs first, to show that checking the notices does not bring the
      // invitation back in front of the deletion.
      CountScheduleNotifications({NotificationCheck::kValidate});
      EXPECT_EQ(ListNewestNotifications().front()->GetProperty("Type"), "event_delete");
      return GoesOn(series);
    });
  };
  EXPECT_TRUE(cut(2, ApplyMode::kThisDay));
  EXPECT_EQ(FollowLink("hanako", May(2), series), std::pair(series, May(3)));
  // May 2 is out already, so cutting from May 5 leaves May 3 and 4. The series goes on until the
  // last of these is deleted.
  EXPECT_TRUE(cut(5, ApplyMode::kFromThisDay));
  EXPECT_TRUE(cut(4, ApplyMode::kThisDay));
  EXPECT_FALSE(cut(3, ApplyMode::kThisDay));
}

TEST_F(Story, WhoeverIsToldOfAnEventHearsWhatHeMayKnow) {
  const uint32_t id = Enter("taro", "talk", At(May(2)), {{taro, hanako}});
  Comment("taro", May(2), id, "look", {ken});
  EXPECT_THAT(News("ken"), ElementsAre("event_follow talk da.2024.5.2 taro look"));
  Act("taro", [&] {
    // Renames the event, makes it private, moves it to May 3 and swaps hanako for jiro. She must
    // be told of the old title and day, since the new ones are no longer for her.
    StoreNormalEvent(
        {May(2), id, At(May(3)), {{.detail = "dismissal", .is_private = true}, {{taro, jiro}}}});
  });
  EXPECT_THAT(News("hanako"), ElementsAre("event_delete talk da.2024.5.2 taro"));
  EXPECT_THAT(News("jiro"), ElementsAre("event_entry dismissal da.2024.5.3 taro"));
  // ken was only mentioned. Both histories must show the title he was told of, "talk", and not the
  // one the private event has now.
  Act("ken", [&] {
    const uint32_t notice = GetFollowNoticeId(May(2), id);
    EXPECT_EQ(AddNoticeHistory("CalendarFollow", {id, 0, notice})->GetProperty("HistorySubject"),
              "5/2 talk");
    ReadMentionNotifications("Schedule", id);
    EXPECT_EQ(GetMentionHistoryList().GetHead()->GetProperty("HistorySubject"), "talk");
  });
}

TEST_F(Story, ARemovedCommentLeavesTheNotices) {
  const uint32_t id = Enter("taro", "talk", At(May(2)), {{taro, hanako, jiro}});
  Comment("taro", May(2), id, "first");
  Comment("taro", May(2), id, "second");
  // Of two comments on one event the newer takes over the notice, so one line is listed.
  EXPECT_THAT(News("hanako"), ElementsAre("event_follow talk da.2024.5.2 taro second"));
  // To jiro the alerts still wait.
  const auto remove_newest = [&] {
    // The newest comment is looked up afresh in each call, so two calls remove "second" and then
    // "first".
    Act("taro", [&] {
      RemoveFollow(May(2), id,
                   FindNewestFollow(*ResolveEventFollow(*FindStoredEvent(id)))->GetOID());
    });
  };
  remove_newest();
  EXPECT_THAT(News("hanako"), ElementsAre("event_follow talk da.2024.5.2 taro first"));
  remove_newest();
  // With no comment left, the notice falls back to the entry. hanako had taken in her alerts
  // before the removals and jiro had not, so both the list and the spool have to follow.
  for (const char* reader : {"hanako", "jiro"}) {
    EXPECT_THAT(News(reader), ElementsAre("event_entry talk da.2024.5.2 taro")) << reader;
  }
}

TEST_F(Story, ACommentOnACandidateIsRemovedUnderAllOfThem) {
  const Ids candidates = GetCandidates(Propose({{taro, hanako}}));
  const auto day_of = [](uint32_t id) {
    return FindStoredEvent(id)->GetProperty("Date").GetDate();
  };
  const HDate first_day = site.Get("taro", [&] { return day_of(candidates[0]); });
  // Called for its effect: the entry must be in her list before the comment arrives, so that there
  // is something to fall back to.
  News("hanako");
  Comment("taro", first_day, candidates[0], "look", {ken});
  EXPECT_THAT(News("hanako"), testing::Contains(HasSubstr("look")));
  EXPECT_THAT(News("ken"), ElementsAre(HasSubstr("look")));
  Act("taro", [&] {
    // The comment was made under the first candidate and is removed under the second, by way of
    // their shared thread. Notices given under the first have to go as well.
    HObject* thread = ResolveEventFollow(*FindStoredEvent(candidates[1]));
    RemoveFollow(day_of(candidates[1]), candidates[1], FindNewestFollow(*thread)->GetOID());
  });
  EXPECT_THAT(News("hanako"), ElementsAre(testing::StartsWith("event_entry pricing")));
  EXPECT_THAT(News("ken"), IsEmpty());
  EXPECT_EQ(Act("ken", [] { return CountScheduleNotifications({NotificationCheck::kValidate}); }),
            0);
}

TEST_F(Story, ACommentOnAPastEventIsAnnouncedAndReadNoticesAreUsedAgain) {
  const uint32_t id = Enter("taro", "talk", At(May(1)), {{taro, hanako}});
  Open("hanako", id);
  // Makes it May 4, so the event lies three days back when the comment is made.
  site.PassTime(3 * 24 * 60 * 60);
  Comment("taro", May(1), id, "minutes");
  EXPECT_THAT(News("hanako"), ElementsAre("event_follow talk da.2024.5.1 taro minutes"));
  Act("hanako", [&] {
    // May 9 is not a day of this event. The notice is found all the same, and its history names
    // the true day, May 1.
    const uint32_t notice = GetFollowNoticeId(May(9), id);
    HObject* entry = AddNoticeHistory("CalendarFollow", {id, 0, notice});
    EXPECT_EQ(entry->GetProperty("HistorySubject"), "5/1 talk");
    EXPECT_EQ(entry->GetProperty("HistoryOperation"), 4);
  });
  Open("hanako", id);
  Enter("taro", "next", At(May(9)), {{hanako}});
  EXPECT_THAT(News("hanako"), ElementsAre("event_entry next da.2024.5.9 taro"));
  // Two events have been announced, but the first notice had been read, so its object was used for
  // the second and the store has not grown.
  EXPECT_EQ(
      site.Get("hanako",
               [] { return AsCollection(FindPersonalChild("FollowNotifyItems"))->GetCount(); }),
      1);
}

TEST_F(Story, ANoticeOfAPastEventThatNobodyReadsGoesAfterAYear) {
  const auto count = [&] { return News("hanako").size(); };
  Enter("taro", "talk", At(May(2)), {{hanako}});
  Enter("taro", "anniversary", At({2030, 5, 1}), {{hanako}});
  EXPECT_EQ(count(), 2u);
  constexpr int32_t kDay = 24 * 60 * 60;
  // Day 364 is April 30, 2025, less than a year after the talk of May 2, 2024, so its notice is
  // still there.
  site.PassTime(364 * kDay);
  Enter("taro", "next", At(DaysLater(May(1), 364)), {{hanako}});
  EXPECT_EQ(count(), 3u);
  // Day 366 is May 2, 2025, a full year after the talk. The anniversary was announced as long ago
  // but lies in 2030: what counts is the date of the event, not the age of the notice.
  site.PassTime(2 * kDay);
  Enter("taro", "last", At(DaysLater(May(1), 366)), {{hanako}});
  // The start page looks at both kinds before it lists them.
  Act("hanako", [] { CheckNotificationsOfStore("Calendar"); });
  EXPECT_THAT(News("hanako"),
              UnorderedElementsAre(HasSubstr("anniversary"), HasSubstr("next"), HasSubstr("last")));
}

TEST_F(Story, TheHistoryNamesTheTimeOfTodaysEventsAndTheDayOfOthers) {
  // The clock starts on Wednesday, May 1, 2024, so weekday 3 makes the series begin today. An
  // event of today without a time is named by its title alone.
  const std::pair<EventTimes, const char*> cases[] = {
      {At(May(1), {9, 5}), "9:05 talk"},
      {Every({Rule::kWeekly, 3}, May(1), {}, {9, 5}), "9:05 talk"},
      {At(May(1)), "talk"},
      {At(May(2), {9, 5}), "5/2 talk"},
  };
  for (const auto& [times, subject] : cases) {
    const uint32_t id = Enter("taro", "talk", times, {{hanako}});
    Act("hanako", [&] {
      ReadNotifySpool();
      const uint32_t notice = GetFollowNoticeId(times.GetFirstDay(), id);
      EXPECT_EQ(AddNoticeHistory("CalendarFollow", {id, 0, notice})->GetProperty("HistorySubject"),
                subject);
    });
  }
}

TEST_F(Story, AMentionReachesAnOutsiderUntilItsCommentGoes) {
  const uint32_t id = Enter("taro", "talk", At(May(2)), {{taro}});
  const uint32_t secret = Enter("taro", "secret", At(May(2)), {{taro}}, true);
  // A private event refuses a mention of somebody who is not in it. Comment makes a request of its
  // own, so the error is caught around it and not inside another one.
  EXPECT_EQ(ErrorOf([&] { Comment("taro", May(2), secret, "look", {ken}); }), 13983);
  // Blanks alone, a narrow and a wide one here, count as no text.
  EXPECT_EQ(ErrorAs("taro", [&] { AddFollow({May(2), id, " 　"}); }), 14324);
  Comment("taro", May(2), id, "look", {ken});
  EXPECT_THAT(News("ken"), ElementsAre("event_follow talk da.2024.5.2 taro look"));
  const auto count_valid = [&] {
    return Act("ken", [] { return CountScheduleNotifications({NotificationCheck::kValidate}); });
  };
  EXPECT_EQ(count_valid(), 1);

  const uint32_t follow = site.Get("taro", [&] {
    return FindNewestFollow(*ResolveEventFollow(*FindStoredEvent(id)))->GetOID();
  });
  // ken may read the comment but not remove it, as it is taro's. Removing it a second time gives
  // another error than lacking the right to.
  EXPECT_EQ(ErrorAs("ken", [&] { RemoveFollow(May(2), id, follow); }), 14322);
  Act("taro", [&] { RemoveFollow(May(2), id, follow); });
  EXPECT_EQ(ErrorAs("taro", [&] { RemoveFollow(May(2), id, follow); }), 14323);
  EXPECT_THAT(News("ken"), IsEmpty());
  EXPECT_EQ(count_valid(), 0);
  EXPECT_EQ(CountFiles(), 0u);
}

TEST_F(Story, SimpleRepliesTellTheAuthorOnce) {
  const uint32_t id = Enter("taro", "talk", At(May(2)), {{taro}});
  const uint32_t series = Enter("taro", "sync", Every({Rule::kDaily}, May(2)), {{taro}});
  const auto reply = [&](uint32_t event, const char* kind, ReplyAction action) {
    return ErrorAs("ken", [&] { SetSimpleReply(event, 0, kind, action); });
  };
  // Looks at the alert files waiting for taro. They can tell what a step leaves behind before he
  // takes anything in.
  const auto alerts = [&] { return site.ListFiles("xn5/data/notify/" + Text(taro)); };
  // A series takes no simple reply and an unknown kind is refused, whereas an empty kind is
  // accepted; 0 means that no error was raised.
  EXPECT_EQ(reply(series, "ok", ReplyAction::kGive), 10103);
  EXPECT_EQ(reply(id, "like", ReplyAction::kGive), 10201);
  EXPECT_EQ(reply(id, "", ReplyAction::kGive), 0);
  EXPECT_THAT(alerts(), testing::Contains(testing::StartsWith("sa-")));
  // Takes in the first alert, so the next check can tell whether a second reply would leave a new
  // one. Withdrawing leaves an alert of another sort.
  News("taro");
  reply(id, "ok", ReplyAction::kGive);
  EXPECT_THAT(alerts(), testing::Not(testing::Contains(testing::StartsWith("sa-"))));
  reply(id, "", ReplyAction::kWithdraw);
  EXPECT_THAT(alerts(), testing::Contains(testing::StartsWith("sd-")));
  // A reply to a comment that does not exist yields false and raises no error.
  EXPECT_FALSE(site.Post("ken", [&] { return SetSimpleReply(id, 99, "ok", ReplyAction::kGive); }));
}

TEST_F(Story, NoFileOrThreadOutlivesItsEvent) {
  const auto with_file = [&](const HDate& day) {
    return Act("taro", [&] {
      return EntryNormalEvent(At(day), {.members = {{taro}}, .draft_files = {Upload("a.txt")}});
    });
  };
  const auto first_file = [](uint32_t id) {
    return AsCollection(FindStoredEvent(id)->GetObject("AttachFiles"))->GetHead()->GetOID();
  };
  const uint32_t one = with_file(May(2)), other = with_file(May(3));
  Act("taro", [&] {
    // Asks for two files to be removed, but one belongs to another event. Just the event's own
    // file may go, so one of the two remains.
    StoreNormalEvent(
        {May(2), one, At(May(2)), {{}, {{taro}}}, {first_file(other), first_file(one)}});
  });
  EXPECT_EQ(CountFiles(), 1u);

  // A series with comments of its own, which a split copies, is cut before its first day.
  const uint32_t series = Enter("taro", "sync", Every({Rule::kDaily}, May(2)), {{taro}});
  // Makes a comment for the whole series. The day split off below gets a copy of it and adds its
  // own, which makes two.
  Act("taro", [&] {
    AddFollow({.day = May(2), .event_id = series, .text = "all", .splits_series = false});
  });
  const uint32_t single = Comment("taro", May(9), series, "one");
  EXPECT_EQ(site.Get("taro", [&] { return CountEventFollows(May(9), single); }), 2);
  // The cut from the first day removes the series with its thread. May 9 had left it before and
  // keeps the one thread that remains.
  Act("taro", [&] { DeleteEventOccurrences(May(2), series, ApplyMode::kFromThisDay); });
  EXPECT_EQ(CountThreads(), 1);

  Comment("taro", May(2), Propose({{taro}}), "when?");
  site.Post("taro", [] { Set(kSaveMonths, 12); });
  // No clean-up is called by name: entering events on two days in June 2025 must be enough to
  // remove those of May 2024, which are older than the 12 months kept. Their threads and files
  // have to go too.
  for (const int32_t day : {1, 2}) {
    site.SetTime({2025, 6, day, 9, 0});
    Enter("taro", "a year later", At({2025, 6, day}), {{taro}});
  }
  EXPECT_EQ(CountThreads(), 0);
  EXPECT_EQ(CountFiles(), 0u);
}

}  // namespace
