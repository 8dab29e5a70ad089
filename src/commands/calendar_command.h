#pragma once

#include "commands/command.h"

// "Calendar" on pages. An event is named by the page's value "Date" and the request's "EID", unless
// a method takes them as arguments. Variables of a page hide the fields of its form that have their
// names.
//
//   Draft(step)               takes one page of a new event; see calendar_draft.h
//   PreSharedDraft(id, date)  gives the draft the members of that event
//   Entry()                   stores the draft and answers the event's id. The draft stays
//   Modify(mode)              "DT" takes dates, times and rule from the page, "MM" the texts from
//                             the request, "SH" the members: from the draft, or from a form that
//                             sends them (see calendar_draft.h). With "al" it all comes
//                             from the draft, but for "MM" the texts from the request and no
//                             members. "Apply" and "ApplyDate" choose days of a series. Answers the
//                             id that holds the change
//   Delete()                  with "RP" the days of a series that "Apply" names: for everybody
//                             ("Member" is "All") or for the login user ("Single"). With
//                             "Temporary" the candidate that "Apply" names, or all
//   GetDraftDay()             the first day on which the draft takes place; of a series that is
//                             changed for one day or from a day on, not before that day
//   ClashesWithDraft(event)   whether one of that day takes place at the same time. The event that
//                             the draft is to replace ("EID") never does
//   FixTempEvent()            fixes the first candidate for whose id "TempFixID" is sent, else the
//                             last, and answers its id
//   Follow()                  "Data" and every "File"; answers the id that holds the comment
//   DeleteFollow()            "FollowID"
//
//   MaySeeSchedule(id), MaySeeEvent(event)   no list asks these by itself
//   MayChangeEvent(event)     also by a comment
//   MayDeleteEvent(event)
//   GetEventById(id, date)    on its first day from that one on, or without one from today. Nothing
//                             also for an event that is hidden. Sets "FirstDate"
//   LocateEvent(date, id), FollowEventLink(date, id)
//                             see events/split_family.h and notices/event_links.h. Both set
//                             "FirstDate" to the day of the event that they answer, and answer
//                             nothing without a date
//   ListSplitFamily(event)    what a change to all days of the series leaves out, but for hidden
//                             events. Its walk replaces the events that the page has got so far
//   GetDefaultLimitDate(date, months), IsValidDate(value)
//
//   GetFollowNotifyList(), GetFollowNotifyID(date, id), ClearFollowNotify(id, date)
//   HasUnreadNews(id)         other than of a deletion
//   GoesOn(id)                whether the user still takes part in it: see notices/event_links.h
//   GetNotifyID(date, id), NotifyRead(id), UpdateAccessTime() with "NID"
//   SetEventReadTime(date, id)
//
//   IsOver(event)             whether one of today has ended
//   GetCurrentEvent(user, date, time, no_private, untimed, banners)
//   GetCurrentStatus(user), GetSyncData(user), ClearSyncData(user)
//   SetContactMemo()          "UID", "Place", "Detail", "Memo"
//   EntryMemo()               for the user "ID"; see apps/schedule/people/phone_memos.h
//   GetCallerTitle(name)      what is written behind it
class HCalendarCommand : public HCommandBase {
 public:
  HCalendarCommand();
};
