#pragma once

// What every application needs to send a mail, and what the mail application shares with them.
//
//   settings.h     the stored settings of mail: the installation's, and each user's
//   servers.h      how servers are reached, as plain values, and the conversations with them
//   job_round.h    what a job for many people has learned about silent servers
//   blacklist.h    the servers that nobody may speak to
//   system_mail.h  the short mails that the system writes itself, and the links in them
//   trials.h       how settings are tried before they are stored
//   outbox.h       where those wait for the commit
//   phone_mails.h  the mails that set up a user's phone
//
// In the main store:
//
//   Config / "Mail"                  what users may do with mail, and the limits
//   Config / "SpamFilter"            the conditions that hold for everybody
//   Config / "MailServers"           the servers that accounts name
//   Config / "MailConfig"            server and account of the system's own mail, in one object
//   Users / user / "MailAccounts"    his accounts
//   Users / user / "Signatures"      his signatures
//
// A server may take minutes to answer, and an open store keeps writers out. So settings are read
// first, and servers are spoken to once the stores are closed.

void RegisterMailer();
