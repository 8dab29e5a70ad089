// How the designer of a library sets up its process management (task_root.h). None of this asks for
// a right. Where the library has no task root, or lacks a field that is needed, the error is
// kErrorObjectMissing unless something else is said.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "foundation/values/value.h"

class HTarget;

// The ids of the fields; the last two may be 0.
struct TaskFields {
  uint32_t worker = 0;
  uint32_t status = 0;
  uint32_t subject = 0;
  uint32_t starting = 0;
  uint32_t deadline = 0;
};
// What becomes of process management that is there already.
enum class ExistingTask { kKeep, kReconfigure };

// kErrorBlankText without one of the first three, kErrorObjectMissing for a field of the wrong
// type. It builds no index, and tasks are only counted by the indexes of these fields.
void ConfigureTask(uint32_t library, const TaskFields& fields,
                   ExistingTask existing = ExistingTask::kKeep);
void RemoveTask(uint32_t library);
// A new field for that purpose, under the name or the first free one like it.
// kErrorUnknownFieldType for an unknown type.
uint32_t AddTaskField(uint32_t library, std::string_view type_name, const HString& name);

// The statuses, one on each line. kErrorBlankText unless there is one of each kind. One that
// changes its kind loses its flow, and one that is not listed goes.
void SetTaskStatuses(uint32_t library, const HString& working, const HString& done);
// From the arguments "StatusWorking" and "StatusDone".
void SetTaskStatusesFromRequest(uint32_t library);
// kErrorDefaultIsNoOption for a name that is neither empty nor a status.
void SetTaskDefaultStatus(uint32_t library, const HString& name);
void SetTaskDefaultWorker(uint32_t library, const HValue& user);

// What is suggested and asked for at a working status; a done one is left alone.
struct TaskFlow {
  HString next_status = {};
  HString next_worker = {};
  // kErrorTaskInputFieldsMissing unless the fields of status and worker are among them.
  std::span<const uint32_t> input_fields = {};
};
void SetTaskStatusFlow(uint32_t library, const HString& status, const TaskFlow& flow);

// Two switches that pages read.
struct TaskNotifyOptions {
  uint32_t notify_worker_without_value = 0;
  uint32_t hide_flow_row = 0;
};
void SetTaskNotifyOptions(uint32_t library, const TaskNotifyOptions& options);

// The users and groups who may be workers; suggestions of others are dropped.
// kErrorTooManyTaskLibraries for one who works in as many unfinished libraries as the installation
// allows.
void SetTaskWorkers(uint32_t library, std::span<const uint32_t> ids);
// From the arguments "UID".
void SetTaskWorkersFromRequest(uint32_t library);
// Enters the library into the list of one user or group.
void AddWorkerDatabase(uint32_t library, uint32_t id);

// The following do nothing without process management.
//
// For a library that has come in as a file: enters it for the workers that it names, or for none.
void RefreshTaskWorkers(uint32_t library);
void ResetTaskWorkers(uint32_t library);
// A finished library leaves its workers' lists.
void SetTaskFinished(uint32_t library, bool is_finished);
// Forgets which records each user has handled.
void ClearTaskHandledRecords(HTarget& root);
