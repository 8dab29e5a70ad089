#include "dbapp/schema/catalogue/log_settings.h"

#include "dbapp/schema/library.h"
#include "dbapp/schema/stored.h"

namespace {

constexpr char kLog[] = "Log";

}  // namespace

HDBLibraryLogConf* GetLibraryLogConfOf(HTarget& root) {
  return dbapp::FindChild<HDBLibraryLogConf>(root, kLog);
}

HDBLibraryLogConf& GetOrCreateLibraryLogConfOf(HTarget& root) {
  return dbapp::GetOrCreateChild<HDBLibraryLogConf>(root, kLog);
}

HDBLibraryLogConf* GetLibraryLogConf(uint32_t library) {
  return GetLibraryLogConfOf(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBLibraryLogConf& GetOrCreateLibraryLogConf(uint32_t library) {
  return GetOrCreateLibraryLogConfOf(GetLibraryRoot(library));
}
