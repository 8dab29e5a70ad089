#include "apps/todos/todos.h"

#include "apps/todos/finished_list.h"
#include "apps/todos/open_list.h"
#include "apps/todos/todo.h"
#include "objectdb/model/class_registry.h"

void RegisterToDos() { RegisterClasses<HToDoItem, HToDoRelation, HToDoHistoryRelation>(); }
