#pragma once

#include <cstdint>
#include <optional>

#include "apps/projects/store.h"

// For pages that draw the whole tree.
namespace HProjectLogic {

// The numbers are those that pages send.
enum class TaskFilter : int32_t { kAll = 0, kLate = 1, kUnfinished = 2, kFinished = 3 };

// Sets the marks "Enable" (it is shown), "Child" (so is something below it) and "Next" (so is a
// later sibling) on the node and all below it, and answers whether it is shown. With a user, only
// his tasks are. A theme without shown tasks counts as finished once its last day is past.
bool FilterTree(HObject& node, uint32_t user_id, TaskFilter filter);
bool FilterProjectTree(uint32_t project_id, uint32_t user_id, TaskFilter filter);

// The names down to the node, joined by " > ". Nothing when the project's name is wanted and it has
// no PID.
std::optional<HString> GetPathText(HObject& node, projects::PathStart start);

// How the login user views a project. The pages give the numbers their meaning.
struct ViewSettings {
  static constexpr int32_t kUnchanged = -1;

  int32_t view = kUnchanged;
  HDate date{};
  int32_t tab = kUnchanged;
  int32_t ad = kUnchanged;
  int32_t at = kUnchanged;
  int32_t am = kUnchanged;
  int32_t cv = kUnchanged;
};
void SetViewSettings(uint32_t project_id, const ViewSettings& settings);

// Which branches he has unfolded: one state for all, and his exceptions to it.
void OpenAllFolders(uint32_t project_id);
void CloseAllFolders(uint32_t project_id);
void OpenFolder(uint32_t project_id, uint32_t node_id);
void CloseFolder(uint32_t project_id, uint32_t node_id);

}  // namespace HProjectLogic

namespace projects {

bool PassesFilter(HObject& task, HProjectLogic::TaskFilter filter);

}  // namespace projects
