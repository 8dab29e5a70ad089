#include "apps/todos/todos.h"

#include "apps/todos/finished_list.h"
#include "apps/todos/open_list.h"
#include "apps/todos/todo.h"
#include "objectdb/model/class_registry.h"
#include "system/system_hooks.h"
#include "system/upgrade.h"

void RegisterToDos() {
  RegisterClasses<HToDoItem, HToDoRelation, HToDoHistoryRelation>();
  GetSystemHooks().upgrade_steps.push_back({.name = "ToDoHistory",
                                            .below_scheme = kSchemeOfStepMembers,
                                            .run = ToDoConvertHistory,
                                            .for_each_user = true});
}
