#pragma once

#include <cstdint>

#include "apps/projects/store.h"

// Below a project lie themes, which hold themes and tasks, and tasks. The period of each lies
// inside that of its parent. A parent is named by its object id, also when it is the project.
namespace HProjectLogic {

// Directly under that parent; null when there is none.
HObject* FindThemeByName(uint32_t project_id, uint32_t parent_id, const HString& name);
HObject* FindTaskByName(uint32_t project_id, uint32_t parent_id, const HString& name);
// The parent that a path names: the project's name, then those of themes, joined by backslashes.
// White space before a backslash does not count. 0 when there is none.
uint32_t ResolveThemePath(uint32_t project_id, const HString& path);

bool IsWithinPeriod(HObject& node, const projects::Period& period);
// Moves the days of all that lies below the node into its period.
void FitChildPeriods(HObject& node);
// Deletes all that lies below the node, with its files. The node itself is new to nobody any more.
void RemoveSubtree(HProject& project, HObject& node);

}  // namespace HProjectLogic

namespace projects {

// The project or the theme with that id.
HObject* FindBranch(HProject& project, uint32_t id);

// What the forms of themes and tasks share, once it has passed its checks.
struct Plan {
  HString name;
  HString memo;
  HObject& parent;
  Period period;
};
// Reads "Name", "Memo" and the parent's id "Pos". kErrorBlankText for an empty name,
// kErrorObjectMissing for a missing parent, kErrorBadDate for a bad period; kErrorOutsideParent for
// one outside the parent's.
Plan ReadPlan(HProject& project, const HProperties& form, const Period& period);
void ApplyPlan(const Plan& plan, const NodeKind& kind, HObject& node);
// Name, memo and period, with the login user as the creator.
void CopyPlan(HObject& source, HObject& copy);

// Deletes a theme or a task with all that lies below it.
void RemoveNode(HProject& project, const NodeKind& kind, HObject& node);

}  // namespace projects
