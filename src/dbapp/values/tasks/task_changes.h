// What process management makes of a change to a record. Without it, nothing happens.
#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HDBRecord;

// Who makes a change: the record's worker in a step of his task, or anybody in any other way.
enum class TaskHandler { kOther, kWorker };

// What a record holds in the fields of its task.
struct TaskValues {
  HValue worker = {};
  HValue status = {};
  HValue deadline = {};
};
TaskValues SaveTaskValues(uint32_t library, HDBRecord& record);

// After a change, with the key of its comment or 0, and the values from before it; null for a new
// record. A new worker or status goes into the task's history, and so does a comment. A worker who
// has moved his task on finds it at the head of the 100 that he has handled last.
//
// True when somebody is to be told that the task is his now: the worker has changed, the worker
// field offers the new one, and the status is a working one. kErrorObjectMissing for an unknown
// record.
bool RecordTaskChange(uint32_t library, uint32_t record, TaskHandler handler, uint32_t comment,
                      const TaskValues* before);
bool RecordTaskAdded(uint32_t library, uint32_t record, uint32_t comment);
