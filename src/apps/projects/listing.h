#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "objectdb/model/container_list.h"

class HProject;

// Lists of projects without loading any: a page loads those that it shows. What a list must know of
// each is kept in two records of the store's root, by PID. "Finished" has the finished projects,
// and "Private" the creators of the private ones. The first change of any project makes them for
// all; until then the projects themselves are asked.
namespace projects {

struct ListedState {
  bool is_finished = false;
  // Who has made it, when it is private.
  std::optional<uint32_t> private_creator = {};

  static ListedState Of(HProject& project);
};

// Every change of a project ends with the first, and its deletion with the second.
void NoteListedState(HProject& project);
void ForgetListedState(uint32_t project_id);

enum class Stage { kRunning, kFinished };
// The ids of those in the list that the login user may read, in stored order. None without a list.
std::vector<uint32_t> ListReadableProjects(const HContainerList* list, Stage stage);

}  // namespace projects
