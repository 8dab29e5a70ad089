/*
 * Adds and deletes follows and stores simple replies, both for personal messages and for board
 * entries. The address decides which rights apply and how a change is made known. A new follow, or
 * the deletion of the newest one, first rewrites the message's latest change; Publish then stamps
 * an entry, or alerts the participants of a personal message. That order matters, because Publish
 * passes the modified time on to the board.
 */
#include "apps/messages/threads.h"

#include "apps/comments/mentions.h"
#include "apps/messages/attachments.h"
#include "apps/messages/board/boxes.h"
#include "apps/messages/board/terms.h"
#include "apps/messages/board/whats_new.h"
#include "apps/messages/message.h"
#include "apps/messages/notifications/mention_alerts.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/personal/sending.h"
#include "apps/messages/stored.h"
#include "apps/objects/access.h"
#include "foundation/text/text_checks.h"
#include "objectdb/model/container_list.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/stamps.h"

using namespace messages;

namespace {

// The names under which an object tells who wrote something, and when.
struct Stamp {
  const char* time;
  const char* user_id;
  const char* user;
  const char* group;
};
constexpr Stamp kCreation{key::kCreated, key::kCreatorId, key::kCreator, key::kCreatorGroup};
constexpr Stamp kEdit{key::kEdited, key::kEditorId, key::kEditor, key::kEditorGroup};

// Copies one set of author fields over the message's modifier fields. The source can be a follow
// or the message itself, as when an edit is the latest change.
void TakeLatestChangeFrom(HObject& source, const Stamp& stamp, HObject& message) {
  message.SetProperty(key::kModified, source.GetProperty(stamp.time));
  message.SetProperty(key::kModifierId, source.GetProperty(stamp.user_id));
  message.SetProperty(key::kModifier, source.GetProperty(stamp.user));
  message.SetProperty(key::kModifierGroup, source.GetProperty(stamp.group));
}

// After the newest follow has gone. Answers what the latest change is now.
MessageChange RestoreLatestChange(HObject& message) {
  HTarget* newest = FindNewestFollow(message);
  if (!newest) {
    message.SetProperty(key::kModified, message.GetProperty(key::kCreated));
    for (const char* name : {key::kModifierId, key::kModifier, key::kModifierGroup}) {
      message.RemoveProperty(name);
    }
  } else if (WasEditedAfterFollows(message)) {
    TakeLatestChangeFrom(message, kEdit, message);
    return MessageChange::kEdit;
  } else {
    TakeLatestChangeFrom(*newest, kCreation, message);
  }
  return MessageChange::kFollow;
}

// Keeps the login user's newest follow, which a frozen copy would quote.
void NoteOwnLastFollow(HObject& message) {
  for (HMapWalk follows(FindMessageFollows(message)); HObject* follow = follows.Next();) {
    if (GetId(*follow, key::kCreatorId) != RequireLoginUserId()) continue;
    GetRecord(message, key::kLastFollowIds).SetValueAt(RequireLoginUserId(), follow->GetOID());
    return;
  }
  RemoveFromRecord(message, key::kLastFollowIds, RequireLoginUserId());
}

// Needs the modified fields to be up to date already. The kind of change matters for personal
// messages only; an entry is stamped the same way for both.
void Publish(HTarget& message, const MessageAddress& address, MessageChange change) {
  if (address.IsEntry()) {
    StampBulletinUpdate(message);
    StampBulletinChange(message, TimeOf(message, key::kModified));
  } else {
    AnnounceChange(message, change);
    NoteOwnLastFollow(message);
  }
}

// A personal message leaves the decision to the receiver rules. An entry refuses when follows are
// switched off or the user may not write in its box.
void CheckMayAnswer(HTarget& message, const MessageAddress& address) {
  if (!address.IsEntry()) return CheckReceiverOperation(message, ReceiverOperation::kWrite);
  if (HasFlag(message, key::kDisableFollow) || IsBoxDenied(GetEntryBox(message), kWrites)) {
    throw HServerException(kErrorNoRight);
  }
}

// Only who can see the entry now may be called to it.
std::vector<uint32_t> ValidateEntryMentions(HTarget& entry, std::span<const uint32_t> user_ids) {
  return FindRefusedMentions(user_ids, [&entry](uint32_t user_id) {
    // While an entry is waiting, its creator is the one person who can be mentioned, whatever the
    // rights of the box say.
    if (IsWaiting(entry)) return user_id == GetId(entry, key::kCreatorId);
    return !IsBoxDenied(GetEntryBox(entry), kReads, user_id);
  });
}

}  // namespace

namespace messages {

// All checks come before the follow is made, so a refused mention or an empty text leaves nothing
// behind. Answers the id of the new follow.
uint32_t AddFollow(const MessageAddress& address, const MessageForm& form,
                   std::span<const uint32_t> mentioned) {
  HTarget& message = GetMessageFor(address);
  // An entry that takes no follows answers 0 here; CheckMayAnswer would throw kErrorNoRight for
  // the same flag.
  if (address.IsEntry() && HasFlag(message, key::kDisableFollow)) return 0;
  CheckMayAnswer(message, address);
  RefuseMentions(address.IsEntry() ? ValidateEntryMentions(message, mentioned)
                                   : ValidateMentionedUsers(message, mentioned));
  // Files alone are enough for a follow, but blank text without files is not.
  if (!form.HasFiles() && IsBlankText(form.GetText(key::kData).View())) {
    throw HQXException(kErrorEmptyFollow);
  }

  HTarget& follow = AddNumberedFollow(message, FollowThread::kMessage);
  form.CopyTextsTo(follow, {"Reply", key::kData, key::kHtmlData, key::kUrl});
  StampCreator(follow, form.GetText(key::kCreatorGroup));
  if (form.HasFiles()) {
    AttachFollowFiles(
        follow, form,
        address.IsEntry() ? GetBoxFileTarget(GetEntryBox(message)) : GetFileTargetOf(message));
  }
  PostMentions(address, follow, mentioned);

  // Must precede Publish, which hands the modified time to the board for an entry.
  TakeLatestChangeFrom(follow, kCreation, message);
  if (!address.IsEntry()) ConfirmByAnswer(message);
  Publish(message, address, MessageChange::kFollow);
  return follow.GetOID();
}

bool DeleteFollow(const MessageAddress& address, uint32_t follow_id, MessageActor actor) {
  HTarget& message = GetMessageFor(address);
  HTarget* follow = FindFollow(message, follow_id);
  if (!follow) return false;
  CheckFollowDeleteRight(message, *follow, address.kind);

  // Has to be asked while the follow is still in the thread; after the removal another one would
  // be the newest.
  const bool was_newest = follow == FindNewestFollow(message);
  // Files and mentions are taken back first, as both calls need the follow that RemoveByOID takes
  // away.
  RemoveFollowFiles(*follow, address.kind, actor);
  PostMentionRemoved(address, *follow);
  if (!GetMessageFollows(message).RemoveByOID(follow_id)) return false;
  message.SetProperty(key::kVersion, GetNow());
  // Deleting an older follow leaves the latest change as it is, so nothing is published.
  // RestoreLatestChange runs before the body of Publish, which thus finds the new time.
  if (was_newest) Publish(message, address, RestoreLatestChange(message));
  return true;
}

// Follow id 0 means that the reply belongs to the message itself. An unknown follow answers false
// before anything is stored or numbered.
bool SetSimpleReply(const MessageAddress& address, const SimpleReply& reply) {
  HTarget& message = GetMessageFor(address);
  CheckMayAnswer(message, address);
  CheckSimpleReply(message, reply.kind.View());
  HTarget* target = reply.follow_id == 0 ? &message : FindFollow(message, reply.follow_id);
  if (!target) return false;
  NumberFollowsOnce(message, FollowThread::kMessage);
  // The reply is stored first, and what StoreSimpleReply answers goes into the alert.
  PostReplyAlert(StoreSimpleReply(*target, reply.kind, reply.action), address, message, *target);
  message.SetProperty(key::kVersion, GetNow());
  return true;
}

}  // namespace messages

// In a personal message even an administrator can delete only his own follows, and needs the
// receiver's right to delete as well. In an entry he may delete anyone's, while other users are
// held to their own.
void CheckFollowDeleteRight(HObject& message, HObject& follow, MessageKind kind) {
  if (kind == MessageKind::kPersonal) {
    CheckReceiverOperation(message, ReceiverOperation::kDelete);
  } else if (IsAdministrator()) {
    return;
  }
  if (GetId(follow, key::kCreatorId) != RequireLoginUserId())
    throw HQXException(kErrorMayNotDeleteFollow);
}

// Senders and receivers can be mentioned, but not those who have deleted the message.
std::vector<uint32_t> ValidateMentionedUsers(HObject& message, std::span<const uint32_t> user_ids) {
  return FindRefusedMentions(user_ids, [&message](uint32_t user_id) {
    return IsSenderOrReceiver(message, user_id) && !HasDeleted(message, user_id);
  });
}

// Expects the follows by falling id, since the first one that is not above the given id wins. With
// 9, 7, 4 in the list, 8 gives 7, 4 gives 4, and 3 gives 0 because no follow is that old.
uint32_t SeekFollowAtOrBefore(HCollection& follows, uint32_t follow_id) {
  for (HListWalk walk(&follows); HObject* follow = walk.Next();) {
    if (follow->GetOID() <= follow_id) return follow->GetOID();
  }
  return 0;
}
