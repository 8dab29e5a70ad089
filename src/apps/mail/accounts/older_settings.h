#pragma once

namespace HMailLogic {

// Installations before version 9100 kept one account for each user, as his child "MailAccount", and
// his signatures and the ids of received messages in his personal store. This brings them into the
// form of today, and notes the account as his "OldMailAccountID".
//
// Both stores are committed together, user by user, and a user who is done has nothing left to
// convert; so it may be cut off and run again.
void ConvertPersonalMailSettings();

}  // namespace HMailLogic
