/*
 * Carries out the calendar calls of pages. The functions gather their input from the call's
 * arguments, the request (GetSent) and the page's variables (HScript::GetValue), leave the work to
 * CalendarLogic and wrap the answer; an empty value means no or nothing. A new event grows in
 * CalendarDraft over several requests until Entry stores it. A change starts in Modification as a
 * copy of the stored event, has some parts replaced and is stored as a whole. Answers that are
 * events or lists of them share one calendar map and its day collection, so a later call can alter
 * what an earlier one set there.
 */
#include "commands/calendar_command.h"

#include "apps/schedule/access.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/candidates.h"
#include "apps/schedule/events/changing.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/events/follows.h"
#include "apps/schedule/events/split_family.h"
#include "apps/schedule/limits.h"
#include "apps/schedule/notices/event_links.h"
#include "apps/schedule/notices/follow_notice_list.h"
#include "apps/schedule/notices/follow_notices.h"
#include "apps/schedule/notices/read_marks.h"
#include "apps/schedule/people/phone_memos.h"
#include "apps/schedule/people/presence.h"
#include "commands/calendar_draft.h"
#include "foundation/values/flag.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/named_objects.h"
#include "server/sent_arguments.h"
#include "server/system.h"
#include "system/login_user.h"

using namespace schedule;

namespace {

// The day and the id name an event together, since the days of a series share one id.
HDate GetPageDay() { return HScript::GetValue("Date").GetDate(); }
uint32_t GetSentEventId() { return GetSent("EID").GetDWord(); }
bool IsDate(const HValue& value) { return value.GetType() == HValue::kDate; }

HValue Wrap(const std::optional<ScheduledEvent>& event) {
  if (!event) return HValue();
  HSharedCalendarMap& calendar = CalendarLogic::GetSharedCalendarMap();
  // The collection is shared by the whole page: each wrapped event moves it to its own day.
  calendar.GetDayCollection().SetDate(event->day);
  return calendar.WrapEntry(event->entry);
}

// A change to an event, which begins as one that changes nothing.
class Modification {
 public:
  // Day, id, entry and content are copied from the stored event, so whatever no Take method
  // replaces is stored as it was.
  Modification()
      : event_(CalendarLogic::GetEvent(GetPageDay(), GetSentEventId())),
        change_{event_.day, event_.GetId(), event_.entry, ReadEventContent(*event_.event)} {
    // The days come from the form at first; TakeTimesOfDraft() replaces them with those of the
    // draft.
    TakeDays(GetSent("Apply"), HScript::GetValue("ApplyDate"));
  }

  // Callers write into this reference; nothing is stored before one of the Store methods runs.
  EventContent& GetContent() { return change_.content; }

  // The kind of the stored event decides which fields are read, not the form: a series takes a
  // rule, a banner whole days, any other event its dates and times. first_day matters to a series
  // alone.
  void TakeTimes(const EventFields& fields, const HDate& first_day) {
    if (event_.entry.IsRegular()) {
      change_.when = fields.GetSeriesTimes(first_day);
    } else if (event_->IsBanner()) {
      change_.when =
          EventTimes::WholeDays(fields.Get("SetDate").GetDate(), fields.Get("EndDate").GetDate());
    } else {
      change_.when = fields.GetSingleTimes();
    }
  }
  void TakeTimesOfPage() {
    // Throws on a malformed time before anything of the change is replaced.
    CheckTimesOfPage();
    // A series keeps its first day here, even if the page has a "SetDate".
    TakeTimes(EventFields::OfPage(), event_.entry.GetFirstDay());
  }
  void TakeTimesOfDraft(const EventFields& draft) {
    const HDate first_day = draft.Get("SetDate").GetDate();
    // A draft for a change may lack "SetDate", as TakeRule() demands it just when "Apply" is
    // empty; the series then keeps its first day.
    TakeTimes(draft, first_day.IsValid() ? first_day : event_.entry.GetFirstDay());
    TakeDays(draft.Get("Apply"), draft.Get("ApplyDate"));
  }

  // These answer the id of the event that holds the change.
  uint32_t Store() {
    // A series alone needs the mode and the day, and its answer may be another id than the one
    // sent. The other kinds keep their id.
    if (event_.entry.IsRegular()) return CalendarLogic::StoreRegularEvent(change_, mode_, new_day_);
    event_->IsBanner() ? CalendarLogic::StoreBannerEvent(change_)
                       : CalendarLogic::StoreNormalEvent(change_);
    return change_.event_id;
  }
  uint32_t StoreSentTexts() {
    change_.content.texts = EventFields::OfPage().GetTexts();
    // A temporary event has its content stored by a function of its own, which gets no times.
    if (!event_->IsTemporary()) return Store();
    CalendarLogic::StoreTemporaryEventChanges(change_.day, change_.event_id, change_.content);
    return change_.event_id;
  }

 private:
  void TakeDays(const HValue& mode, const HValue& new_day) {
    mode_ = CalendarLogic::ParseApplyMode(mode.GetString());
    // Without an "ApplyDate" the change refers to the day for which the event was loaded.
    new_day_ = new_day.IsEmpty() ? event_.day : new_day.GetDate();
  }

  // Must stay declared before change_, whose initializer reads it.
  ScheduledEvent event_;
  EventChange change_;
  ApplyMode mode_ = ApplyMode::kAll;
  HDate new_day_;
};

HValue Draft(const HArgs& arguments) {
  // The object is a temporary, but its fields lie in the user's personal calendar, where the next
  // request finds them.
  CalendarDraft().Take(arguments[0].GetString());
  return HValue();
}

HValue PreSharedDraft(const HArgs& arguments) {
  if (arguments.GetCount() < 2) return HValue();
  // The page passes the id first and the date second, the other way round than the lookup takes
  // them. CopyMembers() throws if the event is hidden from the user.
  CalendarDraft().CopyMembers(
      *CalendarLogic::LocateEventOrThrow(arguments[1].GetDate(), arguments[0].GetDWord()).event);
  return HValue();
}

HValue Entry(const HArgs&) {
  const CalendarDraft draft;
  const EventFields fields = EventFields::OfDraft(draft);
  const EventContent content = {fields.GetTexts(), draft.GetMembers()};
  const HDate first_day = fields.Get("SetDate").GetDate();
  // Checked again although the steps check it, because the draft may be empty, as after the step
  // "CL".
  if (!first_day.IsValid()) throw HServerException(kErrorBadDate);
  // The banner is asked for first: its end is a date without a time, so neither of the other two
  // ways of reading fits.
  if (draft.IsBanner()) {
    return CalendarLogic::EntryBannerEvent(first_day, fields.Get("EndDate").GetDate(), content);
  }
  return draft.IsSeries()
             ? CalendarLogic::EntryRegularEvent(fields.GetSeriesTimes(first_day), content)
             : CalendarLogic::EntryNormalEvent(fields.GetSingleTimes(), content);
}

HValue Modify(const HArgs& arguments) {
  if (arguments.IsEmpty()) return HValue();
  const HString mode = arguments[0].GetString();
  Modification modification;
  // With "al" the mode matters just for "MM"; any other mode stores times, texts and members of
  // the draft.
  if (GetSent("al").GetLong() != 0) {
    const CalendarDraft draft;
    const EventFields fields = EventFields::OfDraft(draft);
    modification.TakeTimesOfDraft(fields);
    // StoreSentTexts() below sets the texts for "MM", and the members stay those of the stored
    // event.
    if (!IsSameName(mode, "MM")) {
      modification.GetContent().texts = fields.GetTexts();
      modification.GetContent().members = draft.GetMembers();
    }
  } else if (IsSameName(mode, "DT")) {
    modification.TakeTimesOfPage();
  } else if (IsSameName(mode, "SH")) {
    // The draft leaves out groups that are not shown by itself, so KeepShownGroups() is needed
    // just for members that come from the form.
    modification.GetContent().members = GetSent("SH").GetLong() != 0
                                            ? KeepShownGroups({GetSentUsers(), GetSentFacilities()})
                                            : CalendarDraft().GetMembers();
  } else if (!IsSameName(mode, "MM")) {
    // An unknown mode ends here without storing; "MM" goes on, as its texts are taken while
    // storing.
    return HValue();
  }
  return IsSameName(mode, "MM") ? modification.StoreSentTexts() : modification.Store();
}

void LeaveEvent() {
  Modification modification;
  // Takes the user's own id out and leaves the facilities and other members. For a series, "Apply"
  // and "ApplyDate" of the request limit the days that he leaves, through the constructor of
  // Modification.
  std::erase(modification.GetContent().members.users, RequireLoginId());
  modification.Store();
}

HValue Delete(const HArgs&) {
  // "Apply" has two meanings: with "RP" it is a mode for the days of a series, with "Temporary" it
  // names candidates.
  const HString which = GetSent("Apply").GetString();
  if (GetSent("RP").GetLong() != 0) {
    const HString member = GetSent("Member").GetString();
    // Any other "Member" deletes nothing. "RP" is asked before "Temporary" and wins if both are
    // sent.
    if (IsSameName(member, "Single")) LeaveEvent();
    if (IsSameName(member, "All")) {
      CalendarLogic::DeleteEventOccurrences(GetPageDay(), GetSentEventId(),
                                            CalendarLogic::ParseApplyMode(which));
    }
  } else if (GetSent("Temporary").GetLong() != 0) {
    CalendarLogic::DeleteTemporaryEvents(GetPageDay(), GetSentEventId(), which);
  } else {
    CalendarLogic::DeleteEvent(GetPageDay(), GetSentEventId());
  }
  return HValue();
}

HValue GetDraftDay(const HArgs&) { return CalendarDraft().GetFirstDay(); }

HValue ClashesWithDraft(const HArgs& arguments) {
  const auto* event = dynamic_cast<const HCalendarWrapper*>(arguments[0].GetObject());
  // A value that is no calendar entry, or an entry without times, cannot clash. The third test
  // keeps an event from clashing with its own changed version.
  if (!event || !event->GetTimes() || event->GetOID() == GetSentEventId()) return HValue();
  const CalendarDraft draft;
  const EventFields fields = EventFields::OfDraft(draft);
  const HDate day = draft.GetFirstDay();
  // For a series the rule is made to begin on the day that is compared, and that one day is all
  // that is tested.
  const EventTimes times = draft.IsSeries() ? fields.GetSeriesTimes(day) : fields.GetSingleTimes();
  return TrueOrEmpty(times.OverlapsOn(day, *event->GetTimes()));
}

HValue FixTempEvent(const HArgs&) {
  // Unlike its neighbours, this takes the day from the request's "Date" and not from the page.
  const ScheduledEvent event = CalendarLogic::GetEvent(GetSent("Date").GetDate(), GetSentEventId());
  HObject* candidates = event->GetObject(HCalendarEvent::kCandidates);
  if (!candidates) throw HQXException(kErrorNoCandidates);
  uint32_t chosen_id = 0;
  for (const uint32_t id : ListIds(candidates)) {
    // Set before the test, so that the last candidate remains if no button matches. Of 4, 7 and 9,
    // a sent "TempFix7" chooses 7, and none at all chooses 9.
    chosen_id = id;
    if (!GetSent(HString::Formatted("TempFix%ld", id).GetText()).IsEmpty()) break;
  }
  CalendarLogic::FixTempEvent(chosen_id);
  return chosen_id;
}

HValue Follow(const HArgs&) {
  return CalendarLogic::AddFollow({GetPageDay(), GetSentEventId(), GetSent("Data").GetString()});
}

HValue DeleteFollow(const HArgs&) {
  CalendarLogic::RemoveFollow(GetPageDay(), GetSentEventId(), GetSent("FollowID").GetDWord());
  return HValue();
}

HValue MaySeeSchedule(const HArgs& arguments) {
  return TrueOrEmpty(CalendarLogicAccess::MaySeeSchedule(arguments[0].GetDWord()));
}

// The question is a template argument, so that each instance fits the method table and all share
// the test for a value that is no event, which answers no.
template <bool (*IsAllowed)(HCalendarEvent&)>
HValue AskAboutEvent(const HArgs& arguments) {
  HCalendarEvent* event = AsEvent(arguments[0].GetObject());
  return TrueOrEmpty(event && IsAllowed(*event));
}

// Turns the question round to give it the signature that AskAboutEvent needs.
bool MaySee(HCalendarEvent& event) { return !CalendarLogicAccess::IsHiddenFrom(event); }

HValue GetEventById(const HArgs& arguments) {
  const uint32_t id = arguments[0].GetDWord();
  HCalendarEvent* event = CalendarLogic::FindStoredEvent(id);
  // Asked of the stored event before any day is looked up, so a hidden event looks the same as one
  // that does not exist.
  if (!event || CalendarLogicAccess::IsHiddenFrom(*event)) return HValue();
  if (const auto found = FindEventFrom(arguments[1].GetDate(), id)) {
    SetFirstDate(found->day);
    return Wrap(found);
  }
  // Reached when no day was found from the given date on; the event is then looked up by its id
  // alone.
  const std::optional<ScheduledEvent> found = CalendarLogic::FindEventById(id);
  if (found) CalendarLogic::FindFirstOccurrence(id, found->entry);
  return Wrap(found);
}

// Find is fixed for each table entry, so both ways to find a day share the test of the date and
// the setting of "FirstDate".
template <std::optional<ScheduledEvent> (*Find)(const HDate&, uint32_t)>
HValue FindDay(const HArgs& arguments) {
  if (!IsDate(arguments[0])) return HValue();
  const std::optional<ScheduledEvent> found = Find(arguments[0].GetDate(), arguments[1].GetDWord());
  if (found) SetFirstDate(found->day);
  return Wrap(found);
}

HValue ListSplitFamily(const HArgs& arguments) {
  HCalendarEvent* event = AsEvent(arguments[0].GetObject());
  if (!event) return HValue();
  std::vector<HCalendarItem> family = CalendarLogic::ListSplitFamily(*event);
  // Hidden events go before the list is filled, so the page cannot even count them.
  std::erase_if(family, [](const HCalendarItem& entry) {
    return CalendarLogicAccess::IsHiddenFrom(*CalendarLogic::FindStoredEvent(entry.oid));
  });
  HCalendarCollection& list = CalendarLogic::GetSharedCalendarMap().GetDayCollection();
  // The entries may belong to different days, so the list gets an empty date.
  list.Fill(HDate(), std::move(family));
  return &list;
}

HValue GetDefaultLimitDate(const HArgs& arguments) {
  if (arguments.GetCount() < 2 || !IsDate(arguments[0])) return HValue();
  return CalendarLogic::GetDefaultLimitDate(arguments[0].GetDate(), arguments[1].GetLong());
}

HValue IsValidDate(const HArgs& arguments) {
  return TrueOrEmpty(IsDate(arguments[0]) && arguments[0].GetDate().IsValid());
}

template <uint32_t (*Find)(const HDate&, uint32_t)>
HValue GetNoticeId(const HArgs& arguments) {
  // Too few arguments answer 0, while a first argument that is no date answers nothing.
  if (arguments.GetCount() < 2) return 0;
  return IsDate(arguments[0]) ? HValue(Find(arguments[0].GetDate(), arguments[1].GetDWord()))
                              : HValue();
}

HValue HasUnreadNews(const HArgs& arguments) {
  return TrueOrEmpty(CalendarLogic::HasUnreadNews(arguments[0].GetDWord()));
}

HValue GoesOn(const HArgs& arguments) {
  return TrueOrEmpty(CalendarLogic::GoesOn(arguments[0].GetDWord()));
}

HValue GetFollowNotifyList(const HArgs&) { return &CalendarLogic::GetFollowNotifyList(); }

HValue ClearFollowNotify(const HArgs& arguments) {
  if (arguments.GetCount() < 2) return HValue();
  // A notice that is not found is passed over without an error.
  if (HObject* notice = CalendarLogic::FindFollowNotice(arguments[0].GetDWord())) {
    CalendarLogic::SkipFollowNotice(*notice);
  }
  return HValue();
}

HValue NotifyRead(const HArgs& arguments) {
  return CalendarLogic::ReadNotifyEvent(arguments[0].GetDWord());
}

HValue UpdateAccessTime(const HArgs&) {
  // The id comes from the form here, while NotifyRead() takes it from the call.
  CalendarLogic::MarkNotifyRead(GetSent("NID").GetDWord());
  return HValue();
}

HValue SetEventReadTime(const HArgs& arguments) {
  if (arguments.GetCount() >= 2 && IsDate(arguments[0])) {
    CalendarLogic::SetEventReadTime(arguments[0].GetDate(), arguments[1].GetDWord());
  }
  return HValue();
}

HValue IsOver(const HArgs& arguments) {
  const auto* event = dynamic_cast<const HCalendarWrapper*>(arguments[0].GetObject());
  // The time of the request, so that the events of one page are compared with the same moment.
  const HDateTime now = GetCurrentSystem().GetRequestDateTime();
  return TrueOrEmpty(event && event->GetTimes() && CalendarLogic::IsOver(*event->GetTimes(), now));
}

HValue GetCurrentEvent(const HArgs& arguments) {
  // All six are needed, as the last three are the flags that choose which events count.
  if (arguments.GetCount() < 6) return HValue();
  // The answer's "Time" also tells until when.
  CalendarLogic::GetSharedCalendarMap().GetDayCollection().SetProperty("EndTime", 1);
  // Date and time are joined to one moment; the flags follow in the order in which the page passes
  // them.
  return Wrap(CalendarLogic::GetCurrentEvent(arguments[0].GetDWord(),
                                             {arguments[1].GetDate(), arguments[2].GetTime()},
                                             {.hides_private = arguments[3].GetLong() != 0,
                                              .takes_untimed = arguments[4].GetLong() != 0,
                                              .takes_banner = arguments[5].GetLong() != 0}));
}

// Both kinds of status are texts looked up by user id, so one template serves the two table
// entries.
template <HString (*Get)(uint32_t)>
HValue GetStatus(const HArgs& arguments) {
  return arguments.IsEmpty() ? HValue() : HValue(Get(arguments[0].GetDWord()));
}

HValue ClearSyncData(const HArgs& arguments) {
  CalendarLogic::ClearPresenceStatus(arguments[0].GetDWord());
  return HValue();
}

HValue SetContactMemo(const HArgs&) {
  // The form's "Memo" becomes the contact, not the detail.
  CalendarLogic::SetContactMemo(GetSent("UID").GetDWord(),
                                {.place = GetSent("Place").GetString(),
                                 .detail = GetSent("Detail").GetString(),
                                 .contact = GetSent("Memo").GetString()});
  return HValue();
}

HValue GetCallerTitle(const HArgs& arguments) {
  return CalendarLogic::GetCallerTitle(arguments[0].GetString());
}

HValue EntryMemo(const HArgs&) {
  // The whole request is handed on, so the fields of the memo are not named here.
  CalendarLogic::EntryMemo(GetSent("ID").GetDWord(), HCGIArgs::GetInstance());
  return HValue();
}

// Pages call by the strings, which may differ from the function names: "GetNotifyID" and
// "GetFollowNotifyID" are two instances of GetNoticeId. Functions can be renamed freely, strings
// just together with the pages.
constexpr Named<HCommandBase::Method> kMethods[] = {
    {"MaySeeEvent", AskAboutEvent<MaySee>},
    {"MayChangeEvent", AskAboutEvent<CalendarLogicAccess::MayChange>},
    {"MayDeleteEvent", AskAboutEvent<CalendarLogicAccess::MayDelete>},
    {"MaySeeSchedule", MaySeeSchedule},
    {"Draft", Draft},
    {"PreSharedDraft", PreSharedDraft},
    {"Entry", Entry},
    {"Modify", Modify},
    {"Delete", Delete},
    {"GetDraftDay", GetDraftDay},
    {"ClashesWithDraft", ClashesWithDraft},
    {"FixTempEvent", FixTempEvent},
    {"Follow", Follow},
    {"DeleteFollow", DeleteFollow},
    {"GetEventById", GetEventById},
    {"LocateEvent", FindDay<CalendarLogic::LocateEvent>},
    {"FollowEventLink", FindDay<CalendarLogic::FollowEventLink>},
    {"HasUnreadNews", HasUnreadNews},
    {"GoesOn", GoesOn},
    {"ListSplitFamily", ListSplitFamily},
    {"GetDefaultLimitDate", GetDefaultLimitDate},
    {"IsValidDate", IsValidDate},
    {"GetNotifyID", GetNoticeId<CalendarLogic::GetNotifyId>},
    {"GetFollowNotifyID", GetNoticeId<CalendarLogic::GetFollowNoticeId>},
    {"GetFollowNotifyList", GetFollowNotifyList},
    {"ClearFollowNotify", ClearFollowNotify},
    {"NotifyRead", NotifyRead},
    {"UpdateAccessTime", UpdateAccessTime},
    {"SetEventReadTime", SetEventReadTime},
    {"IsOver", IsOver},
    {"GetCurrentEvent", GetCurrentEvent},
    {"GetCurrentStatus", GetStatus<CalendarLogic::GetTimeCardStatus>},
    {"GetSyncData", GetStatus<CalendarLogic::GetPresenceStatus>},
    {"ClearSyncData", ClearSyncData},
    {"SetContactMemo", SetContactMemo},
    {"EntryMemo", EntryMemo},
    {"GetCallerTitle", GetCallerTitle},
};

}  // namespace

HCalendarCommand::HCalendarCommand() : HCommandBase(kMethods) {}
