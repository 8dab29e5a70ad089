#include "apps/messages/personal/change_notices.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <unordered_set>

#include "apps/messages/attachments.h"
#include "apps/messages/folders/element_flags.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/folders/trash.h"
#include "apps/messages/message.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/messages/personal/frozen_copies.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/stored.h"
#include "objectdb/stores/database_manager.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/login_user.h"

using namespace messages;

namespace {

constexpr char kReceived[] = "RIDs";
constexpr char kReceivedChanged[] = "WIDs";
constexpr char kSentChanged[] = "SIDs";
constexpr char kDeleted[] = "DIDs";

HTarget* FindStored(uint32_t id) { return FindMessage(id, MessageKind::kPersonal); }

HTarget& GetNoticesOf(uint32_t user_id) {
  return GetMessageUserEntry(user_id, MessageKind::kPersonal);
}

HTarget* FindEntryToTell(uint32_t user_id) {
  HTarget* entry = FindMessageUserEntry(user_id, MessageKind::kPersonal);
  if (!entry || FindUser(user_id)) return entry;
  GetMessageUsersMap(MessageKind::kPersonal).RemoveByKey(user_id);
  return nullptr;
}

void MoveToFront(HVector& list, uint32_t message_id) {
  list.Remove(message_id);
  list.InsertAt(0, message_id);
}

// True, once, for each notice of the login user about that message.
bool TakeNotice(HObject& message, const MembershipNotices& notices) {
  if (TimeOf(message, key::kCreated) == 0 || TimeOf(message, key::kModified) == 0) return false;
  const HValue posted =
      RecordValue(GetNoticesOf(RequireLoginUserId()), notices.times, message.GetOID());
  const HValue applied = RecordValue(GetPersonalCabinet(), notices.times, message.GetOID());
  if (!posted.IsEmpty() && !applied.IsEmpty() && applied.GetLong() >= posted.GetLong())
    return false;
  GetRecord(GetPersonalCabinet(), notices.times).SetValueAt(message.GetOID(), posted);
  return true;
}

void ReceiveNewMessages(HObject& notices) {
  const std::vector<uint32_t> ids = ListIds(GetPersonalCabinet().GetObject(kReceived));
  std::unordered_set<uint32_t> applied(ids.begin(), ids.end());
  const std::vector<uint32_t> received = ListIds(notices.GetObject(kReceived));
  for (const uint32_t id : received | std::views::reverse) {
    if (!applied.insert(id).second) continue;
    GetOrCreateValues(GetPersonalCabinet(), kReceived).Add(id);
    HTarget* message = FindStored(id);
    if (!message || TimeOf(*message, key::kModified) == 0 || !IsStillWanted(message)) continue;
    if (FindStoredFolderElementOf(*message, CopyKind::kReceived)) continue;
    AskForConfirmation(FileReceivedCopy(*message), *message);
  }
}

void ApplyMembershipNotices(HObject& entry, const MembershipNotices& notices,
                            const MembershipNotices& opposite, bool (*apply)(HTarget& message)) {
  for (const uint32_t id : ListIds(entry.GetObject(notices.list))) {
    const HValue time = RecordValue(entry, notices.times, id);
    const bool is_overtaken =
        !time.IsEmpty() && time.GetLong() < RecordValue(entry, opposite.times, id).GetLong();
    if (HTarget* message = is_overtaken ? nullptr : FindStored(id)) apply(*message);
  }
}

void RemoveCopiesOfDeleted(HObject& notices) {
  HRecord* deleted = AsRecord(notices.GetObject(kDeleted));
  if (!deleted) return;
  for (const HValueItem& notice : std::vector(deleted->GetValues())) {
    for (HTarget* copy : ListCopies(MessageAddress::Personal(0, notice.index), notice.value)) {
      RemoveFolderElement(copy->GetOID());
    }
  }
}

// Times are seconds, so an edit need not have moved them.
bool IsUpToDate(HObject& copy, HObject& message) {
  return std::ranges::all_of(std::array{key::kModified, key::kSubject}, [&](const char* name) {
    return copy.GetProperty(name) == message.GetProperty(name);
  });
}

}  // namespace

HVector& GetMessageUserList(uint32_t user_id, const char* name) {
  return GetOrCreateValues(GetNoticesOf(user_id), name);
}

HRecord& GetDeletedMessageRecord(HObject& user_entry) { return GetRecord(user_entry, kDeleted); }

void PostMessageChangeNotices(HObject& message) {
  RequireReceivers(message, kErrorObjectMissing);
  Touch(message);
  MoveToFrontOfUserList(GetId(message, key::kCreatorId), message.GetOID(), kSentChanged);
  for (const uint32_t id : ListIds(message.GetObject(key::kReceiverIds))) {
    MoveToFrontOfUserList(id, message.GetOID(), kReceivedChanged);
  }
}

void PostMessageDeleteNotices(HObject& message) {
  std::vector<uint32_t> users = ListIds(message.GetObject(key::kReceiverIds));
  users.push_back(GetId(message, key::kCreatorId));
  for (const uint32_t id : users) {
    RecordDeletedForUser(id, message.GetOID(), message.GetProperty(key::kCreated));
  }
}

void MoveToFrontOfUserList(uint32_t user_id, uint32_t message_id, const char* name) {
  if (HTarget* entry = FindEntryToTell(user_id)) {
    MoveToFront(GetOrCreateValues(*entry, name), message_id);
  }
}

void RecordDeletedForUser(uint32_t user_id, uint32_t message_id, const HValue& created) {
  if (HTarget* entry = FindEntryToTell(user_id)) {
    GetDeletedMessageRecord(*entry).SetValueAt(message_id, created);
  }
}

namespace messages {

void PostReceivedNotice(HObject& message, uint32_t user_id) {
  MoveToFront(GetMessageUserList(user_id, kReceived), message.GetOID());
}

void PostMembershipNotice(HObject& message, uint32_t user_id, const MembershipNotices& notices) {
  HTarget& entry = GetNoticesOf(user_id);
  // The times tell the order of the notices and whether one is applied, so each must be a later
  // one.
  int32_t time = GetNow().GetLong();
  for (const char* times : {kAddedNotices.times, kDroppedNotices.times}) {
    time = std::max(time, RecordValue(entry, times, message.GetOID()).GetLong() + 1);
  }
  MoveToFront(GetOrCreateValues(entry, notices.list), message.GetOID());
  GetRecord(entry, notices.times).SetValueAt(message.GetOID(), HValue::TimeStamp(time));
}

}  // namespace messages

void ReceiveStoredMessages(StoreAfterUse store) {
  if (HTarget* notices = FindMessageUserEntry(RequireLoginUserId(), MessageKind::kPersonal)) {
    ReceiveNewMessages(*notices);
    ApplyAddedAndLeftMessages();
    RefreshFolderElementsOfMessages(ListIds(notices->GetObject(kReceivedChanged)),
                                    CopyKind::kReceived);
    RefreshFolderElementsOfMessages(ListIds(notices->GetObject(kSentChanged)), CopyKind::kSent);
    RemoveCopiesOfDeleted(*notices);
  }
  if (store == StoreAfterUse::kClosed) CloseMessageStore(MessageKind::kPersonal);
}

void ApplyAddedAndLeftMessages() {
  HTarget& entry = GetNoticesOf(RequireLoginUserId());
  ApplyMembershipNotices(entry, kAddedNotices, kDroppedNotices, ApplyReceiverAddNotice);
  ApplyMembershipNotices(entry, kDroppedNotices, kAddedNotices, ApplyReceiverOutNotice);
}

bool ApplyReceiverAddNotice(HTarget& message) {
  if (!TakeNotice(message, kAddedNotices)) return false;
  HTarget* copy = FindStoredFolderElementOf(message, CopyKind::kReceived);
  if (copy) {
    ReadmitCopy(*copy, &message);
    RefreshStoredFolderElement(message, CopyKind::kReceived);
  } else if (IsStillWanted(&message)) {
    copy = &FileReceivedCopy(message);
  }
  if (copy) AskForConfirmation(*copy, message);
  return true;
}

bool ApplyReceiverOutNotice(HTarget& message) {
  if (!TakeNotice(message, kDroppedNotices)) return false;
  MarkCopyDropped(FindStoredFolderElementOf(message, CopyKind::kReceived), &message);
  return true;
}

void RefreshStoredFolderElement(HObject& message, CopyKind kind) {
  HTarget* copy = FindStoredFolderElementOf(message, kind);
  HTarget* visible = FindVisibleMessage(MessageAddress::OfMessage(message), RequireLoginUserId());
  if (!copy || !visible) return;
  const HValue modified = visible->GetProperty(key::kModified);
  if (modified.IsEmpty() || IsUpToDate(*copy, *visible)) return;
  if (IsAfterDropping(*copy, modified.GetLong())) return;
  CopyProperties(*copy, *visible,
                 {key::kSubject, key::kModifierId, key::kEdited, key::kEditorId, key::kEditor,
                  key::kEditorGroup});
  SetElementChangeTime(*copy, modified);
  if (!HasValue(*copy, key::kFileCount)) {
    copy->SetProperty(key::kFileCount, CountFileIds(*visible));
  }
}

void RefreshFolderElementsOfMessages(const std::vector<uint32_t>& message_ids, CopyKind kind) {
  for (const uint32_t id : message_ids) {
    if (HTarget* message = FindStored(id)) RefreshStoredFolderElement(*message, kind);
  }
}

void ClearUserMessageProfile() {
  // With only one half stored, every message would be delivered again.
  GetDBDataSystem().SetStoreMode("Personal", HDatabaseEntry::kWrite);
  GetDBDataSystem().SetStoreMode("Message", HDatabaseEntry::kWrite);
  for (const char* name : {kReceived, kAddedNotices.times, kDroppedNotices.times}) {
    GetPersonalCabinet().RemoveObject(name);
  }
  HTarget* entry = FindMessageUserEntry(RequireLoginUserId(), MessageKind::kPersonal);
  if (!entry) return;
  for (const char* name : {kReceived, kReceivedChanged, kSentChanged, kDeleted, kAddedNotices.list,
                           kAddedNotices.times, kDroppedNotices.list, kDroppedNotices.times}) {
    entry->RemoveObject(name);
  }
}
