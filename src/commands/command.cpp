/*
 * Maps the names that pages write to command objects and calls their methods. One process-wide
 * table holds a getter for each command, so FindCommand creates nothing until a page asks.
 * CallMethod then looks the method up in the table that the command gave its base class.
 */
#include "commands/command.h"

#include <vector>

#include "commands/date_time_command.h"
#include "commands/mobile_string_command.h"
#include "commands/util_command.h"
#include "foundation/exception.h"
#include "script/math_command.h"
#include "script/string_command.h"
#include "server/request.h"

namespace {

// A static inside the function is built on first use, so a registration finds the table ready
// however early it runs.
std::vector<Named<HObject* (*)()>>& GetCommands() {
  static std::vector<Named<HObject* (*)()>> commands;
  return commands;
}

}  // namespace

HValue HCommandBase::CallMethod(const char* name, const HArgs& arguments) {
  const Method* method = FindNamed(methods_, name);
  if (method) return (*method)(arguments);
  GetCurrentRequest().ReportPageSlip(HString("no command has the method ") + name);
  return HValue();
}

void RequireCommandLine() {
  constexpr int32_t kErrorNotOnPhones = 10104;
  if (!GetCurrentRequest().IsCommandLine()) throw HServerException(kErrorNotOnPhones);
}

void RegisterCommand(std::string_view name, HObject* (*get)()) {
  GetCommands().push_back({name, get});
}

HObject* FindCommand(const char* name) {
  const auto* get = FindNamed(GetCommands(), name);
  return get ? (*get)() : nullptr;
}

void RegisterCommonCommands() {
  RegisterCommand<HStringCommand>("String");
  RegisterCommand<HMobileStringCommand>("MobileString");
  RegisterCommand<HDateTimeCommand>("DateTime");
  RegisterCommand<HUtilCommand>("Util");
  RegisterCommand<HMathCommand>("Math");
}
