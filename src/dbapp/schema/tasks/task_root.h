// Process management: a library whose root has the child "TaskRoot" treats every record as a task,
// with a worker, a status and a subject, and perhaps a starting date and a deadline. The task root
// links the fields that hold these, and keeps the statuses, the activities, and for each user the
// records that he has handled.
#pragma once

#include <cstdint>
#include <vector>

class HCollection;
class HDBField;
class HDWordMap;
class HObject;
class HRecord;
class HTarget;
class HUniqueStringMap;
class HValue;

namespace dbapp {

// The root's child.
inline constexpr char kTaskRootKey[] = "TaskRoot";

// Relations of the task root to fields.
inline constexpr char kWorkerField[] = "WorkerField";      // User
inline constexpr char kStatusField[] = "StatusField";      // Select
inline constexpr char kSubjectField[] = "SubjectField";    // String
inline constexpr char kStartingField[] = "StartingField";  // Date, optional
inline constexpr char kDeadlineField[] = "DeadlineField";  // Date, optional

// Of a status, besides its "Name".
inline constexpr char kStatusIsWorking[] = "Active";  // 0 when it means done
inline constexpr char kNextStatus[] = "DefaultNextStatus";
inline constexpr char kNextWorker[] = "DefaultNextWorker";  // a user's name
inline constexpr char kInputFields[] = "InputFields";

// In the root of the store "DB".
inline constexpr char kTaskWorkersKey[] = "TaskWorkers";

HTarget* FindTaskRoot(HTarget& root);
// The field that is linked under one of the names above, or null.
HDBField* FindTaskField(HTarget& task_root, const char* name);
// In the order of their names.
std::vector<HTarget*> ListTaskStatuses(HTarget& task_root);

// One side of a relation of many to many, made when it is missing. An object can only join it once
// it has the other side.
HCollection& GetRelatedList(HTarget& owner, const char* name, const char* peer_name);

}  // namespace dbapp

// What is answered by reference raises kErrorObjectMissing when it is missing.
HTarget& GetTaskRoot(HTarget& root);
HDBField& GetTaskWorkerField(HTarget& task_root);
HDBField& GetTaskStatusField(HTarget& task_root);
HDBField& GetTaskSubjectField(HTarget& task_root);
HDBField* GetTaskStartingField(HTarget& task_root);
HDBField* GetTaskDeadlineField(HTarget& task_root);

// The statuses by their names; made when missing. The second is null without process management.
HUniqueStringMap& GetTaskStatuses(HTarget& task_root);
HUniqueStringMap* FindTaskStatuses(uint32_t library);
HTarget* FindTaskStatus(HUniqueStringMap& statuses, const HValue& name);
// The fields that the worker fills in at this status. A field can only join once it has the
// relation "TaskStatuses".
HCollection& GetStatusInputFields(HTarget& status);

// By user id: objects whose relation "HandleRecords" lists what he has handled, the latest first.
HDWordMap& GetTaskUsers(HTarget& task_root);
// By the id of a user or group, for all libraries: objects whose relations "Databases" and
// "FinishDatabases" list the libraries that he works in.
HDWordMap& GetTaskWorkersMap();

// The user whose name the record's worker field holds; 0 for none, and without process management.
uint32_t FindTaskWorkerId(HTarget& root, HRecord& record);
uint32_t GetTaskWorkerOfRecord(uint32_t library, HRecord& record);
// The user of that name among those whom the worker field offers, or 0.
uint32_t FindRegisteredWorker(HTarget& task_root, const HValue& name);
