#pragma once

#include <cstdint>
#include <span>

#include "apps/messages/message_stores.h"

// Changing the receivers of a personal message. The login user works through one of his own copies
// of it, `element_id`: kErrorCopyMissing when that is none. Those who come may read the message's
// files from then on, those who go no longer, and all of them are told.

// Makes these the receivers, in this order, and answers how many came new or came back. Ids that
// are no user's count only where they are receivers already. Receivers who have deleted the message
// come back when they are named, and otherwise stay as they are, at the end. kErrorNoReceiver when
// none of the ids counts.
enum class PresentReceivers { kKept, kAddedAgain };
int32_t AddMessageReceivers(HTarget& message, std::span<const uint32_t> user_ids,
                            PresentReceivers present = PresentReceivers::kKept);
// "Receivers" is one name for lists: the first that is not the sender's, else his.
void UpdateReceiversText(HObject& message);

// The same through a copy, which must not lie in the trash (kErrorMayNotAddReceivers). They ask no
// right, and answer whether somebody came.
bool AddReceiversToMessage(uint32_t element_id, const MessageAddress& address,
                           std::span<const uint32_t> user_ids);
inline bool AddReceiversToStoredMessage(uint32_t element_id, uint32_t id,
                                        std::span<const uint32_t> user_ids) {
  return AddReceiversToMessage(element_id, MessageAddress::Personal(0, id), user_ids);
}

// Drops those of the users who are receivers; false when none is. It asks no right.
// kErrorDropFromTrash through a copy in the trash, kErrorSenderCannotBeDropped for the sender as
// long as he is a user.
bool DropMessageReceivers(uint32_t element_id, const MessageAddress& address,
                          std::span<const uint32_t> user_ids);

// Drops and adds so that these are the receivers, beside those who have deleted the message.
// kErrorMayNotChangeReceivers without CanEditMessage.
void ApplyDraftReceivers(uint32_t element_id, const MessageAddress& address,
                         std::span<const uint32_t> user_ids);

namespace messages {

// Adds the users behind the present receivers, but nobody who has deleted the message.
// kErrorMayNotAddReceivers without CanEditMessage.
void AddFurtherReceivers(uint32_t element_id, const MessageAddress& address,
                         std::span<const uint32_t> user_ids);

}  // namespace messages
