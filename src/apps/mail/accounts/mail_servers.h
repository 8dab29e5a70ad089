#pragma once

#include <cstdint>

#include "apps/mailer/servers.h"

class HProperties;

// The mail servers that an administrator offers to the accounts: each a POP3 and an SMTP server
// under one name. Saving connects to both (apps/mailer/trials.h).

namespace mail {

// Of a server and of an account: when it was last saved.
inline constexpr char kVersion[] = "Version";
// Of an account: the name that its mail comes from.
inline constexpr char kTitle[] = "Title";

// Copies hosts, ports and ways of logging in from a form, which names them as they are stored. An
// encryption counts only with its switch, "POP3Encryption" or "SMTPEncryption".
void StoreServerFields(HObject& server, const HProperties& form);

}  // namespace mail

namespace HMailLogic {

// From such a form with "Name". kErrorBlankText for a name or host that is no text,
// kErrorServerNameTaken for a name that another server has, and the errors of the two checks.
void SetMailServerValues(HObject& server, const HProperties& form);
uint32_t AddMailServer(const HProperties& form);
// kErrorObjectMissing for an unknown server.
void ModifyMailServer(uint32_t server_id, const HProperties& form);

// Both greet a server without logging in, after a look at the blacklist; an empty host passes.
// kErrorCheckUnknownHost for an unknown host.
//
// With POP before SMTP it only connects. kErrorCheckCannotConnect when that fails, kErrorInternal
// for any other failure.
void CheckSmtpServer(const mailer::SmtpServer& server);
// kErrorPop3Check for any other failure.
void CheckPop3Server(const mailer::Pop3Mailbox& mailbox);

}  // namespace HMailLogic
