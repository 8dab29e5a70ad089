#pragma once

#include <cstdint>
#include <span>

#include "apps/messages/message_stores.h"

// A dropped receiver goes on seeing the message as it was then. That frozen copy lies in the
// message's "DeleteMessages" under his time in "OutTimes", and serves all who were dropped with him
// ("OutTargetUIDs"). Beside the message's properties and lists it has:
//
//   OutTime                         when it was made
//   FileIDs, FileNames              the numbers from 1 on, and the names of the attachments
//   LastFollowID                    the newest follow that he may still see
//   FollowFileNames                 by follow, the name of its first attachment
//   LastFollowDatas, LastFollowTimes   by user, the text and time of his newest follow

// Null for a user who is not dropped.
HTarget* FindOutCopyForUser(HObject& message, uint32_t user_id);

// Forgets that the user was dropped, or has deleted or removed the message. A frozen copy that
// nobody sees any more goes.
void ClearReceiverOutState(HObject& message, uint32_t user_id);

// Gives the target a copy of the source's list or record of that name. Null, and no copy, for one
// that is missing or empty.
HObject* CopyChildTo(HObject& source, const char* name, HObject& target);
void CopyAllProperties(HObject& source, HObject& target);

namespace messages {

// Makes the frozen copy for these receivers, and moves them to the dropped ones.
void FreezeFor(HTarget& message, std::span<const uint32_t> user_ids);

// The message as the user sees it: itself or, once he is dropped, his frozen copy. Null when that
// is missing.
HTarget* FindVisibleMessage(const MessageAddress& address, uint32_t user_id);

}  // namespace messages
