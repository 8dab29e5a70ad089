#include "commands/todo_command.h"

#include "apps/todos/categories.h"
#include "apps/todos/todo.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/sent_arguments.h"

namespace {

HDate ReadLimit() {
  if (GetSent("NoLimit").GetLong() != 0) return HDate();
  const HDate limit = HScript::GetValue("LimitDate").GetDate();
  if (!limit.IsValid()) throw HServerException(kErrorBadDate);
  return limit;
}

ToDoFields ReadFields() {
  return {.name = GetSent("Name").GetString(),
          .category = GetSent("Category").GetString(),
          .limit = ReadLimit(),
          .priority = GetSent("Priority").GetLong(),
          .memo = GetSent("Memo").GetString()};
}

HValue Entry(const HArgs&) {
  return ToDoEntry(ReadFields(), ToDoState::kOpen,
                   ToDoOrigin{.application = GetSent("FromApp").GetString(),
                              .event_id = GetSent("EID").GetDWord(),
                              .message_id = GetSent("MID").GetDWord(),
                              .store_id = GetSent("DBID").GetDWord()});
}

HValue Modify(const HArgs&) {
  ToDoModify(GetSent("ID").GetDWord(), ReadFields(),
             GetSent("Finished").GetLong() != 0 ? ToDoState::kFinished : ToDoState::kOpen);
  return HValue();
}

HValue Finish(const HArgs&) {
  ToDoSetFinishList(GetSentIds("ID"), ToDoState::kFinished);
  return HValue();
}

HValue CancelFinished(const HArgs&) {
  ToDoSetFinish(GetSent("ID").GetDWord(), ToDoState::kOpen);
  return HValue();
}

HValue Delete(const HArgs&) {
  ToDoDeleteList(GetSentIds("ID"));
  return HValue();
}

HValue SetUserCategory(const HArgs&) {
  ToDoSetUserCategories(GetSent("Category").GetString());
  return HValue();
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"Entry", Entry},   {"Modify", Modify},
    {"Finish", Finish}, {"CancelFinished", CancelFinished},
    {"Delete", Delete}, {"SetUserCategory", SetUserCategory},
};

}  // namespace

HToDoCommand::HToDoCommand() : HCommandBase(kMethods) {}
