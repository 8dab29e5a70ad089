/*
 * Brings a store file in by copying it under a new id and then working on the copy: it is
 * converted, named and freed of what belongs to another installation. Libraries and templates
 * share ForgetOtherInstallation, but a library is spared it if it was made here and
 * check_same_system asks for that. Source files that are to go are handed to RemoveAfterCommit,
 * and copied attachments to RemoveOnFailure, so that both follow the fate of the request.
 */
#include "dbapp/search/conversion/import.h"

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/names.h"
#include "dbapp/core/records/record_rewrites.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/schema/display/links.h"
#include "dbapp/schema/exchange/mail_record.h"
#include "dbapp/schema/exchange/record_copier.h"
#include "dbapp/schema/fields/field_settings.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/reactions/count_buttons.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/search/conversion/converter_chain.h"
#include "foundation/files/directory.h"
#include "objectdb/stores/sqlite_database.h"
#include "server/input.h"
#include "server/system.h"

using namespace dbapp;

namespace {

constexpr char kName[] = "Name";

// The root lives in the store, so the caller has to keep the store open while using it.
HTarget& OpenSource(HSQLiteDatabase& store, const HString& file, int32_t error_when_missing) {
  if (!OpenStoreToRead(store, file)) throw HServerException(error_when_missing);
  return Require(AsTarget(store.GetNamedObject(kLibraryRootName)));
}

// Takes out of a design what names the users and the libraries of another installation.
void ForgetOtherInstallation(HTarget& root, const LibraryImport& import) {
  ResetAllLibraryAccess(root);
  ClearUserFieldUIDs(root);
  if (!import.keep_relations) {
    ClearFieldRelations(root);
    RemoveAllRecordCopiers(root);
  }
  if (import.keep_notifications) {
    ClearNotificationRecipients(root);
  } else {
    RemoveNotificationSettings(root);
  }
  if (HDBDefault* defaults = GetDefaultOf(root)) defaults->ResetEntries();
  RemoveLibraryMailRecordConf(root);
  ClearTaskHandledRecords(root);
}

HDBDatabase& AddCopyOf(const HString& file, uint32_t folder) {
  HSQLiteDatabase store;
  HTarget& source = OpenSource(store, file, kErrorCannotOpenStore);
  // The entry comes first, because the copy is stored under its id.
  HDBDatabase& entry = AddCatalogueEntry(GetFolderOrRoot(folder));
  CopyLibraryStore(source, entry.GetOID(), kErrorCannotCreateStore);
  return entry;
}

void DescribeEntry(HDBDatabase& entry, HTarget& root) {
  HTarget& folder = Require(GetLibraryFolder(entry.GetOID()));
  const auto is_taken = [&](const HString& name) {
    return CheckNameInFolder(folder, name, 0, entry.GetOID());
  };
  entry.SetPropertyString(kName, FindFreeName(root.GetProperty(kName).GetString(), is_taken));
  for (const char* key :
       {"Type", "Memo", "IconType", "IconOption", "IconFile", "IconFileVersion"}) {
    entry.SetProperty(key, root.GetProperty(key));
  }
}

bool WasMadeHere(HTarget& root) {
  constexpr char kSystemId[] = "SystemID";
  const HString maker = root.GetProperty(kSystemId).GetString();
  HObject& config = Require(GetCurrentSystem().GetObject("Config"));
  // A file without an id counts as foreign, even if this installation has none either.
  return !maker.IsEmpty() && maker == config.GetProperty(kSystemId).GetString();
}

void CloseToOthers(uint32_t library, uint32_t designer) {
  SetLibraryAccessEntry(library, HDBAccess::kAll, 0);
  SetLibraryAccessEntry(library, designer, HDBRights::kFull);
}

// This saves the library.
void FitIntoInstallation(HDBDatabase& entry, const LibraryImport& import) {
  const uint32_t library = entry.GetOID();
  HTarget& root = entry.OpenInnerDatabase();
  // This has to be asked before ImportLibraryFile stamps the library with this installation's id;
  // afterwards the file would pass as made here.
  const bool is_same_system = import.check_same_system && WasMadeHere(root);
  if (is_same_system || import.keep_notifications) AdmitOrDropReminders(entry);
  // This precedes the return below, so with keep_notifications even a backup made here loses the
  // recipients of reminders.
  if (import.keep_notifications) ClearRemindRecipients(root);
  if (is_same_system) return RefreshTaskWorkers(library);

  ResetTaskWorkers(library);
  ForgetOtherInstallation(root, import);
  // After ForgetOtherInstallation, whose reset of the access would undo it.
  if (import.designer != 0) CloseToOthers(library, import.designer);
  PurgeAppLinkValues(root);
  PurgeSimpleReplies(root);
  ResetCountButtons(library);
}

void DropDisallowedAddresses(HTarget& root) {
  RemoveDisallowedLinks(root);
  PurgeDisallowedURLValues(root);
  DropDisallowedURLDefaults(root);
}

bool CopyDirectory(const HString& source, const HString& target) {
  const auto copy = [&](const HString& path, HDirectoryEntryKind kind) {
    HString name;
    GetFileName(path, name);
    const HString place = target + "/" + name;
    // A directory goes through the same function again: "Files/3/a" is reached by way of "Files/3"
    // and lands in "3/a" under the target.
    return kind == kEntryDirectory ? CopyDirectory(path, place) : CopyFileUtf8(path, place);
  };
  // The target is made first, so an empty directory is copied too.
  return CreateDirectoryPath(target) && EnumerateDirectory(source, kVisitAll, copy);
}

// They are needed in their place before the commit. So they are copied, and a request that fails
// later can be repeated.
void TakeAttachments(const LibraryImport& import, uint32_t library) {
  // For "backup/12" that is "backup/12" itself with keep_source, and "backup/12/Files" without.
  const HString source = import.attachments + (import.keep_source ? "" : "/Files");
  if (!IsDirectory(source)) return;
  const HString target = GetLibraryFileDirectory(library);
  RemoveDirectory(target, true);  // what a killed request has left under this id
  // Noted before the copying starts, so that a copy that breaks off half-way is cleared away too.
  GetCurrentSystem().RemoveOnFailure(target);
  if (!CopyDirectory(source, target)) throw HQXException(kErrorCannotMoveAttachments);
  if (!import.keep_source) GetCurrentSystem().RemoveAfterCommit(source);
}

HString FindFreeTemplateName(HDBTemplates& templates, HTarget& root) {
  const HString name = root.GetProperty(kName).GetString();
  CheckUtf8Text(name);  // no number would make it usable
  return FindFreeName(name, [&](const HString& each) { return !templates.IsUsableName(each); });
}

void TurnLibraryIntoTemplate(uint32_t id, HTarget& root) {
  SetDBTimeStamp(root, "CTime");
  SetDBUserStamp(root, "UID", "Creater");
  ClearLibraryRecords(id, root, RunningNumbers::kStartAgain);
  SetFlag(root, kIsTemplateKey, true);
  // The records are gone by now, so the flag is set here without the repair that ImportTemplate
  // runs for a template's file.
  SetFlag(root, kRepairedKey, true);
}

}  // namespace

uint32_t ImportLibraryFile(const LibraryImport& import) {
  HDBDatabase& entry = AddCopyOf(import.file, import.folder);
  const uint32_t library = entry.GetOID();
  RepairCreateTimeIndex(library, Repair::kOnlyOnce);
  // The root alone is converted: the entry is new and has no older form. This comes before
  // DescribeEntry, which copies properties from the root.
  GetFinalConverter().ConvertLibraryRoot(GetLibraryRoot(library));
  DescribeEntry(entry, GetLibraryRoot(library));
  FitIntoInstallation(entry, import);
  if (import.designer != 0) SetDesigners(entry, {&import.designer, 1});

  // Fetched anew, since FitIntoInstallation saves the library.
  HTarget& root = GetLibraryRoot(library);
  StampLibrarySystemID(library);
  DropDisallowedAddresses(root);
  // The file may have been a template's.
  root.RemoveProperty(kIsTemplateKey);
  SetDBTimeStamp(root);
  if (!import.keep_source) GetCurrentSystem().RemoveAfterCommit(import.file);

  if (import.check_same_system && !import.attachments.IsEmpty()) TakeAttachments(import, library);
  // The converter leaves older data at 9.0, which is below the present version, so the later
  // upgrades still have to run.
  if (root.GetProperty(kVersionKey).GetDouble() < kPresentVersion) UpgradeLibraryFiles(library);
  LogLibraryOperation("Create", library);
  return library;
}

HDBTemplate& ImportTemplate(const HString& file) {
  HDBTemplates& templates = GetOrCreateTemplates();
  auto& entry = AddMember<HDBTemplate>(templates);
  const uint32_t id = entry.GetOID();
  HSQLiteDatabase source;
  CopyLibraryStore(OpenSource(source, file, kErrorCannotMakeObject), id, kErrorCannotMakeObject);

  HSQLiteDatabase store;
  // The copy is opened by itself here, so it needs its own commit below.
  HTarget& root = OpenLibraryFileDirect(store, id, FileAccess::kWrite);
  GetFinalConverter().ConvertLibraryRoot(root);
  entry.SetProperty("Memo", root.GetProperty("Memo"));
  entry.SetPropertyString(kName, FindFreeTemplateName(templates, root));
  SetDBTimeStamp(root);
  // The other options are at their defaults, so relations, record copiers and notification
  // settings go as well.
  ForgetOtherInstallation(root, {.file = file});
  root.RemoveObject("Design");
  if (HasFlag(root, kIsTemplateKey)) {
    RepairTemplateCreateTimeIndex(root, Repair::kOnlyOnce);
  } else {
    TurnLibraryIntoTemplate(id, root);
  }
  CommitLibraryFile(store);
  // Optimize gets just the id, so the work has to be committed before.
  HDBTemplateOptimizer().Optimize(id);
  return entry;
}
