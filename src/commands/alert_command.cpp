/*
 * Lets pages read, count, check and list the notifications of the user. The functions unpack the
 * arguments of a call, pass them to the notify functions and wrap what comes back; those with
 * nothing to tell answer an empty value. kMethods ties the names that pages use to the functions,
 * and the constructor hands that table to the base class.
 */
#include "commands/alert_command.h"

#include "apps/notify/alerts/spool.h"
#include "apps/notify/lists/alert_lists.h"
#include "apps/notify/notifications/counts.h"
#include "apps/notify/notifications/reading.h"
#include "apps/notify/notifications/simple_replies.h"
#include "commands/value_vector.h"
#include "foundation/values/flag.h"

namespace {

HValue Read(const HArgs& arguments) {
  return TrueOrEmpty(ReadNotifySpool(arguments[0].GetString()));
}

HValue GetAlerts(const HArgs& arguments) {
  const HString application = arguments[0].GetString();
  // Both functions answer references to lists; the value takes the address, so the page gets the
  // list object itself.
  return IsSpoolApplication(application) ? &GetPrivateAlerts(application)
                                         : &GetPrivateExternalAlerts(application);
}

HValue ReadMention(const HArgs& arguments) {
  // Without both the application and the id no item is named, and nothing is marked as read.
  if (arguments.GetCount() < 2) return HValue();
  ReadMentionNotifications(arguments[0].GetString(), arguments[1].GetDWord(),
                           arguments[2].GetDWord());
  return HValue();
}

HValue ReadMentionOf(const HArgs& arguments) {
  ReadNotificationsOfItem(arguments[0].GetString());
  return HValue();
}

HValue Count(const HArgs& arguments) {
  // Any number but 0 asks for validation.
  const bool validate = arguments[0].GetLong() != 0;
  return CountNotifications(validate ? NotificationCheck::kValidate : NotificationCheck::kNone,
                            arguments[1].GetLong());
}

HValue Check(const HArgs& arguments) {
  const HString store = arguments[0].GetString();
  CheckNotificationsOfStore(store.View());
  return HValue();
}

HValue ListNewest(const HArgs&) {
  HValueVector& ids = NewPageList();
  // The page gets ids and not objects, in the order in which the notifications are listed.
  for (HObject* notification : ListNewestNotifications()) ids.Add(notification->GetOID());
  return HValue(&ids);
}

HValue ConfirmSimpleReplies(const HArgs&) {
  ConfirmSimpleReplyNotifications();
  return HValue();
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"Read", Read},
    {"GetPrivateAlerts", GetAlerts},
    {"ReadMention", ReadMention},
    {"ReadMentionOf", ReadMentionOf},
    {"Count", Count},
    {"Check", Check},
    {"ListNewest", ListNewest},
    {"ConfirmSimpleReplies", ConfirmSimpleReplies},
};

}  // namespace

HAlertCommand::HAlertCommand() : HCommandBase(kMethods) {}
