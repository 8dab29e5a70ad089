#include "system/modules.h"

#include "foundation/files/file.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "server/paths.h"

namespace {

constexpr const char* kModules[] = {
    "Basic",    "WorkFlow", "Report", "Project",  "Library", "Schedule", "Where",
    "MyFolder", "Mail",     "ToDo",   "Bulletin", "Address", "UserList",
};

bool (*module_filter)(const char* name) = nullptr;

}  // namespace

void HQXModules::SetFilter(bool (*filter)(const char* name)) { module_filter = filter; }

bool HQXModules::IsModuleAvailable(const char* name) {
  for (const char* module : kModules) {
    if (!name || !IsSameName(module, name)) continue;
    const HString marker = HString::Formatted("%sxn5/module/%s", GetUserDirectory(), module);
    return IsFile(marker) && (!module_filter || module_filter(module));
  }
  return false;
}

HValue HQXModules::GetProperty(const char* name) { return TrueOrEmpty(IsModuleAvailable(name)); }
