/*
 * Rewrites the libraries and the catalogue of the current store into the form an older release
 * would have left. TakeBackTo opens each library listed under Databases and Templates, takes it
 * back, and then does the same for the catalogue. A library first loses its newer user ids and
 * access subjects, and then the steps of the later releases are undone, newest first. Each step
 * expects the form that the one before it leaves, so their order matters. Data that the older form
 * has no place for raises an exception in several of the steps.
 */
#include "older_releases.h"

#include <algorithm>
#include <stdexcept>

#include "dbapp/core/library.h"
#include "objectdb/model/record.h"
#include "older_objects.h"
#include "server/stored.h"

namespace older {
namespace {

constexpr const char* kCommonSubjects[] = {"All", "User", "Guest"};
constexpr const char* kDefaultKeys[] = {"SID", "Rev", "VID", "FVID", "QID"};
constexpr const char* kAdvancedMenus[] = {"csv", "replace", "delete", "lookup"};
constexpr const char* kEventSwitches[] = {"AddRecord", "ModifyRecord", "DeleteRecord"};
constexpr int32_t kValueRule = 8;
constexpr uint32_t kIdOfNothing = 999999;

// Throws, so that a test whose data cannot exist in the older release stops here and does not go
// on with half of it.
void Expect(bool holds, const char* what) {
  if (!holds) throw std::logic_error(std::string("the older release cannot express ") + what);
}

int32_t Number(HObject& object, const char* key) { return object.GetProperty(key).GetLong(); }

// Source and target may be the same object, as in UnfoldAccess, but then the two keys must differ,
// or the removal would take away what was just set.
void MoveProperty(HObject& target, const char* new_key, HObject& source, const char* key) {
  target.SetProperty(new_key, source.GetProperty(key));
  source.RemoveProperty(key);
}

HObject* FindField(HObject& root, uint32_t id) {
  return FindMember<HObject>(root.GetObject("Fields"), id);
}

void RemoveMenu(HObject& root, const char* menu) {
  if (HVector* menus = AsVector(Find(root, "Customize/Menus"))) menus->Remove(menu);
}

// The access lists at that path of each member of a list; of the start itself for no list.
void CollectAccess(std::vector<HRecord*>& lists, HObject& start, const char* list,
                   const char* path) {
  // A null list name makes the start the only owner. Owners without a record at the path are
  // passed over.
  for (HObject* owner : list ? Members(start.GetObject(list)) : std::vector{&start}) {
    if (HRecord* access = AsRecord(Find(*owner, path))) lists.push_back(access);
  }
}

// The pointers lead to the stored lists themselves. Steps that remove or replace lists make them
// stale, so callers collect them anew and do not keep them from one step to the next.
std::vector<HRecord*> ListLibraryAccess(HObject& root) {
  std::vector<HRecord*> lists;
  for (const char* path : {"Access", "AdvancedAccess", "AllAccess/Query", "AllAccess/View",
                           "AllAccess/FieldLayout", "RecordCommentConfig/Access"}) {
    CollectAccess(lists, root, nullptr, path);
  }
  for (const char* list : {"Fields", "Queries", "Views", "FormViews", "Feeds"}) {
    CollectAccess(lists, root, list, "Access");
  }
  return lists;
}

std::vector<HRecord*> ListCatalogueAccess(HObject& catalogue) {
  std::vector<HRecord*> lists;
  CollectAccess(lists, catalogue, nullptr, "System/AccessCreate");
  CollectAccess(lists, catalogue, "Folders", "Access");
  CollectAccess(lists, catalogue, "Databases", "EditAccess");
  return lists;
}

// The map leads from the present id to the older one; an id that is not in it stays as it is.
uint32_t GetOlderId(const OlderIds& ids, uint32_t id) { return ids.contains(id) ? ids.at(id) : id; }

// What everybody may do was granted to "User". Guests could do more, which must not last.
void UnfoldAccess(HRecord& list, const OlderIds& ids) {
  MoveProperty(list, "User", list, "All");
  list.SetProperty("Guest", 3);
  // The entries are copied and the list emptied before the first is written back. With 5 becoming
  // 7 and 7 becoming 5, writing in place would overwrite an entry that is still to be read.
  const std::vector<HValueItem> entries = list.GetValues();
  list.RemoveAllValues();
  for (const HValueItem& entry : entries)
    list.SetValueAt(GetOlderId(ids, entry.index), entry.value);
}

void UnmapItems(HObject* list, const OlderIds& ids) {
  std::vector<HValue> values = ListValues(list);
  for (HValue& value : values) value = GetOlderId(ids, value.GetDWord());
  // A missing list stays missing and is not made as an empty one.
  if (list) PutItems(*list, "", values);
}

void UnfoldDefaults(HObject& defaults, const OlderIds& ids) {
  // Put finds the same "User" child for each key once the first call has made it.
  for (const char* key : kDefaultKeys) MoveProperty(Put(defaults, "User"), key, defaults, key);
  Put(defaults, "Guest", {{"VID", kIdOfNothing}});

  // The values are copied out because the entries go away with the old map. The inner map compares
  // its keys as pointers, which works because they all come from kDefaultKeys.
  std::map<uint32_t, std::map<const char*, HValue>> entries;
  for (const auto& [id, entry] : Entries(defaults.GetObject("Map"))) {
    for (const char* key : kDefaultKeys)
      entries[GetOlderId(ids, id)][key] = entry->GetProperty(key);
  }
  defaults.RemoveObject("Map");
  for (const auto& [id, values] : entries) {
    // The new map is made with its first entry, so without entries there is no "Map" afterwards.
    // UndoRelease4 relies on this when it refuses defaults for single users.
    HObject& entry = PutEntry(Put(defaults, "Map", {}, "DWordMap"), id);
    for (const auto& [key, value] : values) entry.SetProperty(key, value);
  }
}

// Runs before the release steps, because they read its results: UndoRelease5 looks at "User" in
// the access lists, and UndoRelease4 at "Default/User".
void LeaveGroupware(HObject& root, const OlderIds& ids) {
  root.RemoveProperty("Plexon");
  for (HRecord* list : ListLibraryAccess(root)) UnfoldAccess(*list, ids);
  if (HObject* defaults = root.GetObject("Default")) UnfoldDefaults(*defaults, ids);
  for (HObject* rule : Members(Find(root, "Notification/Conditions"))) {
    UnmapItems(rule->GetObject("UIDs"), ids);
  }
  for (HObject* field : Members(root.GetObject("Fields")))
    UnmapItems(field->GetObject("UIDs"), ids);
  for (HObject* sender : Members(Find(root, "MailRecord/Admitted"))) {
    // A UID of 0 names no user and is left alone.
    if (const uint32_t id = sender->GetProperty("UID").GetDWord()) {
      sender->SetProperty("UID", GetOlderId(ids, id));
    }
  }
}

void DropLibraryDetail(HObject& root) {
  if (HObject* customize = root.GetObject("Customize")) customize->RemoveProperty("LibDetail");
}

void DropFeedMenu(HObject& root) { RemoveMenu(root, "feed"); }

// A rule on a value knew no operator; a check box was told by having a value.
void DropOperators(HObject& root) {
  for (HObject* rule : Members(Find(root, "Notification/Conditions"))) {
    if (Number(*rule, "Type") != kValueRule) continue;
    const std::string test = Text(*rule, "Expr");
    Expect(test == "EQ" || test == "ON" || test == "NO", "this operator");
    // "ON" is written as the value 1, while "EQ" and "NO" leave the value as it stands.
    if (test == "ON") rule->SetProperty("Value", 1);
    rule->RemoveProperty("Expr");
  }
}

void SimplifyFormat(HObject& format) {
  // The conditions shrink to one switch, so this has to look at them before they are removed.
  if (!Members(format.GetObject("Conditions")).empty()) format.SetProperty("Red", 1);
  format.RemoveObject("Conditions");
  format.RemoveObject("FieldName");
}

void MakeFormViewsPlain(HObject& root) {
  const std::vector<HObject*> form_views = Members(root.GetObject("FormViews"));
  if (form_views.empty()) return;
  // The members are detached first, so that they outlast the removal of their list, and are then
  // linked into a plain one in the same order.
  for (HObject* form_view : form_views)
    AsCollection(root.GetObject("FormViews"))->Detach(form_view);
  root.RemoveObject("FormViews");
  HCollection& list = *AsCollection(&Put(root, "FormViews", {}, "List"));
  for (HObject* form_view : form_views) Expect(list.AddLink(form_view), "its form views");
}

void UndoRelease5(HObject& root) {
  constexpr int32_t kCopyRecords = 32;
  RemoveMenu(root, "recordcopy");
  if (HObject* list = root.GetObject("AdvancedAccess")) {
    // Clears one bit and keeps the others: 47 becomes 15, and 15 stays 15.
    list->SetProperty("User", Number(*list, "User") & ~kCopyRecords);
  }
  // Scripts went on naming what was deleted.
  for (HObject* script : Members(root.GetObject("Scripts"))) {
    for (const char* key : {"View", "Query"}) {
      // A reference of 0 becomes an id that is meant to match no view or query.
      if (Number(*script, key) == 0) script->SetProperty(key, kIdOfNothing);
    }
  }
  for (HObject* view : Members(root.GetObject("Views"))) {
    for (const auto& [field, format] : Entries(view->GetObject("Formats"))) SimplifyFormat(*format);
  }
  DropOperators(root);
  MakeFormViewsPlain(root);
}

// One set of settings with a switch for each event, in the place of the rules.
void JoinNotificationRules(HObject& settings) {
  for (HObject* rule : Members(settings.GetObject("Conditions"))) {
    const int32_t type = Number(*rule, "Type");
    // Also guards the index below: type 2 switches on "ModifyRecord". A rule on a value, type 8,
    // gets through DropOperators but stops here.
    Expect(type >= 1 && type <= 3, "this rule");
    settings.SetProperty(kEventSwitches[type - 1], 1);
    for (const char* key : {"Event", "URL", "Record", "Footer", "MTime"}) {
      // Empty and "0" settings are skipped, so a rule without a setting does not wipe out what an
      // earlier rule gave. Where two rules both have one, the later wins.
      if (!rule->GetProperty(key).IsEmpty() && Text(*rule, key) != "0") {
        settings.SetProperty(key, rule->GetProperty(key));
      }
    }
    std::vector<HValue> addresses = ListValues(rule->GetObject("Addresses"));
    // User ids join the mail addresses as text, in one list.
    for (const HValue& id : ListValues(rule->GetObject("UIDs")))
      addresses.push_back(id.GetString());
    PutItems(settings, "Addresses", addresses);
    PutItems(settings, "FIDs", ListValues(rule->GetObject("FIDs")));
  }
  settings.RemoveObject("Conditions");
}

// Whom the list named could do everything.
void MakeAdvancedAccessPlain(HObject& root) {
  HRecord* list = AsRecord(root.GetObject("AdvancedAccess"));
  if (!list) return;
  std::map<uint32_t, int32_t> by_id;
  // Whatever rights an entry had, it now has 15. These values and the one for "User" are taken
  // before the old list is removed.
  for (const HValueItem& entry : list->GetValues()) by_id[entry.index] = 15;
  const HValue users = Number(*list, "User") != 0 ? HValue(15) : HValue();
  root.RemoveObject("AdvancedAccess");
  PutAccess(root, "AdvancedAccess", {{"User", users}}, by_id);
}

void MoveFormatsIntoView(HObject& root) {
  // Reads the view id from the root, where UndoRelease4 has just put it; without a matching view
  // the fields keep their formats.
  HObject* view = FindMember<HObject>(root.GetObject("Views"), Number(root, "VID"));
  if (!view) return;
  for (const uint32_t id : ListIds(view->GetObject("FIDs"))) {
    HObject& field = Require(FindField(root, id));
    // The entry has the number of the field. For field 7, "ViewFormat" leaves the field and
    // becomes "Type" in entry 7 of the view's formats.
    HObject& format = PutEntry(Put(*view, "Formats", {}, "DWordMap"), id);
    for (const char* key : {"Comma", "Minus", "Inline"}) MoveProperty(format, key, field, key);
    MoveProperty(format, "Type", field, "ViewFormat");
  }
}

void UndoRelease4(HObject& root) {
  if (HObject* settings = root.GetObject("Notification")) JoinNotificationRules(*settings);
  if (HObject* customize = root.GetObject("Customize")) {
    // The empty path sets these properties on the "Customize" object itself.
    Put(*customize, "", {{"Advanced", "on"}, {"FieldLayout", {}}});
    for (const char* menu : kAdvancedMenus) RemoveMenu(root, menu);
  }
  MakeAdvancedAccessPlain(root);
  if (HObject* defaults = Find(root, "Default/User")) {
    // Removing "Default" below would lose a map silently, so it is refused here.
    Expect(!Find(root, "Default/Map"), "defaults for single users");
    for (const char* key : kDefaultKeys) root.SetProperty(key, defaults->GetProperty(key));
    root.RemoveObject("Default");
  }
  // Has to follow the copying of the defaults, which sets "VID" on the root.
  MoveFormatsIntoView(root);
}

// Turns rights into the older codes: 0 becomes empty, 1 gives 10, 3 gives 20, 7 gives 30, and the
// full rights give 100. Full is tested before the table, so 3 gives 100 when full is 3, but 20
// when full is 15. Other numbers make at() throw, and so would a second run over the same list,
// since 10 is not in the table.
void EncodeRights(HRecord& list, int32_t full) {
  const auto encode = [full](const HValue& rights) -> HValue {
    const std::map<int32_t, int32_t> codes = {{1, 10}, {3, 20}, {7, 30}};
    if (rights.GetLong() == 0) return {};
    return rights.GetLong() == full ? 100 : codes.at(rights.GetLong());
  };
  for (const char* name : kCommonSubjects) list.SetProperty(name, encode(list.GetProperty(name)));
  // Loops over a copy, as the list is written to meanwhile.
  for (const HValueItem& entry : std::vector(list.GetValues())) {
    list.SetValueAt(entry.index, encode(entry.value));
  }
}

// The only member of the list becomes a child, whose fields are in no order.
HObject* MakeSingle(HObject& root, const char* list, const char* name, const char* id_key) {
  const std::vector<HObject*> members = Members(root.GetObject(list));
  if (members.empty()) return nullptr;
  Expect(members.size() == 1, "several views or form views");
  HObject& single = Put(root, name, {}, AsPersist(members[0])->GetClassName());
  // The copy must be complete before the list, and the member with it, is removed below.
  CopyDeep(single, *members[0]);
  std::vector<HValue> fields = ListValues(single.GetObject("FIDs"));
  // Fields 4, 7, 9 are stored as 9, 7, 4.
  std::ranges::reverse(fields);
  PutItems(single, "FIDs", fields);
  root.RemoveObject(list);
  root.RemoveProperty(id_key);
  return &single;
}

void UndoRelease3(HObject& root) {
  if (HObject* customize = root.GetObject("Customize")) {
    MoveProperty(root, "TotalCount", *customize, "TotalCount");
  }
  if (HObject* form_view = MakeSingle(root, "FormViews", "FormView", "FVID")) {
    for (const char* item : {"RNumber", "CTime", "Creator", "MTime", "Modifier"}) {
      form_view->RemoveProperty(item);
    }
  }
  // Comes after UndoRelease4, which still looks for the view in "Views"; the formats it moved
  // there are copied along.
  MakeSingle(root, "Views", "View", "VID");

  // Full rights are 3 for a field and 15 elsewhere. The lists of the fields are gathered
  // separately, so that comparing pointers tells which kind a list is.
  std::vector<HRecord*> of_fields;
  CollectAccess(of_fields, root, "Fields", "Access");
  for (HRecord* list : ListLibraryAccess(root)) {
    EncodeRights(*list, std::ranges::count(of_fields, list) != 0 ? 3 : 15);
  }
}

// What each release brought to a library, the newest first.
constexpr struct {
  Release release;
  void (*undo)(HObject& root);
} kLibrarySteps[] = {
    {Release::k8, DropLibraryDetail}, {Release::k51, DropFeedMenu}, {Release::k5, UndoRelease5},
    {Release::k4, UndoRelease4},      {Release::k3, UndoRelease3},
};

void TakeLibraryBack(HObject& root, Release release, const OlderIds& ids) {
  LeaveGroupware(root, ids);
  for (const auto& step : kLibrarySteps) {
    // Undoes only what came after the wanted release: for k4 the steps of k8, k51 and k5 run, and
    // those of k4 and k3 do not. This needs the values of Release to rise with the releases.
    if (step.release > release) step.undo(root);
  }
  root.SetProperty("Version", GetVersionText(release));
}

void TakeCatalogueBack(HObject& catalogue, Release release, const OlderIds& ids) {
  for (HRecord* list : ListCatalogueAccess(catalogue)) UnfoldAccess(*list, ids);
  if (release < Release::k4) {
    // One switch takes the place of the list of those who may create. As that list is gone, the
    // encoding below no longer meets it.
    HObject& settings = Put(catalogue, "System", {{"CreateAccess", 1}});
    settings.RemoveObject("AccessCreate");
  }
  if (release < Release::k3) {
    for (HRecord* list : ListCatalogueAccess(catalogue)) EncodeRights(*list, 15);
  }
  catalogue.SetProperty("Version", GetVersionText(release));
}

}  // namespace

const char* GetVersionText(Release release) {
  // The texts stand in the order of the values of Release, which serve as index without a check,
  // so a new release needs its text at the same place.
  constexpr const char* kTexts[] = {"", "3", "4", "5", "5.1", "6", "6.1", "7", "8"};
  return kTexts[static_cast<size_t>(release)];
}

// Meant to run once on a store in the present form. A second run would find "All" already moved
// and replace the rights of "User" with a missing value.
void TakeBackTo(Release release, const OlderIds& ids) {
  HTarget& catalogue = GetDBStore();
  for (const char* list : {"Databases", "Templates"}) {
    for (HObject* entry : Members(catalogue.GetObject(list))) {
      TakeLibraryBack(dbapp::OpenRoot(entry->GetOID(), LibraryMode::kDefault), release, ids);
    }
  }
  TakeCatalogueBack(catalogue, release, ids);
}

}  // namespace older
