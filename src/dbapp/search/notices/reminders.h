// Once a day each rule of a library's list "Remind" looks for the records whose date has come near,
// and tells those whom it names. The day begins at 04:00.
//
// A reminder's field is the id of a Date or DateTime field, or "CTime" or "MTime".
#pragma once

#include <cstdint>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

class HDBIndexMap;

// Sends a library's reminders, at most 500 for each rule, unless they have been sent this day.
// False when another process is at it. A rule that fails is logged, and the others run; one that
// needs a store that is away, or whose alerts find no room on the disk, is tried again at the next
// run of that day.
//
// This is for jobs: after each rule the library is closed, and the alerts are written at once. A
// run that is cut off begins again next time, and its alerts take the place of those that it had
// sent.
bool RunDatabaseReminders(uint32_t library);

// The file with the time of a library's last run. kErrorInternal when its folder cannot be made.
HString GetRemindDirectory(uint32_t library);

// Builds the index that a reminder needs, which may save the library. False for any other field.
bool EnsureRemindIndex(uint32_t library, const HValue& field);
// That index, or null; and what the field is called, or the empty text.
HDBIndexMap* GetRemindIndex(uint32_t library, const HValue& field);
HString GetRemindFieldName(uint32_t library, const HValue& field);

namespace dbapp {

// The job: runs every library of "RemindDBs", and closes all stores between two of them. One that
// fails is logged, and the next one runs. Before 04:00 it does nothing.
void RunAllReminders();

}  // namespace dbapp
