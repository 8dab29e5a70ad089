#include "apps/schedule/events/entering.h"

#include <array>

#include "apps/comments/enquete.h"
#include "apps/comments/simple_replies.h"
#include "apps/schedule/access.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/limits.h"
#include "apps/schedule/notices/event_alerts.h"
#include "apps/schedule/notices/read_marks.h"
#include "apps/schedule/stored_data.h"
#include "foundation/error_codes.h"
#include "foundation/text/text_functions.h"
#include "server/arguments.h"
#include "server/input.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/stamps.h"
#include "system/system_logic.h"

using namespace schedule;

namespace {

using Event = HCalendarEvent;

int32_t SetMembers(Event& event, const char* list, Ids ids, bool (*exists)(uint32_t)) {
  std::erase_if(ids, [&](uint32_t id) { return !exists(id); });
  SetIds(GetOrCreateValues(event, list), ids);
  return static_cast<int32_t>(ids.size());
}

void HandToCalendar(Event& event, const char* list) {
  CalendarLogic::GetSharedCalendarMap().SetObject(list, event.GetObject(list));
}

void StampAsNew(Event& event, const NewEvent& plan) {
  if (plan.origin) {
    for (const char* key : {"CTime", "UID", "Creator"}) {
      event.SetProperty(key, plan.origin->GetProperty(key));
    }
    return event.StampChange();
  }
  if (plan.creator) {
    event.SetProperty("CTime", GetNow());
    event.SetPropertyDWord("UID", plan.creator->GetOID());
    event.SetProperty("Creator", plan.creator->GetProperty("Name"));
  } else {
    StampCreator(event);
  }
  event.SetProperty(Event::kVersion, event.GetProperty("CTime"));
}

// Unlike other items, an event takes simple replies unless its form says otherwise.
void ApplyReplySettings(Event& event) {
  const HCGIArgs& form = HCGIArgs::GetInstance();
  ApplySimpleReplyConfig(event, form, ItemAge::kNew);
  if (form.GetValue("SimpleReplyConfig").IsEmpty()) event.SetPropertyLong(kDisableSimpleReply, 0);
  AddEnqueteOptions(event, form);
}

// 0, or the code of the field that cannot be read.
int32_t ParseMoment(const HString& date, const HString& time, HDateTime& moment) {
  if (!ParseSlashDate(date, moment.date)) return kErrorBadDate;
  return time.IsEmpty() || ParseColonTime(time, moment.time) ? 0 : kErrorBadTime;
}

}  // namespace

namespace schedule {

EventContent ReadEventContent(HCalendarEvent& event) {
  HString partners;
  const HVector* names = event.FindList(Event::kPartners);
  for (int32_t i = 0; names && i < names->GetCount(); ++i) {
    partners += names->GetAt(i).GetString() + "\n";
  }
  return {ReadEventTexts(event), event.GetMembers(), partners, event.GetNumber(Event::kCompanyId)};
}

void StoreEventMembers(HCalendarEvent& event, const EventContent& content, bool is_banner) {
  const int32_t users = CalendarLogic::SetEventUsers(event, content.members.users, is_banner);
  const int32_t facilities = CalendarLogic::SetEventFacilities(event, content.members.facilities);
  if (users + facilities == 0) throw HQXException(kErrorNoMembers);
  if (content.partners) CalendarLogic::SetEventPartners(event, content.partners);
}

void CheckBookingAhead(const EventTimes& when, const Members& members) {
  if (members.facilities.empty() || !when.end.IsDateValid()) return;
  CalendarLogic::CheckAdvanceLimit(when.end.date);
}

void CheckRepeatedBooking(const HDate& last_day, const Members& members) {
  if (members.facilities.empty()) return;
  CalendarLogic::CheckRepeatedBookingAllowed();
  CalendarLogic::CheckAdvanceLimit(last_day);
}

void CheckEndTimeGiven(const EventTimes& when) {
  if (when.start.date != when.end.date && when.HasStartTime() && !when.end.IsTimeValid()) {
    throw HServerException(kErrorBadEndTime);
  }
}

void CheckTakesPlace(const EventTimes& series, HCalendarEvent* event) {
  const HDate first = series.GetFirstDay();
  if (!first.IsValid() || first > series.GetLastDay()) throw HServerException(kErrorBadDate);
  if (!series.FindDayFrom(first, event).IsValid()) throw HServerException(kErrorBadRepeatDay);
}

}  // namespace schedule

namespace CalendarLogic {

uint32_t CreateEvent(const NewEvent& plan) {
  const EventContent& content = plan.content;
  CheckScheduleLimit();
  if (content.texts.is_private) CheckPrivateAllowed();

  HSharedCalendarMap& calendar = GetSharedCalendarMap();
  Event& event = *calendar.GetDatabase()->NewObject<Event>();
  StoreEventTexts(event, content.texts);
  if (plan.exception_dates) event.SetObject(kExceptionDates, plan.exception_dates);
  if (plan.is_banner) event.SetPropertyLong(Event::kBanner, 1);
  StoreEventMembers(event, content, plan.is_banner);
  StampAsNew(event, plan);
  if (!calendar.AddEvent(plan.when, &event)) throw HServerException(kErrorCannotMakeObject);
  if (!plan.is_banner && !plan.when.IsRegular()) AddToEventList(event);
  if (content.company_id != 0) event.SetPropertyDWord(Event::kCompanyId, content.company_id);
  AttachDraftFiles(event, content.draft_files);

  if (plan.announcement != Announcement::kNone) {
    NotifyEventEntry(
        event.GetOID(), plan.when,
        {.is_change = plan.announcement == Announcement::kChange, .is_mailed = plan.is_mailed});
  }
  if (plan.is_read) SetEventReadTime(plan.when.GetKey(), event.GetOID());
  ApplyReplySettings(event);
  return event.GetOID();
}

uint32_t EntryBannerEvent(const HDate& first, const HDate& last, EventContent content) {
  CalendarLogicAccess::CheckEntryTargets(content.members);
  content.texts.is_private = false;
  return CreateEvent(
      {.when = EventTimes::WholeDays(first, last), .content = content, .is_banner = true});
}

uint32_t EntryNormalEvent(const EventTimes& when, const EventContent& content,
                          Announcement announcement) {
  CheckBookingAhead(when, content.members);
  CalendarLogicAccess::CheckEntryTargets(content.members);
  CheckEndTimeGiven(when);
  PurgeOldEvents();
  return CreateEvent({.when = when, .content = content, .announcement = announcement});
}

uint32_t EntryRegularEvent(const EventTimes& when, EventContent content) {
  CheckRepeatedBooking(when.series.value().limit, content.members);
  CalendarLogicAccess::CheckEntryTargets(content.members);
  CheckTakesPlace(when);
  content.draft_files.clear();
  return CreateEvent({.when = when, .content = content});
}

int32_t ImportEventRecord(const HStringList* row) {
  if (!row) return 0;
  std::array<HString, 9> fields;
  std::copy_n(row->begin(), std::min<size_t>(row->GetCount(), fields.size()), fields.begin());
  const auto& [ignored, first_day, start, last_day, end, menu, detail, memo, name] = fields;

  EventTimes when;
  if (const int32_t error = ParseMoment(first_day, start, when.start)) return error;
  if (const int32_t error = ParseMoment(last_day, end, when.end)) return error;
  HObject* member = FindUser(HSystemLogic::FindUserIdByName(name));
  if (!member) member = FindGroup(HSystemLogic::FindGroupIdByName(name));
  if (!member) return 0;

  CreateEvent({.when = when,
               .content = {.texts = {MakeDefaultMenuKey(menu), detail, memo},
                           .members = {.users = {member->GetOID()}}},
               .announcement = Announcement::kNone,
               .is_read = member->GetOID() == FindLoginId(),
               .creator = member});
  return 0;
}

int32_t SetEventUsers(HCalendarEvent& event, const Ids& ids, bool is_banner) {
  const int32_t count = SetMembers(event, Event::kUsers, ids, IsUserOrGroup);
  if (count > 0 && is_banner) HandToCalendar(event, Event::kUsers);
  return count;
}

int32_t SetEventFacilities(HCalendarEvent& event, const Ids& ids) {
  const int32_t count = SetMembers(event, Event::kFacilities, ids, IsFacility);
  if (count > 0) HandToCalendar(event, Event::kFacilities);
  return count;
}

void SetEventPartners(HCalendarEvent& event, const std::optional<HString>& lines) {
  event.RemoveObject(Event::kPartners);
  if (lines) SetListFromLines(GetOrCreateValues(event, Event::kPartners), *lines);
}

}  // namespace CalendarLogic
