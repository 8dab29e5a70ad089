#pragma once

// Personal mail: each user fetches his over POP3, reads, files and searches it, and sends by SMTP.
//
//   accounts/    servers, accounts and signatures, in the main store (apps/mailer/mailer.h)
//   mime/        a received mail with its parts, and the copy of a sent one
//   mailbox/     folders and what lies in them: sizes, trash, filters, search, notes, history
//   receiving/   the receive run, the count after a log-in, and the job that receives for everybody
//   sending/     drafts, attachments, sending and automatic forwarding
//
// All of a user's mail lies below "Mail" in his personal store:
//
//   "Elements"                    owns every mail and note, by "CTime"
//   "Folders"                     owns every folder; "Root", "Inbox", "Sent", "Unsent" and "Trash"
//                                 are relations to the special ones
//   "Flag", "Subscribe"           the flagged elements; the folders whose new mail he is told of
//   "Filters", "SpamFilter", "AutoForward"      his rules
//   "MailAccounts", "ErrMails"    what is known of his servers' messages; those that are too large
//   "Histories", "InputHistory"   his mails by address; his last recipients
//   "Temp", "Draft", "Files", "ForwardFileIDs"  the mail that he is writing
//
// The source of a mail and the bytes of an attachment lie under "Personal", his id and the
// object's. The operations are those of the user of the moment, so no id can reach another user's
// mail.

// Registers the stored classes, the check after a log-in, and the row of notifications.
void RegisterMail();
