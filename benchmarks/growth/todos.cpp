#include "apps/todos/todo.h"
#include "growth.h"

namespace {

// Taro has so many open to-dos, and hanako has finished as many.
std::vector<Figure> Prepare(Installation& site, int32_t count) {
  for (const ToDoState state : {ToDoState::kOpen, ToDoState::kFinished}) {
    site.Post(state == ToDoState::kOpen ? "taro" : "hanako", [&] {
      for (int32_t i = 0; i < count; ++i) {
        ToDoEntry({.name = "task", .limit = HDate(2030, 1 + i % 12, 1), .priority = i % 3}, state);
      }
    });
  }
  std::vector<Figure> figures{
      GetPage(site, "hanako", "finished to-dos", "p=todos/finished", "task"),
      GetPage(site, "taro", "open to-dos", "p=todos/list", "task")};
  figures.back().is_linear = true;
  return figures;
}

const bool kAdded = AddGrowth({"todos", 200, 20000, Prepare});

}  // namespace
