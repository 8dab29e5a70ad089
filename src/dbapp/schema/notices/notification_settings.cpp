/*
 * Finds, creates and strips the two rule lists of a library, and keeps the catalogue's relation of
 * libraries with reminders. The exported getters and creators differ only in the list they name
 * and in taking a root or a library id; they all end in FindRules or GetOrCreateRules. Looking up
 * gives null when the settings object or the list is missing, while creating makes both levels.
 * Registration reads the library's own reminder rules before it touches the shared relation.
 */
#include "dbapp/schema/notices/notification_settings.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "objectdb/model/relation.h"
#include "system/data_system.h"

using namespace dbapp;

namespace {

constexpr char kChangeRules[] = "Conditions";
constexpr char kReminders[] = "Remind";
constexpr int32_t kMostRemindingLibraries = 50;

HDBNotificationConditionList* FindRules(HTarget& root, const char* name) {
  HObject* settings = root.GetObject(kNotificationKey);
  return settings ? FindChild<HDBNotificationConditionList>(*settings, name) : nullptr;
}

HDBNotificationConditionList& GetOrCreateRules(HTarget& root, const char* name) {
  return GetOrCreateChild<HDBNotificationConditionList>(
      GetOrCreateChild<HTarget>(root, kNotificationKey), name);
}

}  // namespace

HDBNotificationConditionList* GetLibraryNotificationConditions(HTarget& root) {
  return FindRules(root, kChangeRules);
}

HDBNotificationConditionList* GetLibraryNotificationConditionsById(uint32_t library) {
  return FindRules(GetLibraryRoot(library), kChangeRules);
}

HDBNotificationConditionList& GetOrCreateLibraryNotificationConditions(HTarget& root) {
  return GetOrCreateRules(root, kChangeRules);
}

HDBNotificationConditionList& GetOrCreateLibraryNotificationConditionsById(uint32_t library) {
  return GetOrCreateRules(GetLibraryRoot(library), kChangeRules);
}

HDBNotificationConditionList* GetLibraryReminderConditions(HTarget& root) {
  return FindRules(root, kReminders);
}

HDBNotificationConditionList* GetLibraryReminderConditionsById(uint32_t library) {
  return FindRules(GetLibraryRoot(library), kReminders);
}

HDBNotificationConditionList& GetOrCreateLibraryReminderConditions(HTarget& root) {
  return GetOrCreateRules(root, kReminders);
}

HDBNotificationConditionList& GetOrCreateLibraryReminderConditionsById(uint32_t library) {
  return GetOrCreateRules(GetLibraryRoot(library), kReminders);
}

void RemoveNotificationSettings(HTarget& root) { root.RemoveObject(kNotificationKey); }

// The change rules under the same key stay. A root without settings is not given any just to be
// stripped.
void RemoveNotificationRemind(HTarget& root) {
  if (HObject* settings = root.GetObject(kNotificationKey)) settings->RemoveObject(kReminders);
}

void ClearNotificationRecipients(HTarget& root) {
  if (auto* rules = FindRules(root, kChangeRules)) rules->ClearUserRecipients();
}

void ClearRemindRecipients(HTarget& root) {
  if (auto* rules = FindRules(root, kReminders)) rules->ClearUserRecipients();
}

// The relation hangs from GetDBStore(), not from a library's root, so one serves all libraries. It
// is made on first use, even by a mere lookup.
HCollection& GetRemindDatabases() {
  return Require(AsCollection(GetOrCreateRelation(&GetDBStore(), "RemindDBs", kOneToMany,
                                                  "RemindDB", HRelationList::kClassName)));
}

// The cast gives null for an entry of another class as well as for an absent one.
HDBDatabase* GetRemindDatabase(uint32_t library) {
  return dynamic_cast<HDBDatabase*>(GetRemindDatabases().GetByOID(library));
}

// The rules are tested first, so a library without reminders takes no place in the relation.
bool RegisterRemindDatabase(HDBDatabase& entry) {
  auto* rules = FindRules(entry.OpenInnerDatabase(LibraryMode::kAsOpen), kReminders);
  if (!rules || rules->IsEmpty()) return false;
  HCollection& libraries = GetRemindDatabases();
  // Tested before the limit, so that a library already listed still gets true when all places are
  // taken. With 49 entries a new one becomes the 50th; with 50 the call throws.
  if (libraries.Contains(&entry)) return true;
  if (libraries.GetCount() >= kMostRemindingLibraries) {
    throw HQXException(kErrorTooManyRemindingLibraries);
  }
  if (!libraries.Add(&entry)) throw HServerException(kErrorCannotMakeObject);
  return true;
}

// The files are found by id alone, so the entry may already be gone from the list.
void RemoveLibraryAndFiles(HCollection& entries, uint32_t library) {
  entries.RemoveByOID(library);
  DeleteLibraryFiles(library);
}
