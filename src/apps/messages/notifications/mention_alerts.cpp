#include "apps/messages/notifications/mention_alerts.h"

#include "apps/comments/follows.h"
#include "apps/comments/mentions.h"
#include "apps/messages/attachments.h"
#include "apps/messages/board/boxes.h"
#include "apps/messages/board/terms.h"
#include "apps/messages/folders/element_flags.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/personal/copies.h"
#include "apps/notify/alerts/mention_alerts.h"
#include "apps/notify/notifications/simple_replies.h"
#include "server/relations.h"
#include "server/stored.h"

using namespace messages;

namespace {

HString GetItemKey(const MessageAddress& address) {
  return address.IsEntry() ? HString::Formatted("b-%lu", address.id)
                           : HString::Formatted("m-%lu-%lu", address.database, address.id);
}

HString GetFollowKey(const MessageAddress& address, HObject& follow) {
  return HString::Formatted("%s-%lu", GetItemKey(address), GetId(follow, kFollowNumber));
}

HString GetBoxQuery(HObject& entry) {
  HTarget& box = GetEntryBox(entry);
  return HString::Formatted("&GID=%lu&CID=%lu", GetId(box, key::kGroupId),
                            GetId(box, key::kCategoryId));
}

}  // namespace

void InitMessageMentionAlert(HInternalAlertData& alert, const MessageAddress& address,
                             HObject* follow, MentionOccasion occasion) {
  HTarget* message = FindMessageFor(address);
  if (!message) return;
  if (follow) {
    alert.SetModifier(*follow, key::kCreatorId, key::kCreator, key::kCreated);
    InitMentionAlert(alert, GetFollowKey(address, *follow), follow->GetOID());
  } else {
    InitMentionAlert(alert, GetItemKey(address) + "-0-" + static_cast<char>(occasion), 0);
  }
  // The recipient finds his copy under the message's time.
  if (!address.IsEntry()) alert.SetCreator(*message, key::kCreatorId, key::kCreator, key::kCreated);
  alert.subject = GetText(*message, key::kSubject);
  alert.data = notify::MakeExcerpt(GetText(follow ? *follow : *message, key::kData));
  notify::AddCommentLines(alert);
}

void PostMessageMentionAlerts(HObject& message, std::span<const uint32_t> user_ids) {
  HInternalAlertData alert;
  InitMessageMentionAlert(alert, MessageAddress::OfMessage(message), nullptr);
  PostMentionAlerts(alert, user_ids);
}

void PostMentions(const MessageAddress& address, HObject& follow,
                  std::span<const uint32_t> user_ids) {
  if (user_ids.empty()) return;
  WriteMentions(follow, user_ids);
  HInternalAlertData alert;
  InitMessageMentionAlert(alert, address, &follow);
  PostMentionAlerts(alert, user_ids);
  AddMentionInputHistory(user_ids);
}

void PostMentionRemoved(const MessageAddress& address, HObject& follow) {
  PostMentionDeleteAlerts(GetFollowKey(address, follow), follow.GetOID(),
                          GetMentionedUsers(follow));
}

bool IsForumNotificationValid(HObject& notification) {
  HTarget* entry = FindMessage(GetId(notification, "BID"), MessageKind::kBulletin);
  return entry && CanReadEntry(*entry) && !HasFlag(*entry, key::kDisableFollow) &&
         !IsWaiting(*entry);
}

bool IsMessageNotificationValid(HObject& notification) {
  const auto [message, received, sent] =
      FindCopies(MessageAddress::OfCopy(notification), notification.GetProperty(key::kCreated));
  const bool has_received =
      received && !IsFolderElementOut(*received) && !IsFolderElementInTrash(*received);
  if (!has_received && (!sent || IsFolderElementInTrash(*sent))) return false;
  return HasFlag(notification, "FNUM") || IsMessageElementSubscribed(sent ? *sent : *received);
}

namespace messages {

void PostReplyAlert(ReplyAlert due, const MessageAddress& address, HObject& message,
                    HObject& target) {
  const bool is_follow = &target != &message;
  const uint32_t item_id = is_follow ? target.GetOID() : 0;
  const uint32_t author = GetId(target, key::kCreatorId);
  if (due == ReplyAlert::kNone || author == 0) return;  // nobody has written an imported entry
  if (due == ReplyAlert::kWithdraw) {
    return PostSimpleReplyDeleteAlert(GetItemKey(address), item_id, author);
  }
  const HString text = GetText(target, key::kData);
  PostSimpleReplyAlert({.item_key = GetItemKey(address),
                        .item_id = item_id,
                        .users = GetSimpleReplyUsers(target),
                        .subject = GetText(message, key::kSubject),
                        .text = text.IsEmpty() && is_follow ? GetFirstFileName(target) : text,
                        .url = address.IsEntry() ? GetBoxQuery(message) : HString(),
                        .owner = author,
                        .label = GetText(message, kSimpleReplyName)});
}

HTarget* FindNotifiedCopy(HObject& notification) {
  HTarget* copy =
      FindCopies(MessageAddress::OfCopy(notification), notification.GetProperty(key::kCreated))
          .GetPreferred();
  return copy && !IsFolderElementInTrash(*copy) ? copy : nullptr;
}

}  // namespace messages
