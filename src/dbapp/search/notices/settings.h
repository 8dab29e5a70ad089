// Whether a library's rules send mail, and the link that older releases kept for it. The rules
// themselves are part of the schema (notices/notification_settings.h).
#pragma once

#include "foundation/text/string.h"

class HTarget;

namespace dbapp {

// Of the root's "Notification": mail goes out while it is not empty.
inline constexpr char kSendsMailKey[] = "Exec";

}  // namespace dbapp

// False also when "AvailableLibraryMail" of the mail settings is 0, which holds for all libraries.
bool IsNotificationMailEnabled(HTarget& root);

// "MailNotifyURL" of the store "DB". kErrorBlankText for a text that is not UTF-8.
void SetNotifyURL(const HString& text);
void ClearNotifyURL();
