#pragma once

#include "commands/command.h"

// "Alert" on pages. It all concerns the logged-in user alone, and writes his "Personal" store.
//
//   Read(application)                      takes in the alerts that wait; of all without a name
//   GetPrivateAlerts(application)          the private alerts of "Message", "Mention", "Calendar",
//                                          "Library" or "SimpleReply"; for any other name, or none,
//                                          the notifications from outside
//   ReadMention(application, id, sub_id)   moves the item's notifications into the history
//   ReadMentionOf(item_key)                the same for the item of a key, such as "m-3-17-0-a"
//   Count(validate, days)                  how many notified items wait; 0 days for all
//   Check(store)                           removes those about items of that store, or of libraries
//                                          for "DB", that do not hold any more
//   ListNewest()                           the ids of the newest notification of each item
//   ConfirmSimpleReplies()                 none of the reactions to his items is new any more
class HAlertCommand : public HCommandBase {
 public:
  HAlertCommand();
};
