#pragma once

#include <cstdint>
#include <vector>

// A receive run fetches the mail of the user of this moment from all his accounts, at most 100
// mails of them. It commits as it goes, and holds no store while it waits or speaks to a server. So
// what it has stored stays when a later account fails, and a run that is cut off anywhere loses
// nothing.

namespace HMailLogic {

// Appends the ids of the new mails that are no spam, each once it is committed. It leaves
// "NewMails" and "NotifyMails", and the list of the messages that are too large.
//
// kErrorNoMailModule without the module, kErrorCannotCommit when the personal store is only read,
// kErrorBeingReceived when another run of the user lasts ten seconds more, kErrorNoPop3Server for
// an account without a server. The failure of an account leaves its address in the request argument
// "MailAddress": kErrorMailboxFull or kErrorTooManyElements for a full mailbox, kErrorDiskFull for
// a full disk, and those of DownloadMessages.
void ReceiveMail(std::vector<uint32_t>& filed);

}  // namespace HMailLogic

namespace mail {

// The request argument that names the account whose failure has ended a run.
inline constexpr char kFailedAddress[] = "MailAddress";

// A run and what follows it: its mails are forwarded by the user's rules, also those of a run that
// has failed later, and the trash is cleaned.
void ReceiveAndForward();

}  // namespace mail
