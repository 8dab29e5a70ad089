#pragma once

namespace HMailLogic {

// Installations before version 9100 kept one account for each user, as his child "MailAccount", and
// his signatures and the ids of received messages in his personal store. This brings those of the
// logged-in user into the form of today, and notes the account as his "OldMailAccountID". A user
// who is done has nothing left to convert.
void ConvertPersonalMailSettings();

}  // namespace HMailLogic
