#include "script/page_file.h"

#include "foundation/error_codes.h"
#include "foundation/files/file.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/named_table.h"
#include "platform/file_system.h"
#include "script/page_error.h"
#include "server/paths.h"
#include "server/server.h"

namespace {

std::string_view GetLastElement(const HString& page) {
  const std::string_view name = page.View();
  return name.substr(name.find_last_of("/\\") + 1);
}

// The name goes into the log, which has one line for each failure.
HString MakePrintable(HString name) {
  char* const bytes = name.GetBuffer();
  for (int32_t i = 0; i < name.GetLength(); ++i) {
    if (IsAsciiControl(bytes[i])) bytes[i] = '?';
  }
  return name;
}

[[noreturn]] void RefusePage(const HString& page) {
  throw PageError(kErrorPageMissing, HString::Formatted("page not found: %s", MakePrintable(page)));
}

}  // namespace

std::string ReadPageFile(const HString& page) {
  if (!page.IsEmpty() && IsSafePathPart(page)) {
    const HServer& server = GetCurrentServer();
    const HString path = server.GetPageDirectory() + page + ".html";
    std::string text;
    if (!platform::ReadWholeFile(ToSystemPath(server.GetUserDirectory() + path), text)) return text;
    const HString& shared = server.GetSharedFileDirectory();
    if (!shared.IsEmpty() && !platform::ReadWholeFile(ToSystemPath(shared + path), text)) {
      return text;
    }
  }
  RefusePage(page);
}

std::string ReadRequestedPage(const HString& page, bool is_error) {
  const std::string_view name = GetLastElement(page);
  if (name.starts_with('_') || (!is_error && IsSameName(name, "er"))) RefusePage(page);
  return ReadPageFile(page);
}
