#include "mobile/start_up.h"

#include <cstdio>
#include <string_view>
#include <utility>

#include "commands/command.h"
#include "foundation/logs/log.h"
#include "foundation/system_services.h"
#include "mobile/applications.h"
#include "mobile/mobile_server.h"
#include "mobile/outside_links.h"
#include "objectdb/model/class_registry.h"
#include "objectdb/search/page_head.h"
#include "platform/environment.h"
#include "script/script.h"
#include "server/answer.h"
#include "server/request.h"
#include "server/visitor.h"
#include "system/secrets.h"

namespace {

constexpr char kBuildNumber[] = "10841";

// The installation keeps its logs itself; one that is the program's own directory has none while
// it serves phones.
void BindLogs(bool is_request) {
  HString directory;
  GetEnvironment("X_TARVEX_PLEXON_USER_DIR", directory);
  const bool has_directory = !directory.IsEmpty();
  if (has_directory && directory.GetLastChar() != '/') directory += '/';

  const HString main = directory + "plexon.log";
  LogSetFile(kLogMain, has_directory && is_request ? "stderr" : main.GetText());
  const HString debug = directory + "debug.log";
  for (const uint32_t channel : {kLogError, kLogWarning, kLogDebug}) LogSetFile(channel, debug);
  LogEnable(kLogMain, has_directory || !is_request);
}

void RunPage(const HString& page, const HProperties& variables) {
  HScript::Run(page, variables);
  if (IsSessionInAddressOnly(GetCurrentSystem().GetSession()))
    LeadLinksOutside(HAnswer::GetInstance().GetText());
}

}  // namespace

PersistentClassRegisters::PersistentClassRegisters() {
  static bool is_done = false;
  if (std::exchange(is_done, true)) return;
  RegisterObjectDatabaseClasses();
  SetPageRunner({RunPage, HScript::GetErrorText});
  SetPageHeadSeal({SealForLink, OpenFromLink});
  RegisterApplications();
  RegisterCommonCommands();
  RegisterApplicationCommands();
}

int MobileEntryPoint(int argument_count, char** arguments) {
  const bool is_request = platform::GetEnvironment("REQUEST_METHOD").has_value();
  if (!is_request && argument_count > 1 && std::string_view(arguments[1]) == "-v") {
    std::fputs(kBuildNumber, stdout);
    return 0;
  }
  try {
    platform::ChangeDirectory(platform::ProgramDirectory());
  } catch (const std::exception&) {
    // The logs then lie where the program was started.
  }
  BindLogs(is_request);
  static char buffer[65536];
  std::setvbuf(stdout, buffer, _IOFBF, sizeof buffer);
  try {
    const PersistentClassRegisters registers;
    HMobileServer server;
    server.RunMobileServer(argument_count, arguments);
  } catch (...) {
    // Nothing is left to tell it to.
  }
  std::fflush(stdout);
  return 0;
}
