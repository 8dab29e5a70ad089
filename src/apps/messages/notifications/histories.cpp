#include "apps/messages/notifications/histories.h"

#include "apps/comments/follows.h"
#include "apps/messages/board/boxes.h"
#include "apps/messages/board/subscriptions.h"
#include "apps/messages/folders/element_flags.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/message.h"
#include "apps/messages/notifications/mention_alerts.h"
#include "apps/messages/personal/copies.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/stored.h"
#include "apps/notify/history/histories.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace messages;

namespace {

constexpr char kFollowNumberOfNotification[] = "FNUM";

// On the board, these two operations have each other's numbers.
constexpr HistoryOperation kEntryFollowed = HistoryOperation::kChanged;
constexpr HistoryOperation kEntryEdited = HistoryOperation::kCommented;

notify::Person GetWriter(HObject& item) {
  return notify::GetPerson(item, key::kCreatorId, key::kCreator);
}

notify::Person GetEditor(HObject& message) {
  return notify::GetPerson(message, key::kEditorId, key::kEditor);
}

// Whether the login user has made the last change. Nobody needs to be reminded of that, and it
// would take the place of the news that he has read before. What was never changed names no
// modifier.
bool IsOwnChange(const notify::Person& modifier, const notify::Person& creator) {
  return (modifier.id != 0 ? modifier : creator).id == RequireLoginUserId();
}

// The arguments of the message's page.
void NoteLink(HNoticeHistory& entry, HObject& copy) {
  const MessageAddress address = MessageAddress::OfCopy(copy);
  if (address.IsDistributed()) entry.SetProperty("mDBID", address.database);
  entry.SetProperty("mDID", address.id);
  entry.SetProperty("mEID", copy.GetOID());
}

void DescribeByCopy(HistoryRecord& record, HObject& copy) {
  record.subject = GetText(copy, key::kSubject);
  record.data = GetText(copy, key::kExcerpt);
  record.creator = GetWriter(copy);
  record.modifier = record.operation == HistoryOperation::kAdded
                        ? record.creator
                        : notify::GetPerson(copy, key::kModifierId, key::kModifier);
}

void DescribeByMessage(HistoryRecord& record, HObject& copy, HObject& message) {
  const bool was_edited = WasLastEdited(copy);
  HObject* follow = was_edited || IsUnreadMessage(copy) ? nullptr : FindNewestFollow(message);
  HObject& source = follow ? *follow : message;
  record.subject = GetText(message, key::kSubject);
  record.data = GetText(source, key::kData);
  record.creator = GetWriter(message);
  record.modifier = was_edited ? GetEditor(message) : GetWriter(source);
}

HistoryOperation GetNotifiedOperation(HObject& notification) {
  const HString type = GetText(notification, "Type");
  if (IsSameName(type.View(), "a")) return HistoryOperation::kAdded;
  return IsSameName(type.View(), "m") && !HasFlag(notification, kFollowNumberOfNotification)
             ? HistoryOperation::kChanged
             : HistoryOperation::kCommented;
}

}  // namespace

HNoticeHistory* AddMessageHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  const MessageAddress address = MessageAddress::Personal(item.second_id, item.id);
  const MessageCopies copies = address.IsDistributed() ? FindCopies(address, item.time)
                                                       : CollectFolderElementsOfMessage(address);
  HTarget* copy = copies.received ? copies.received : copies.sent;
  if (!copy) return nullptr;
  if (!IsMessageElementSubscribed(*copy) &&
      !HasMessageHistoryAt(address.database, address.id, GetNow().GetLong())) {
    return nullptr;
  }
  const bool is_new = IsUnreadMessage(*copy) && !WasLastEdited(*copy);
  HistoryRecord record{.type = HistoryDataType::kMessage,
                       .oid = copy->GetOID(),
                       .event_time = notify::GetChangeTime(*copy),
                       .creation_time = item.time,
                       .id1 = address.id,
                       .id2 = address.database,
                       .operation = is_new ? HistoryOperation::kAdded : HistoryOperation::kChanged};
  if (address.IsDistributed() || IsFormerReceiver(address, RequireLoginUserId())) {
    DescribeByCopy(record, *copy);
  } else {
    DescribeByMessage(record, *copy, *copies.message);
  }
  if (IsOwnChange(record.modifier, record.creator)) return nullptr;
  HNoticeHistory& entry = list.AddHistory(record);
  NoteLink(entry, *copy);
  return &entry;
}

HNoticeHistory* AddForumHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  HTarget* entry = FindMessage(item.id, MessageKind::kBulletin);
  if (!entry) return nullptr;
  if (!IsBulletinSubscriber(item.id, item.second_id, item.third_id, RequireLoginUserId()) &&
      !HasForumHistoryAt(item.id, GetNow().GetLong())) {
    return nullptr;
  }
  const HValue read_time = GetEntryReadTime(item.id);
  HistoryRecord record{.type = HistoryDataType::kForum,
                       .oid = item.id,
                       .subject = GetText(*entry, key::kSubject),
                       .data = GetText(*entry, key::kData),
                       .event_time = notify::GetChangeTime(*entry),
                       .creation_time = entry->GetProperty(key::kCreated),
                       .creator = GetWriter(*entry),
                       .modifier = GetWriter(*entry),
                       .id1 = item.second_id,
                       .id2 = item.third_id};
  if (notify::IsReadSince(read_time, record.event_time)) return nullptr;
  if (read_time.IsEmpty() && record.creator.id != RequireLoginUserId())
    return &list.AddHistory(record);

  record.operation = WasLastEdited(*entry) ? kEntryEdited : kEntryFollowed;
  HTarget* follow = record.operation == kEntryFollowed ? FindNewestFollow(*entry) : nullptr;
  const notify::Person modifier = follow ? GetWriter(*follow) : GetEditor(*entry);
  if (IsOwnChange(modifier, record.creator)) return nullptr;
  if (follow) record.data = GetText(*follow, key::kData);
  if (record.operation == kEntryFollowed) record.modifier = modifier;
  return &list.AddHistory(record);
}

HNoticeHistory* AddMessageNotificationHistory(HObject& notification) {
  HTarget* copy = FindNotifiedCopy(notification);
  if (!copy) return nullptr;
  if (!HasFlag(notification, kFollowNumberOfNotification) && !IsMessageElementSubscribed(*copy)) {
    return nullptr;
  }
  HistoryRecord record =
      notify::DescribeNotification(notification, HistoryDataType::kMessage, copy->GetOID());
  record.subject = GetText(*copy, key::kSubject);
  record.id1 = GetId(notification, key::kMessageId);
  record.id2 = GetId(notification, key::kDatabaseId);
  record.operation = GetNotifiedOperation(notification);
  HNoticeHistory& entry = GetMentionHistoryList().AddHistory(record);
  NoteLink(entry, *copy);
  notify::CopyParameters(notification, {kFollowNumberOfNotification}, entry);
  return &entry;
}

HNoticeHistory* AddForumNotificationHistory(HObject& notification) {
  const uint32_t id = GetId(notification, "BID");
  HTarget* message = FindMessage(id, MessageKind::kBulletin);
  if (message && !dynamic_cast<HMessage*>(message)) throw HServerException(kErrorWrongClass);
  HTarget* box = message ? FindRelated(message, key::kBox) : nullptr;
  if (!box) return nullptr;
  HistoryRecord record = notify::DescribeNotification(notification, HistoryDataType::kForum, id);
  // What he may not read any more keeps the title that he was told.
  if (CanReadEntry(*message)) record.subject = GetText(*message, key::kSubject);
  record.id1 = GetId(*box, key::kGroupId);
  record.id2 = GetId(*box, key::kCategoryId);
  HNoticeHistory& entry = GetMentionHistoryList().AddHistory(record);
  notify::CopyParameters(notification, {"BID", kFollowNumberOfNotification}, entry);
  entry.SetProperty(key::kGroupId, record.id1);
  entry.SetProperty(key::kCategoryId, record.id2);
  return &entry;
}
