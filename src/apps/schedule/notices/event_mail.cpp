/*
 * Writes the plain mail about an event and sends it to users who have a notification address.
 * SendEventMail gathers the addresses into groups, checks the configuration, has BuildEventMail
 * compose subject and body once, and sends that same text to each group. SendEventMailByCompany
 * sits on top and calls it up to twice, because the text differs for users who may not read the
 * company's card. The formatting helpers return whole lines or blocks with their line ends, so the
 * body is put together by plain appending.
 */
#include "apps/schedule/notices/event_mail.h"

#include <algorithm>

#include "apps/comments/attach_files.h"
#include "apps/schedule/access.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/errors.h"
#include "objectdb/model/container_list.h"
#include "system/login_user.h"
#include "system/system_logic.h"

using namespace schedule;

namespace {

using Event = HCalendarEvent;
using Rule = CalendarRepeatRule;

constexpr size_t kMostRecipients = 50;
constexpr int32_t kLongestAddress = 100;
constexpr char kLineEnd[] = "\r\n";
constexpr char kAllDay[] = "（終日）";

HString FormatDay(const HDate& day) {
  return HString::Formatted(" %d 月 %d 日（%s）", day.month, day.day,
                            GetWeekDayName(day.GetWeekDay()));
}

HString FormatTime(const HTime& time) {
  return HString::Formatted("%d:%02d", time.hour, time.minute);
}

HString FormatRule(const Rule& rule) {
  constexpr const char* kWeeks[] = {"第１", "第２", "第３", "第４", "最終"};
  if (rule.type == Rule::kDaily) return "毎日";
  if (rule.type == Rule::kWorkingDays) return "毎日（土日を除く）";
  if (rule.type == Rule::kMonthly && rule.day == Rule::kLastDayOfMonth) return "毎月 末日";
  if (rule.type == Rule::kMonthly) return HString::Formatted("毎月 %ld 日", rule.day);
  if (rule.type == Rule::kWeekly)
    return HString::Formatted("毎週 %s曜日", GetWeekDayName(rule.day));
  // A type that is none of the known ones gives an empty text, and GetEventDateText then shows the
  // times alone.
  if (rule.type < Rule::kFirstWeek || rule.type > Rule::kLastWeek) return HString();
  // The distance from kFirstWeek picks the name: 0 gives 第１. The check above keeps the index in
  // range, so a week type added there needs a name in kWeeks too.
  return HString::Formatted("毎月 %s %s曜日", kWeeks[rule.type - Rule::kFirstWeek],
                            GetWeekDayName(rule.day));
}

// Of an event within one day.
HString FormatTimes(const EventTimes& times) {
  if (!times.HasStartTime()) return kAllDay;
  const HString start = FormatTime(times.start.time);
  return times.end.IsTimeValid() ? start + " ～ " + FormatTime(times.end.time) : start;
}

HString GetName(HObject& named) { return named.GetProperty("Name").GetString(); }

HString JoinNames(const Ids& ids, const auto& find) {
  HString names;
  for (const uint32_t id : ids) {
    // Ids without an object are passed over. The comma depends on the text so far and not on the
    // position, so a missing first user leaves no comma in front.
    if (HObject* found = find(id)) names += (names.IsEmpty() ? "" : ",") + GetName(*found);
  }
  return names;
}

HString Line(const char* label, const HString& text) { return HString(label) + text + kLineEnd; }

// The lines under one label.
HString Block(const char* label, const char* indent, const std::vector<HString>& lines) {
  HString block;
  // The block is empty only until its first line is added, so that one gets the label and the
  // others the indent. Without lines the result is empty and the label does not appear at all.
  for (const HString& text : lines) block += Line(block.IsEmpty() ? label : indent, text);
  return block;
}

HString DescribeCompany(Event& event, bool is_shown) {
  constexpr std::pair<const char*, const char*> kLines[] = {
      {"会社名　:", "Name"}, {"郵便番号:", "Zip"}, {"住所　　:", "Address"}, {"Tel 　　:", "Tel"}};
  HObject* card = FindCompanyCard(event);
  if (!card) return HString();
  // The reader still learns that a company is attached, but not which one.
  if (!is_shown) return Line("会社情報:※この会社情報を閲覧する権限はありません。", "");
  HString text;
  for (const auto& [label, key] : kLines) text += Line(label, card->GetProperty(key).GetString());
  return text;
}

HString DescribeFiles(Event& event) {
  std::vector<HString> names;
  for (HListWalk files(AsCollection(event.GetObject(kAttachFiles)));
       HObject* file = files.Next();) {
    names.push_back(file->GetProperty("FileName").GetString());
  }
  // The indent is as wide as the label, four wide characters and a narrow one, so that further
  // file names stand below the first.
  return Block("ファイル:", "　　　　 ", names);
}

bool IsScheduleMailOn() {
  const HValue setting = HSystemLogic::GetMailConfig()->GetProperty("AvailableScheduleMail");
  // A setting that was never stored counts as switched on; only an explicit 0 switches the mail
  // off.
  return (setting.IsEmpty() || setting.GetLong() != 0) && HMailLogic::IsSystemMailConfigured();
}

std::vector<HString> GroupAddresses(const Ids& user_ids) {
  std::vector<HString> groups;
  size_t count = 0;
  for (const uint32_t id : user_ids) {
    const HString address = CalendarLogic::GetNotifyMailAddress(id);
    if (address.IsEmpty()) continue;
    // Counts only users who have an address. A remainder of 0 opens a new group, so 120 addresses
    // become groups of 50, 50 and 20. The very first address opens one as well, which is why the
    // other branch can rely on back().
    if (count++ % kMostRecipients == 0) {
      groups.push_back(address);
    } else {
      groups.back() += HString(", ") + address;
    }
  }
  return groups;
}

}  // namespace

// The login and the length of the address are checked before the first property is written, so a
// refused wish leaves the stored settings as they were.
HTarget& schedule::StoreForwarding(const mailer::ForwardKeys& keys, const Forwarding& wish) {
  const uint32_t user_id = RequireLoginId();
  if (wish.address.GetLength() > kLongestAddress) throw HServerException(kErrorBadValue);
  HTarget& settings = CalendarLogic::GetUserObject(user_id);
  settings.SetPropertyDWord(keys.enabled, wish.is_wanted);
  settings.SetPropertyString(keys.type, wish.type);
  settings.SetPropertyString(keys.address, wish.address);
  return settings;
}

namespace CalendarLogic {

HString GetEventDateText(const ScheduledEvent& event) {
  const HCalendarItem& times = event.entry;
  // A series is described by its rule in place of a date, followed directly by its times.
  if (times.series) return FormatRule(times.series->rule) + FormatTimes(times);
  const HString first = FormatDay(times.start.date);
  const HString last = FormatDay(times.end.date);
  // FormatDay begins its text with a space, so none is written after the wave dash, here or below.
  if (event->IsBanner()) return first + " ～" + last;
  if (times.start.date == times.end.date) {
    if (!times.HasStartTime()) return first + kAllDay;
    return first + " " + FormatTimes(times) + (times.end.IsTimeValid() ? "" : " ");
  }
  // An event over several days that lacks either time is shown as lasting whole days, even if the
  // other time is set.
  if (!times.HasStartTime() || !times.end.IsTimeValid()) return first + " ～" + last + kAllDay;
  return first + " " + FormatTime(times.start.time) + " ～" + last + " " +
         FormatTime(times.end.time);
}

HString GetCandidateDatesText(HCalendarEvent& event, bool has_facility_per_candidate) {
  std::vector<HString> lines;
  HString facility_name;
  for (Event* candidate : GetTemporaryEvents(event)) {
    const Ids facilities = GetEventFacilityIds(*candidate);
    if (has_facility_per_candidate && !facilities.empty()) {
      HObject* facility = FindFacility(facilities.front());
      const HString name = facility ? GetName(*facility) : "（設備なし）";
      // A facility's name is a heading that is written only when it differs from the one before.
      // Candidates in rooms A, A and B give the lines A, day, day, B, day.
      if (std::exchange(facility_name, name) != name) lines.push_back(name);
    }
    const HDate day = candidate->GetProperty(Event::kCandidateDate).GetDate();
    // Each candidate carries its own date, and FindEvent needs it to give the candidate's times.
    // One that is not found there gets no date line.
    if (const std::optional<ScheduledEvent> found = FindEvent(day, candidate->GetOID())) {
      lines.push_back(GetEventDateText(*found));
    }
  }
  return Block("日付候補:", "　　　 　", lines);
}

MailTexts BuildEventMail(const ScheduledEvent& scheduled, const EventMailForm& form) {
  // The order must follow the numbers of EventMailType, which serve as the index below: kDeleted
  // is 2 and takes "[削除] ".
  constexpr const char* kPrefixes[] = {"[登録] ", "[変更] ", "[削除] ", "[確定] "};
  Event& event = *scheduled.event;
  HString body = form.lists_candidates
                     ? GetCandidateDatesText(event, form.has_facility_per_candidate)
                     : Line("日時　　:", GetEventDateText(scheduled));
  body += Line("予定　　:", event.GetTitle());
  body += DescribeCompany(event, form.shows_company);
  body += Line("参加者　:", JoinNames(GetEventUserIds(event), FindUser));
  if (!form.has_facility_per_candidate) {
    body += Line("設備　　:", JoinNames(GetEventFacilityIds(event), FindFacility));
  }
  body += Line("メモ　　:", "");
  if (const HString memo = event.GetText(Event::kMemo); !memo.IsEmpty()) body += Line("", memo);
  body += DescribeFiles(event);

  const auto type = static_cast<size_t>(form.type);
  // A type outside the table gives a subject without prefix. A negative one is caught by the same
  // test, because the cast to size_t makes it very large.
  return {HString(type < std::size(kPrefixes) ? kPrefixes[type] : "") + event.GetTitle(), body};
}

bool SendEventMail(const Ids& user_ids, const ScheduledEvent& event, const EventMailForm& form) {
  try {
    const std::vector<HString> groups = GroupAddresses(user_ids);
    // Both checks come before the text is built, so no event is described when there is nobody to
    // write to or such mail is switched off.
    if (groups.empty() || !IsScheduleMailOn()) return false;
    const auto [subject, body] = BuildEventMail(event, form);
    const std::optional<mailer::SmtpServer> server = HMailLogic::PrepareSystemSmtpServer();
    if (!server) return true;
    for (const HString& addresses : groups) {
      HMailLogic::SendSystemMail(
          *server,
          {.from = mailer::GetSystemSender(), .bcc = addresses, .subject = subject, .body = body});
    }
    return true;
  } catch (const HException&) {
    return false;
  }
}

// Splits the users by whether they may read the company's card and sends each part its own
// version. Of ten users of whom seven may read it, seven get the card's lines and three the note
// that they lack the right. The form is taken by value because it is changed for each part.
bool SendEventMailByCompany(const Ids& user_ids, const ScheduledEvent& event, EventMailForm form) {
  Ids readers = user_ids;
  try {
    std::erase_if(readers, [&](uint32_t id) {
      return !CalendarLogicAccess::MayBeTold(*event.event, CalendarLogicAccess::Detail::kCompany,
                                             id);
    });
  } catch (const HException&) {
    // If the rights cannot be determined nobody is written to, since the card might otherwise
    // reach the wrong users.
    return false;
  }
  bool is_sent = !user_ids.empty();
  for (const bool are_readers : {true, false}) {
    form.shows_company = are_readers;
    const Ids group = are_readers ? readers : Without(user_ids, readers);
    // A part that fails makes the answer false but does not keep the other from being sent. An
    // empty part is skipped and does not count as a failure.
    if (!group.empty() && !SendEventMail(group, event, form)) is_sent = false;
  }
  return is_sent;
}

HString GetNotifyMailAddress(uint32_t user_id) {
  HObject* user = FindUser(user_id);
  HObject* settings = FindUserObject(user_id);
  if (!user || !settings || user->GetProperty("Suspend").GetLong() != 0) return HString();
  return HMailLogic::ResolveNotifyAddress(*settings, *user, mailer::kNotifyForward).address;
}

void SetNotifyForward(const Forwarding& wish) { StoreForwarding(mailer::kNotifyForward, wish); }

}  // namespace CalendarLogic
