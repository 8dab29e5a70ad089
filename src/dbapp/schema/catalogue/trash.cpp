/*
 * Moves libraries into the trash and out of it, and purges them by age or all together. What puts
 * a library in the trash is its child kDeleteInfo: marking writes it with time and user, restoring
 * removes it, and the expiry is reckoned from its time. The entry itself stays in the catalogue
 * until PurgeLibrary takes it out and has the files deleted.
 */
#include "dbapp/schema/catalogue/trash.h"

#include <algorithm>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/names.h"
#include "dbapp/core/text/span_text.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "foundation/logs/operation_log.h"
#include "objectdb/stores/database_manager.h"
#include "server/resources.h"
#include "server/stored.h"
#include "system/data_system.h"

using namespace dbapp;

namespace {

constexpr char kKeepDays[] = "Dusts";
constexpr char kDeletionTime[] = "TimeStamp";

}  // namespace

void MarkLibraryDeleted(uint32_t library) {
  // A library that is deleted again keeps its one note, but gets a new time, so its days in the
  // trash start over.
  auto& deletion = GetOrCreateChild<HTarget>(GetLibrary(library), HDBDatabase::kDeleteInfo);
  SetDBTimeStamp(deletion, kDeletionTime);
  SetDBUserStamp(deletion, "UID", "Name");
  GetRemindDatabases().RemoveByOID(library);
  LogLibraryOperation("Delete", library);
}

void RestoreLibrary(uint32_t folder, uint32_t library) {
  HDBDatabase& entry = GetLibrary(library);
  if (!IsLibraryDeleted(entry)) return;  // as when a form is sent twice
  // The given folder counts only when the entry has lost its own; otherwise the library stays
  // where it was.
  if (!entry.GetRelation(HDBDatabase::kParent)) PutIntoFolder(entry, GetFolderOrRoot(folder));
  // The library's own id is skipped, or its name would clash with itself. The note of deletion
  // goes only after this check and the one for reminders, so a refusal by either comes before the
  // library leaves the trash.
  CheckNameInFolder(Require(GetLibraryFolder(library)), entry.GetProperty("Name").GetString(),
                    kErrorNameTakenInFolder, library);
  AdmitOrDropReminders(entry);
  entry.RemoveObject(HDBDatabase::kDeleteInfo);
  LogLibraryOperation("Create", library);
}

int32_t GetDeletedLibraryKeepDays() {
  HTarget* settings = FindCatalogueSettings();
  // A missing setting counts as 0 and becomes 1, as does a negative one; 30 stays 30.
  return std::max(settings ? settings->GetProperty(kKeepDays).GetLong() : 0, 1);
}

void SetDeletedLibraryKeepDays(int32_t days) {
  GetCatalogueSettings().SetPropertyLong(kKeepDays, days);
}

bool IsDeletionExpired(uint32_t library) {
  HObject* deletion = GetLibrary(library).GetObject(HDBDatabase::kDeleteInfo);
  // The product needs 64 bits: 30,000 days are 2,592,000,000 seconds, more than an int32_t holds.
  const int64_t days = GetDeletedLibraryKeepDays();
  return deletion && HasStayedFor(*deletion, kDeletionTime, days * kSecondsPerDay);
}

void PurgeLibrary(uint32_t library) {
  // The id of a template would name files too.
  if (GetOrCreateLibraries().RemoveByOID(library)) DeleteLibraryFiles(library);
}

void DeleteLibraryAndPurgeExpired(uint32_t library) {
  // The library marked here has a fresh time and at least one day to stay, so the loop below does
  // not purge it at once.
  MarkLibraryDeleted(library);
  const bool may_purge = MayDeleteByAge(GetCatalogueSettings(), "CleanTrashTime");
  for (const uint32_t each : ListLibraryIds()) {
    if (IsDeletionExpired(each) && may_purge) PurgeLibrary(each);
  }
}

PurgeResult PurgeAllLibraries() {
  constexpr int32_t kSeconds = 180;
  constexpr int32_t kBetweenCommits = 10;
  const int64_t deadline = int64_t{CurrentTimeStamp()} + kSeconds;
  HQXDataSystem& system = GetDBDataSystem();
  system.SetStoreMode("DB", HDatabaseEntry::kWrite);
  PurgeResult result;
  // The walk goes over a list of ids made beforehand, so removing entries does not disturb it.
  for (const uint32_t library : ListLibraryIds()) {
    // The time is looked at before each purge. If it runs out after 12 of 40, the result is 12
    // with has_more set, and the commit after the loop saves the last two; a walk that reaches its
    // end leaves has_more false.
    result.has_more = CurrentTimeStamp() > deadline;
    if (result.has_more) break;
    PurgeLibrary(library);
    if (++result.purged % kBetweenCommits == 0) system.CommitAndClose();
  }
  system.CommitAndClose();
  return result;
}

void dbapp::LogLibraryOperation(const char* operation, uint32_t library) {
  constexpr char kCategory[] = "DivuziZod";
  const HResourceNode labels = FindResourceNode("Logger.%s.%s", kCategory, operation);
  // The name is read from the entry, so this has to be called while the library is still in the
  // catalogue.
  const HString text = HString::Formatted("(%s)%ld(%s)%s", labels.GetString("DID"), library,
                                          labels.GetString("DivuziZodName"),
                                          GetLibrary(library).GetProperty("Name").GetString());
  OperationLog::Notify(kCategory, operation, text);
}
