// How people learn of changes in a library, and are reminded of its dates.
//
//   events.h           a change finds the library's rules, and these name whom to tell
//   reminders.h        so does a date that has come near, once a day
//   record_alerts.h    both post alerts: notices, and mentions for the list of notifications
//   record_notices.h   a recipient folds his alerts into one notice for each record
//   notice_history.h   what he has opened moves into his histories
#pragma once

namespace dbapp {

// Connects the editors to the events, and fills the libraries' row of the notification table.
void RegisterRecordNotices();

}  // namespace dbapp
