#pragma once

#include <cstdint>
#include <span>

#include "apps/comments/simple_replies.h"
#include "apps/messages/message_stores.h"

class HInternalAlertData;

// What tells a user that a message or entry concerns him by name: its arrival, a mention in a
// follow, a simple reply to what he has written.

// Fills the record for a follow, or without one for the message as new or as changed. It stays
// untouched when the message is not there.
enum class MentionOccasion : char { kArrived = 'a', kChanged = 'm' };
void InitMessageMentionAlert(HInternalAlertData& alert, const MessageAddress& address,
                             HObject* follow, MentionOccasion occasion = MentionOccasion::kArrived);

// Tells the users that a personal message has come for them.
void PostMessageMentionAlerts(HObject& message, std::span<const uint32_t> user_ids);
// Notes the users on the follow and tells them. They head the writer's list of recent mentions.
void PostMentions(const MessageAddress& address, HObject& follow,
                  std::span<const uint32_t> user_ids);
// Withdraws the mentions of a follow that is about to go.
void PostMentionRemoved(const MessageAddress& address, HObject& follow);

// Whether a notification still holds. That of an entry: he may read the entry, which takes follows
// and is not waiting. That of a message: he has a copy outside the trash and is not
// dropped, and, unless he is mentioned in a follow, still subscribes to it.
bool IsForumNotificationValid(HObject& notification);
bool IsMessageNotificationValid(HObject& notification);

namespace messages {

// Tells the author of a message or follow what is due after a simple reply to it.
void PostReplyAlert(ReplyAlert due, const MessageAddress& address, HObject& message,
                    HObject& target);

// The copy that a message's notification leads to: the received one, else the sent one, but none in
// the trash.
HTarget* FindNotifiedCopy(HObject& notification);

}  // namespace messages
