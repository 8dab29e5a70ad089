// The commands for libraries as a whole.
#pragma once

#include "commands/command.h"

// "DB" on pages:
//
//   CreateSession()                 answers a new key for a search across libraries
//   GetLibrarySearchDraft(key)      how far that search has come, and what it has found
//   GetSimpleSearchDraft(worker_id, worker_name, status, status_name, from, to, started_only)
//                                   the page's one draft, filled with that search for tasks of
//                                   "DID"
//   GetNotifyList(library)          the user's notices, the latest first; those of a library that
//                                   has been deleted are dropped instead
//   CountNotices()                  how many of those he has in all libraries
//   GetNoticeSubject(notice, library, record)
//                                   the title of a notice or of a notification
//   Remind()                        sends the day's reminders; kErrorNotAnAdministrator unless on a
//                                   command line
class HDBCommand : public HCommandBase {
 public:
  HDBCommand();
};

// "Database" on pages:
//
//   Search(text, from_library, key, folder, with_subfolders, in_records)
//                                   one step; answers the library to go on from, or 0. Without the
//                                   last argument it looks at names and memos. Only in a GET.
//   DefaultSortID(library), DefaultReverse(library)
class HDBDatabaseCommand : public HCommandBase {
 public:
  HDBDatabaseCommand();
};

// "DBFolder" has no methods.
class HDBFolderCommand : public HCommandBase {
 public:
  HDBFolderCommand() : HCommandBase({}) {}
};

// "LibraryLog" notes in the log of "DID" what a page has shown:
//
//   LogRecordList(view, query, words, sort_key, ascending)
//   LogRecordView(number, form_view)
class HDBLibraryLogCommand : public HCommandBase {
 public:
  HDBLibraryLogCommand();
};
