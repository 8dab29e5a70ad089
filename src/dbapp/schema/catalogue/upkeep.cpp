/*
 * Keeps library stores in the present format: it stamps them, converts attachments, rebuilds the
 * index by creation time and shrinks files. Stamps and version reads go through UseRoot, which
 * picks between the store the request has open and a connection of its own. Work on records uses
 * the request's stores instead, and UpgradeAllLibraryFiles commits and closes those after each
 * library.
 */
#include "dbapp/schema/catalogue/upkeep.h"

#include <algorithm>

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/time_indexes.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "objectdb/stores/database_manager.h"
#include "server/store_locks.h"
#include "server/stored.h"
#include "system/data_system.h"

using namespace dbapp;

namespace {

bool OpenStoreAt(HSQLiteDatabase& store, const HString& path, FileAccess access) {
  const int32_t mode =
      access == FileAccess::kWrite ? HDatabaseEntry::kWrite : HDatabaseEntry::kRead;
  return GetCurrentSystem().OpenDatabaseFile(
      store, path, {.mode = mode, .is_path = true, .busy_seconds = kStoreBusySeconds});
}

// Runs the callback on the root in one of two ways. A store that the request has open is used as
// it is, and a change waits for the request's commit; a second connection to it is ruled out.
// Otherwise the file is opened here, and a change is committed before the return. The root may not
// be kept after the callback, since the local store ends with this function.
void UseRoot(uint32_t library, FileAccess access, const std::function<void(HTarget& root)>& use) {
  const bool writes = access == FileAccess::kWrite;
  if (GetDBDataSystem().FindLibraryStore(library)) {
    return use(OpenRoot(library, writes ? LibraryMode::kDefault : LibraryMode::kRead));
  }
  HSQLiteDatabase store;
  use(OpenLibraryFileDirect(store, library, access));
  if (writes) CommitLibraryFile(store);
}

bool IsRepairDue(HTarget& root, Repair repair) {
  return repair == Repair::kAlways || !HasFlag(root, kRepairedKey);
}

}  // namespace

HTarget& OpenLibraryFileDirect(HSQLiteDatabase& store, uint32_t id, FileAccess access) {
  if (!OpenStoreAt(store, GetLibraryFilePath(id), access)) {
    throw HServerException(kErrorCannotOpenStore);
  }
  HTarget* root = AsTarget(store.GetNamedObject(kLibraryRootName));
  // The caller's connection is closed before Require throws for the missing root.
  if (!root) store.Close();
  return Require(root);
}

void dbapp::CommitLibraryFile(HSQLiteDatabase& store) {
  // Close is tried only after a successful commit, and a failure of either one is reported and
  // thrown.
  if (store.Commit() && store.Close()) return;
  GetCurrentSystem().ReportDatabaseError(store, "DB");
  throw HServerException(kErrorCannotCommit);
}

bool dbapp::OpenStoreToRead(HSQLiteDatabase& store, const HString& path) {
  return OpenStoreAt(store, path, FileAccess::kRead);
}

HValue dbapp::ReadLibraryVersion(uint32_t id) {
  HValue version;
  // The value is taken out inside the callback, as the root may be gone once UseRoot returns.
  UseRoot(id, FileAccess::kRead, [&](HTarget& root) { version = root.GetProperty(kVersionKey); });
  return version;
}

void StampLibraryVersion(uint32_t library) {
  const double version = ReadLibraryVersion(library).GetDouble();
  // A newer format is refused before anything is written. A library at 10.6 gets the text "10.8";
  // one already at 10.8 returns below without being opened for writing.
  if (version > kPresentVersion) throw HQXException(kErrorNewerFormat);
  if (version == kPresentVersion) return;
  UseRoot(library, FileAccess::kWrite,
          [](HTarget& root) { root.SetPropertyText(kVersionKey, kPresentVersionText); });
}

void StampLibrarySystemID(uint32_t library) {
  const HValue system_id = Require(GetCurrentSystem().GetObject("Config")).GetProperty("SystemID");
  UseRoot(library, FileAccess::kWrite, [&](HTarget& root) {
    root.SetProperty("SystemID", system_id);
    root.SetProperty("OriginalDID", library);
  });
}

void RestoreLibraryAttachments(uint32_t library, std::span<const uint32_t> fields) {
  // Without fields there is nothing to convert, so neither the root nor a record is touched.
  if (fields.empty()) return;
  VisitAllRecords(GetLibraryRoot(library),
                  [&](HDBRecord& record) { ImportLegacyRecordFiles(library, fields, record); });
}

void UpgradeLibraryFiles(uint32_t library) {
  RestoreLibraryAttachments(library, ListFieldIds(GetLibraryRoot(library), {HDBFieldType::kFile}));
}

void UpgradeAllLibraryFiles() {
  HQXDataSystem& system = GetDBDataSystem();
  system.SetLibraryMode(HDatabaseEntry::kWrite);
  for (const uint32_t library : ListLibraryIds()) {
    // An entry whose file does not exist is passed over too, so that one such library does not
    // stop the run.
    if (!IsFile(GetLibraryFilePath(library)) || IsLibraryBroken(library)) continue;
    UpgradeLibraryFiles(library);
    // Each library is saved by itself, so those already done keep their new form if a later one
    // throws.
    system.CommitAndClose();
  }
}

void RepairCreateTimeIndex(uint32_t library, Repair repair) {
  HTarget& root = GetLibraryRoot(library);
  if (!IsRepairDue(root, repair)) return;
  if (HasCreateTimeIndex(root)) RebuildCreateTimeIndex(library);
  // The flag is set even if there was no index to rebuild, so kOnlyOnce does nothing the next
  // time.
  SetFlag(GetLibraryRoot(library), kRepairedKey, true);
}

// Takes the root instead of an id, because a template's id is not one that GetLibraryRoot could be
// asked for.
void RepairTemplateCreateTimeIndex(HTarget& root, Repair repair) {
  if (!IsRepairDue(root, repair)) return;
  if (auto* index = FindChild<HDBIndexMap>(root, kCreationTimeIndexKey)) {
    // The index is emptied first, so each record goes in as a new entry with no earlier one to
    // replace.
    index->RemoveAll();
    VisitAllRecords(root, [index](HDBRecord& record) {
      PutIntoIndex(*index, record, kNewEntry, record.GetProperty(HDBRecord::kCreationTime));
    });
  }
  SetFlag(root, kRepairedKey, true);
}

bool HDBOptimizer::OptimizeFile(const HString& path) { return HSQLiteDatabase().Reorganize(path); }

bool HDBOptimizer::Optimize(uint32_t id) {
  const bool is_done = OptimizeFile(GetLibraryFilePath(id));
  // The hook runs whether or not the file was reorganized; the answer tells only about the file.
  AfterOptimize(id);
  return is_done;
}
