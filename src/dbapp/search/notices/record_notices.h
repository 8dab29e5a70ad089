// A user has at most one notice for each record that has changed since he looked at it, and one for
// the library as a whole. HPersonalLogic keeps them; this is how alerts change them.
//
// A notice tells "DID", "RNumber" (0 for the library), "Type" (the alert's event: "add", "modify",
// "delete", "follow", "remind" or "external"), "CondType" (the type of the rule), "Subject",
// "Data", "UID", "Creater" and "CTime", "MID", "Modifier" and "MTime", and as "TimeStamp" when its
// alert was posted. One about a comment keeps the notice that it has replaced as its child
// "BackUp", which comes back when the comment is deleted.
//
// All of this is for the user of this moment, and writes "Personal" alone.
#pragma once

#include <cstdint>

#include "apps/notify/application_table.h"
#include "dbapp/schema/notices/notification_condition.h"

struct ExternalNotifyData;

void InitLibraryAlertHandlers(notify::SpoolHandlers& handlers);

// Both deal with every alert, and pass over those of a library that is gone.
//
// An alert from before his last look at the record makes no notice. Otherwise the later one of
// alert and notice stays; but a reminder replaces any other notice, and only a reminder replaces
// it.
bool UpdateRecordNotice(const HInternalAlertData& alert);
bool UpdateDatabaseNotice(const HInternalAlertData& alert);

// Sets every key of the notice.
void WriteRecordNotice(HObject& notice, uint32_t library, uint32_t record,
                       NotificationRuleType type, const HInternalAlertData& alert);

// Takes a notification mail that this installation has sent as an alert about its record. False for
// any other mail.
bool ApplySelfNotification(const ExternalNotifyData& mail);

namespace dbapp {

// Removes all notices of a library that lies in the trash or is gone. Nobody could open them, so
// they would be counted for ever.
void DropNoticesIfDeleted(uint32_t library);
// How many notices the user has, once that is done for all libraries.
int32_t CountRecordNotices();

// Of notices and of notifications.
inline constexpr char kRuleTypeKey[] = "CondType";

inline NotificationRuleType GetRuleTypeOf(HObject& notice) {
  return static_cast<NotificationRuleType>(notice.GetProperty(kRuleTypeKey).GetDWord());
}

}  // namespace dbapp
