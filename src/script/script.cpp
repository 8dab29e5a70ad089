#include "script/script.h"

#include "foundation/logs/log.h"
#include "script/page_error.h"
#include "script/page_file.h"
#include "script/page_names.h"
#include "script/page_run.h"
#include "server/server.h"

namespace {

// What code may still ask for when the page has ended.
struct LastRun {
  PageNames names;
  HString failure;
};

LastRun& GetLastRun() {
  static LastRun run;
  return run;
}

}  // namespace

void HScript::Run(const HString& page, const HProperties& variables) {
  LastRun& last = GetLastRun();
  last.names.Begin(variables);
  last.failure.Release();
  // The log names the page of the request; the error page is none.
  const bool is_error = variables.Find("ErrorCode");
  try {
    std::string text = ReadRequestedPage(page, is_error);
    if (!is_error) LogSetPageFound(true);
    PageRun(last.names, last.failure).Run(page, std::move(text));
  } catch (const PageError& error) {
    if (last.failure.IsEmpty()) last.failure = error.GetReason();
    throw;
  }
}

HValue HScript::GetValue(const char* name) {
  return name ? GetLastRun().names.GetValue(name) : HValue();
}

HString HScript::GetErrorText() { return GetLastRun().failure; }

void RegisterScriptEngine() { SetPageRunner({HScript::Run, HScript::GetErrorText}); }
