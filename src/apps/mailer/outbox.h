#pragma once

#include <functional>

#include "apps/mailer/servers.h"

// The mail that the system writes itself announces what a request has stored. So it waits here, is
// released by the commit, and leaves when the answer has gone out; a job sends it when its stores
// are closed. A request that fails, or a page that starts again, sends nothing.
//
// A mail that cannot be sent never fails the request: it costs a line in "errorlog.txt", and is not
// tried again. So does each recipient whom the server refuses; the others get it. A server has 30
// seconds for each answer; once it has been silent, its other mails are only logged.
namespace mailer {

// Is told why a mail did not leave, or not for one of its recipients, after all have been tried. It
// may read the stores.
using FailureHandler = std::function<void(const SendFailure&)>;

void QueueMail(const SmtpServer& server, COutgoingMessage message, FailureHandler on_failure = {});

// The line in "errorlog.txt" for a mail of the system that did not leave.
void LogUnsentMail(int32_t code, const HString& reply = {});

}  // namespace mailer
