#pragma once

#include <cstdint>
#include <span>

#include "apps/schedule/calendar/event.h"

class HTreeSet;

// What an event has outside the schedule's store: its attached files, and the thread of its
// comments in the message database. Files change with the commit.

namespace CalendarLogic {

// Moves draft files of the login user to the event. kErrorAttachmentTooLarge when they are too
// large together; kErrorObjectMissing for an unknown draft, and for an event without "Users".
void AttachDraftFiles(HCalendarEvent& event, std::span<const uint32_t> draft_ids);
// Ids that are none of this event's files are passed over.
void RemoveAttachments(HCalendarEvent& event, std::span<const uint32_t> file_ids);
// Removes the files of an event that is about to go.
void RemoveEventAttachments(HCalendarEvent& event);

}  // namespace CalendarLogic

// A thread lies in one of the message stores, which the event names by its number. The candidates
// of a temporary event share one. apps/comments/follows.h tells what a thread holds.
//
// The event's thread; null without one.
HObject* ResolveEventFollow(HCalendarEvent& event);
// A missing one is made in the store of that number: for 0 in the event's, or else in a free one.
HObject& GetOrCreateEventFollow(HCalendarEvent& event, uint32_t store_number = 0);
HObject& CreateEventFollow(HCalendarEvent& event, uint32_t store_number = 0);
// Removes the thread with the files of its comments. True also when there is none.
bool DeleteEventFollow(HCalendarEvent& event);
void RenumberEventFollows(HObject& thread);

// The threads of a message store, by its object "Calendar".
HTreeSet* FindEventFollows(HObject& calendar);
HTreeSet& GetEventFollows(HObject& calendar);

// Moves draft files of the login user to a comment in the store of that number, with the errors of
// AttachDraftFile; and removes the files of a comment that is about to go.
void AttachCommentFiles(uint32_t store_number, HObject& follow,
                        std::span<const uint32_t> draft_ids);
void RemoveFollowFiles(uint32_t store_number, HObject& follow);

namespace schedule {

// Removes both for an event that is about to go. The thread stays while another candidate does.
void ReleaseBelongings(HCalendarEvent& event);

}  // namespace schedule
