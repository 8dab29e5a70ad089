// Tasks as their workers meet them: what waits for a user, and moving one on.
#pragma once

#include <cstdint>

#include "dbapp/schema/tasks/task_counts.h"
#include "foundation/text/string.h"

// One step of a task, as an edit by HDBZeltoRecordEditor: the visitor must have locked the record.
// It takes those fields from the request that the present status asks for; where the record has no
// known status, the status and the worker. With a text, or files in the request, it has a comment.
// Nothing without process management; kErrorObjectMissing for an unknown record.
void ProcessTaskRecord(uint32_t library, uint32_t record, const HString& comment);

// The page's one list of a user's libraries, and the counts of its one HDBTaskCounter.
HDBTaskDatabases& GetUserTaskDatabases(uint32_t user);
int32_t GetUserTaskCount(uint32_t library, uint32_t user, HDBTaskCounter::Which which);
int32_t GetUserTaskCountByDate(uint32_t library, uint32_t user, const HDate& date);
