#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/string.h"

class HMyFolder;

// Mail comes from other programs, and goes to them, as mailbox files. All of this is for the user
// of this moment.

namespace mail {

// Where a mailbox waits to be imported.
HString GetMboxImportPath();

}  // namespace mail

namespace HMailLogic {

// Imports that file into a folder, as mail that the account has received and the user has read. The
// file is gone afterwards, however it ends.
//
// kErrorBeingReceived while mail is being received, kErrorEmptyMailbox for a file without messages;
// kErrorTooManyElements or kErrorMailboxFull when the mailbox is full.
void ImportMbox(uint32_t account_id, HMyFolder& folder);
// One message; answers the id of the mail. A lone LF becomes CR LF.
uint32_t ImportMboxMessage(uint32_t account_id, HMyFolder& folder, std::string_view text);

// Writes the folder's received mail to standard output, the oldest first, after it has committed
// and closed the stores. Mail whose source is gone is left out.
void ExportMbox(HMyFolder& folder);

}  // namespace HMailLogic
