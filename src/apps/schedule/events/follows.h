#pragma once

#include <cstdint>

#include "apps/comments/simple_replies.h"
#include "apps/schedule/stored_data.h"

class HTreeSet;

// Comments on events, which are called follows, and simple replies.
namespace schedule {

struct NewFollow {
  HDate day;
  uint32_t event_id = 0;
  HString text;
  Ids mentioned = {};
  // A comment on a day of a series makes that day an event of its own.
  bool splits_series = true;
};

// Whether the login user has read the event by removing a follow.
enum class FollowRemoval { kUnread, kMarksRead };

}  // namespace schedule

namespace CalendarLogic {

// Adds a follow with the draft files that the request's arguments "File" name, and answers the id
// of the event that has it. kErrorEmptyFollow without text and files; what CheckFollow and
// CheckMentions raise; kErrorObjectMissing for an unknown event.
uint32_t AddFollow(const schedule::NewFollow& follow);
// kErrorNoSuchFollow for an unknown follow, and what CheckFollowDelete raises.
void RemoveFollow(const HDate& day, uint32_t event_id, uint32_t follow_id,
                  schedule::FollowRemoval removal = schedule::FollowRemoval::kMarksRead);

// Null for an event without a thread.
HTreeSet* FindEventFollows(HCalendarEvent& event);
int32_t CountEventFollows(const HDate& day, uint32_t event_id);
// Gives the event, in the message store of that number, the texts and writers of these follows.
void CopyEventFollows(HTreeSet* follows, HCalendarEvent& event, uint32_t store_number);

// Notes the users on the follow and alerts them; and withdraws that.
void RecordFollowMentions(const ScheduledEvent& event, HObject& follow,
                          const schedule::Ids& user_ids);
void RemoveFollowMentions(const ScheduledEvent& event, HObject& follow);

// Stores or takes back the login user's reply to a single event, or to one of its follows, and
// tells the author. False when the follow is gone. kErrorNoRight for a series, a temporary event
// and one that takes no replies, kErrorBadValue for an unknown kind.
bool SetSimpleReply(uint32_t event_id, uint32_t follow_id, const HString& kind, ReplyAction action);
// Whether the event that the request enters is to take simple replies.
bool IsSimpleReplyRequested(bool is_entry, bool is_excluded);

}  // namespace CalendarLogic
