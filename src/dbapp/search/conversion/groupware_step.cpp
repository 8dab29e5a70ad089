/*
 * Turns a library, a catalogue entry or the catalogue itself into the groupware's form;
 * kToGroupware hands the three functions to the chain. The access lists of all three pass through
 * ConvertAccessList, which exchanges ids first if the connection mode matches users. Libraries
 * come before the catalogue, so the matching they rely on is made earlier, in the converter's
 * Prepare, while the other modes settle their users in JoinUsers at the end.
 */
#include "dbapp/search/conversion/groupware_step.h"

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/search/conversion/connection_mode.h"
#include "dbapp/search/conversion/id_mapping.h"
#include "dbapp/search/conversion/settings_takeover.h"
#include "dbapp/search/conversion/user_store.h"
#include "server/stored.h"
#include "system/data_system.h"

using namespace dbapp;

namespace {

constexpr char kAccess[] = "Access";

bool MapsIds() { return GetConnectionMode() == ConnectionMode::kMatchesUsers; }

// The owner or its list may be missing.
void ConvertAccessList(HObject* owner, const char* name = kAccess) {
  auto* list = owner ? FindChild<HDBBaseAccess>(*owner, name) : nullptr;
  if (!list) return;
  if (MapsIds()) MapAccessList(*list);
  // The rights are bits: 1 for all and 4 for users make 5. When users have none, kAll is left as
  // it is, even if it is missing.
  if (const int32_t of_users = list->GetProperty(list->kUser).GetLong()) {
    list->SetProperty(list->kAll, list->GetProperty(list->kAll).GetLong() | of_users);
  }
  list->RemoveProperty(list->kUser);
  list->RemoveProperty(list->kGuest);
}

void ConvertAccessLists(HTarget& root) {
  ConvertAccessList(&root);
  ConvertAccessList(&root, "AdvancedAccess");
  ConvertAccessList(root.GetObject("RecordCommentConfig"));
  // Here the list is not called "Access": one object holds three lists under names of their own.
  for (const char* name : {HDBAllAccess::kQuery, HDBAllAccess::kView, HDBAllAccess::kFieldLayout}) {
    ConvertAccessList(root.GetObject("AllAccess"), name);
  }
  for (const char* list : {"Fields", "Queries", "Views", "FormViews", "Feeds"}) {
    for (HObject* part : ListMembers<HObject>(root.GetObject(list))) ConvertAccessList(part);
  }
}

void FoldDefaults(HDBDefault& defaults) {
  defaults.RemoveObject("Guest");
  // The copy has to come before the removal, which takes the source away.
  if (HObject* of_users = defaults.GetObject("User")) of_users->CopyPropertiesTo(&defaults);
  defaults.RemoveObject("User");
}

void LibraryToGroupware(HTarget& root) {
  SetFlag(root, "Plexon", true);
  // Before MapRecordWriters, which depends on the library's own list in its converted form.
  ConvertAccessLists(root);
  if (MapsIds()) {
    MapLibrarySettings(root);
    MapRecordWriters(root);
  }
  if (HDBDefault* defaults = GetDefaultOf(root)) FoldDefaults(*defaults);
  if (HObject* mail = root.GetObject("MailRecord")) GetOrCreateDBAccess(*mail);
}

void EntryToGroupware(HTarget& entry) { ConvertAccessList(&entry, HDBDatabase::kEditAccess); }

// From now on the ids in all that was changed earlier name nobody.
void DisconnectIds() { SetDBTimeStamp(GetDBStore(), "ConnectTime"); }

// A new groupware comes with samples, among them its users.
void EmptyNewGroupware() {
  HQXDataSystem& system = GetDBDataSystem();
  if (HTarget* company = system.GetMainRoot()) {
    company->RemoveProperty("Disable");
    company->RemoveObject("Sample");
  }
  for (const char* name : {"Users", "Groups"}) {
    if (HCollection* members = AsCollection(system.GetObject(name))) members->RemoveAll();
  }
}

// The merge closes the catalogue, which is therefore asked for each time.
void JoinUsers() {
  switch (GetConnectionMode()) {
    case ConnectionMode::kJoinsNewGroupware:
      DisconnectIds();
      TakeOverSystemSettings(GetDBStore());
      EmptyNewGroupware();
      break;
    case ConnectionMode::kBringsUsers:
      MergeOlderUserStore();
      MoveOlderAdministrators();
      TakeOverSupportUsers(GetDBStore());
      TakeOverSystemSettings(GetDBStore());
      break;
    case ConnectionMode::kSharesUsers:
      TakeOverSupportUsers(GetDBStore());
      break;
    case ConnectionMode::kJoinsOtherGroupware:
      DisconnectIds();
      break;
    case ConnectionMode::kMatchesUsers:
      // Nothing is left to do: the users were matched before the first library, and the ids in
      // libraries have been exchanged since.
      break;
  }
}

// The argument is not used, since JoinUsers may close the store that it belongs to. The older
// files and settings are removed after JoinUsers and TakeOverAddresses, so that these still find
// them.
void CatalogueToGroupware(HTarget&) {
  JoinUsers();
  HTarget& catalogue = GetDBStore();
  TakeOverAddresses(catalogue);
  RemoveOlderUserFiles();
  RemoveOlderSettings(catalogue);
  ConvertAccessList(FindCatalogueSettings(), "AccessCreate");
  for (HObject* folder : ListMembers<HObject>(&GetAllFolders())) ConvertAccessList(folder);
}

}  // namespace

// With no before_earlier_steps, this step does nothing to a root until the older ones have
// finished with it.
const ConversionStep dbapp::kToGroupware = {.version = kGroupwareVersion,
                                            .library_root = LibraryToGroupware,
                                            .catalogue_root = CatalogueToGroupware,
                                            .catalogue_entry = EntryToGroupware};
