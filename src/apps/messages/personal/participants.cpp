#include "apps/messages/personal/participants.h"

#include <algorithm>
#include <unordered_set>

#include "apps/messages/stored.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

using namespace messages;

int32_t GetReceiverCount(HObject& message) {
  const HVector* receivers = AsVector(message.GetObject(key::kReceiverIds));
  return receivers ? receivers->GetCount() : 0;
}

bool IsOutReceiver(HObject& message, uint32_t user_id) {
  return ListHolds(message, key::kDroppedIds, user_id);
}

bool IsFormerReceiver(const MessageAddress& address, uint32_t user_id) {
  HTarget* message = FindMessageFor(address);
  return message && IsDropped(*message, user_id);
}

void CheckReceiverOperation(HObject& message, ReceiverOperation operation) {
  RequireReceivers(message, kErrorInternal);
  const uint32_t user_id = RequireLoginUserId();
  if (!HasDeleted(message, user_id)) {
    if (IsSenderOrReceiver(message, user_id)) return;
    if (!IsOutReceiver(message, user_id)) throw HServerException(kErrorNoRight);
  }
  if (operation == ReceiverOperation::kConfirm) throw 0;
  throw HQXException(operation == ReceiverOperation::kWrite ? kErrorMayNotFollow
                                                            : kErrorMayNotDeleteFollow);
}

bool CanEditMessage(HObject& message, uint32_t user_id, DeletedReceivers deleted) {
  if (IsSender(message, user_id)) return true;
  if (IsOutReceiver(message, user_id)) return false;
  if (deleted == DeletedReceivers::kRefused && HasDeleted(message, user_id)) return false;
  if (message.GetObject(key::kReceiverIds) && !IsReceiver(message, user_id)) return false;
  return HasFlag(message, key::kEditable) || !FindUser(GetId(message, key::kCreatorId));
}

void MarkMessageDeleted(HObject& message, const HValue& time, MessageRemoval removal) {
  const uint32_t user_id = RequireLoginUserId();
  if (removal == MessageRemoval::kRestored) {
    return RemoveFromList(message, key::kDeletedIds, user_id);
  }
  AddOnce(GetOrCreateValues(message, key::kDeletedIds), user_id);
  GetRecord(message, key::kDeletedTimes).SetValueAt(user_id, time);
  if (removal == MessageRemoval::kForGood)
    AddOnce(GetOrCreateValues(message, key::kRemovedIds), user_id);
}

bool AllParticipantsRemoved(HObject& message) {
  RequireReceivers(message, kErrorObjectMissing);
  const std::vector<uint32_t> ids = ListIds(message.GetObject(key::kRemovedIds));
  const std::unordered_set<uint32_t> removed(ids.begin(), ids.end());
  const auto has_removed = [&removed](uint32_t id) {
    return removed.contains(id) || !FindUser(id);
  };
  return has_removed(GetId(message, key::kCreatorId)) &&
         std::ranges::all_of(ListIds(message.GetObject(key::kReceiverIds)), has_removed) &&
         std::ranges::all_of(ListIds(message.GetObject(key::kDroppedIds)), has_removed);
}

HString GetFirstReceiverName(const MessageAddress& address) {
  const uint32_t id = GetFirstReceiverID(address);
  if (id == 0) return HString();
  if (HTarget* user = FindUser(id)) return GetText(*user, key::kName);
  return RecordValue(GetMessageFor(address), key::kReceiverNames, id).GetString();
}

uint32_t GetFirstReceiverID(const MessageAddress& address) {
  HTarget* message = GetCurrentLoginUser() ? FindMessageFor(address) : nullptr;
  if (!message) return 0;
  const std::vector<uint32_t> receivers = ListIds(message->GetObject(key::kReceiverIds));
  for (const uint32_t id : receivers) {
    if (id != RequireLoginUserId() && FindUser(id)) return id;
  }
  if (IsReceiver(*message, RequireLoginUserId())) return RequireLoginUserId();
  return receivers.empty() ? 0 : receivers.front();
}

namespace messages {

void RequireReceivers(HObject& message, int32_t error) {
  if (!AsVector(message.GetObject(key::kReceiverIds))) throw HServerException(error);
}

bool IsSender(HObject& message, uint32_t user_id) {
  return GetId(message, key::kCreatorId) == user_id;
}

bool IsReceiver(HObject& message, uint32_t user_id) {
  return ListHolds(message, key::kReceiverIds, user_id);
}

bool IsSenderOrReceiver(HObject& message, uint32_t user_id) {
  return IsSender(message, user_id) || IsReceiver(message, user_id);
}

bool IsDropped(HObject& message, uint32_t user_id) {
  return IsOutReceiver(message, user_id) && !IsReceiver(message, user_id);
}

bool HasDeleted(HObject& message, uint32_t user_id) {
  return ListHolds(message, key::kDeletedIds, user_id);
}

}  // namespace messages
