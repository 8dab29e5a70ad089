#pragma once

#include <cstdint>

#include "apps/messages/attachments.h"

// A new message or entry from the fields of a form: "Subject", "Data", "HtmlData", "URL", "Group",
// "EditableByReceivers" and the attachments. It has no receivers and no box yet, and the login user
// is its writer.

// One in the store "Message" or "Forum". An entry also takes "CanFollow" and the settings for
// simple replies, a message "UseConfirm". A term that is refused leaves the set as it was.
HTarget& CreateMessageFromForm(HTreeSet& messages, const MessageForm& form, MessageKind kind,
                               const messages::FileTarget& files);
// One in that member of the message database, with "UseConfirm" and the settings for simple
// replies.
HTarget& NewPrivateMessageObject(HTreeSet& messages, uint32_t database, const MessageForm& form,
                                 const messages::FileTarget& files);

// Keeps a form for later, in place of the login user's earlier one. "BC" tells one for the board.
void SaveMessageForm(const MessageForm& form);
// Keeps it as a memo in the folder "MemoFID", or else among the unsent ones. Answers the memo's id.
uint32_t SaveMessageAsMemo(const MessageForm& form);
