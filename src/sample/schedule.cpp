/*
 * Fills the calendar around today: events single, repeated and lasting for days, one visit with
 * replies and files, proposed dates, then whereabouts, phone memos and a time card. AddSchedule
 * takes one Office through these steps. SetUp has to be the first, because it creates the
 * facilities and menus that Describe later turns into ids and keys. A Plan becomes an EventContent
 * in Describe and is stored inside an Act of its creator, at a moment before today. The people,
 * groups and address book must exist already.
 */
#include <optional>

#include "apps/address/cards.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/events/candidates.h"
#include "apps/schedule/events/changing.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/events/follows.h"
#include "apps/schedule/events/free_times.h"
#include "apps/schedule/holidays.h"
#include "apps/schedule/limits.h"
#include "apps/schedule/notices/read_marks.h"
#include "apps/schedule/people/phone_memos.h"
#include "apps/schedule/people/preferences.h"
#include "apps/schedule/people/presence.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/record.h"
#include "sample/sample.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/personal_logic.h"
#include "system/presence.h"

namespace sample {

namespace {

using namespace schedule;
using namespace CalendarLogic;
using Names = std::vector<const char*>;
using Rule = CalendarRepeatRule;

constexpr const char* kFacilities[] = {"第1会議室", "第2会議室", "応接室", "社用車"};

struct Menu {
  const char* name;
  const char* color;
};
constexpr Menu kMenus[] = {{"会議", "#2f6fb5"},
                           {"来訪", "#1f8a70"},
                           {"往訪", "#d9822b"},
                           {"出張", "#7b57b2"},
                           {"休み", "#c8473d"}};

// An event as somebody enters it.
struct Plan {
  const char* creator;
  // A name from kMenus, or empty for none. It must not be null, since Describe reads its first
  // character.
  const char* menu;
  const char* title;
  // Accounts, and names of groups and facilities.
  Names members;
  const char* memo = "";
  // It is private, or only a closed schedule has it.
  enum { kOpen, kPrivate, kClosed } secrecy = kOpen;
};

// The days count from today. An empty HTime leaves that end open: a deadline has neither time, a
// phone call just a start.
struct Single {
  int32_t days;
  HTime start;
  HTime end;
  Plan plan;
};

class Office {
 public:
  explicit Office(const Company& company) : company_(company) {}

  void SetUp();
  void EnterSeries();
  void EnterSingles();
  void EnterBanners();
  void PrepareVisit();
  void ProposeDates();
  void TellWhereabouts();
  void LeaveMemos();
  void PunchTimeCard();

 private:
  EventContent Describe(const Plan& plan) const;
  uint32_t Enter(const Plan& plan, const When& entered, const EventTimes& when) const;
  void LetTaroRead(uint32_t event_id, const When& when) const;
  // The first day from today on that has the weekday.
  HDate Coming(int32_t week_day) const;

  const Company& company_;
  // Keyed by the plain names of kFacilities, whose literals outlive the map. The stored facility
  // may carry markup in its name, so a search by that would miss.
  std::map<std::string_view, uint32_t> facilities_;
};

// Belongs inside an Act, as in both callers, because the file is put into the current request and
// the command takes it from there. The result is the id under which an event or a follow can
// attach the file.
uint32_t Upload(const HString& name, const HString& text) {
  AddUpload("File", name, text);
  return CallCommand("Util", "Upload").GetDWord();
}

EventContent Office::Describe(const Plan& plan) const {
  const auto text = [&](std::string_view words) {
    // Company::Text would add markup even to nothing, and an event without a memo would then seem
    // to have one.
    if (words.empty()) return HString();
    return plan.secrecy == Plan::kOpen ? company_.Text(words) : company_.Secret(words);
  };
  // Goes through Text just as SetUp did when it added the menu, so the two agree with markup and
  // without.
  const HString menu = *plan.menu ? ResolveEventMenuKey(company_.Text(plan.menu)) : HString();
  EventContent content = {
      .texts = {menu, text(plan.title), text(plan.memo), plan.secrecy == Plan::kPrivate}};
  for (const std::string_view name : plan.members) {
    if (facilities_.contains(name)) {
      content.members.facilities.push_back(facilities_.at(name));
    } else {
      // Accounts begin with a small Latin letter, groups here with a Japanese one. "taro" is
      // looked up as a user and "営業部" as a group, while "第1会議室" was caught above as a facility. A
      // misspelt facility ends up among the groups, where the lookup throws. A name must not be
      // empty, since its first character is read.
      const bool is_account = name.front() >= 'a' && name.front() <= 'z';
      content.members.users.push_back(is_account ? company_.User(name) : company_.Group(name));
    }
  }
  return content;
}

uint32_t Office::Enter(const Plan& plan, const When& entered, const EventTimes& when) const {
  uint32_t id = 0;
  company_.Act(plan.creator, entered, [&] {
    id = when.IsRegular() ? EntryRegularEvent(when, Describe(plan))
                          : EntryNormalEvent(when, Describe(plan));
  });
  return id;
}

void Office::LetTaroRead(uint32_t event_id, const When& when) const {
  company_.Act("taro", when, [&] {
    // These calls name an application and not the event, so they can reach alerts of other events
    // too. What is to stay unread for taro has to be entered after the last call of LetTaroRead.
    for (const char* application : {"Calendar", "Mention"})
      CallCommand("Alert", "Read", {application});
    CallCommand("Alert", "ReadMention", {"Schedule", event_id});
    SetEventReadTime(HDate(), event_id);
  });
}

HDate Office::Coming(int32_t week_day) const {
  // If today is weekday 3 and 1 is wanted, (1 - 3 + 7) % 7 = 5 days ahead; if today is the day
  // itself, 0. Without the + 7 the remainder could be negative and lead into the past.
  return company_.Day((week_day - company_.Day(0).GetWeekDay() + 7) % 7);
}

void Office::SetUp() {
  company_.Administer([&] {
    for (const char* name : kFacilities) {
      HTarget& facility = AddMember(GetFacilities());
      facility.SetPropertyString("Name", company_.Text(name));
      facilities_[name] = facility.GetOID();
    }
    GetCalendarRoot().SetPropertyLong(kProtectsEvents, 1);
    for (const Menu& menu : kMenus) AddEventMenu(company_.Text(menu.name), menu.color);

    AddHoliday(company_.Day(5), company_.Text("創立記念日"));
    // The + 0 gives both entries the type of year + 1, since a braced list in a loop needs one
    // common type.
    for (const int32_t year : {company_.Day(0).year + 0, company_.Day(0).year + 1}) {
      for (const auto& [day, name] : {std::pair{HDate(year, 1, 1), "元日"},
                                      {HDate(year, 5, 3), "憲法記念日"},
                                      {HDate(year, 11, 3), "文化の日"}}) {
        // Clears the date first, so the name is not added beside one that is already there.
        RemoveHoliday(day);
        AddHoliday(day, company_.Text(name));
      }
    }

    // Access to the schedule of yuko is set by group, with the group's id as the key. Her plan
    // marked kClosed relies on this, because Describe sets the private flag for kPrivate alone.
    HProperties head_office_only;
    head_office_only.SetValue(HValue(company_.Group("本社")).GetString(), 100);
    head_office_only.SetValue(HValue(company_.Group("開発部")).GetString(), 10);
    StoreUserAccess(company_.User("yuko"), head_office_only);
  });
  company_.Act("taro", {-30}, [&] {
    const HDate birthday = company_.Day(3);
    AddAnniversary(birthday.month, birthday.day, company_.Secret("母の誕生日"));
    SetPersonalEventMenus(company_.Secret("資料作成"));
    SetPlaces(company_.Text("朝日商事"), CompanyPlaces::kShown);
    SetDayHours(8, 19);
  });
}

void Office::EnterSeries() {
  // Enters a series that began 28 days ago, with no last day given, and has taro read it a day
  // later. Its id is returned for those who change single days afterwards.
  const auto repeat = [&](const Plan& plan, const Rule& rule, HTime start, HTime end) {
    const uint32_t id =
        Enter(plan, {-28}, EventTimes::Repeating({company_.Day(-28), {}, rule}, start, end));
    LetTaroRead(id, {-27});
    return id;
  };
  repeat({"jiro", "", "朝礼", {"営業部", "jiro", "taro", "misaki"}}, {Rule::kWorkingDays}, {8, 45},
         {9, 0});
  repeat({"hanako", "", "経費精算の締め", {"hanako", "taro", "ken"}}, {Rule::kMonthly, 0}, {}, {});
  repeat({"yuko", "会議", "開発レビュー", {"yuko", "ken", "第2会議室"}}, {Rule::kSecondWeek, 4},
         {17, 0}, {18, 0});
  const Plan weekly = {"jiro",
                       "会議",
                       "営業定例",
                       {"jiro", "taro", "misaki", "第1会議室"},
                       "今週の案件と受注見込みを共有します。"};
  const uint32_t id = repeat(weekly, {Rule::kWeekly, 1}, {9, 0}, {10, 0});

  company_.Act("jiro", {-1, 17, 10}, [&] {
    // Takes the occurrence after the coming one and moves it alone to 8:00, then drops the one two
    // weeks later. If today is weekday 3, Coming(1) is 5 days ahead, the moved meeting 12 and the
    // dropped one 26. The 1 must match the weekday in the rule of the series, or there is no
    // occurrence on those days.
    const ScheduledEvent series = GetEvent(DaysLater(Coming(1), 7), id);
    StoreRegularEvent({series.day, id, EventTimes::Repeating(*series.entry.series, {8, 0}, {8, 45}),
                       Describe(weekly)},
                      ApplyMode::kThisDay, series.day);
    DeleteEventOccurrences(DaysLater(Coming(1), 21), id, ApplyMode::kThisDay);
  });
}

void Office::EnterSingles() {
  // Sorted by day, so the events up to tomorrow, which taro reads, come before those left unread,
  // and no later LetTaroRead reaches the latter. Today two meetings of taro overlap from 11:00 to
  // 11:30.
  const Single singles[] = {
      {-3, {14, 0}, {15, 30}, {"taro", "往訪", "北斗精機 納品立ち会い", {"taro", "社用車"}}},
      {-1, {11, 0}, {12, 0}, {"taro", "会議", "見積の社内確認", {"taro", "jiro", "応接室"}}},
      {0, {}, {}, {"taro", "", "見積書の提出期限", {"taro"}}},
      {0, {10, 0}, {11, 30}, {"ken", "会議", "新製品の仕様確認", {"ken", "taro", "第2会議室"}}},
      {0, {11, 0}, {12, 0}, {"misaki", "", "展示会の打ち合わせ", {"misaki", "taro"}}},
      {0, {13, 0}, {17, 0}, {"misaki", "往訪", "みなと物流", {"misaki", "社用車"}}},
      {0, {10, 0}, {12, 0}, {"hanako", "", "採用面接", {"hanako", "応接室"}, "", Plan::kPrivate}},
      {0, {15, 0}, {16, 0}, {"yuko", "", "評価面談の準備", {"yuko"}, "", Plan::kClosed}},
      {0,
       {17, 30},
       {18, 30},
       {"taro", "", "歯医者", {"taro"}, "保険証を忘れない。", Plan::kPrivate}},
      {1, {13, 0}, {14, 0}, {"hanako", "", "健康診断", {"hanako", "taro", "jiro"}}},
      {2, {15, 0}, {}, {"taro", "", "朝日商事に電話", {"taro"}}},
      {3, {19, 0}, {21, 0}, {"misaki", "", "歓迎会", {"misaki", "taro", "jiro", "ken"}}},
      {4, {}, {}, {"hanako", "休み", "", {"hanako"}}},
      {6, {10, 0}, {12, 0}, {"jiro", "会議", "来期の計画", {"本社", "jiro", "taro", "第1会議室"}}},
  };
  for (const auto& [days, start, end, plan] : singles) {
    // Entered four days before the event or before today, whichever is earlier: an event at -3 is
    // entered at -7, one at 6 at -4. Reading follows one day after the entry.
    const uint32_t id =
        Enter(plan, {std::min(days, 0) - 4}, EventTimes::OnDay(company_.Day(days), start, end));
    if (days <= 1) LetTaroRead(id, {std::min(days, 0) - 3});
  }
  // Runs past midnight, from 22:00 to 6:00, so both dates are written out; OnDay takes a single
  // one.
  Enter({"ken", "", "サーバーの入れ替え", {"ken"}}, {-6},
        {{company_.Day(1), {22, 0}}, {company_.Day(2), {6, 0}}});
}

void Office::EnterBanners() {
  const auto banner = [&](int32_t first, int32_t last, const Plan& plan) {
    company_.Act(plan.creator, {-9}, [&] {
      EntryBannerEvent(company_.Day(first), company_.Day(last), Describe(plan));
    });
  };
  // The first and last days both count, so this banner and the next share day 2, and taro has both
  // then.
  banner(-1, 2, {"taro", "", "販売強化週間", {"taro", "営業部"}});
  banner(2, 4, {"taro", "出張", "大阪の展示会", {"taro", "misaki"}});
  banner(5, 9, {"taro", "", "棚卸し", {"taro", "hanako"}});
}

// An event with all that one can have.
void Office::PrepareVisit() {
  const HDate day = company_.Day(0);
  uint32_t id = 0;
  company_.Act("taro", {-5, 16, 20}, [&] {
    EventContent content =
        Describe({"taro",
                  "来訪",
                  "朝日商事 青木様",
                  {"taro", "jiro", "応接室"},
                  "新製品のご紹介と、来期の契約更新のご相談。\n受付は佐藤さんに依頼済み。"});
    content.partners = company_.Text("朝日商事 青木 誠 様");
    content.company_id = AddressLogic::FindCompanyBySign("00001")->GetOID();
    content.draft_files = {Upload(company_.Text("議題.txt"), "1. 新製品のご紹介\n2. 契約更新\n")};
    // Kept outside the request, because the reply, the follows and the notice below refer to this
    // event from requests of their own.
    id = EntryNormalEvent(EventTimes::OnDay(day, {14, 0}, {15, 30}), content);
  });
  company_.Act("jiro", {-4, 9, 30}, [&] { SetSimpleReply(id, 0, "good", ReplyAction::kGive); });
  company_.Act("taro", {-3, 11, 5}, [&] {
    // AddFollow is not handed the file. It goes in as an argument of the request, so this has to
    // come first.
    AddArguments({{"File", Upload(company_.Text("価格表.csv"), "品名,価格\n標準版,98000\n")}});
    AddFollow({day, id, company_.Text("当日お渡しする価格表です。")});
  });
  company_.Act("jiro", {-1, 18, 40}, [&] {
    AddFollow({day,
               id,
               company_.Text("保守費用の質問が出そうです。資料を1枚足してください。"),
               {company_.User("taro")}});
  });
  // Only the desktop leaves these.
  company_.Act("taro", {-1}, [&] {
    // Built by hand in the form a notice has: a member of "NotifyItems" under the user, then
    // entered in the list of notices. It belongs to taro but bears the name of jiro, as the one
    // who changed the event.
    HTarget& owner = GetUserObject(company_.User("taro"));
    HTarget& notice = AddMember(GetOrCreateChild<HContainerList>(owner, "NotifyItems"));
    GetNotices(owner).Add(&notice);
    notice.SetPropertyDWord(kNoticeEventId, id);
    notice.SetPropertyDate(kNoticeDay, day);
    notice.SetPropertyString("Title", FindStoredEvent(id)->GetTitle());
    notice.SetPropertyText("Type", "Modify");
    notice.SetProperty("User", FindUser(company_.User("jiro"))->GetProperty("Name"));
    notice.SetProperty("TimeStamp", GetNow());
  });
}

void Office::ProposeDates() {
  company_.Act("jiro", {-2, 10, 15}, [&] {
    const EventContent content =
        Describe({"jiro", "会議", "新製品の価格決め", {"jiro", "taro", "ken", "第2会議室"}});
    // Between 16:00 and 17:00 a meeting of 60 minutes fits once a day, so the first three results
    // are three different days.
    SearchFreeTimes({.first_day = company_.Day(2),
                     .last_day = company_.Day(14),
                     .start_hour = 16,
                     .end_hour = 17,
                     .unit = 30,
                     .duration = 60,
                     .members = content.members});
    // 0, 1 and 2 are positions in the result of the search above. That makes the search a
    // precondition, with at least three free days for the same members.
    EntryFromFreeTimes({{0, 1, 2}, content.texts, content.members, /*is_temporary=*/true});
  });
}

void Office::TellWhereabouts() {
  struct Person {
    const char* account;
    const char* place;
    const char* detail;
    const char* contact;
    const char* word;
  };
  constexpr Person kPeople[] = {
      {"taro", "自席", "", "内線 201", "Come"},
      {"jiro", "会議", "11時に戻ります", "内線 200", "Out"},
      {"misaki", "外出", "みなと物流、17時帰社", "090-5550-0133", "Out"},
      {"hanako", "自席", "", "内線 110", "Come"},
      {"ken", "在宅勤務", "", "チャットでお願いします", "Quit"},
  };
  for (const Person& person : kPeople) {
    company_.Act(person.account, {0, 8, 40}, [&] {
      const uint32_t id = company_.User(person.account);
      SetContactMemo(id, {person.place, *person.detail ? company_.Text(person.detail) : "",
                          company_.Text(person.contact)});
      // Other programs of an installation leave these.
      const auto [day, time] = GetCurrentSystem().GetRequestDateTime();
      // The moment is padded to fixed widths and ends in "00." for the word to follow: 8:40 with
      // "Come" ends in "084000.Come".
      const HString moment = HString::Formatted("%04d%02d%02d%02d%02d00.", day.year, day.month,
                                                day.day, time.hour, time.minute);
      HWhereStatusFileManager::GetInstance().QueueCreate({"Where", id, moment + person.word});
      HTimeCardStatusFileManager::GetInstance().QueueCreate({"TimeCard", id, moment + "Come"});
    });
  }
}

void Office::LeaveMemos() {
  const auto leave = [&](const When& when, const char* whom, const char* text) {
    company_.Act("hanako", when, [&] {
      // EntryMemo reads a submitted form, so the fields are put into the request first. Caller and
      // message go through Secret, as guest may not read what is left for taro.
      AddArguments({{"Whom", company_.Secret(whom)},
                    {"Request", "折り返しお電話ください"},
                    {"Tel", "03-5550-0111"},
                    {"Memo", company_.Secret(text)},
                    {"TitleWhom", " 様から電話がありました"},
                    {"TitleTel", "　電話番号"},
                    {"TitleMemo", "伝言"}});
      EntryMemo(company_.User("taro"), HCGIArgs::GetInstance());
    });
  };
  leave({-2, 15, 20}, "北斗精機 中村", "納品日を1日早められないか、とのことです。");
  leave({0, 9, 12}, "朝日商事 青木", "本日は2名で伺います。");
}

void Office::PunchTimeCard() {
  company_.Act("taro", [&] {
    for (int32_t days = -40; days < 0; ++days) {
      // Goes by the holidays too, which SetUp has entered by now.
      if (!IsWorkingDay(company_.Day(days))) continue;
      HTarget& card = HPersonalLogic::GetTimeCardDay(company_.Day(days));
      // In C++ the remainder of a negative number is not positive, so the minus adds: day -39
      // gives -273 % 14 = -7 and 8:37, an even day gives 0 and 8:30. Leaving works out as 39 * 13
      // % 60 = 27, so 18:27. The minutes stay below 60 either way.
      card.SetPropertyTime("PIn", {8, 30 - days * 7 % 14});
      card.SetPropertyTime("POut", {18, -days * 13 % 60});
      // Days divisible by four, such as -40 and -36, also get an absence from 13:10 to 16:25.
      if (days % 4 != 0) continue;
      card.SetPropertyTime("Out", {13, 10});
      card.SetPropertyTime("In", {16, 25});
    }
  });
}

}  // namespace

void AddSchedule(const Company& company) {
  Office office(company);
  office.SetUp();
  office.EnterSeries();
  office.EnterBanners();
  office.EnterSingles();
  // After the last call of LetTaroRead, so the follow in which jiro mentions taro stays unread.
  office.PrepareVisit();
  office.ProposeDates();
  office.TellWhereabouts();
  office.LeaveMemos();
  office.PunchTimeCard();
}

}  // namespace sample
