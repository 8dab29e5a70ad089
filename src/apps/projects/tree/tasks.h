#pragma once

#include <cstdint>

#include "apps/projects/objects/spans.h"
#include "foundation/values/properties.h"

class HProject;

namespace projects {

// Whether those whom a change concerns see the task as new.
enum class Notices { kOn, kOff };

// The days on which work on a task began and ended; no date while it has not.
struct Progress {
  HDate start{};
  HDate finish{};
};

// kErrorBadDate for a day that does not exist, is still to come, or is out of order. HQXException
// with that code for a finish without a start.
void CheckProgress(const Progress& progress, int32_t code_without_start);

// The field of a form that carries a task's value for that item.
HString GetItemField(uint32_t item_id);

}  // namespace projects

// A task's form is a plan (see ReadPlan for its fields and errors) with its "Members", of whom only
// those of the project count, and the values of the project's items. A refused form changes
// nothing.
namespace HProjectLogic {

// Answers its id.
uint32_t EntryTask(uint32_t project_id, const HProperties& form, const projects::Period& period,
                   projects::Notices notices = projects::Notices::kOn);
// What the form does not send is cleared. A finish without a start is kErrorFinishWithoutStart.
void ModifyTask(uint32_t project_id, uint32_t task_id, const HProperties& form,
                const projects::Period& period, const projects::Progress& progress,
                projects::Notices notices = projects::Notices::kOn);
// With its documents. One that is gone is no error.
void DeleteTask(uint32_t project_id, uint32_t task_id);

// Without a date they do nothing. The errors are those of CheckProgress, with kErrorOutsideParent
// for finishing what has not been started.
void StartTask(uint32_t project_id, uint32_t task_id, const HDate& date,
               projects::Notices notices = projects::Notices::kOn);
void FinishTask(uint32_t project_id, uint32_t task_id, const HDate& date,
                projects::Notices notices = projects::Notices::kOn);

// What its members do. kErrorNotPermitted unless CanWorkOnTask.
void StartTaskToday(uint32_t project_id, uint32_t task_id);
void FinishTaskToday(uint32_t project_id, uint32_t task_id);
enum class Pace { kOnTime, kLate };
void SetTaskStatus(uint32_t project_id, uint32_t task_id, Pace pace);

// Fills a new task with the plan, the items and the members of another, but not with its progress.
void CopyTask(HProject& project, HObject& source, HObject& copy);
void SetItemValues(HProject& project, HObject& task, const HProperties& form);

}  // namespace HProjectLogic
