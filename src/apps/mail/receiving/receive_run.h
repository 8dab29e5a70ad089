#pragma once

#include <cstdint>
#include <vector>

// A receive run fetches the mail of the user of this moment from all his accounts, at most 100
// mails of them. The account that has used up the last run's budget comes last. It commits as it
// goes, and holds no store while it waits or speaks to a server. So what it has stored stays when
// something fails later, and a run that is cut off anywhere loses nothing.

namespace HMailLogic {

// Appends the ids of the new mails that are no spam, each once it is committed. It leaves
// "NewMails" and "NotifyMails", and the list of the messages that are too large.
//
// kErrorNoMailModule without the module, kErrorCannotCommit when the personal store is only read,
// kErrorBeingReceived when another run of the user lasts ten seconds more. Others leave the address
// of an account in the request argument "MailAddress": kErrorMailboxFull or kErrorTooManyElements
// for a full mailbox and kErrorDiskFull for a full disk, which end the run, and the first failure
// of DownloadMessages, once all accounts have been asked.
void ReceiveMail(std::vector<uint32_t>& filed);

}  // namespace HMailLogic

namespace mail {

// The request argument that names the account whose failure a run tells of. With the error's code
// it also stands in Personal "Mail" until a run succeeds.
inline constexpr char kFailedAddress[] = "MailAddress";
inline constexpr char kReceiveError[] = "ReceiveError";

// A run and what follows it, also when it has failed: its mails are forwarded by the user's rules,
// and the trash is cleaned.
void ReceiveAndForward();

}  // namespace mail
