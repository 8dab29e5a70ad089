// The filter of a list of tasks: by worker, status, deadline and start.
#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HDBSearchDraft;

// What is empty, or no valid date, asks for nothing.
struct TaskSearch {
  // A user's id, or "no" for tasks without a worker. Only when it is empty does the name count.
  HString worker = {};
  HString worker_name = {};
  // "a" for tasks that are not done, "d" for done ones, "no" for those without a status. Only when
  // it is empty does the name count.
  HString status = {};
  HString status_name = {};
  // Both days belong to the range.
  HDate first_deadline = {};
  HDate last_deadline = {};
  // A task without a starting date has started. A draft has no room for this beside a choice among
  // several done statuses and another condition, and then it does not count.
  bool started_only = false;
};

// Replaces the draft's first two groups. Nothing without process management.
void BuildTaskSearchDraft(uint32_t library, HDBSearchDraft& draft, const TaskSearch& search);
// The same from the arguments "UID", "UText", "Status", "SText", "SDate", "EDate" and "Starting".
// The two texts are URL-encoded.
void BuildTaskSearchDraftFromRequest(uint32_t library, HDBSearchDraft& draft);
// Whether the request asks for that filter in the place of a stored query: "DID" is a library with
// process management, and "QID" a text other than "all".
bool IsTaskSearchRequest();
