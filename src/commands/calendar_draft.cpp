/*
 * Keeps an event that is being written between requests, as properties of the child "Temp" in the
 * personal calendar. Take() maps the name of a step to the method that checks and stores one page
 * of the form. TakeDates() and TakeRule() each drop the fields that belong to the other, so a
 * filled "Type" marks a series. EventFields reads the same field names from the draft or from the
 * page and builds the times that are stored in the end.
 */
#include "commands/calendar_draft.h"

#include "apps/schedule/access.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/split_family.h"
#include "apps/schedule/events/splitting.h"
#include "apps/schedule/limits.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/refused_field.h"
#include "server/sent_arguments.h"
#include "server/stored.h"

using namespace schedule;

namespace {

using Names = std::initializer_list<const char*>;

// Clear() forgets these four groups and nothing else, so a new field of the draft has to join one
// of them or it survives into the next event.
constexpr Names kTextFields = {"Event", "Detail", "Memo", "Private"};
constexpr Names kDateFields = {"SetDate", "EndDate", "SetTime", "EndTime", "Banner"};
constexpr Names kRuleFields = {"Type",  "Week",      "WDay",  "Day",
                               "Limit", "LimitDate", "Apply", "ApplyDate"};
constexpr Names kReplacedEvent = {"EID"};

// get chooses the source: GetSent for the request, HScript::GetValue for the page's variables.
void Store(HObject& fields, Names names, HValue (*get)(const char*)) {
  for (const char* name : names) fields.SetProperty(name, get(name));
}

void Forget(HObject& fields, Names names) {
  for (const char* name : names) fields.RemoveProperty(name);
}

void Require(bool holds, int32_t error) {
  if (!holds) throw HServerException(error);
}

bool AreReversed(const HTime& start, const HTime& end) {
  // A missing time is not reversed, nor are two equal times.
  return start.IsValid() && end.IsValid() && start > end;
}

void AddSent(HVector& list, const char* argument) {
  if (const HValue id = GetSent(argument); !id.IsEmpty()) AddOnce(list, id);
}

void Exchange(HVector& list, const char* joining) {
  // Ids go out before others come in, so one that is sent in both lists ends up in the draft.
  for (const uint32_t id : GetSentIds("out")) list.Remove(id);
  for (const uint32_t id : GetSentIds(joining)) AddOnce(list, id);
}

}  // namespace

CalendarDraft::CalendarDraft()
    : fields_(GetOrCreateChild(CalendarLogic::GetPersonalCalendar(), "Temp")),
      users_(GetOrCreateValues(fields_, HCalendarEvent::kUsers)),
      facilities_(GetOrCreateValues(fields_, HCalendarEvent::kFacilities)) {}

void CalendarDraft::Take(const HString& step) {
  static constexpr Named<void (CalendarDraft::*)()> kSteps[] = {
      {"CL", &CalendarDraft::Clear},      {"DT", &CalendarDraft::TakeDates},
      {"RP", &CalendarDraft::TakeRule},   {"MM", &CalendarDraft::TakeTexts},
      {"USH", &CalendarDraft::TakeUsers}, {"FSH", &CalendarDraft::TakeFacilities},
  };
  const auto* take = FindNamed(kSteps, step);
  if (!take) return;
  (this->**take)();
  // A step that throws does not get here, and an unknown one returns before, so neither raises the
  // revision.
  fields_.SetPropertyLong(kRevision, fields_.GetProperty(kRevision).GetLong() + 1);
}

void CalendarDraft::Clear() {
  for (const Names names : {kTextFields, kDateFields, kRuleFields, kReplacedEvent}) {
    Forget(fields_, names);
  }
  users_.RemoveAll();
  facilities_.RemoveAll();
}

void CalendarDraft::TakeDates() {
  CheckTimesOfPage();
  const HDate first = HScript::GetValue("SetDate").GetDate();
  const HDate last = HScript::GetValue("EndDate").GetDate();
  const HTime start = HScript::GetValue("SetTime").GetTime();
  const HTime end = HScript::GetValue("EndTime").GetTime();
  Require(first.IsValid(), kErrorBadStartDate);
  Require(last.IsValid() && last >= first, kErrorBadEndDate);
  // Times are compared just within one day: 22:00 to 02:00 on the next day is fine.
  Require(first != last || !AreReversed(start, end), kErrorBadEndTime);
  // A banner has no times to check, and a series gets its own checks in TakeRule().
  if (GetSent("Banner").GetLong() == 0 && GetSent("Type").IsEmpty()) {
    CheckEndTimeGiven({{first, start}, {last, end}});
    Require(start.IsValid() || !end.IsValid(), kErrorEndBeforeStart);
  }

  // Written after the checks above, so a page that they refuse leaves the former dates in place.
  fields_.SetPropertyDate("SetDate", first);
  fields_.SetPropertyDate("EndDate", last);
  fields_.SetPropertyTime("SetTime", start);
  fields_.SetPropertyTime("EndTime", end);
  Store(fields_, {"Banner"}, GetSent);
  Store(fields_, kReplacedEvent, GetSent);
  // Without "Type" the draft is no series any more.
  Forget(fields_, kRuleFields);
  CopyTemplate();
}

void CalendarDraft::TakeRule() {
  CheckTimesOfPage();
  // Stored before the checks, unlike in TakeDates(), because IsSeries() and EventFields read the
  // rule back from the draft.
  Store(fields_, {"Type", "Week", "WDay", "Day", "Limit"}, GetSent);
  Store(fields_, {"SetDate", "LimitDate", "SetTime", "EndTime", "Apply", "ApplyDate"},
        HScript::GetValue);
  Store(fields_, kReplacedEvent, GetSent);
  Forget(fields_, {"Banner", "EndDate"});
  // GetSeriesTimes() tells a limited draft by its "LimitDate" alone, so a date left over from the
  // form would limit the series.
  if (fields_.GetProperty("Limit").GetLong() == 0) Forget(fields_, {"LimitDate"});

  const auto is_date = [&](const char* name) {
    return fields_.GetProperty(name).GetDate().IsValid();
  };
  // A new series needs its first day; a change to "this" day needs the day it is for.
  if (fields_.GetProperty("Apply").IsEmpty()) Require(is_date("SetDate"), kErrorBadDate);
  if (IsSameName(GetSent("Apply").GetString(), "this"))
    Require(is_date("ApplyDate"), kErrorBadDate);
  const HTime start = fields_.GetProperty("SetTime").GetTime();
  const HTime end = fields_.GetProperty("EndTime").GetTime();
  Require(!AreReversed(start, end), kErrorBadEndTime);
  Require(start.IsValid() || !end.IsValid(), kErrorEndBeforeStart);
  Require(fields_.GetProperty("Limit").GetLong() == 0 || is_date("LimitDate"), kErrorBadDate);
  // A change begins on another day than the series.
  if (IsSeries() && fields_.GetProperty("Apply").IsEmpty()) {
    CheckTakesPlace(
        EventFields::OfDraft(*this).GetSeriesTimes(fields_.GetProperty("SetDate").GetDate()));
  }
  CopyTemplate();
}

void CalendarDraft::TakeTexts() {
  Store(fields_, kTextFields, GetSent);
  // With "RID" the members were copied from that event by an earlier step, so the single user or
  // facility of the request is not added.
  if (GetSent("RID").GetLong() != 0) return;
  AddSent(users_, "UID");
  AddSent(facilities_, "FID");
}

void CalendarDraft::TakeUsers() { Exchange(users_, "UID"); }

void CalendarDraft::TakeFacilities() { Exchange(facilities_, "FID"); }

void CalendarDraft::CopyTemplate() {
  const uint32_t event_id = GetSent("RID").GetDWord();
  if (event_id == 0) return;
  HCalendarEvent& event =
      *CalendarLogic::LocateEventOrThrow(GetSent("Date").GetDate(), event_id).event;
  // Comes first because it throws for a hidden event, before any of its texts reach the draft.
  CopyMembers(event);
  for (const char* name : kTextFields) fields_.SetProperty(name, event.GetProperty(name));
  fields_.SetProperty(HCalendarEvent::kMenuName, CalendarLogic::GetEventMenuKey(event));
}

void CalendarDraft::CopyMembers(HCalendarEvent& event) {
  if (CalendarLogicAccess::IsHiddenFrom(event)) throw HQXException(kErrorHidden);
  // Replaces the members that were chosen so far.
  SetIds(users_, GetEventUserIds(event));
  SetIds(facilities_, GetEventFacilityIds(event));
}

bool CalendarDraft::IsBanner() const { return fields_.GetProperty("Banner").GetLong() == 1; }

bool CalendarDraft::IsSeries() const { return !fields_.GetProperty("Type").IsEmpty(); }

HDate CalendarDraft::GetFirstDay() const {
  const ApplyMode mode = CalendarLogic::ParseApplyMode(fields_.GetProperty("Apply").GetString());
  // A change to part of a series starts from "ApplyDate", as the days before it stay as they are.
  const bool keeps_earlier_days = IsSeries() && mode != ApplyMode::kAll;
  const HDate day = fields_.GetProperty(keeps_earlier_days ? "ApplyDate" : "SetDate").GetDate();
  if (!IsSeries() || mode == ApplyMode::kThisDay) return day;
  // The start need not fit the rule: a series for Mondays that is entered from a Wednesday on
  // first takes place on the next Monday. If no day is found, the start itself is answered.
  const HDate first_day = EventFields::OfDraft(*this).GetSeriesTimes(day).FindDayFrom(day, nullptr);
  return first_day.IsValid() ? first_day : day;
}

Members CalendarDraft::GetMembers() const {
  // Filtered on reading, so the groups stay in the draft itself.
  return KeepShownGroups({ListIds(fields_.GetObject(HCalendarEvent::kUsers)),
                          ListIds(fields_.GetObject(HCalendarEvent::kFacilities))});
}

namespace schedule {

void CheckTimesOfPage() {
  for (const char* name : {"SetTime", "EndTime"}) {
    const HTime time = HScript::GetValue(name).GetTime();
    // An empty time equals HTime() and is allowed; what remains is a text that is no time.
    if (time.IsValid() || time == HTime()) continue;
    NameRefusedField(name);
    throw HServerException(kErrorBadTime);
  }
}

HValue EventFields::Get(const char* name) const {
  return draft_ ? draft_->GetProperty(name) : HScript::GetValue(name);
}

EventTexts EventFields::GetTexts() const {
  // For a page the texts come from the request and not from its variables, unlike what Get() does.
  const auto get = [&](const char* name) { return draft_ ? Get(name) : GetSent(name); };
  return {get("Event").GetString(), get("Detail").GetString(), get("Memo").GetString(),
          get("Private").GetLong() != 0};
}

EventTimes EventFields::GetSingleTimes() const {
  EventTimes times = {{Get("SetDate").GetDate(), Get("SetTime").GetTime()},
                      {Get("EndDate").GetDate(), Get("EndTime").GetTime()}};
  // An end at midnight belongs to the day before: 1 May 22:00 to 2 May 0:00 becomes an end on 1
  // May at kEndOfDay, so the event does not touch 2 May. Events without a start time keep their
  // last day.
  if (times.end.date > times.start.date && times.HasStartTime() && times.end.time == kStartOfDay) {
    times.end = {DayBefore(times.end.date), kEndOfDay};
  }
  return times;
}

EventTimes EventFields::GetSeriesTimes(const HDate& first_day) const {
  // A draft has dropped the date if there is no limit, while a page still needs its "Limit" to
  // tell.
  const bool has_limit =
      draft_ ? Get("LimitDate").GetDate().IsValid() : Get("Limit").GetLong() != 0;
  const HDate limit = has_limit ? Get("LimitDate").GetDate() : HDate();
  Require(!has_limit || limit.IsValid(), kErrorBadDate);
  // For "week" the real repeat type is in "Week" and its day in "WDay"; other types stand in
  // "Type" themselves, with "Day".
  const bool is_weekly = IsSameName(Get("Type").GetString(), "week");
  const CalendarRepeatRule rule = {RepeatTypeFromName(Get(is_weekly ? "Week" : "Type").GetString()),
                                   Get(is_weekly ? "WDay" : "Day").GetLong()};
  return EventTimes::Repeating({first_day, limit, rule}, Get("SetTime").GetTime(),
                               Get("EndTime").GetTime());
}

Members KeepShownGroups(Members members) {
  // FindGroup serves as the test: an id for which it finds a group is taken out, single users
  // stay.
  if (GetSetting(kShowsGroups) == 0) std::erase_if(members.users, FindGroup);
  return members;
}

Ids GetSentUsers() {
  // Without a list the form is about one user, whose id is "ID".
  return GetSent("SH").GetLong() != 0 ? GetSentIds("UID") : Ids{GetSent("ID").GetDWord()};
}

Ids GetSentFacilities() {
  if (GetSent("FSH").GetLong() != 0) return GetSentIds("FID");
  const uint32_t id = GetSent("ID").GetDWord();
  // The same "ID" may belong to a user, so it counts just if it names a facility.
  return IsFacility(id) ? Ids{id} : Ids();
}

}  // namespace schedule
