/*
 * Decides which nodes of a tree a page shows, and keeps how the login user views a project.
 * FilterTree goes depth first, since whether a theme is shown depends on what is shown below it,
 * and it leaves its marks as properties on the nodes for the page to read. The view settings and
 * the folder states live in the user's personal record of the project: one flag there gives the
 * state of all folders, and a "Folder" record below it holds the exceptions.
 */
#include "apps/projects/tree/view.h"

#include "foundation/values/flag.h"
#include "server/named_objects.h"
#include "server/stored.h"
#include "server/system.h"

using namespace projects;
using namespace HProjectLogic;

namespace {

constexpr char kEnable[] = "Enable";
constexpr char kNext[] = "Next";
constexpr char kAllClosed[] = "Close";

// User 0 stands for everybody; any other must be among the task's members.
bool FilterTask(HObject& task, uint32_t user_id, TaskFilter filter) {
  const bool is_shown =
      PassesFilter(task, filter) &&
      (user_id == 0 || FindByProperty(FindRelation(task, kMembers), kUserId, user_id));
  task.SetProperty(kEnable, TrueOrEmpty(is_shown));
  return is_shown;
}

// Decides for a node with nothing shown below it. If its last day was yesterday, it is over and
// passes kAll and kFinished but not kUnfinished; if the last day is today, it is not over and
// passes kAll and kUnfinished. It never counts as late or as belonging to a user.
bool IsShownWhenEmpty(HObject& node, uint32_t user_id, TaskFilter filter) {
  if (user_id != 0 || filter == TaskFilter::kLate) return false;
  const bool is_over = GetPeriod(node).last < GetCurrentSystem().GetRequestDate();
  return filter != (is_over ? TaskFilter::kUnfinished : TaskFilter::kFinished);
}

HRecord& GetFolderStates(uint32_t project_id) {
  return GetOrCreateChild<HRecord>(GetPersonalProjectRecord(project_id), "Folder");
}

}  // namespace

// Late goes by the stored status, finished and unfinished by whether there is a finish date. The
// default takes kAll and any number that a page sends beyond the known ones.
bool projects::PassesFilter(HObject& task, TaskFilter filter) {
  switch (filter) {
    case TaskFilter::kLate:
      return GetText(task, HProjectTask::kStatus) == HProjectTask::kStatusLate;
    case TaskFilter::kUnfinished:
      return !HasValue(task, kFinish);
    case TaskFilter::kFinished:
      return HasValue(task, kFinish);
    default:
      return true;
  }
}

namespace HProjectLogic {

bool FilterTree(HObject& node, uint32_t user_id, TaskFilter filter) {
  std::vector<HObject*> shown;
  for (HObject* task : ListRelated(node, kTasks)) {
    if (FilterTask(*task, user_id, filter)) shown.push_back(task);
  }
  for (HObject* theme : ListRelated(node, kThemes)) {
    if (FilterTree(*theme, user_id, filter)) shown.push_back(theme);
  }
  // Has to wait until both lists are through, since only then is the last shown child known. Tasks
  // come before themes: with two tasks and one theme shown, both tasks get the mark and the theme
  // does not.
  for (HObject* child : shown) child->SetProperty(kNext, TrueOrEmpty(child != shown.back()));

  node.SetProperty("Child", TrueOrEmpty(!shown.empty()));
  if (shown.empty() && IsShownWhenEmpty(node, user_id, filter)) return true;
  node.SetProperty(kEnable, TrueOrEmpty(!shown.empty()));
  return !shown.empty();
}

bool FilterProjectTree(uint32_t project_id, uint32_t user_id, TaskFilter filter) {
  return FilterTree(GetProject(project_id), user_id, filter);
}

std::optional<HString> GetPathText(HObject& node, PathStart start) {
  HProject* project = GetOwnerProject(node);
  if (!project) return std::nullopt;
  const HString below = project == &node ? HString() : GetText(node, "PathWay");
  // Answered before the project's id is looked at, so a path below the project needs no PID. For
  // the project itself it is empty.
  if (start == PathStart::kBelowProject) return below;
  if (project->GetProperty(kProjectId).GetType() != HValue::kLong) return std::nullopt;
  const HString name = GetText(*project, kName);
  return project == &node ? name : name + " > " + below;
}

// A number of -1 or an invalid date leaves the stored value alone, while 0 is stored like any
// other number.
void SetViewSettings(uint32_t project_id, const ViewSettings& settings) {
  HObject& record = GetPersonalProjectRecord(project_id);
  const std::pair<const char*, int32_t> numbers[] = {{"View", settings.view}, {"Tab", settings.tab},
                                                     {"AD", settings.ad},     {"AT", settings.at},
                                                     {"AM", settings.am},     {"CV", settings.cv}};
  for (const auto& [key, number] : numbers) {
    if (number != ViewSettings::kUnchanged) record.SetPropertyLong(key, number);
  }
  if (settings.date.IsValid()) record.SetPropertyDate("vDate", settings.date);
}

// Without the flag folders count as open. The exceptions must go too, or folders closed one by one
// would stay closed.
void OpenAllFolders(uint32_t project_id) {
  GetPersonalProjectRecord(project_id).RemoveProperty(kAllClosed);
  GetFolderStates(project_id).RemoveAllValues();
}

void CloseAllFolders(uint32_t project_id) {
  GetPersonalProjectRecord(project_id).SetPropertyLong(kAllClosed, 1);
  GetFolderStates(project_id).RemoveAllValues();
}

// Stores 1 even where all folders are open already, as CloseFolder stores 0, so the entry holds
// whichever way the flag stands.
void OpenFolder(uint32_t project_id, uint32_t node_id) {
  GetFolderStates(project_id).SetValueAt(node_id, 1);
}

void CloseFolder(uint32_t project_id, uint32_t node_id) {
  GetFolderStates(project_id).SetValueAt(node_id, 0);
}

}  // namespace HProjectLogic
