#pragma once

#include <cstdint>

#include "apps/messages/message_stores.h"

class HMessageStatusFileManager;

// A sender may ask the receivers to confirm that they have read his message. It then has the record
// "ReadTimes", empty at first; read_status.h keeps who has. A receiver confirms by saying so, by
// answering, or by throwing the message away. Until then his copy is unconfirmed.

bool HasReadTimes(HObject& message);

// Empty, false and 0 for a message that asks for no confirmation.
HValue GetMessageReadTime(HObject& message, uint32_t user_id);
bool HasUserReadMessage(HObject& message, uint32_t user_id);
int32_t GetMessageReaderCount(HObject& message);

// The list of readers as the login user may see it: once he is dropped, as it was then.
// kErrorObjectMissing for a message that is not there.
HMessageStatusFileManager& GetMessageReadStatus(const MessageAddress& address);

// The login user confirms the message that this element of his is a copy of. Nothing happens for
// any other element, and for a user who has been dropped.
void ConfirmMessage(HTarget& element);

namespace messages {

// Marks his copy as unconfirmed; the second only if the message asks and he has not read it.
void AskForConfirmation(HTarget& copy);
void AskForConfirmation(HTarget& copy, HObject& message);

// He writes a follow. The message is being changed anyway, so the markers are folded in.
void ConfirmByAnswer(HTarget& message);

}  // namespace messages
