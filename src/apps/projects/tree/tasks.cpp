/*
 * Creates, changes, deletes and copies tasks, and records when work on them started and finished.
 * An operation reads and checks its input first, then writes the plan, the progress, the members
 * and the item values, and ends by stamping the task and touching the project. The order matters
 * in two places: days must be stored before members are linked, since a member's tasks are sorted
 * by them, and ModifyTask must announce progress while the old days are still stored. Rights are
 * checked just in the operations that work with today's date or the pace.
 */
#include "apps/projects/tree/tasks.h"

#include "apps/projects/errors.h"
#include "apps/projects/rights.h"
#include "apps/projects/tree/tree.h"
#include "apps/projects/tree/view.h"
#include "apps/projects/unread.h"
#include "foundation/values/flag.h"
#include "server/named_objects.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/stamps.h"

using namespace projects;
using namespace HProjectLogic;

namespace {

// The year of a default date stands for "no date". An impossible date with another year counts as
// given, so CheckWorkDay rejects it instead of taking it for empty.
bool IsGiven(const HDate& date) { return date.year != HDate().year; }

void CheckWorkDay(const HDate& date) {
  if (IsGiven(date) && (!date.IsValid() || date > GetCurrentSystem().GetRequestDate())) {
    throw HServerException(kErrorBadDate);
  }
}

Progress GetProgress(HObject& task) {
  return {task.GetProperty(kStart).GetDate(), task.GetProperty(kFinish).GetDate()};
}

void SetProgress(HObject& task, const Progress& progress) {
  task.SetProperty(kStart, IsGiven(progress.start) ? progress.start : HValue());
  task.SetProperty(kFinish, IsGiven(progress.finish) ? progress.finish : HValue());
  // Lateness belongs to a task that has begun, so it goes when the start is taken back.
  if (!IsGiven(progress.start)) task.RemoveProperty(kLate);
}

void AnnounceProgress(HProject& project, HObject& task, const Progress& progress, Notices notices) {
  // Reads the stored state, so this has to run before SetProgress overwrites it.
  const bool was_finished = HasValue(task, kFinish);
  if (notices == Notices::kOn) {
    // A finish outranks a start: a task that gets both days at once is announced as finished only.
    if (IsGiven(progress.finish)) {
      if (!was_finished) NotifyTaskFinished(project, task);
    } else if (IsGiven(progress.start) && !HasValue(task, kStart)) {
      NotifyTaskStarted(project, task);
    }
  }
  // Reopening withdraws the notice even when notices are off.
  if (was_finished && !IsGiven(progress.finish)) UnnotifyTaskReopened(project, task);
}

HCollection& GetMembers(HObject& task) {
  return *AsCollection(
      GetOrCreateRelation(&task, kMembers, kManyToMany, kTasks, HRelationList::kClassName));
}

// Links from the member's side, where the tasks stand in the order of their days.
void Link(HObject& task, HObject& member) {
  // The two names are those of GetMembers swapped, so both functions reach one relation from its
  // two sides.
  HObject* tasks =
      GetOrCreateRelation(&member, kTasks, kManyToMany, kMembers, HProjectTaskRelation::kClassName);
  if (!AsCollection(tasks)->Add(&task)) throw HServerException(kErrorCannotMakeObject);
}

void AddMembers(HProject& project, HObject& task, std::span<const uint32_t> user_ids,
                Notices notices) {
  HCollection& members = GetMembers(task);
  for (const uint32_t user_id : user_ids) {
    // Tested before GetMemberRecord, which would otherwise make a record for somebody outside the
    // project.
    if (!IsProjectMember(project.GetProjectId(), user_id)) continue;
    HObject& member = GetMemberRecord(project, user_id);
    // Skips those already linked, so an id given twice is linked and announced once.
    if (members.Contains(&member)) continue;
    Link(task, member);
    // A task still on his unread list is not announced a second time.
    if (notices == Notices::kOn && !UnreadList(&member, kUnreadTasks).Contains(task.GetOID())) {
      NotifyTask(project, task, user_id);
    }
  }
}

void KeepOnlyMembers(HProject& project, HObject& task, std::span<const uint32_t> user_ids) {
  for (HObject* member : ListRelated(task, kMembers)) {
    const uint32_t user_id = GetId(*member, kUserId);
    if (HasId(user_ids, user_id)) continue;
    UnnotifyTask(project, task, user_id);
    GetMembers(task).Remove(member);
  }
}

// Gives a task whose days have changed its new place among the tasks of each member.
void Relink(HObject& task) {
  for (HObject* member : ListRelated(task, kMembers)) {
    // The place is found when the task is added, so it has to be taken out and linked again. Going
    // through Link sends no notices.
    GetMembers(task).Remove(member);
    Link(task, *member);
  }
}

void EndChange(HProject& project, HObject& task) {
  StampModifier(task);
  TouchProject(project);
}

// Sets one of the two days, and keeps the other.
void Advance(uint32_t project_id, uint32_t task_id, HDate Progress::*step, const HDate& date,
             Notices notices) {
  // Without a date nothing happens, and not even a missing project is reported.
  if (!IsGiven(date)) return;
  CheckWorkDay(date);
  HProject& project = GetProject(project_id);
  HObject& task = GetNode(project, kTask, task_id);
  Progress progress = GetProgress(task);
  progress.*step = date;
  // Checks the new day together with the stored one. Finishing a task that has not started gives
  // kErrorNotStarted; moving the start to the 5th when the finish is the 3rd gives kErrorBadDate.
  CheckProgress(progress, kErrorNotStarted);

  SetProgress(task, progress);
  const auto announce = step == &Progress::start ? NotifyTaskStarted : NotifyTaskFinished;
  if (notices == Notices::kOn) announce(project, task);
  EndChange(project, task);
}

void RequireWorker(uint32_t project_id, uint32_t task_id) {
  // Called for its exception: a missing project is reported as missing, where CanWorkOnTask alone
  // would make it look like a lack of rights.
  GetProject(project_id);
  if (!CanWorkOnTask(project_id, task_id)) throw HQXException(kErrorNotPermitted);
}

}  // namespace

namespace projects {

void CheckProgress(const Progress& progress, int32_t code_without_start) {
  CheckWorkDay(progress.start);
  if (!IsGiven(progress.finish)) return;
  // The caller's code is for a real finish date without a start. An impossible date falls through
  // to CheckWorkDay and gives kErrorBadDate. Start and finish on the same day are allowed.
  if (progress.finish.IsValid() && !IsGiven(progress.start)) throw HQXException(code_without_start);
  CheckWorkDay(progress.finish);
  if (progress.start > progress.finish) throw HServerException(kErrorBadDate);
}

HString GetItemField(uint32_t item_id) { return HString::Formatted("Item%lu", item_id); }

}  // namespace projects

namespace HProjectLogic {

uint32_t EntryTask(uint32_t project_id, const HProperties& form, const Period& period,
                   Notices notices) {
  HProject& project = GetProject(project_id);
  // Read before AddNode, so a form refused here leaves no empty task in the tree.
  const Plan plan = ReadPlan(project, form, period);

  HObject& task = AddNode(project, kTask, plan.parent);
  ApplyPlan(plan, kTask, task);
  AddMembers(project, task, ListFormIds(form, kMembers), notices);
  SetItemValues(project, task, form);
  StampCreator(task);
  EndChange(project, task);
  OpenFolder(project_id, plan.parent.GetOID());
  return task.GetOID();
}

void ModifyTask(uint32_t project_id, uint32_t task_id, const HProperties& form,
                const Period& period, const Progress& progress, Notices notices) {
  HProject& project = GetProject(project_id);
  // The text is dropped; the call just refuses an empty name before anything is changed.
  RequireText(form, kName);
  HObject& task = GetNode(project, kTask, task_id);
  const Plan plan = ReadPlan(project, form, period);
  CheckProgress(progress, kErrorFinishWithoutStart);

  // Must be compared before ApplyPlan replaces the old days.
  const bool has_new_days = GetPeriod(task) != period;
  ApplyPlan(plan, kTask, task);
  AnnounceProgress(project, task, progress, notices);
  SetProgress(task, progress);
  const std::vector<uint32_t> members = ListFormIds(form, kMembers);
  // Leaving members go first, so Relink does not sort the task in for them again. New ones come
  // last, as Link gives them the right place anyway.
  KeepOnlyMembers(project, task, members);
  if (has_new_days) Relink(task);
  AddMembers(project, task, members, notices);
  SetItemValues(project, task, form);
  EndChange(project, task);
}

void DeleteTask(uint32_t project_id, uint32_t task_id) {
  HProject& project = GetProject(project_id);
  HObject* task = FindNode(project, kTask, task_id);
  // Deleting a task that is already gone is no error, unlike changing one.
  if (!task) return;
  RemoveNode(project, kTask, *task);
  UpdateProjectFlags(project_id);
  TouchProject(project);
}

void StartTask(uint32_t project_id, uint32_t task_id, const HDate& date, Notices notices) {
  Advance(project_id, task_id, &Progress::start, date, notices);
}

void FinishTask(uint32_t project_id, uint32_t task_id, const HDate& date, Notices notices) {
  Advance(project_id, task_id, &Progress::finish, date, notices);
}

void StartTaskToday(uint32_t project_id, uint32_t task_id) {
  RequireWorker(project_id, task_id);
  StartTask(project_id, task_id, GetCurrentSystem().GetRequestDate());
}

void FinishTaskToday(uint32_t project_id, uint32_t task_id) {
  RequireWorker(project_id, task_id);
  FinishTask(project_id, task_id, GetCurrentSystem().GetRequestDate());
}

void SetTaskStatus(uint32_t project_id, uint32_t task_id, Pace pace) {
  RequireWorker(project_id, task_id);
  HProject& project = GetProject(project_id);
  HObject& task = GetNode(project, kTask, task_id);
  // A pace other than kLate empties the property, so its mere presence means late.
  task.SetProperty(kLate, TrueOrEmpty(pace == Pace::kLate));
  EndChange(project, task);
}

void CopyTask(HProject& project, HObject& source, HObject& copy) {
  CopyPlan(source, copy);
  std::vector<uint32_t> members;
  for (HObject* member : ListRelated(source, kMembers)) members.push_back(GetId(*member, kUserId));
  // Goes through AddMembers, so people who have left the project are not taken over, and the
  // others are told of the copy.
  AddMembers(project, copy, members, Notices::kOn);
  for (const HObject* item : ListElements(project.GetObject(kItems))) {
    AsRecord(&copy)->SetValueAt(item->GetOID(), AsRecord(&source)->GetValueAt(item->GetOID()));
  }
}

void SetItemValues(HProject& project, HObject& task, const HProperties& form) {
  for (const HObject* item : ListElements(project.GetObject(kItems))) {
    const HString field = GetItemField(item->GetOID());
    // Each item of the project is written, so a form that omits one replaces its old value too.
    // Item 7 is read from the field "Item7" and stored under 7.
    AsRecord(&task)->SetValueAt(item->GetOID(), form.GetValue(field.View()));
  }
}

}  // namespace HProjectLogic
