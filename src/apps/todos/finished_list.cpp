/*
 * Adds the shared filter to the paged walk over finished to-dos.
 */
#include "apps/todos/finished_list.h"

#include "apps/todos/todo.h"

void HToDoHistoryCollection::SetProperty(const char* name, const HValue& value) {
  if (filter_.Set(name, value)) {
    // The current page was chosen under the former conditions.
    DropPage();
  } else {
    HBTreeCollection::SetProperty(name, value);
  }
}

bool HToDoHistoryCollection::Accepts(HObject* item) {
  const HDate finished = item->GetProperty(HToDoItem::kEndDate).GetDate();
  // AcceptsDay refuses invalid dates once days are set, so a to-do without a finishing day must go
  // around it.
  return filter_.AcceptsCategoryAndPriority(*item) &&
         (!finished.IsValid() || filter_.AcceptsDay(finished)) && HBTreeCollection::Accepts(item);
}
