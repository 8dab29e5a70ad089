#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"

class HObject;
class HTarget;

// Notifications that other systems send by mail are kept apart from the mail, one entry for each
// item. Below the user's "ExternalNotify":
//
//   Notifys, OldNotifys   the entries in use, and those that wait to be used again
//   NamedNotifys          relation: by key
//   NewNotifys            relation: by the time of their arrival
//   Applications          by name; each relates its own by that time, as "AppNewNotifys"

// What a notification mail says. An entry tells the same as "AppName", "AppVer", "AppUniqueID",
// "URL", "Name", "Subject", "Data", "CTime" and "MTime", "RTime", "IconURL" and "Delay". It also
// has its "Key", and "Read" once the user has opened it.
struct ExternalNotifyData {
  HString app_name{};
  HString app_version{};
  HString unique_id{};
  HString url{};
  HString sender{};
  HString subject{};
  HString data{};
  // Time stamps: the sender's, and that of its arrival.
  int32_t time = 0;
  int32_t receive_time = 0;
  HString icon_url{};
  int32_t delay = 0;
};

// Keeps it for the user of this moment and answers the entry's id. It replaces an older one about
// the same item, and leaves one that is not older as it is. kErrorCannotMakeObject when it names no
// application, or neither a unique id nor a link.
uint32_t StoreExternalNotify(const ExternalNotifyData& data);

// Null when there is none.
HTarget* FindExternalNotify(uint32_t id);
HTarget* FindNamedNotify(const HString& key);
// Of those that arrived at that time, counted from 0 in the order in which they were stored.
HTarget* FindNewNotify(int32_t receive_time, int32_t position);

struct NotifyKeyParts {
  HString app_name;
  // The unique id, or else the link up to its "#".
  HString item;
};
NotifyKeyParts GetNotifyKeyParts(HObject& entry);

// Keeps the entry for later use. kErrorInternal when it is not in use.
void RemoveExternalNotify(HTarget& entry);
// While the user has 1000 or more, removes up to ten that are older than his days to keep them, and
// answers how many. It does so at most once in five minutes.
int32_t CleanUpExternalNotifys();

namespace notify {

// The latest entries of one application, or of all for no name, the newest first.
std::vector<HObject*> ListExternalNotifys(const HString& application, size_t limit);

}  // namespace notify
