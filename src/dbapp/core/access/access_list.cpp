#include "dbapp/core/access/access_list.h"

#include <algorithm>

#include "apps/users/membership.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "server/server.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

namespace {

constexpr char kCreateAccess[] = "AccessCreate";
constexpr char kAdvancedAccess[] = "AdvancedAccess";
constexpr char kAllAccess[] = "AllAccess";
constexpr char kSettings[] = "System";

bool HasMembers(HObject* list) {
  HCollection* members = AsCollection(list);
  return members && !members->IsEmpty();
}

HDBAdvancedAccess& ReplaceOlderAdvancedAccess(HTarget& root, HDBAccess& older) {
  std::vector<Named<int32_t>> subjects;
  std::vector<uint32_t> ids;
  if (older.IsValid()) {
    for (const char* subject : {older.kAll, older.kUser, older.kGuest}) {
      subjects.push_back({subject, HasFlag(older, subject) ? HDBRights::kFirstAdvanced : 0});
    }
    ids = ListIds(older.GetObject("IDs"));
    std::erase_if(
        ids, [&](uint32_t id) { return !IsUserOrGroup(id) || older.GetValueAt(id).IsEmpty(); });
  }
  root.RemoveObject(kAdvancedAccess);
  auto& list = GetOrCreateChild<HDBAdvancedAccess>(root, kAdvancedAccess);
  for (const auto& [subject, rights] : subjects) list.SetProperty(subject.data(), rights);
  for (const uint32_t id : ids) list.SetValueAt(id, HDBRights::kFirstAdvanced);
  return list;
}

}  // namespace

HView HDBAccessIDs::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kVector) return static_cast<HVector*>(this);
  return HObject::GetInterface(kind);
}

int32_t HDBAccessIDs::GetCount() const { return list_.GetValueCount(); }

HValue HDBAccessIDs::GetAt(int32_t index) const {
  if (index < 0 || index >= GetCount()) return HValue();
  return list_.GetValues()[static_cast<size_t>(index)].index;
}

HValue HDBBaseAccess::GetProperty(const char* name) {
  static constexpr Named<HValue (*)(HDBBaseAccess&)> kProperties[] = {
      {"IsValid", [](HDBBaseAccess& list) { return TrueOrEmpty(list.IsValid()); }},
      {"IsUserValid", [](HDBBaseAccess& list) { return TrueOrEmpty(list.IsCurrent()); }},
      {"Count", [](HDBBaseAccess& list) { return HValue(list.GetValueCount()); }},
  };
  if (const auto* get = FindNamed(kProperties, name)) return (*get)(*this);
  return HRecord::GetProperty(name);
}

HValue HDBBaseAccess::GetDenialOrProperty(std::span<const Named<int32_t>> denials,
                                          const char* name) {
  if (const int32_t* rights = FindNamed(denials, name)) return TrueOrEmpty(IsDenied(*rights));
  return HDBBaseAccess::GetProperty(name);
}

HObject* HDBBaseAccess::GetObject(const char* name) {
  return name && IsSameName(name, "IDs") ? &ids_ : HRecord::GetObject(name);
}

// Every change of a list ends with its stamp, and so comes through here.
void HDBBaseAccess::PutProperty(const char* name, const HValue& value) {
  HRecord::PutProperty(name, value);
  Forget();
}

void HDBBaseAccess::RemoveProperty(const char* name) {
  HRecord::RemoveProperty(name);
  Forget();
}

HValue HDBBaseAccess::GetValueAt(uint32_t id) {
  return IsCurrent() ? HRecord::GetValueAt(id) : HValue();
}

void HDBBaseAccess::RemoveAllValues() {
  HRecord::RemoveAllValues();
  Forget();
}

bool HDBBaseAccess::IsDenied(int32_t rights, uint32_t user) {
  if (Grants(kAll, rights)) return false;
  if (user != 0) return !Grants(kUser, rights) && !IsUserGranted(rights, user);
  if (GetCurrentServer().IsCommandLine()) return false;
  if (!IsCurrentUserLoggedIn()) return !Grants(kGuest, rights);
  return !Grants(kUser, rights) && !IsLoginUserGranted(rights);
}

bool HDBBaseAccess::IsUserGranted(int32_t rights, uint32_t user) {
  return GrantsToUserOrGroup(rights, FindUser(user));
}

bool HDBBaseAccess::IsLoginUserGranted(int32_t rights) {
  return GrantsToUserOrGroup(rights, GetCurrentLoginUser());
}

bool HDBBaseAccess::GrantsToUserOrGroup(int32_t rights, HTarget* user) {
  if (!user || IsEmpty()) return false;
  const auto is_granted = [&](HObject* subject) {
    return (GetValueAt(subject->GetOID()).GetLong() & rights) == rights;
  };
  return is_granted(user) ||
         std::ranges::any_of(ListMembers<HObject>(user->GetRelation("Groups")), is_granted);
}

bool HDBBaseAccess::IsCurrent() {
  if (!is_current_) is_current_ = IsNewerThanConnectTime(this);
  return *is_current_;
}

bool HDBBaseAccess::IsValid() {
  if (!is_valid_) is_valid_ = GrantsAnything();
  return *is_valid_;
}

bool HDBBaseAccess::GrantsAnything() {
  if (GetRights(kAll) != 0 || GetRights(kGuest) != 0) return true;
  HSystem& system = GetCurrentSystem();
  if (!HasMembers(system.GetObject("Users")) || !AsCollection(system.GetObject("Groups"))) {
    return false;
  }
  return GetRights(kUser) != 0 || (IsCurrent() && (HasCreatorRights() || NamesSomebody()));
}

bool HDBBaseAccess::NamesSomebody() {
  return std::ranges::any_of(GetValues(), [](const HValueItem& entry) {
    if (FindUser(entry.index)) return true;
    HTarget* group = users::FindGroup(entry.index);
    return group && HasMembers(group->GetRelation("Users"));
  });
}

void HDBBaseAccess::ResetTo(int32_t rights) {
  RemoveAllValues();
  for (const char* subject : {kUser, kGuest, kCreator}) RemoveProperty(subject);
  SetProperty(kAll, rights != 0 ? HValue(rights) : HValue());
}

HValue HDBAccess::GetProperty(const char* name) {
  static constexpr Named<int32_t> kDenials[] = {
      {"Deny", HDBRights::kFull},         {"DenyFull", HDBRights::kFull},
      {"DenyRead", HDBRights::kRead},     {"DenyWrite", HDBRights::kWrite},
      {"DenyCreate", HDBRights::kCreate}, {"DenyDelete", HDBRights::kDelete},
  };
  static constexpr Named<bool (*)(HDBAccess&)> kQuestions[] = {
      {"LoginDeny", [](HDBAccess& list) { return !list.IsLoginUserGranted(HDBRights::kFull); }},
      {"DenyCreatorRead", [](HDBAccess& list) { return !list.IsCreatorGranted(HDBRights::kRead); }},
      {"DenyCreatorWrite",
       [](HDBAccess& list) { return !list.IsCreatorGranted(HDBRights::kWrite); }},
      {"DenyCreatorDelete",
       [](HDBAccess& list) { return !list.IsCreatorGranted(HDBRights::kDelete); }},
      {"IsCreatorValid", [](HDBAccess& list) { return list.HasCreatorRights() && list.IsValid(); }},
  };
  if (const auto* ask = FindNamed(kQuestions, name)) return TrueOrEmpty((*ask)(*this));
  return GetDenialOrProperty(kDenials, name);
}

HValue HDBCreateAccess::GetProperty(const char* name) {
  static constexpr Named<int32_t> kDenials[] = {
      {"DenyCreateFolder", HDBRights::kCreateFolders},
      {"DenyCreateLibrary", HDBRights::kCreateLibraries},
  };
  return GetDenialOrProperty(kDenials, name);
}

HValue HDBAdvancedAccess::GetProperty(const char* name) {
  static constexpr Named<int32_t> kDenials[] = {
      {"DenyCSVExport", HDBRights::kExportCsv},
      {"DenyReplace", HDBRights::kReplace},
      {"DenyDeleteAll", HDBRights::kDeleteAll},
      {"DenyReLookup", HDBRights::kReLookup},
      {"DenyXMLExport", HDBRights::kExportXml},
      {"DenyRecordCopy", HDBRights::kCopyRecords},
      {"DenyDownloadAttach", HDBRights::kDownloadAttachments},
  };
  return GetDenialOrProperty(kDenials, name);
}

HDBAccess* HDBAllAccess::GetQueryAccess() { return GetAccessChild(*this, kQuery); }
HDBAccess* HDBAllAccess::GetViewAccess() { return GetAccessChild(*this, kView); }
HDBAccess* HDBAllAccess::GetFieldLayoutAccess() { return GetAccessChild(*this, kFieldLayout); }
HDBAccess& HDBAllAccess::GetOrCreateQueryAccess() { return GetOrCreateAccessChild(*this, kQuery); }
HDBAccess& HDBAllAccess::GetOrCreateViewAccess() { return GetOrCreateAccessChild(*this, kView); }
HDBAccess& HDBAllAccess::GetOrCreateFieldLayoutAccess() {
  return GetOrCreateAccessChild(*this, kFieldLayout);
}

HDBAccess* GetAccessChild(HObject& owner, const char* name) {
  return FindChild<HDBAccess>(owner, name);
}

HDBAccess& GetOrCreateAccessChild(HObject& owner, const char* name) {
  return GetOrCreateChild<HDBAccess>(owner, name);
}

HDBAccess* GetDBAccess(HObject& owner) { return GetAccessChild(owner, HDBAccess::kKey); }

HDBAccess& GetOrCreateDBAccess(HObject& owner) {
  return GetOrCreateAccessChild(owner, HDBAccess::kKey);
}

HDBAccess& GetOrCreateFieldAccess(HTarget& root, uint32_t field) {
  return GetOrCreateDBAccess(GetField(root, field));
}

HDBCreateAccess* GetCreateAccess(HObject& settings) {
  return FindChild<HDBCreateAccess>(settings, kCreateAccess);
}

HDBCreateAccess& GetOrCreateCreateAccess(HObject& settings) {
  return GetOrCreateChild<HDBCreateAccess>(settings, kCreateAccess);
}

HDBCreateAccess* GetDBCreateAccess() {
  HTarget* settings = FindCatalogueSettings();
  return settings ? GetCreateAccess(*settings) : nullptr;
}

HDBCreateAccess& GetOrCreateDBCreateAccess() {
  return GetOrCreateCreateAccess(GetCatalogueSettings());
}

HDBAdvancedAccess* GetAdvancedAccess(HTarget& root) {
  return FindChild<HDBAdvancedAccess>(root, kAdvancedAccess);
}

HDBAdvancedAccess* GetLibraryAdvancedAccess(uint32_t library) {
  return GetAdvancedAccess(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBAdvancedAccess& GetOrCreateAdvancedAccess(HTarget& root) {
  if (HDBAdvancedAccess* list = GetAdvancedAccess(root)) return *list;
  if (HDBAccess* older = GetAccessChild(root, kAdvancedAccess)) {
    return ReplaceOlderAdvancedAccess(root, *older);
  }
  if (root.GetObject(kAdvancedAccess)) throw HServerException(kErrorCannotMakeObject);
  auto& list = GetOrCreateChild<HDBAdvancedAccess>(root, kAdvancedAccess);
  list.ResetTo(HDBRights::kAllAdvanced);
  return list;
}

HDBAdvancedAccess& GetOrCreateLibraryAdvancedAccess(uint32_t library) {
  return GetOrCreateAdvancedAccess(GetLibraryRoot(library));
}

HDBAllAccess* GetAllAccess(HTarget& root) { return FindChild<HDBAllAccess>(root, kAllAccess); }

HDBAllAccess& GetOrCreateAllAccess(HTarget& root) {
  return GetOrCreateChild<HDBAllAccess>(root, kAllAccess);
}

HDBAllAccess* GetLibraryAllAccess(uint32_t library) {
  return GetAllAccess(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBAllAccess& GetOrCreateLibraryAllAccess(uint32_t library) {
  return GetOrCreateAllAccess(GetLibraryRoot(library));
}

HTarget* dbapp::FindCatalogueSettings() { return FindChild<HTarget>(GetDBStore(), kSettings); }

HTarget& dbapp::GetCatalogueSettings() {
  return GetOrCreateChild<HTarget>(GetDBStore(), kSettings);
}

bool dbapp::IsUserOrGroup(uint32_t id) { return FindUser(id) || users::FindGroup(id); }
