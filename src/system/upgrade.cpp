#include "system/upgrade.h"

#include <algorithm>
#include <iterator>

#include "foundation/values/vector.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/value_list.h"
#include "objectdb/stores/database_manager.h"
#include "server/named_objects.h"
#include "server/server.h"
#include "server/thrown.h"
#include "system/data_system.h"
#include "system/system_hooks.h"

namespace {

// Asked for anew after each step, whose commit ends all objects.
HObject& GetConfig() { return *GetOrCreateObject(&GetCurrentSystem(), "Config", kAnyView); }

HVector& GetFinishedSteps() {
  return *AsVector(
      GetOrCreateObject(&GetConfig(), "Upgraded", HInterfaceKind::kVector, HValues::kClassName));
}

struct User {
  uint32_t id;
  HString name;
};

std::vector<User> ListUsers() {
  std::vector<User> users;
  for (HListWalk all(AsCollection(GetCurrentSystem().GetObject("Users")));
       HObject* user = all.Next();) {
    users.emplace_back(user->GetOID(), user->GetProperty("Name").GetString());
  }
  return users;
}

// Commits user by user. The answer tells for whom it has failed.
std::vector<HString> RunForEachUser(const UpgradeStep& step) {
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  std::vector<HString> failures;
  for (const User& user : ListUsers()) {
    const HGeneralSystem::ActingUser acting(system, user.id);
    try {
      step.run();
      system.CommitAndClose();
    } catch (...) {
      system.CloseStores();
      failures.push_back(HString::Formatted("user %lu (%s): error %ld in %s", user.id, user.name,
                                            GetErrorCode(std::current_exception()), step.name));
      GetCurrentServer().LogError(HString::Formatted("not converted: %s", failures.back()));
    }
  }
  return failures;
}

}  // namespace

bool HasStoredFormat() {
  HObject* config = GetCurrentSystem().GetObject("Config");
  return config && config->GetProperty("Ver").GetLong() >= kStoredVersion &&
         config->GetProperty("SchemeVer").GetLong() >= kStoredScheme;
}

std::vector<HString> UpgradeStoredFormats() {
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  system.CloseStores();
  for (const char* store : {"Plexon", "Personal"}) {
    system.SetStoreMode(store, HDatabaseEntry::kWrite);
  }
  system.SetAllStoresMode(HDatabaseEntry::kWrite);
  const int32_t version = GetConfig().GetProperty("Ver").GetLong();
  const int32_t scheme = GetConfig().GetProperty("SchemeVer").GetLong();
  std::vector<HString> failures;
  for (const UpgradeStep& step : GetSystemHooks().upgrade_steps) {
    const bool is_due = version < step.below_version || scheme < step.below_scheme;
    if (!is_due || GetFinishedSteps().Contains(step.name)) continue;
    if (step.for_each_user) {
      std::ranges::move(RunForEachUser(step), std::back_inserter(failures));
    } else {
      step.run();
    }
    GetFinishedSteps().Add(step.name);
    system.CommitAndClose();
  }
  if (version < kStoredVersion) GetConfig().SetPropertyLong("Ver", kStoredVersion);
  if (scheme < kStoredScheme) GetConfig().SetPropertyLong("SchemeVer", kStoredScheme);
  system.CommitAndClose();
  return failures;
}
