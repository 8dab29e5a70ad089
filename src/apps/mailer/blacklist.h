#pragma once

#include <cstdint>

#include "foundation/text/string.h"

// Whoever runs the installation can keep mail accounts away from parts of his network, by a file
// "mailserver.ini" beside "qx.ini":
//
//   [Black]
//   Subnet=10.0.0.0/8, 192.168.0.0/16:110
//
// An entry without a port stands for all ports; one that cannot be read is passed over.
namespace HMailLogic {

// Without such a file every host is allowed, and no name is looked up. With one, a host is refused
// when any of its addresses is listed, and when it has none. HFileException for a file that cannot
// be read.
bool IsMailServerAllowed(const HString& host, uint16_t port);
// kErrorPop3Blacklisted for a POP3 server that is refused.
void AssertMailServerAllowed(const HString& host, uint16_t port);
// kErrorSmtpBlacklisted for an SMTP server that is refused; an empty host passes.
void AssertSmtpServerAllowed(const HString& host, uint16_t port);

}  // namespace HMailLogic
