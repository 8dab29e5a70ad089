/*
 * Adds, removes, counts and copies the comments on an event, and stores simple replies to the
 * event or to one of its comments. Adding first checks the text, the rights and the mentions, then
 * may split the day off its series, and only then writes the follow and sends notices. Removing
 * goes the other way: mentions are withdrawn while the follow still exists, because its users, key
 * and time are read from it. Temporary events that are candidates for one appointment share their
 * follows, so version changes and withdrawals cover all of them.
 */
#include "apps/schedule/events/follows.h"

#include "apps/comments/attach_files.h"
#include "apps/comments/follows.h"
#include "apps/comments/mentions.h"
#include "apps/notify/alerts/mention_alerts.h"
#include "apps/notify/notifications/simple_replies.h"
#include "apps/schedule/access.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/events/split_family.h"
#include "apps/schedule/events/splitting.h"
#include "apps/schedule/notices/event_alerts.h"
#include "apps/schedule/notices/read_marks.h"
#include "foundation/text/text_checks.h"
#include "server/arguments.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "system/stamps.h"

using namespace schedule;

namespace CalendarLogic {
namespace {

using Event = HCalendarEvent;

constexpr char kText[] = "Data";

// The day as an event of its own, which begins with the follows of the series.
ScheduledEvent SplitOffWithFollows(const ScheduledEvent& series) {
  // Taken before the split, because the series may be gone afterwards, and then its event can no
  // longer be asked.
  const uint32_t series_id = series.GetId();
  const ScheduledEvent single = GetEvent(series.day, SplitOffOccurrence(series.day, series_id));
  // A series that has gone with its last day has left them to it.
  if (FindStoredEvent(series_id)) {
    CopyEventFollows(FindEventFollows(*series.event), *single.event,
                     series->GetNumber(Event::kThreadStore));
  }
  return single;
}

// Every candidate gets the same time as the event, since a follow on one of them is a change to
// all.
void SetVersion(Event& event, const HValue& time) {
  event.SetProperty(Event::kVersion, time);
  for (Event* candidate : GetTemporaryEvents(event)) candidate->SetProperty(Event::kVersion, time);
}

// The event, and its fellow candidates, which share its follows: each may have been the one under
// which a follow was announced.
std::vector<ScheduledEvent> ListSharersOfFollows(const ScheduledEvent& event) {
  // The event itself comes first, and the loop skips it, so that nobody is told twice about the
  // same one. A candidate that is not found on its own date is left out.
  std::vector<ScheduledEvent> sharers = {event};
  for (Event* candidate : GetTemporaryEvents(*event.event)) {
    const HDate day = candidate->GetProperty(Event::kCandidateDate).GetDate();
    const std::optional<ScheduledEvent> found = FindEvent(day, candidate->GetOID());
    if (found && candidate != event.event) sharers.push_back(*found);
  }
  return sharers;
}

// Fills an alert only to read the key that InitScheduleMentionAlert puts into it.
// RecordFollowMentions uses the same function, so the change and the event id given here must stay
// the same as there, or the withdrawal would look for another key.
HString MakeMentionKey(const ScheduledEvent& event, HObject& follow) {
  HInternalAlertData alert;
  InitScheduleMentionAlert(alert, ScheduleChange::kFollowed, event.GetId(), 0, &follow);
  return alert.db_key.GetString();
}

// Without a follow, the reply concerns the event and its author. The key is then "s-12" for event
// 12; for the follow with number 3 on it, the key is "s-12-3". The key uses the follow's number,
// while item_id holds its object id.
void TellAuthor(ReplyAlert due, Event& event, HObject* follow) {
  HObject& target = follow ? *follow : event;
  SimpleReplyAlert reply = {.item_key = HString::Formatted("s-%lu", event.GetOID()),
                            .users = GetSimpleReplyUsers(target),
                            .subject = event.GetText(Event::kDetail),
                            .owner = target.GetProperty("UID").GetDWord(),
                            .label = event.GetText(kSimpleReplyName)};
  if (follow) {
    reply.item_key.AppendFormat("-%lu", follow->GetProperty(kFollowNumber).GetDWord());
    reply.item_id = follow->GetOID();
    reply.text = follow->GetProperty(kText).GetString();
    // A follow may consist of files alone, and then the first file's name stands in for the text.
    if (reply.text.IsEmpty()) reply.text = GetFirstAttachFileName(*follow);
  }
  if (due == ReplyAlert::kPost) PostSimpleReplyAlert(reply);
  if (due == ReplyAlert::kWithdraw) {
    PostSimpleReplyDeleteAlert(reply.item_key, reply.item_id, reply.owner);
  }
}

}  // namespace

uint32_t AddFollow(const NewFollow& written) {
  // Ids of 0 are dropped, so a form that sends only "0" counts as one without files and needs a
  // text.
  const Ids files = Without(GetSentIds("File"), {0});
  if (IsBlankText(written.text) && files.empty()) throw HQXException(kErrorEmptyFollow);
  ScheduledEvent event = LocateEventOrThrow(written.day, written.event_id);
  CalendarLogicAccess::CheckFollow(*event.event);
  CheckMentions(written.mentioned, [&](uint32_t user_id) {
    return !CalendarLogicAccess::IsHiddenFrom(*event.event, user_id);
  });
  // Comes after the checks, so a refused comment leaves the series whole. From here on the event
  // is the split-off day, and its id is the one returned.
  if (written.splits_series && event.entry.IsRegular()) event = SplitOffWithFollows(event);

  HObject& thread = GetOrCreateEventFollow(*event.event);
  NumberFollowsOnce(thread, FollowThread::kEvent);
  HTarget& follow = AddNumberedFollow(thread, FollowThread::kEvent);
  follow.SetPropertyString(kText, written.text);
  StampCreator(follow);
  AttachCommentFiles(event->GetNumber(Event::kThreadStore), follow, files);

  SetVersion(*event.event, GetNow());
  SetEventReadTime(event.day, event.GetId());
  // Needs the stored text, from which the alert's excerpt is made, so it stays behind the writing
  // of the follow.
  RecordFollowMentions(event, follow, written.mentioned);
  NotifyEventFollow(event, GetNow(), {.ends_own_notice = true, .is_notification = true});
  return event.GetId();
}

void RemoveFollow(const HDate& day, uint32_t event_id, uint32_t follow_id, FollowRemoval removal) {
  const ScheduledEvent event = LocateEventOrThrow(day, event_id);
  HTreeSet* follows = FindEventFollows(*event.event);
  // An event without any follows and an unknown follow id end in the same error.
  HObject* follow = follows ? follows->GetByOID(follow_id) : nullptr;
  if (!follow) throw HQXException(kErrorNoSuchFollow);
  CalendarLogicAccess::CheckFollowDelete(*event.event, *follow);

  // Read now because the notices below still need the time when the follow itself is gone.
  const HValue written = follow->GetProperty("CTime");
  RemoveFollowFiles(event->GetNumber(Event::kThreadStore), *follow);
  const std::vector<ScheduledEvent> sharers = ListSharersOfFollows(event);
  // The key of a mention contains the event under which it was announced, and that may have been
  // any of the candidates, so the withdrawal is repeated for each.
  for (const ScheduledEvent& sharer : sharers) RemoveFollowMentions(sharer, *follow);
  // Read time, notices and version change only when the follow was really taken out by this call.
  if (!follows->RemoveByOID(follow_id)) return;
  const bool marks_read = removal == FollowRemoval::kMarksRead;
  if (marks_read) SetEventReadTime(event.day, event.GetId());
  for (const ScheduledEvent& sharer : sharers) {
    NotifyEventFollow(sharer, GetNow(),
                      {.ends_own_notice = marks_read, .removed_follow_time = written});
  }
  SetVersion(*event.event, GetNow());
}

HTreeSet* FindEventFollows(HCalendarEvent& event) {
  HObject* thread = ResolveEventFollow(event);
  return thread ? FindMessageFollows(*thread) : nullptr;
}

// Looks only for the event on that very day and does not search split-off events as LocateEvent
// does. An unknown event and one without a thread both count as 0.
int32_t CountEventFollows(const HDate& day, uint32_t event_id) {
  const std::optional<ScheduledEvent> found = FindEvent(day, event_id);
  HTreeSet* follows = found ? FindEventFollows(*found->event) : nullptr;
  return follows ? follows->GetCount() : 0;
}

// Returns before a thread is created when there is nothing to copy. The copies are new objects
// with only the four properties below, so files, mentions and replies stay behind with the
// originals.
void CopyEventFollows(HTreeSet* follows, HCalendarEvent& event, uint32_t store_number) {
  if (!follows || follows->IsEmpty()) return;
  HTreeSet& copies = GetMessageFollows(GetOrCreateEventFollow(event, store_number));
  // The oldest goes first, so that the copies are added in the order in which the follows were
  // written.
  for (HMapWalk walk(follows, HWalkOrder::kOldestFirst); HObject* follow = walk.Next();) {
    HTarget& copy = AddMember(copies);
    for (const char* key : {kText, "CTime", "UID", "Creator"}) {
      copy.SetProperty(key, follow->GetProperty(key));
    }
  }
}

void RecordFollowMentions(const ScheduledEvent& event, HObject& follow, const Ids& user_ids) {
  if (user_ids.empty()) return;
  WriteMentions(follow, user_ids);
  HInternalAlertData alert = DescribeEvent(event, GetNow());
  alert.data = notify::MakeExcerpt(follow.GetProperty(kText).GetString());
  InitScheduleMentionAlert(alert, ScheduleChange::kFollowed, event.GetId(), follow.GetOID(),
                           &follow);
  PostMentionAlerts(alert, user_ids);
  AddMentionInputHistory(user_ids);
  NotifyMentionedUsers(event, user_ids, &follow);
}

// Takes the users from the follow itself, so it must run before the follow is removed. The notice
// gets no follow, but the time at which it was written.
void RemoveFollowMentions(const ScheduledEvent& event, HObject& follow) {
  const Ids user_ids = GetMentionedUsers(follow);
  if (user_ids.empty()) return;
  PostMentionDeleteAlerts(MakeMentionKey(event, follow), follow.GetOID(), user_ids);
  NotifyMentionedUsers(event, user_ids, nullptr, follow.GetProperty("CTime"));
}

bool SetSimpleReply(uint32_t event_id, uint32_t follow_id, const HString& kind,
                    ReplyAction action) {
  const ScheduledEvent found = GetEventByIdOrThrow(event_id);
  Event& event = *found.event;
  CalendarLogicAccess::CheckFollow(event);
  if (found.entry.IsRegular() || event.IsTemporary()) throw HServerException(kErrorNoRight);
  CheckSimpleReply(event, kind);

  // Stays null for a follow_id of 0, which means a reply to the event itself.
  HObject* follow = nullptr;
  if (follow_id != 0) {
    HObject* thread = ResolveEventFollow(event);
    follow = thread ? FindFollow(*thread, follow_id) : nullptr;
    if (!follow) return false;
    // TellAuthor builds its key from the follow's number, so the follows of an older thread need
    // their numbers before that.
    NumberFollowsOnce(*thread, FollowThread::kEvent);
  }
  // The reply is stored first, as an argument of the call, so TellAuthor already reads the changed
  // list of users.
  TellAuthor(StoreSimpleReply(follow ? *follow : event, kind, action), event, follow);
  return true;
}

// A form without "SimpleReplyConfig" did not offer the choice, and replies are then allowed. With
// it, "SimpleReplyEnable" decides, and a 0 there refuses them.
bool IsSimpleReplyRequested(bool is_entry, bool is_excluded) {
  const HCGIArgs& form = HCGIArgs::GetInstance();
  if (!is_entry || is_excluded || form.GetValue("Temporary").GetLong() != 0) return false;
  return form.GetValue("SimpleReplyConfig").IsEmpty() ||
         form.GetValue("SimpleReplyEnable").GetLong() != 0;
}

}  // namespace CalendarLogic
