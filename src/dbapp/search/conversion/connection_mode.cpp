#include "dbapp/search/conversion/connection_mode.h"

#include "dbapp/core/library.h"
#include "dbapp/search/conversion/conversion.h"
#include "foundation/page_state.h"
#include "platform/environment.h"

using namespace dbapp;

namespace {

// "Ver" of the first groupware that has libraries of its own.
constexpr uint32_t kFirstVerWithLibraries = 9000;

HString ToComparablePath(HString path) {
  path.ReplaceChar('\\', '/');
  path.TrimRightChar('/');
  return path;
}

bool IsProgramDirectory(const HString& path) {
  const HString own(platform::ProgramDirectory());
  return ToComparablePath(path).CompareNoCase(ToComparablePath(own)) == 0;
}

ConnectionMode ReadConnectionMode() {
  HTarget& catalogue = GetDBStore();
  const bool is_connected = catalogue.GetProperty(kIsConnectedKey).GetLong() >= 1;
  if (GetConfigVer() >= kFirstVerWithLibraries) {
    return is_connected ? ConnectionMode::kJoinsNewGroupware : ConnectionMode::kBringsUsers;
  }
  if (!is_connected) return ConnectionMode::kMatchesUsers;
  const HString directory = catalogue.GetProperty(kConnectedDirectoryKey).GetString();
  return directory.IsEmpty() || IsProgramDirectory(directory)
             ? ConnectionMode::kSharesUsers
             : ConnectionMode::kJoinsOtherGroupware;
}

}  // namespace

ConnectionMode GetConnectionMode() {
  struct Decision {
    ConnectionMode mode = ReadConnectionMode();
  };
  return GetPageState<Decision>().mode;
}
