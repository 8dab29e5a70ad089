#pragma once

#include <array>
#include <cstdint>
#include <functional>

#include "apps/projects/tree/view.h"

bool IsProjectObject(HObject& object);
bool IsProjectTheme(HObject& object);
bool IsProjectTask(HObject& object);
bool IsProjectDoc(HObject& object);

namespace projects {

// The kinds of things that a search lists, from the top of the tree down.
enum Level : size_t { kProjectLevel, kThemeLevel, kTaskLevel, kDocumentLevel, kLevels };

// Where a thing lies: its object id at its own level, and above that those of its task, its
// innermost theme and its project. 0 where there is none.
using Position = std::array<uint32_t, kLevels>;
Position GetPosition(HObject& node);

// Which things there are to a search, and in which order.
struct Scope {
  // The numbers are those that pages send.
  enum class ProjectStatus : int32_t { kAll = 0, kRunning = 1, kFinished = 2 };

  std::array<bool, kLevels> lists{true, true, true, true};
  // The oldest project first instead of the newest, and the newest child instead of the oldest.
  bool reverse = false;
  // With a user: only his projects, each with his tasks and their documents.
  uint32_t user_id = 0;
  ProjectStatus project_status = ProjectStatus::kAll;
  HProjectLogic::TaskFilter task_status = HProjectLogic::TaskFilter::kAll;
  // Only projects of which the login user is a member.
  bool only_own_projects = false;
  // Only projects that overlap it, if both days are valid.
  Period period{};
};

enum class Direction { kForward, kBackward };
// Answers whether the walk goes on.
using Visitor = std::function<bool(HObject& node, Level level)>;

// Visits all that is in the scope: a project or a theme, then its documents, its tasks with their
// documents, and its themes; or exactly the other way round. With a position it begins there, and
// visits nothing when that is gone. What the walk has loaded is unloaded behind it.
void WalkProjects(const Scope& scope, Direction direction, const Position& start,
                  const Visitor& visit);

}  // namespace projects
