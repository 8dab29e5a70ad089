#include "apps/schedule/events/changing.h"

#include "apps/comments/enquete.h"
#include "apps/comments/simple_replies.h"
#include "apps/schedule/access.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/limits.h"
#include "apps/schedule/notices/event_alerts.h"
#include "apps/schedule/notices/event_mail.h"
#include "apps/schedule/notices/read_marks.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace schedule;
using CalendarLogicAccess::CheckChange;

namespace CalendarLogic {
namespace {

using Event = HCalendarEvent;

// The spelling is stored.
constexpr char kChangedCompanyId[] = "ComapanyID";

HValue IdOrNothing(uint32_t id) { return id != 0 ? HValue(id) : HValue(); }

void AnnounceCandidateChange(Event& candidate, const Ids& users) {
  const ScheduledEvent found =
      GetEvent(candidate.GetProperty(Event::kCandidateDate).GetDate(), candidate.GetOID());
  NotifyEventChange(found.GetId(), found.entry, users, Mailing::kNone);
  const bool is_by_facility = IsSameName(candidate.GetText(Event::kSearchType), Event::kByFacility);
  SendEventMailByCompany(users, found,
                         {.type = EventMailType::kChanged,
                          .lists_candidates = true,
                          .has_facility_per_candidate = is_by_facility});
}

}  // namespace

void StoreEventChanges(const EventChange& change, bool is_banner) {
  const EventContent& content = change.content;
  const ScheduledEvent found = GetEvent(change.day, change.event_id);
  Event& event = *found.event;
  if (event.IsTemporary()) throw HQXException(kErrorIsTemporary);
  CheckChange(event, content.members);
  if (content.texts.is_private) CheckPrivateAllowed();

  const Ids former_users = GetEventUserIds(event);
  // Whoever is left out hears of the event as he knew it.
  if (change.is_announced) {
    NotifyEventDeletion(FindFirstOccurrence(change.event_id, found.entry).value_or(found),
                        Without(former_users, content.members.users));
  }
  StoreEventTexts(event, content.texts);
  StoreEventMembers(event, content, is_banner);
  event.StampChange();
  event.SetProperty(kChangedCompanyId, IdOrNothing(content.company_id));
  if (!GetSharedCalendarMap().MoveEvent(change.day, change.event_id, change.when))
    throw HServerException(kErrorObjectMissing);
  AttachDraftFiles(event, content.draft_files);
  RemoveAttachments(event, change.removed_files);
  if (change.is_announced) NotifyEventChange(change.event_id, change.when, former_users);
  ApplySimpleReplyConfig(event, HCGIArgs::GetInstance(), ItemAge::kExisting);
  ApplyEnqueteConfig(event, HCGIArgs::GetInstance());
}

void StoreBannerEvent(EventChange change) {
  change.when = EventTimes::WholeDays(change.when.start.date, change.when.end.date);
  change.content.texts.is_private = false;
  StoreEventChanges(change, /*is_banner=*/true);
}

void StoreNormalEvent(const EventChange& change) {
  CheckBookingAhead(change.when, change.content.members);
  CheckEndTimeGiven(change.when);
  StoreEventChanges(change, /*is_banner=*/false);
}

uint32_t StoreRegularEvent(EventChange change, ApplyMode mode, const HDate& new_day) {
  const bool is_one_day = mode == ApplyMode::kThisDay;
  CheckRepeatedBooking(is_one_day ? new_day : change.when.series.value().limit,
                       change.content.members);
  change.content.draft_files.clear();
  change.removed_files.clear();
  if (mode == ApplyMode::kAll) {
    CheckTakesPlace(change.when, FindStoredEvent(change.event_id));
    StoreEventChanges(change, /*is_banner=*/false);
    return change.event_id;
  }
  const ScheduledEvent series = GetEvent(change.day, change.event_id);
  if (!series.entry.IsRegular()) throw HServerException(kErrorObjectMissing);
  CheckChange(*series.event, change.content.members);
  const EventTimes when = GetTimesFrom(change.when, is_one_day ? new_day : change.day, mode);
  if (!is_one_day) CheckTakesPlace(when, series.event);
  // Whoever is left out is no user of the new event, and hears nothing of it.
  NotifyEventDeletion(GetDaysOfSeries(series, mode),
                      Without(GetEventUserIds(*series.event), change.content.members.users));
  return SplitSeries(
      series, mode,
      {.when = when, .content = change.content, .announcement = Announcement::kChange});
}

void StoreTemporaryEventChanges(const HDate& day, uint32_t event_id, const EventContent& content) {
  Event& event = *GetEvent(day, event_id).event;
  if (!event.FindList(Event::kCandidates)) throw HQXException(kErrorNoCandidates);
  const Members members = event.GetMembers();
  bool is_announced = false;
  for (Event* candidate : GetTemporaryEvents(event)) {
    CheckChange(*candidate, members);
    if (content.texts.is_private) CheckPrivateAllowed();
    StoreEventTexts(*candidate, content.texts);
    if (content.partners) SetEventPartners(*candidate, content.partners);
    candidate->SetProperty(Event::kCompanyId, IdOrNothing(content.company_id));
    candidate->StampChange();
    if (!is_announced && candidate->GetProperty(Event::kCandidateDate).GetDate() >= GetToday()) {
      AnnounceCandidateChange(*candidate, members.users);
      is_announced = true;
    }
  }
  SetFirstDate(day);
}

uint32_t JoinEvent(const HDate& day, uint32_t event_id) {
  const ScheduledEvent found = GetEvent(day, event_id);
  const uint32_t user_id = RequireLoginId();
  if (found->HasUser(user_id)) return event_id;
  const Members members = found->GetMembers();
  CheckChange(*found.event, members);
  GetOrCreateValues(*found.event, Event::kUsers).Add(user_id);
  found->StampChange();
  NotifyEventChange(event_id, found.entry, members.users);
  return event_id;
}

uint32_t JoinEventOccurrences(const HDate& day, uint32_t event_id, ApplyMode mode) {
  const ScheduledEvent series = GetEvent(day, event_id);
  const uint32_t user_id = RequireLoginId();
  if (mode == ApplyMode::kAll || !series.entry.IsRegular() || series->HasUser(user_id)) {
    return JoinEvent(day, event_id);
  }
  EventContent content = ReadEventContent(*series.event);
  CheckChange(*series.event, content.members);
  content.members.users.push_back(user_id);
  return SplitSeries(series, mode,
                     {.when = GetTimesFrom(series.entry, day, mode),
                      .content = content,
                      .announcement = Announcement::kChange});
}

}  // namespace CalendarLogic
