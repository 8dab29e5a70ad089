#pragma once

#include <functional>

#include "apps/mailer/servers.h"

// The settings of a server or an account are tried there before they are stored. A server may take
// a minute to answer, and the stores would be closed to everybody meanwhile. So while the page can
// start again, a trial only is noted: when the page has ended, all stores close, everything is
// tried, and the page runs once more: it stores what has passed, or fails where it has asked for
// the trial, so that the error tells the row of a table.
namespace mailer {

// Makes the trial, or notes it, unless it was made already. The key tells what is tried. A trial
// opens no store, and throws when it fails: nothing of the request is stored then.
void TryBeforeStoring(const HString& key, std::function<void()> trial);
HString DescribeTrial(const Pop3Mailbox& mailbox);
HString DescribeTrial(const SmtpServer& server);

// At the end of each page.
void MakeNotedTrials();

}  // namespace mailer
