#pragma once

#include "commands/command.h"

// "ToDo" on pages. Its methods take no arguments, but read the request:
//
//   Entry            "Name", "Category", "Memo", "Priority", and "LimitDate" unless "NoLimit" is
//                    set (kErrorBadDate for a day that does not exist); the origin
//                    "FromApp", "EID", "MID", "DBID". Answers the new to-do's id
//   Modify           the same without the origin, for "ID"; it is open again without "Finished"
//   Finish, Delete   every "ID"
//   CancelFinished   "ID"
//   SetUserCategory  "Category", a name on each line
class HToDoCommand : public HCommandBase {
 public:
  HToDoCommand();
};
