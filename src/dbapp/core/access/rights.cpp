#include "dbapp/core/access/rights.h"

#include <algorithm>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "server/arguments.h"
#include "server/server.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

namespace {

bool IsGrantedToCreator(HObject& part, int32_t rights) {
  HDBAccess* list = GetDBAccess(part);
  return list && list->IsCreatorGranted(rights);
}

// By one of the lists of "AllAccess", which do not bind the editors of the library.
bool IsFreeUseDenied(HTarget& root, const char* name, int32_t rights, uint32_t user = 0) {
  HDBAllAccess* lists = GetAllAccess(root);
  HDBAccess* list = lists ? GetAccessChild(*lists, name) : nullptr;
  return list && list->IsDenied(rights, user) && !HasEditAccessById(GetLibraryIdOf(root), user);
}

bool HasCreationRight(int32_t right) {
  HTarget* settings = FindCatalogueSettings();
  if (!settings) return true;
  if (HDBCreateAccess* list = GetCreateAccess(*settings)) return !list->IsDenied(right);
  return !HasFlag(*settings, "CreateAccess") || IsCurrentUserLoggedIn() ||
         GetCurrentServer().IsCommandLine();
}

bool IsOpenToUser(HDBDatabase& entry, uint32_t user) {
  HObject* folder = entry.GetRelation(HDBDatabase::kParent);
  return !IsLibraryDeleted(entry) && !IsLibraryBroken(entry.GetOID()) && folder &&
         IsReadPermitted(*folder, user);
}

bool IsCreatedBy(HDBRecord* record, uint32_t user) {
  if (user == 0) user = GetVisitorId();
  return record && user != 0 && record->GetCreatorId() == user;
}

bool IsFoundByPermittedQuery(uint32_t library, HDBRecord* record, uint32_t user) {
  HDBLibraryRules* rules = HDBLibraryRules::Get();
  if (!rules || !record) return false;
  return std::ranges::any_of(
      rules->CreatePermittedQueries(library, user),
      [record](const auto& query) { return query && query->Evaluate(record); });
}

}  // namespace

bool dbapp::IsPermitted(HObject& part, int32_t rights, uint32_t user) {
  HDBAccess* list = GetDBAccess(part);
  return !list || !list->IsDenied(rights, user);
}

bool IsReadPermitted(HObject& part, uint32_t user) {
  return IsPermitted(part, HDBRights::kRead, user);
}
bool IsWritePermitted(HObject& part) { return IsPermitted(part, HDBRights::kWrite); }
bool IsPartDeletable(HObject& part) { return IsPermitted(part, HDBRights::kDelete); }
bool IsPartFullyPermitted(HObject& part) { return IsPermitted(part, HDBRights::kFull); }
bool IsWriteDenied(HDBAccess& list, uint32_t user) {
  return list.IsDenied(HDBRights::kWrite, user);
}

bool IsCreatorReadable(HObject& part) { return IsGrantedToCreator(part, HDBRights::kRead); }
bool IsCreatorWritable(HObject& part) { return IsGrantedToCreator(part, HDBRights::kWrite); }
bool IsCreatorDeletable(HObject& part) { return IsGrantedToCreator(part, HDBRights::kDelete); }

bool CanReadPart(uint32_t library, HObject& part, CreatorRights creator) {
  return IsPartReadable(part) || HasEditAccessById(library) ||
         (creator == CreatorRights::kCount && IsCreatorReadable(part));
}

bool CanReadObject(HObject& part, CreatorRights creator) {
  return CanReadPart(GetLibraryIdOf(part), part, creator);
}

bool CanReadLibrary(uint32_t library, CreatorRights creator) {
  return CanReadPart(library, GetLibraryRoot(library, LibraryMode::kAsOpen), creator);
}

bool HasEditAccess(HDBDatabase& entry, uint32_t user) {
  HDBAccess* list = GetAccessChild(entry, HDBDatabase::kEditAccess);
  if (!list || (user == 0 && GetCurrentServer().IsCommandLine())) return true;
  return !list->IsDenied(HDBRights::kFull, user) && list->IsValid();
}

bool HasEditAccessById(uint32_t library, uint32_t user) {
  return HasEditAccess(GetLibrary(library), user);
}

bool CanUseQueries(HTarget& root) {
  return !IsFreeUseDenied(root, HDBAllAccess::kQuery, HDBRights::kFull);
}
bool CanUseViews(HTarget& root) {
  return !IsFreeUseDenied(root, HDBAllAccess::kView, HDBRights::kFull);
}
bool CanUseFieldLayouts(HTarget& root) {
  return !IsFreeUseDenied(root, HDBAllAccess::kFieldLayout, HDBRights::kFull);
}

bool CanUseLibraryQueries(uint32_t library) {
  return CanUseQueries(GetLibraryRoot(library, LibraryMode::kAsOpen));
}
bool CanUseLibraryViews(uint32_t library) {
  return CanUseViews(GetLibraryRoot(library, LibraryMode::kAsOpen));
}
bool CanUseLibraryFieldLayouts(uint32_t library) {
  return CanUseFieldLayouts(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

bool HasCreateFolderRight() { return HasCreationRight(HDBRights::kCreateFolders); }
bool HasCreateLibraryRight() { return HasCreationRight(HDBRights::kCreateLibraries); }

bool dbapp::IsLimitedToQueries(HTarget& root, uint32_t user) {
  return IsFreeUseDenied(root, HDBAllAccess::kQuery, HDBRights::kRead, user);
}

RecordScope dbapp::GetRecordScope(HTarget& root, int32_t rights) {
  switch (rights) {
    case HDBRights::kFull:
      return RecordScope::kAll;
    case HDBRights::kRead:
      if (CanReadObject(root, CreatorRights::kIgnore)) return RecordScope::kAll;
      break;
    case HDBRights::kWrite:
    case HDBRights::kDelete:
      if (IsPermitted(root, rights)) return RecordScope::kAll;
      break;
    default:
      return RecordScope::kNone;
  }
  return IsGrantedToCreator(root, rights) ? RecordScope::kOwn : RecordScope::kNone;
}

bool dbapp::HasAccessToRecord(int32_t right, uint32_t library, uint32_t number, uint32_t user) {
  auto* entry = FindMember<HDBDatabase>(GetDBStore().GetObject(kLibrariesKey), library);
  if (!entry || !IsOpenToUser(*entry, user)) return false;

  // The library that the request is about opens as a change would need it, which spares a restart.
  const bool is_requested = HCGIArgs::GetInstance().GetValue("DID").GetDWord() == library;
  HTarget& root =
      entry->OpenInnerDatabase(is_requested ? LibraryMode::kAsOpen : LibraryMode::kRead);
  HDBRecord* record = number != 0 ? FindLibraryRecord(root, number) : nullptr;

  const bool reads = right == HDBRights::kRead;
  const bool is_granted =
      IsPermitted(root, right, user) || (reads && HasEditAccess(*entry, user)) ||
      (IsGrantedToCreator(root, right) && (number == 0 ? reads : IsCreatedBy(record, user)));
  return is_granted && (number == 0 || !IsLimitedToQueries(root, user) ||
                        IsFoundByPermittedQuery(library, record, user));
}
