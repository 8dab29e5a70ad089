/*
 * Keeps the category names of a user as a list of values below the root of his to-dos. Writing
 * creates the list when needed; reading does not, and copies the names out.
 */
#include "apps/todos/categories.h"

#include "apps/todos/todo.h"
#include "foundation/text/text_functions.h"
#include "objectdb/model/value_list.h"
#include "server/named_objects.h"
#include "server/system.h"

namespace {

constexpr char kCategories[] = "Categories";

}  // namespace

void ToDoSetUserCategories(const HString& text) {
  HObject* names =
      GetOrCreateObject(&ToDoGetRoot(), kCategories, HInterfaceKind::kVector, HValues::kClassName);
  SetListFromLines(*AsVector(names), text);
}

std::vector<HString> todos::ListCategories() {
  const HVector* stored =
      IsCurrentUserLoggedIn() ? AsVector(ToDoGetRoot().GetObject(kCategories)) : nullptr;
  std::vector<HString> names;
  for (int32_t i = 0; stored && i < stored->GetCount(); ++i) {
    names.push_back(stored->GetAt(i).GetString());
  }
  return names;
}
