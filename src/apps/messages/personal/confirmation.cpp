#include "apps/messages/personal/confirmation.h"

#include "apps/messages/folders/element_flags.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/personal/copies.h"
#include "apps/messages/personal/frozen_copies.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/personal/read_status.h"
#include "apps/messages/stored.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace messages;

namespace {

HMessageStatusFileManager& GetStatus() { return HMessageStatusFileManager::GetInstance(); }

}  // namespace

bool HasReadTimes(HObject& message) { return message.GetObject(key::kReadTimes) != nullptr; }

HValue GetMessageReadTime(HObject& message, uint32_t user_id) {
  HRecord* read_times = AsRecord(message.GetObject(key::kReadTimes));
  if (!read_times) return HValue();
  const HDataObjectInfo identity(MessageAddress::OfMessage(message));
  return GetStatus().GetReadTime(identity, read_times, user_id);
}

bool HasUserReadMessage(HObject& message, uint32_t user_id) {
  return !GetMessageReadTime(message, user_id).IsEmpty();
}

int32_t GetMessageReaderCount(HObject& message) { return GetStatus().CountReaders(message); }

HMessageStatusFileManager& GetMessageReadStatus(const MessageAddress& address) {
  HTarget& message = GetMessageFor(address);
  HTarget* visible = FindVisibleMessage(address, RequireLoginUserId());
  GetStatus().LoadReaders(visible ? *visible : message);
  return GetStatus();
}

void ConfirmMessage(HTarget& element) {
  if (!IsMessageElement(element) || HasValue(element, key::kDroppedAt)) return;
  const uint32_t user_id = RequireLoginUserId();
  const MessageAddress address = MessageAddress::OfCopy(element);
  HTarget* message = FindMessageFor(address);
  if (message && IsDropped(*message, user_id)) return;
  ConfirmFolderElement(element);
  if (!message) return;
  message->SetProperty(key::kVersion, GetNow());
  if (HasReadTimes(*message) && !HasUserReadMessage(*message, user_id)) {
    GetStatus().MarkRead(HDataObjectInfo(address), user_id);
  }
}

namespace messages {

void AskForConfirmation(HTarget& copy) {
  // A filter may have thrown it away as it came, which confirms it.
  if (IsFolderElementInTrash(copy)) return;
  MarkElementUnconfirmed(copy);
  AddUnconfirmedElement(copy, copy.GetProperty(key::kModified));
}

void AskForConfirmation(HTarget& copy, HObject& message) {
  if (HasReadTimes(message) && !HasUserReadMessage(message, RequireLoginUserId()))
    AskForConfirmation(copy);
}

void ConfirmByAnswer(HTarget& message) {
  if (!HasReadTimes(message)) return;
  if (IsReceiver(message, RequireLoginUserId())) {
    GetStatus().RecordReader(message, RequireLoginUserId(), GetNow());
    if (HTarget* copy = FindStoredFolderElementOf(message, CopyKind::kReceived)) {
      ConfirmFolderElement(*copy);
    }
  }
  GetStatus().FoldMarkers(message);
}

}  // namespace messages
