#pragma once

#include <cstdint>
#include <vector>

#include "apps/notify/application_table.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"

// The notifications of the user of this moment: one for each mention that he has not read yet.
// Below "Mention":
//
//   Notifications      all of them; the one updated last is the tail
//   OldNotifications   emptied ones that wait to be used again
//   KeyMap             relation: by item key, "-" and "FID"
//   Applications       by name: "Forum", "Message", "Project", "Report" relate theirs by time;
//                      "Divuzizod" (libraries), "Schedule", "PhoneMemo", "WorkFlow" as they came
//   Libraries          by id; each relates those of its records
//
// A notification tells "Key", whose first letter is its application, "FID" (the comment that holds
// the mention, as text), "Subject", "Data", "URL", "Type", "Creator", "CreatorID", "CTime",
// "Modifier", "ModifierID" and "MTime". By application also, with "FNUM" the comment's number or 0:
//
//   board       "BID", "FNUM"
//   library     "DID", "RID", "FNUM", "CondType"; "Type" is "c" for a comment, else "add",
//               "modify", "delete" or "remind"
//   message     "DBID", "EID", "FNUM"; "Type" is "a" for a new message, else "m"
//   project     "PID", "DID", "FNUM", "DocTitle"
//   report      "RID", "FNUM"
//   schedule    "EID", "FNUM", "Title", "Date", "SetTime", "EndTime", "Regular", "Banner",
//               "Temporary", "TimeStamp"; "Type" is "event_entry", "event_modify", "event_delete"
//               or "event_follow"
//   phone memo  "MID"
//   workflow    "WID", "CurrentTitleID", "CurrentType"

// These are made when they are missing. kErrorObjectMissing when nobody is logged in.
HTarget& GetMentionObject();
HContainerList& GetNotificationList();
HContainerList& GetOldNotificationList();
HMap& GetNotificationKeyMap(HObject& root);
HMap& GetNotificationApplications();
HMap& GetNotificationLibraries();

// Finding makes nothing and answers null for what never had a notification. Creating answers null
// for what exists.
HTarget* FindNotificationApplication(const HString& name);
HTarget* CreateNotificationApplication(const HString& name);
HObject& GetApplicationNotificationRelation(HObject& application);
// The relation: a map by time or a list.
HObject* GetNotificationsOfApplication(const HString& name);
// An application that stands by time files it under the "MTime" that it has now.
bool RegisterNotificationWithApplication(const HString& name, HObject& entry);

HTarget* FindNotificationLibrary(uint32_t library);
HTarget* CreateNotificationLibrary(uint32_t library);
HObject* GetNotificationsOfLibrary(uint32_t library);
bool RegisterNotificationWithLibrary(uint32_t library, HObject& entry);

// An empty entry at the end of the list: the one removed last, or else a new one.
// kErrorCannotMakeObject when there can be none.
HTarget& TakeNotificationEntry(HContainerList& list);
// Empties an entry and keeps it for later. kErrorObjectMissing when the list does not have it.
void RemoveNotification(HContainerList& list, uint32_t id);
// Removes those of a workflow that has left the user's hands. They enter no history.
void RemoveWorkflowNotifications(uint32_t workflow);
// Removes those that were updated longest ago until 1000 are left, and answers how many went.
int32_t TrimNotificationList();

// The key letter of "Library", "Forum", "Message", "Report", "Project", "Schedule", "PhoneMemo" and
// "Workflow", in any case; 0 for every other name.
char GetNotificationAppCode(const HString& name);

namespace notify {

inline constexpr int32_t kMostNotifications = 1000;

// The notifications of an application, the newest first. It makes nothing.
std::vector<HObject*> ListNotifications(Application application, size_t limit = SIZE_MAX);

}  // namespace notify
