#include "system/upgrade.h"

#include "foundation/values/vector.h"
#include "objectdb/model/value_list.h"
#include "objectdb/stores/database_manager.h"
#include "server/named_objects.h"
#include "system/data_system.h"
#include "system/system_hooks.h"

namespace {

// Asked for anew after each step, whose commit ends all objects.
HObject& GetConfig() { return *GetOrCreateObject(&GetCurrentSystem(), "Config", kAnyView); }

HVector& GetFinishedSteps() {
  return *AsVector(
      GetOrCreateObject(&GetConfig(), "Upgraded", HInterfaceKind::kVector, HValues::kClassName));
}

}  // namespace

void UpgradeStoredFormats() {
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  system.CloseStores();
  system.SetStoreMode("Plexon", HDatabaseEntry::kWrite);
  const int32_t version = GetConfig().GetProperty("Ver").GetLong();
  const int32_t scheme = GetConfig().GetProperty("SchemeVer").GetLong();
  for (const UpgradeStep& step : GetSystemHooks().upgrade_steps) {
    const bool is_due = version < step.below_version || scheme < step.below_scheme;
    if (!is_due || GetFinishedSteps().Contains(step.name)) continue;
    step.run();
    GetFinishedSteps().Add(step.name);
    system.CommitAndClose();
  }
  if (version < kStoredVersion) GetConfig().SetPropertyLong("Ver", kStoredVersion);
  if (scheme < kStoredScheme) GetConfig().SetPropertyLong("SchemeVer", kStoredScheme);
  system.CommitAndClose();
}
