#include "apps/messages/personal/frozen_copies.h"

#include "apps/comments/follows.h"
#include "apps/messages/attachments.h"
#include "apps/messages/message.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/personal/read_status.h"
#include "apps/messages/stored.h"
#include "objectdb/model/container_list.h"
#include "server/stored.h"

using namespace messages;

namespace {

constexpr char kFrozenCopies[] = "DeleteMessages";
constexpr char kViewers[] = "OutTargetUIDs";

HTarget& NewFrozenCopy(HTarget& message) {
  HMap& copies = *AsMap(GetOrCreateObject(&message, kFrozenCopies, HInterfaceKind::kMap,
                                          HUniqueTimeStampMap::kClassName));
  // A time names one copy, so a second one within the same second takes the next.
  HValue time = GetNow();
  while (copies.ContainsKey(time)) time = HValue::TimeStamp(time.GetLong() + 1);
  HTarget& copy = *message.GetDatabase()->NewObject<HMessage>();
  if (!copies.Add(time, &copy)) throw HServerException(kErrorCannotMakeObject);
  CopyAllProperties(message, copy);
  copy.SetProperty(key::kDroppedAt, time);
  return copy;
}

void FreezeFileNames(HObject& message, HObject& copy) {
  uint32_t number = 0;
  const auto note = [&](HObject& file) {
    AddOnce(GetOrCreateValues(copy, key::kFileIds), ++number);
    GetRecord(copy, "FileNames").SetValueAt(number, file.GetProperty(key::kFileName));
  };
  HListWalk older(AsCollection(message.GetObject(key::kOlderFiles)));
  while (HObject* file = older.Next()) note(*file);
  for (HTarget* file : ListAttachedFiles(message)) note(*file);
}

void FreezeFollows(HObject& message, HObject& copy) {
  HTarget* newest = FindNewestFollow(message);
  if (!newest) return;
  copy.SetProperty(key::kLastFollowId, newest->GetOID());
  for (HMapWalk follows(FindMessageFollows(message)); HObject* follow = follows.Next();) {
    const HString name = GetFirstFileName(*follow);
    if (!name.IsEmpty()) GetRecord(copy, "FollowFileNames").SetValueAt(follow->GetOID(), name);
    const uint32_t writer = GetId(*follow, key::kCreatorId);
    if (RecordValue(message, key::kLastFollowIds, writer).GetDWord() != follow->GetOID()) continue;
    GetRecord(copy, "LastFollowDatas").SetValueAt(writer, follow->GetProperty(key::kData));
    GetRecord(copy, "LastFollowTimes").SetValueAt(writer, follow->GetProperty(key::kCreated));
  }
}

// The markers are found by the message's id, so a copy knows only the readers that are folded in.
void FreezeReaders(HTarget& message, HObject& copy) {
  if (!HasReadTimes(message)) return;
  HMessageStatusFileManager::GetInstance().FoldMarkers(message);
  if (!CopyChildTo(message, key::kReadTimes, copy)) GetRecord(copy, key::kReadTimes);
}

}  // namespace

HTarget* FindOutCopyForUser(HObject& message, uint32_t user_id) {
  HMap* copies = AsMap(message.GetObject(kFrozenCopies));
  if (!copies || !IsOutReceiver(message, user_id)) return nullptr;
  return AsTarget(copies->Seek(RecordValue(message, key::kDroppedTimes, user_id)));
}

void ClearReceiverOutState(HObject& message, uint32_t user_id) {
  if (HTarget* copy = FindOutCopyForUser(message, user_id)) {
    RemoveFromList(*copy, kViewers, user_id);
    if (ListIds(copy->GetObject(kViewers)).empty()) {
      AsMap(message.GetObject(kFrozenCopies))
          ->RemoveByKey(RecordValue(message, key::kDroppedTimes, user_id));
    }
  }
  for (const char* list : {key::kDroppedIds, key::kDeletedIds, key::kRemovedIds}) {
    RemoveFromList(message, list, user_id);
  }
  RemoveFromRecord(message, key::kDroppedTimes, user_id);
  RemoveFromRecord(message, key::kDeletedTimes, user_id);
}

HObject* CopyChildTo(HObject& source, const char* name, HObject& target) {
  HObject* child = source.GetObject(name);
  if (const HVector* list = AsVector(child); list && !list->IsEmpty()) {
    HVector& copy = GetOrCreateValues(target, name);
    for (int32_t i = 0; i < list->GetCount(); ++i) copy.Add(list->GetAt(i));
  } else if (HRecord* record = AsRecord(child); record && !record->IsEmpty()) {
    HRecord& copy = GetRecord(target, name, record->GetClassName());
    for (const HValueItem& item : record->GetValues()) copy.SetValueAt(item.index, item.value);
  } else {
    return nullptr;
  }
  return target.GetObject(name);
}

void CopyAllProperties(HObject& source, HObject& target) { source.CopyPropertiesTo(&target); }

namespace messages {

void FreezeFor(HTarget& message, std::span<const uint32_t> user_ids) {
  HTarget& copy = NewFrozenCopy(message);
  for (const char* name : {key::kReceiverIds, key::kReceiverNames, key::kDeletedIds,
                           key::kDroppedIds, key::kDroppedTimes, key::kDeletedTimes}) {
    CopyChildTo(message, name, copy);
  }
  FreezeFileNames(message, copy);
  FreezeFollows(message, copy);
  FreezeReaders(message, copy);
  for (const uint32_t id : user_ids) {
    AddOnce(GetOrCreateValues(copy, kViewers), id);
    AddOnce(GetOrCreateValues(message, key::kDroppedIds), id);
    GetRecord(message, key::kDroppedTimes).SetValueAt(id, copy.GetProperty(key::kDroppedAt));
    RemoveFromList(message, key::kReceiverIds, id);
  }
}

HTarget* FindVisibleMessage(const MessageAddress& address, uint32_t user_id) {
  HTarget* message = FindMessageFor(address);
  return message && IsDropped(*message, user_id) ? FindOutCopyForUser(*message, user_id) : message;
}

}  // namespace messages
