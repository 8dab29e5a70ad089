#pragma once

#include <span>
#include <string_view>

#include "foundation/page_state.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "objectdb/model/object.h"

// Pages reach the applications through command objects: `Command.Mail.Send(ID)` calls the method
// "Send" of the object that is registered as "Mail".
//
// A command object is a table of methods and keeps nothing from one call to the next. A method gets
// exactly the arguments that the page wrote, reads what else it needs from the request, and answers
// a value; with too few arguments it does nothing and answers the empty value. Its changes are
// committed with everything else at the end of the request. What it throws ends the page.
class HCommandBase : public HObject {
 public:
  using Method = HValue (*)(const HArgs& arguments);

  // The table must outlive the object.
  explicit HCommandBase(std::span<const Named<Method>> methods) : methods_(methods) {}

  // The empty value for a name that is not in the table; see HRequest::ReportPageSlip.
  HValue CallMethod(const char* name, const HArgs& arguments) override;

 private:
  std::span<const Named<Method>> methods_;
};

// For the methods of timed jobs: kErrorNotAnAdministrator in a request.
void RequireCommandLine();

// Offers a command object to pages under this name, which must be a literal. It is made when a page
// first asks for it. Each application registers its own at start-up.
void RegisterCommand(std::string_view name, HObject* (*get)());
template <class Command>
void RegisterCommand(std::string_view name) {
  RegisterCommand(name, []() -> HObject* { return &GetPageState<Command>(); });
}

// The command object of that name; null when there is none.
HObject* FindCommand(const char* name);

// The commands that belong to no application: "String", "MobileString", "DateTime", "Util" and
// "Math".
void RegisterCommonCommands();
// Those of the applications.
void RegisterApplicationCommands();
