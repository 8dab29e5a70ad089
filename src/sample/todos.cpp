/*
 * Fills the to-do lists of three sample accounts from a fixed table. One account's categories are
 * set first, at an earlier day than the entries. Then each table row becomes an entry filed under
 * its owner, and a row with a finishing day is marked finished in the same step.
 */
#include <optional>

#include "apps/todos/categories.h"
#include "apps/todos/todo.h"
#include "sample/sample.h"

namespace sample {

namespace {

struct Task {
  const char* owner;
  const char* name;
  const char* category;
  int32_t priority;
  // Both in days from today.
  std::optional<int32_t> due{};
  std::optional<int32_t> finished{};
  const char* memo = "";
};

constexpr Task kTasks[] = {
    {"taro", "先月分の交通費を精算する", "社内", 2, -2},
    {"taro", "みなと商事に見積書を送る", "顧客", 3, 0, {}, "保守費用は別紙にする。"},
    {"taro", "展示会の案内を発送する", "顧客", 2, 3},
    {"taro", "週報を書く", "社内", 1, 4},
    {"taro", "名刺を発注する", "", 1},
    {"taro", "新製品の資料を読む", "勉強", 2},
    {"taro", "契約書の控えを総務に渡す", "社内", 2, -4, -5},
    {"taro", "デモ機を予約する", "顧客", 3, -1, -1},
    {"hanako", "健康診断の日程を案内する", "", 3, 2},
    {"hanako", "コピー用紙を補充する", "", 1, {}, -1},
    {"jiro", "来期の目標をまとめる", "", 3, 10},
};

// Keeps an absent category or memo as an empty HString instead of passing the empty text through
// Secret.
HString SecretUnlessEmpty(const Company& company, std::string_view text) {
  return text.empty() ? HString() : company.Secret(text);
}

}  // namespace

void AddToDos(const Company& company) {
  company.Act("taro", {-10}, [&] {
    ToDoSetUserCategories(company.Secret("顧客") + "\n" + company.Secret("社内") + "\n" +
                          company.Secret("勉強"));
  });
  for (const Task& task : kTasks) {
    company.Act(task.owner, {-7}, [&] {
      const uint32_t id = ToDoEntry({.name = company.Secret(task.name),
                                     .category = SecretUnlessEmpty(company, task.category),
                                     .limit = task.due ? company.Day(*task.due) : HDate(),
                                     .priority = task.priority,
                                     .memo = SecretUnlessEmpty(company, task.memo)});
      // Leaves only the lambda for this task; the loop goes on. The finishing day is passed
      // explicitly, so a task filed at day -7 can be finished at day -1.
      if (!task.finished) return;
      ToDoItemSetFinishOn(ToDoGetItem(id), ToDoState::kFinished, company.Day(*task.finished));
    });
  }
}

}  // namespace sample
