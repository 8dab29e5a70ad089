#include "dbapp/schema/catalogue/library_files.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/time_indexes.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/stores/store_file.h"
#include "server/paths.h"
#include "server/server.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

HContainerList& dbapp::GetOrCreateLibraries() {
  return GetOrCreateChild<HContainerList>(GetDBStore(), kLibrariesKey);
}

std::vector<uint32_t> dbapp::ListLibraryIds() {
  std::vector<uint32_t> ids;
  for (const HCollectionItem& entry : GetOrCreateLibraries().GetItems())
    ids.push_back(entry.GetOID());
  return ids;
}

void dbapp::PutIntoFolder(HDBDatabase& entry, HTarget& folder) {
  GetOrCreateRelation(&folder, kLibrariesKey, kOneToMany, HDBDatabase::kParent,
                      HRelationList::kClassName);
  if (!entry.CreateRelation(HDBDatabase::kParent, &folder, kLibrariesKey, kMemberOfList)) {
    throw HServerException(kErrorCannotMakeObject);
  }
}

void dbapp::AdmitOrDropReminders(HDBDatabase& entry) {
  if (GetCurrentServer().IsHosted()) {
    RegisterRemindDatabase(entry);
  } else {
    RemoveNotificationRemind(entry.OpenInnerDatabase());
  }
}

HString dbapp::ClaimLibraryFile(uint32_t id) {
  HString path = GetLibraryFilePath(id);
  if (!CreateDataSubdirectories("db", false) || !RemoveDatabaseFiles(path)) {
    throw HServerException(kErrorCannotCreateStore);
  }
  GetCurrentSystem().RemoveOnFailure(path);
  return path;
}

void dbapp::CopyLibraryStore(HTarget& root, uint32_t new_id, int32_t error) {
  const HString path = ClaimLibraryFile(new_id);
  if (dynamic_cast<HSQLiteDatabase&>(*root.GetDatabase()).CopyTo(path)) return;
  GetCurrentSystem().SetErrorInfo(path);
  throw HServerException(error);
}

HDBDatabase& AddCatalogueEntry(HTarget& folder) {
  auto& entry = AddMember<HDBDatabase>(GetOrCreateLibraries());
  PutIntoFolder(entry, folder);
  return entry;
}

HTarget& CreateLibraryRoot(HDBDatabase& entry) {
  ClaimLibraryFile(entry.GetOID());
  GetCurrentSystem().MakeDatabaseFile("DB", kLibraryRootName, entry.GetOID(), "lmbx");
  HTarget& root = entry.OpenInnerDatabase();
  root.SetPropertyText(kVersionKey, kPresentVersionText);
  StampLibrarySystemID(entry.GetOID());
  GetOrCreateFields(root);
  GetOrCreateRecords(root);
  GetOrCreateChild<HDBIndexMap>(root, kChangeTimeIndexKey);
  GetOrCreateChild<HDBIndexMap>(root, kCreationTimeIndexKey);
  return root;
}
