// What the lists of notifications and the two histories ask of libraries. A library that is not
// open yet is only read.
#pragma once

#include <cstdint>

#include "apps/notify/application_table.h"
#include "foundation/text/string.h"

// The title of a notice or a notification: the value of the field that its "Subject" names (for
// tasks by default their subject), or else the record's number; then " - " and the library's name.
// Who may not read the record gets its number. kErrorObjectMissing for an unknown library.
HString GetRecordNoticeSubject(HObject& notice, uint32_t library, uint32_t record);
// The same for a history, which keeps it for good: the library's name alone while its store is
// away.
HString BuildLibraryRecordTitle(HObject& notice, uint32_t library, uint32_t record);

// Moves the user's notice about a record (the item's second id; 0 for the library itself) into the
// history. Null when he has none.
HNoticeHistory* AddLibraryHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);
// Records a notification that he has read. Null when its library is gone.
HNoticeHistory* AddLibraryNotificationHistory(HObject& notification);

namespace dbapp {

// The same title for a page, which says so where a store is away. Never to be stored.
HString ShowRecordNoticeSubject(HObject& notice, uint32_t library, uint32_t record);

// Whether the library is still there, and the user may read the record and its comments. One about
// a comment also ends when comments are switched off. What tells of a deletion, or of the library
// as a whole, needs no record.
bool IsLibraryNotificationValid(HObject& notification);

}  // namespace dbapp
