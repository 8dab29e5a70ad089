#pragma once

// The schedule: one calendar for the whole company, with single events, banners over whole days and
// series; who takes part in them and which facilities they book; their comments; and around it
// holidays, where people are, and their phone memos.
//
//   calendar/   the stored calendar, its trees and events, and the lists that pages walk
//   events/     entering, changing, splitting, deleting and commenting; free times and candidates
//   notices/    how the others hear of that, and what each has read
//   people/     presence, phone memos and preferences
//   exchange/   vCalendar
//
// In the store "Calendar", whose root also has the settings of limits.h:
//
//   SharedCalendar   all events
//   EventList        relation: the single events, by id
//   Holidays         by day
//   Events           the company's event menu
//   Users            by the id of a user, group or facility: "Access", "Notify", "NotifyEvents",
//                    "Where", "Contact", "Memos", and his wishes for mail
//
// In each user's "Personal", below "Calendar":
//
//   Temp                               the event that he is entering
//   EventReadTimes, Read               when he opened events and notices
//   FollowNotifyItems                  his news of events
//   Anniversaries, EventMark, TimeCard
//   Events, Places                     his own menus
//
// Facilities lie in the main store, and comments in the message database.

void RegisterSchedule();
