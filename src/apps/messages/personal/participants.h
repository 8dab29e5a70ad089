#pragma once

#include <cstdint>

#include "apps/messages/message_stores.h"

// Who takes part in a personal message, and what he may do with it:
//
//   the sender   "UID"
//   receivers    "UIDs", with their "Names" of the time when they were added
//   dropped      "OutUIDs" and "OutTimes": no receivers any more, they keep a frozen copy
//
// Any of them may have deleted it ("DeleteUIDs", "DeleteTimes"): all his copies are in the trash or
// gone. Once all are gone he has also removed it ("RemoveUIDs").

int32_t GetReceiverCount(HObject& message);
bool IsOutReceiver(HObject& message, uint32_t user_id);
// Whether the message exists, and the user was dropped and is no receiver again.
bool IsFormerReceiver(const MessageAddress& address, uint32_t user_id);

// Asks whether the login user may follow and reply, delete a follow, or confirm. A stranger gets
// kErrorNoRight. Whoever was dropped or has deleted the message gets kErrorMayNotFollow,
// kErrorMayNotDeleteFollow, or a thrown 0. kErrorInternal for a message without "UIDs".
enum class ReceiverOperation { kWrite, kDelete, kConfirm };
void CheckReceiverOperation(HObject& message, ReceiverOperation operation);

// Who may change the text and the receivers: the sender; a receiver when the sender allows it or is
// no user any more, and unless he has deleted the message.
enum class DeletedReceivers { kRefused, kKept };
bool CanEditMessage(HObject& message, uint32_t user_id,
                    DeletedReceivers deleted = DeletedReceivers::kRefused);

// Notes what the login user has done with the last of his copies that was elsewhere.
enum class MessageRemoval { kRestored, kTrashed, kForGood };
void MarkMessageDeleted(HObject& message, const HValue& time, MessageRemoval removal);
// Whether nobody is left who has a copy. kErrorObjectMissing for a message without "UIDs".
bool AllParticipantsRemoved(HObject& message);

// Whom a list names for the login user: the first receiver who is somebody else and still a user,
// else he himself, else the first of all. Empty and 0 without a user, a message or receivers.
HString GetFirstReceiverName(const MessageAddress& address);
uint32_t GetFirstReceiverID(const MessageAddress& address);
inline HString GetFirstStoredReceiverName(uint32_t id) {
  return GetFirstReceiverName(MessageAddress::Personal(0, id));
}
inline uint32_t GetFirstStoredReceiverID(uint32_t id) {
  return GetFirstReceiverID(MessageAddress::Personal(0, id));
}

namespace messages {

// Raises HServerException with that code for a message without its list of receivers.
void RequireReceivers(HObject& message, int32_t error);
bool IsSender(HObject& message, uint32_t user_id);
bool IsReceiver(HObject& message, uint32_t user_id);
bool IsSenderOrReceiver(HObject& message, uint32_t user_id);
bool IsDropped(HObject& message, uint32_t user_id);
bool HasDeleted(HObject& message, uint32_t user_id);

}  // namespace messages
