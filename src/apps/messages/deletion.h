#pragma once

#include <cstdint>

#include "apps/messages/message_stores.h"

namespace messages {

// Deletes a message or entry with its follows, files and read marks, and tells the participants,
// whose copies then go. False when it is not there. A user needs CheckMessageDeleteRight.
bool DeleteMessage(const MessageAddress& address, MessageActor actor = MessageActor::kUser);

// The same at the word of the login user, who must be its writer: kErrorNoRight.
bool WithdrawMessage(const MessageAddress& address);

}  // namespace messages

// kErrorNoRight for an entry that the login user has not written. Personal messages pass: whoever
// removes the last copy deletes them.
void CheckMessageDeleteRight(HObject& message, MessageKind kind);

inline bool DeleteStoredMessage(uint32_t id, MessageKind kind,
                                MessageActor actor = MessageActor::kUser) {
  return messages::DeleteMessage({kind, 0, id}, actor);
}
inline bool DeletePrivateMessage(uint32_t database, uint32_t id,
                                 MessageActor actor = MessageActor::kUser) {
  return messages::DeleteMessage(MessageAddress::Personal(database, id), actor);
}
