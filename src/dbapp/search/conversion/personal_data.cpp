/*
 * Carries old profile stores over into the personal stores of the users they belong to.
 * ConvertPersonalData opens the stores for writing and hands each user who has a profile to
 * ConvertPiece, so a failure costs that user's changes and not those of the others. Within a
 * piece, ConvertProfileStore reads the old store, ConvertProfile writes rows, links and library
 * settings while acting as the user, and the old store is then put down for removal. The "DB"
 * object in the personal store doubles as the sign that a user has settings already.
 */
#include "dbapp/search/conversion/personal_data.h"

#include <algorithm>

#include "dbapp/core/design_part.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/schema/display/links.h"
#include "dbapp/search/conversion/id_mapping.h"
#include "dbapp/search/conversion/results.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/trees/large_record.h"
#include "objectdb/trees/number_maps.h"
#include "server/paths.h"
#include "system/data_system.h"
#include "system/personal_logic.h"

using namespace dbapp;

namespace {

// In a profile and in a personal store: the user's settings for libraries.
constexpr char kSettings[] = "DB";

// A link either has an address of its own or names a library by id. For library 12 the URL becomes
// "qx.exe?page=DBView&did=12", and the name comes from the library's entry, not from the link's
// alias.
void ConvertLink(HObject& older, HObject& link) {
  const HValue library = older.GetProperty(HDBMyLink::kLibrary);
  if (library.IsEmpty()) {
    link.SetProperty("Name", older.GetProperty(HDBMyLink::kAlias));
    link.SetProperty("URL", older.GetProperty(HDBMyLink::kAddress));
  } else if (auto* entry = FindMember<HObject>(&GetOrCreateLibraries(), library.GetDWord())) {
    link.SetProperty("Name", entry->GetProperty("Name"));
    link.SetProperty("URL",
                     HString::Formatted("%s?page=DBView&did=%lu", "qx.exe", entry->GetOID()));
  }
}

void ConvertLinks(HObject& profile, HObject& personal) {
  auto& links =
      GetOrCreateChild<HContainerList>(GetOrCreateChild<HTarget>(personal, "Bookmark"), "Links");
  for (HObject* older : ListMembers<HObject>(profile.GetObject("MyLinks"))) {
    ConvertLink(*older, AddMember<HTarget>(links));
  }
}

void CopyAccessTimes(HRecord& older, HObject& settings) {
  auto& times = GetOrCreateChild<HBTreeRecord>(settings, "RecordAccessTimes");
  auto* large = dynamic_cast<HBTreeRecord*>(&older);
  for (const HValueItem& time : large ? large->ListValues() : older.GetValues()) {
    times.SetValueAt(time.index, time.value);
  }
}

void ConvertLibrarySettings(HObject& profile) {
  HObject* older = profile.GetObject(kSettings);
  HObject* access_times = older ? older->GetObject("CommentAccessTime") : nullptr;
  HMap* switches = AsMap(profile.GetObject("Databases"));
  // Going by the present libraries leaves behind settings for those that are gone. Access times
  // are found by the id as text, the switches by the id as a number.
  for (const uint32_t library : ListLibraryIds()) {
    const HString key = HString::Formatted("%lu", library);
    if (HObject* times = access_times ? access_times->GetObject(key) : nullptr) {
      CopyAccessTimes(Require(AsRecord(times)), HPersonalLogic::GetDatabaseSettings(library));
    }
    if (HObject* entry = switches ? switches->Seek(library) : nullptr) {
      CopyProperties(HPersonalLogic::GetDatabaseSettings(library), *entry, {"VisibleMemo"});
    }
  }
}

void ConvertProfile(HObject& profile, uint32_t user) {
  HQXDataSystem& system = GetDBDataSystem();
  // Has to stand before "Personal" is fetched and last until the return, so that the store read
  // and written is this user's.
  const HGeneralSystem::ActingUser acting(system, user);
  HObject& personal = Require(system.GetObject("Personal"));
  // Settings that exist already win: nothing is merged into them, and the caller still has the
  // profile removed.
  if (personal.GetObject(kSettings)) return;
  GetOrCreateChild<HDWordMap>(GetOrCreateChild<HTarget>(personal, kSettings), "Libraries");
  if (HObject* older = profile.GetObject(kSettings)) {
    GetOrCreateChild<HTarget>(Require(FindUser(user)), "Config")
        .SetProperty("ListRows", older->GetProperty("Rows"));
  }
  ConvertLinks(profile, personal);
  ConvertLibrarySettings(profile);
  MarkConvertResult("Personal");
}

void ConvertProfileStore(const HString& path, uint32_t user) {
  HSQLiteDatabase store;
  if (!OpenStoreToRead(store, path)) return;
  HObject* profile = store.GetNamedObject("Profile");
  if (!profile) return;
  ConvertProfile(*profile, user);
  // Removal waits for the commit, so a profile whose conversion fails is still there.
  GetCurrentSystem().RemoveAfterCommit(path);
}

std::vector<uint32_t> ListUsersFrom(uint32_t start_user) {
  std::vector<uint32_t> users;
  for (const HObject* user : ListMembers<HObject>(GetCurrentSystem().GetObject("Users"))) {
    users.push_back(user->GetOID());
  }
  // The start user stays in the list, as his turn has not come yet: of users 3, 5 and 8, a start
  // of 5 leaves 5 and 8.
  if (start_user != 0) users.erase(users.begin(), std::ranges::find(users, start_user));
  return users;
}

}  // namespace

uint32_t ConvertPersonalData(uint32_t start_user, int32_t start_time, int32_t limit_seconds) {
  ReopenStoresForWriting();
  for (const uint32_t user : ListUsersFrom(start_user)) {
    // Asked before the user is begun, so the id returned is of one who is still to be done.
    if (HasTimeRunOut(start_time, limit_seconds)) return user;
    const uint32_t old_id = FindOldUserId(user);
    // The store is named by the old id, while the piece and all that is written go by the present
    // one.
    const HString path = HString::Formatted("%s/users/%lu.odbx", GetDataDirectory(), old_id);
    if (old_id == 0 || !IsFile(path)) continue;
    ConvertPiece({ConversionPiece::kUser, user}, [&] { ConvertProfileStore(path, user); });
  }
  return 0;
}
