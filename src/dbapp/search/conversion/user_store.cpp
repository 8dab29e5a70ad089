#include "dbapp/search/conversion/user_store.h"

#include "apps/projects/objects/lists.h"
#include "apps/users/administrators.h"
#include "dbapp/search/conversion/results.h"
#include "foundation/error_codes.h"
#include "foundation/values/properties.h"
#include "objectdb/model/target.h"
#include "server/paths.h"
#include "server/stored.h"
#include "system/data_system.h"

using namespace dbapp;

namespace {

constexpr char kMainStore[] = "Plexon";
constexpr char kConfig[] = "Config";
constexpr char kStartMenus[] = "StartMenus";
constexpr char kBookmark[] = "Bookmark";
constexpr char kLinks[] = "Links";

HString GetOlderAdministratorsPath() {
  return HString::Formatted("%s/dbadmin", GetDataDirectory());
}

void RequireFileStep(bool is_done, int32_t error, const HString& path) {
  if (is_done) return;
  GetCurrentSystem().SetErrorInfo(path);
  throw HServerException(error);
}

// The properties of an object, to outlive its store.
using KeptObject = std::vector<HProperty>;

KeptObject Keep(HTarget* object) {
  KeptObject kept;
  if (!object) return kept;
  for (const auto& property : object->GetProperties()) {
    kept.push_back({property.name, property.value});
  }
  return kept;
}

std::vector<KeptObject> KeepMembers(HObject* owner, const char* list) {
  std::vector<KeptObject> kept;
  for (HTarget* member : ListMembers<HTarget>(owner ? owner->GetObject(list) : nullptr)) {
    kept.push_back(Keep(member));
  }
  return kept;
}

void GiveBack(HObject& object, const KeptObject& kept) {
  for (const auto& [name, value] : kept) object.PutProperty(name, value);
}

void GiveBackMembers(HObject& owner, const char* list, const std::vector<KeptObject>& kept) {
  auto& members = GetOrCreateChild<HContainerList>(owner, list);
  for (const KeptObject& member : kept) GiveBack(AddMember<HTarget>(members), member);
}

// A new named object of the main store, in the place of any that has the name.
HObject& CreateMainObject(const char* name, const char* class_name = HTarget::kClassName) {
  HQXDataSystem& system = GetDBDataSystem();
  HPersist* object = system.CreateObjectInDatabase(class_name, kMainStore);
  if (!object || !system.SetObject(name, object)) throw HServerException(kErrorCannotMakeObject);
  return *object;
}

// An older user with the same id would else find another's mail and notes in his store.
void SetPersonalStoresAside() {
  const HString stores = HString::Formatted("%s/personal", GetDataDirectory());
  if (!IsDirectory(stores)) return;
  RequireFileStep(MoveFileReplace(stores, stores + ".bak"), kErrorCannotMoveFile, stores);
}

void ReplaceMainStoreFile() {
  HQXDataSystem& system = GetDBDataSystem();
  system.CommitAndClose();
  const HString older = GetOlderUserStorePath();
  const HString main = system.MakeDatabasePath(kMainStore);
  for (const HString& path : {older, main}) {
    RequireFileStep(CopyFileUtf8(path, path + ".bak"), kErrorCannotCopyFile, path);
  }
  SetPersonalStoresAside();
  RequireFileStep(MoveFileReplace(older, main), kErrorCannotMoveFile, older);
}

void ConvertPasswordDate(HObject& user) {
  constexpr char kOlderKey[] = "PasswordChangeDate";
  const HValue changed = user.GetProperty(kOlderKey);
  if (changed.IsEmpty()) return;
  user.SetPropertyTimeStamp("_PasswordTimeStamp", changed.GetDateTime().GetTime());
  user.RemoveProperty(kOlderKey);
}

}  // namespace

HString dbapp::GetOlderUserStorePath() {
  return HString::Formatted("%s/dbuser.odbx", GetDataDirectory());
}

void dbapp::MergeOlderUserStore() {
  HQXDataSystem& system = GetDBDataSystem();
  const KeptObject settings = Keep(AsTarget(system.GetObject(kConfig)));
  const std::vector<KeptObject> start_menus = KeepMembers(system.GetObject(kConfig), kStartMenus);
  const std::vector<KeptObject> links = KeepMembers(system.GetObject(kBookmark), kLinks);

  ReplaceMainStoreFile();

  CreateMainObject(kMainStore);
  for (HObject* user : ListMembers<HObject>(system.GetObject("Users"))) ConvertPasswordDate(*user);
  CreateMainObject("FacilityGroups", HContainerList::kClassName);
  CreateMainObject("Facilities", HContainerList::kClassName);
  HObject& config = CreateMainObject(kConfig);
  GiveBack(config, settings);
  GiveBackMembers(config, kStartMenus, start_menus);
  GiveBackMembers(CreateMainObject(kBookmark), kLinks, links);
  CreateMainObject("Projects", HProjectList::kClassName);
  system.RemoveObject("DBUser");
  MarkConvertResult("UserGroup");
}

void dbapp::MoveOlderAdministrators() {
  const HString older = GetOlderAdministratorsPath();
  if (!IsFile(older)) return;
  RequireFileStep(MoveFileReplace(older, HString::Formatted("%s/admin", GetDataDirectory())),
                  kErrorCannotMoveFile, older);
  HQXAdmin administrators;
  HQXAdmin::List& list = administrators.Load();
  list.user = list.guest = false;
  administrators.Save();
  MarkConvertResult("Admin");
}

void dbapp::RemoveOlderUserFiles() {
  GetCurrentSystem().RemoveAfterCommit(GetOlderAdministratorsPath());
  GetCurrentSystem().RemoveAfterCommit(GetOlderUserStorePath());
}
