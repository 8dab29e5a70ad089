#include "dbapp/search/conversion/conversion.h"

#include <algorithm>

#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/search/conversion/connection_mode.h"
#include "dbapp/search/conversion/converter_chain.h"
#include "dbapp/search/conversion/personal_data.h"
#include "dbapp/search/conversion/results.h"
#include "foundation/error_codes.h"
#include "objectdb/stores/sqlite_database.h"
#include "server/paths.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/upgrade.h"

using namespace dbapp;

namespace {

// Asking the system for the catalogue would make one.
HTarget* FindCatalogue() {
  const bool exists = HSQLiteDatabase::Exists(GetCurrentSystem().MakeDatabasePath("DB"));
  return exists ? &GetDBStore() : nullptr;
}

HObject& GetConfig() { return Require(GetCurrentSystem().GetObject("Config")); }

// A store that does not open tells nothing about its age.
bool LacksVersion(const HObject* entry) {
  try {
    return ReadLibraryVersion(entry->GetOID()).IsEmpty();
  } catch (const HServerException& failure) {
    if (failure.GetCode() == kErrorBusy) throw;
    return false;
  }
}

bool HasStoreWithoutVersion(HObject* entries) {
  return std::ranges::any_of(ListMembers<HObject>(entries), LacksVersion);
}

// In the other two modes nothing tells which of the groupware's users an older profile belongs to.
bool KnowsOlderUsers() {
  const ConnectionMode mode = GetConnectionMode();
  return mode != ConnectionMode::kJoinsNewGroupware && mode != ConnectionMode::kJoinsOtherGroupware;
}

}  // namespace

bool NeedsConversion() {
  HTarget* catalogue = FindCatalogue();
  if (!catalogue) return false;
  if (!catalogue->GetProperty(kVersionKey).IsEmpty()) return GetStoreVersion() < kGroupwareVersion;
  return HasStoreWithoutVersion(catalogue->GetObject(kLibrariesKey)) ||
         HasStoreWithoutVersion(catalogue->GetObject(kTemplatesKey));
}

uint32_t GetConfigVer() {
  HObject* config = GetCurrentSystem().GetObject("Config");
  return config ? config->GetProperty("Ver").GetDWord() : 0;
}

double GetStoreVersion() {
  HTarget* catalogue = FindCatalogue();
  return catalogue ? catalogue->GetProperty(kVersionKey).GetDouble() : 0;
}

HString GetConvertDirectory() { return HString::Formatted("%s/convert", GetDataDirectory()); }

int32_t RunConversion() {
  if (!NeedsConversion()) return 1;
  if (!CreateDirectoryPath(GetConvertDirectory(), false))
    throw HQXException(kErrorCannotCreateFolder);
  ReopenStoresForWriting();
  ForgetConvertResults();
  const bool has_personal_data = KnowsOlderUsers();

  GetFinalConverter().ConvertAll();
  // Below that scheme the upgrade of the stored formats will do it.
  if (GetConfig().GetProperty("SchemeVer").GetLong() >= kSchemeOfFileLists)
    UpgradeAllLibraryFiles();
  // With a broken catalogue the users may not be the ones whom the profiles belong to.
  if (has_personal_data && !IsCatalogueBroken()) ConvertPersonalData();

  GetConfig().SetPropertyDWord("UnconfirmedConvertResult", 1);
  GetDBDataSystem().CommitAndClose();
  RemoveDirectory(GetConvertDirectory(), true);
  return 1;
}
