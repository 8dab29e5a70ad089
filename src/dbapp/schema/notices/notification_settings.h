// Where a library keeps its rules: its root's child "Notification" has the lists "Conditions", for
// changes, and "Remind". Reminders are only sent for the libraries that the catalogue lists for it.
#pragma once

#include <cstdint>

class HCollection;
class HDBDatabase;
class HDBNotificationConditionList;
class HTarget;

namespace dbapp {
inline constexpr char kNotificationKey[] = "Notification";
}  // namespace dbapp

HDBNotificationConditionList* GetLibraryNotificationConditions(HTarget& root);
HDBNotificationConditionList* GetLibraryNotificationConditionsById(uint32_t library);
HDBNotificationConditionList& GetOrCreateLibraryNotificationConditions(HTarget& root);
HDBNotificationConditionList& GetOrCreateLibraryNotificationConditionsById(uint32_t library);

HDBNotificationConditionList* GetLibraryReminderConditions(HTarget& root);
HDBNotificationConditionList* GetLibraryReminderConditionsById(uint32_t library);
HDBNotificationConditionList& GetOrCreateLibraryReminderConditions(HTarget& root);
HDBNotificationConditionList& GetOrCreateLibraryReminderConditionsById(uint32_t library);

// For a library or a template that comes from elsewhere: all its settings go, its reminders go, or
// the rules of one list lose the users, groups and addresses that they name.
void RemoveNotificationSettings(HTarget& root);
void RemoveNotificationRemind(HTarget& root);
void ClearNotificationRecipients(HTarget& root);
void ClearRemindRecipients(HTarget& root);

// The entries of the libraries whose reminders are sent, and one of them or null.
HCollection& GetRemindDatabases();
HDBDatabase* GetRemindDatabase(uint32_t library);
// False, and nothing happens, for a library without reminders. kErrorTooManyRemindingLibraries for
// the 51st.
bool RegisterRemindDatabase(HDBDatabase& entry);

// Takes the library out of a list of entries; its store and its files go after the commit.
void RemoveLibraryAndFiles(HCollection& entries, uint32_t library);
