/*
 * Turns libraries into templates and templates back into libraries by copying whole stores and
 * then stripping the copy. Both directions check the name, add an entry, copy the store under the
 * id of that entry and run StartAfresh on the new root. The entry and the root are in different
 * stores and both carry the name and the memo, so a change to either has to reach both.
 */
#include "dbapp/schema/catalogue/templates.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/names.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/schema/display/links.h"
#include "dbapp/schema/exchange/mail_record.h"
#include "dbapp/schema/fields/field_settings.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "foundation/text/charset.h"
#include "objectdb/stores/sqlite_database.h"
#include "server/input.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

void Describe(HObject& entry, const LibraryDescription& description) {
  entry.SetPropertyString("Name", description.name);
  entry.SetPropertyString("Memo", description.memo);
}

// Leaves of a copied store only the design, as something that the visitor has just made.
void StartAfresh(uint32_t id, HTarget& root, const LibraryDescription& description) {
  // The copy arrives with the records of its source. Besides those, its design stamps and its mail
  // settings go, before the new name, times and user are written over the old ones.
  ClearLibraryRecords(id, root, RunningNumbers::kStartAgain);
  root.RemoveObject("Design");
  RemoveLibraryMailRecordConf(root);
  Describe(root, description);
  root.SetProperty("MemoHtml", description.memo_html);
  SetDBTimeStamp(root, "CTime");
  SetDBTimeStamp(root);
  SetDBUserStamp(root, "UID", "Creater");
}

}  // namespace

HObject* HDBTemplate::GetObject(const char* name) {
  // The names of the root are tried first, so a child of the entry with such a name would not be
  // reached here.
  if (const LibraryMode* mode = FindNamed(kRootNames, name)) return &OpenInner(*mode);
  return HTarget::GetObject(name);
}

void HDBTemplate::SetName(const HString& name) {
  SetPropertyString("Name", name);
  GetInner().SetPropertyString("Name", name);
}

void HDBTemplate::SetMemo(const HString& memo, const HString& memo_html) {
  // The root is opened before anything is written, so a store that does not open leaves the
  // entry's memo as it was. The HTML form is kept on the root alone.
  HTarget& root = GetInner();
  SetPropertyString("Memo", memo);
  root.SetPropertyString("Memo", memo);
  root.SetProperty("MemoHtml", memo_html);
}

uint32_t HDBTemplate::CreateLibrary(uint32_t folder_id, const LibraryDescription& description) {
  HDBFolder& folder = GetFolderOrRoot(folder_id);
  CheckUtf8Text(description.name);
  // The name is checked before the entry exists; afterwards the check would find the new entry
  // itself in the folder.
  CheckNameInFolder(folder, description.name, kErrorNameTakenInFolder);
  HTarget& source = OpenInner(LibraryMode::kRead);
  HDBDatabase& entry = AddCatalogueEntry(folder);
  const uint32_t library = entry.GetOID();
  Describe(entry, description);
  // The copy needs the id of the entry, which names the new file, so the entry has to come first.
  CopyLibraryStore(source, library, kErrorCannotCreateStore);

  HTarget& root = entry.OpenInnerDatabase();
  // The flag came along with the copy, and with it the new library would still count as a
  // template.
  root.RemoveProperty(kIsTemplateKey);
  StampLibrarySystemID(library);
  StartAfresh(library, root, description);
  // Links and default addresses come from the template, so they are held against the schemes that
  // are allowed here and now.
  RemoveDisallowedLinks(root);
  DropDisallowedURLDefaults(root);
  RefreshTaskWorkers(library);
  AdmitOrDropReminders(entry);
  return library;
}

HDBTemplate* HDBTemplates::FindTemplate(uint32_t id) { return FindMember<HDBTemplate>(this, id); }

bool HDBTemplates::IsUsableName(const HString& name, uint32_t id_to_skip) {
  return IsValidUtf8(name.View()) && !FindCollectionItemByName(this, name, "Name", id_to_skip);
}

void HDBTemplates::CheckTemplateName(const HString& name, uint32_t id_to_skip) {
  CheckUtf8Text(name);
  CheckUniqueName(*this, "Name", name, kErrorTemplateNameTaken, id_to_skip);
}

HDBTemplate& HDBTemplates::CreateFromLibrary(uint32_t library,
                                             const LibraryDescription& description) {
  CheckTemplateName(description.name);
  HTarget& source = GetLibraryRoot(library, LibraryMode::kAsOpen);
  auto& entry = AddMember<HDBTemplate>(*this);
  Describe(entry, description);
  CopyLibraryStore(source, entry.GetOID(), kErrorCannotMakeObject);

  // The copy is finished on a connection of its own, so its changes are committed apart from the
  // request's other stores.
  HSQLiteDatabase store;
  HTarget& root = OpenLibraryFileDirect(store, entry.GetOID(), FileAccess::kWrite);
  StartAfresh(entry.GetOID(), root, description);
  SetFlag(root, kIsTemplateKey, true);
  // No records are left whose index could need a rebuild, so a repair with kOnlyOnce passes over
  // this template.
  SetFlag(root, kRepairedKey, true);
  // This also closes the store, which the optimizer below requires.
  CommitLibraryFile(store);
  HDBTemplateOptimizer().Optimize(entry.GetOID());
  return entry;
}

HDBTemplates* GetTemplates() { return FindChild<HDBTemplates>(GetDBStore(), kTemplatesKey); }

HDBTemplates& GetOrCreateTemplates() {
  return GetOrCreateChild<HDBTemplates>(GetDBStore(), kTemplatesKey);
}
