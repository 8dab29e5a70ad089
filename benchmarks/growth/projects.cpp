/*
 * Measures a task's page, the starting of a task, an empty index, a search without a hit and one
 * level of a project's tree. AddProject makes one project and returns the part of a query that
 * names its last task. Prepare spreads the tasks over many projects of equal size, while
 * PrepareLevel puts them all into a single one.
 */
#include <stdexcept>

#include "apps/projects/life_cycle.h"
#include "apps/projects/tree/tasks.h"
#include "apps/projects/unreached/search/collection.h"
#include "growth.h"
#include "server/arguments.h"

using namespace HProjectLogic;

namespace {

// Equal to the smaller count, so that the small installation has one project and the one with
// 100,000 tasks has 500.
constexpr int32_t kTasksPerProject = 200;
constexpr projects::Period kPeriod{{2024, 1, 1}, {2036, 12, 31}};

// Taro makes a project whose tasks are all hanako's. Answers the query for its last task.
std::string AddProject(Installation& site, int32_t tasks) {
  return site.Post("taro", [&] {
    HCGIArgs& form = HCGIArgs::GetInstance();
    AddArguments({{"Name", "Launch"},
                  {"UID", site.GetUserId("taro")},
                  {"Members", site.GetUserId("taro")},
                  {"Members", site.GetUserId("hanako")}});
    const uint32_t project = EntryProjectWithLogo(form, kPeriod, nullptr);
    // Places the tasks directly under the project, which needs its OID and so has to be entered
    // first. They all lie on one level, as PrepareLevel requires.
    AddArguments({{"Pos", GetProject(project).GetOID()}});
    uint32_t task = 0;
    for (int32_t i = 0; i < tasks; ++i)
      task = EntryTask(project, form, kPeriod, projects::Notices::kOff);
    return "&PID=" + std::to_string(project) + "&TID=" + std::to_string(task);
  });
}

std::string AddProjects(Installation& site, int32_t tasks) {
  std::string last;
  // Adds whole projects, so a count that is no multiple of 200 is rounded up.
  for (; tasks > 0; tasks -= kTasksPerProject) last = AddProject(site, kTasksPerProject);
  return last;
}

std::vector<Figure> Prepare(Installation& site, int32_t count) {
  const std::string task = "p=projects/task" + AddProjects(site, count);
  const auto search = [&site] {
    site.Get("taro", [] {
      HProjectCollection& found = GetProjectCollection();
      // Looks in names for a text that neither the project nor its tasks have. Without a hit the
      // search cannot stop early, and a hit would make the figure meaningless, so it throws.
      AsVector(found.GetObject("SearchTask")->GetObject("SearchItems"))->Add("Name");
      found.SetProperty("SearchText", "nowhere");
      found.SetProperty("Rows", 20);
      if (found.GetIterator()->HasNext())
        throw std::runtime_error("the search has found something");
    });
  };
  // No project here has been finished, so the page must show the sentence that there are none.
  Figure index = GetPage(site, "hanako", "an index that shows none", "p=projects/index&Finished=1",
                         "プロジェクトはありません");
  index.is_linear = true;
  return {GetPage(site, "hanako", "a task's page", task, "Launch"),
          PostForm(site, "hanako", "starting it", task + "&Begin=1"),
          index,
          {"a search that finds nothing, within the process", search, true}};
}

std::vector<Figure> PrepareLevel(Installation& site, int32_t count) {
  Figure level = GetPage(site, "hanako", "one level of the tree",
                         "p=projects/view" + AddProject(site, count), "Launch");
  level.is_linear = true;
  return {level};
}

const bool kAdded = AddGrowth({"projects", 200, 100000, Prepare}) &&
                    AddGrowth({"projects-level", 200, 2000, PrepareLevel});

}  // namespace
