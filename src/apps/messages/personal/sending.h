#pragma once

#include <cstdint>
#include <span>

#include "apps/messages/message_form.h"
#include "apps/messages/message_stores.h"

// Sending and editing personal messages as the login user. writing.h tells the fields of the form.

// Sends a message, with the form's enquete, and files the sender's copy in "Sent". kErrorNoReceiver
// when none of the receivers is a user, kErrorTooManyMessages when the installation holds too many
// messages.
MessageAddress CreatePrivateMessage(const MessageForm& form,
                                    std::span<const uint32_t> receiver_ids);
// The same into the store "Message".
MessageAddress SendStoredMessage(const MessageForm& form, std::span<const uint32_t> receiver_ids);

// Takes the texts, the settings for simple replies and the enquete anew, removes the attachments
// that the form names and adds its drafts. Only the sender decides on "EditableByReceivers".
// kErrorMayNotEditMessage without CanEditMessage. Nobody is told.
void EditMessageContents(HTarget& message, const MessageForm& form);

namespace messages {

// The same, and the participants are told.
void EditMessage(const MessageAddress& address, const MessageForm& form);

// Tells the participants, in the way of the message's store.
enum class MessageChange { kEdit, kFollow };
void AnnounceChange(HTarget& message, MessageChange change);

}  // namespace messages

inline void EditPrivateMessage(const MessageForm& form, uint32_t database, uint32_t id) {
  messages::EditMessage(MessageAddress::Personal(database, id), form);
}
inline void EditStoredMessage(const MessageForm& form, uint32_t id) {
  EditPrivateMessage(form, 0, id);
}
