#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "apps/comments/follows.h"
#include "apps/comments/simple_replies.h"
#include "apps/messages/message_form.h"
#include "apps/messages/message_stores.h"

// The answers to a message or entry: follows, simple replies and mentions. They work alike in every
// store; only the rights and the way in which a change reaches the others differ. A message that is
// not there is kErrorObjectMissing.

namespace messages {

// Writes a follow from the form's "Data", "HtmlData", "Reply", "URL", "Group" and files, and
// answers its id; 0 for an entry that takes no follows. A receiver who answers has confirmed.
//
// kErrorEmptyFollow without text and files, kErrorMentionRefused and kErrorMentionOfNobody for the
// mentioned users, kErrorMayNotFollow for whoever was dropped or has deleted the message;
// kErrorNoRight for a stranger and in a box that the user may not write to.
uint32_t AddFollow(const MessageAddress& address, const MessageForm& form,
                   std::span<const uint32_t> mentioned = {});

// Deletes a follow with its files; false when there is none of that id. When it was the newest, the
// message shows the change before it as its latest again.
bool DeleteFollow(const MessageAddress& address, uint32_t follow_id,
                  MessageActor actor = MessageActor::kUser);

struct SimpleReply {
  // 0 for a reply to the message itself.
  uint32_t follow_id = 0;
  HString kind = {};
  ReplyAction action = ReplyAction::kGive;
};
// Stores the login user's simple reply or takes it back, and alerts the author. False when the
// follow is missing. It needs the right to follow; see also CheckSimpleReply.
bool SetSimpleReply(const MessageAddress& address, const SimpleReply& reply);

}  // namespace messages

// kErrorMayNotDeleteFollow unless the follow is the login user's own, and for whoever was dropped
// from the message or has deleted it.
void CheckFollowDeleteRight(HObject& message, HObject& follow, MessageKind kind);

// The users who cannot be mentioned in a follow of a personal message, since they do not take part
// or have deleted it. kErrorMentionOfNobody for an id that is no user's.
std::vector<uint32_t> ValidateMentionedUsers(HObject& message, std::span<const uint32_t> user_ids);

// The id of the first follow in the collection's present order that is not newer than the given
// one; 0 when there is none.
uint32_t SeekFollowAtOrBefore(HCollection& follows, uint32_t follow_id);

// The same operations by the kind of store.
inline uint32_t AddStoredFollow(uint32_t id, MessageKind kind, const MessageForm& form,
                                std::span<const uint32_t> mentioned = {}) {
  return messages::AddFollow({kind, 0, id}, form, mentioned);
}
inline uint32_t AddPrivateMessageFollow(uint32_t database, uint32_t id, const MessageForm& form,
                                        std::span<const uint32_t> mentioned = {}) {
  return messages::AddFollow(MessageAddress::Personal(database, id), form, mentioned);
}
inline bool DeleteStoredFollow(uint32_t id, uint32_t follow_id, MessageKind kind,
                               MessageActor actor = MessageActor::kUser) {
  return messages::DeleteFollow({kind, 0, id}, follow_id, actor);
}
inline bool DeletePrivateMessageFollow(uint32_t database, uint32_t id, uint32_t follow_id,
                                       MessageActor actor = MessageActor::kUser) {
  return messages::DeleteFollow(MessageAddress::Personal(database, id), follow_id, actor);
}
inline bool SetStoredSimpleReply(uint32_t id, MessageKind kind,
                                 const messages::SimpleReply& reply) {
  return messages::SetSimpleReply({kind, 0, id}, reply);
}
inline bool SetPrivateMessageSimpleReply(uint32_t database, uint32_t id,
                                         const messages::SimpleReply& reply) {
  return messages::SetSimpleReply(MessageAddress::Personal(database, id), reply);
}

inline HTreeSet& GetBulletinFollows(HObject& message) { return GetMessageFollows(message); }
inline HMap& GetMessageFollowNumbers(HObject& message) {
  return GetFollowNumbers(message, FollowThread::kMessage);
}
inline void NumberMessageFollows(HObject& message) {
  RenumberFollows(message, FollowThread::kMessage);
}
