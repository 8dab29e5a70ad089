#include "apps/messages/message_stores.h"

#include "apps/comments/message_database.h"
#include "apps/messages/stored.h"
#include "objectdb/stores/database_manager.h"
#include "objectdb/trees/number_maps.h"
#include "server/relations.h"
#include "server/stored.h"
#include "server/system.h"

using namespace messages;

namespace {

constexpr char kUsers[] = "Users";

const char* GetSetName(MessageKind kind) {
  return kind == MessageKind::kPersonal ? kPrivateMessages : "PublicMessages";
}

bool IsMember(uint32_t database, MessageKind kind) {
  return MessageAddress{kind, database}.IsDistributed();
}

}  // namespace

MessageAddress MessageAddress::OfMessage(HObject& message) {
  return Personal(GetId(message, key::kDatabaseId), message.GetOID());
}

MessageAddress MessageAddress::OfCopy(HObject& element) {
  return Personal(GetId(element, key::kDatabaseId), GetId(element, key::kMessageId));
}

const char* GetMessageStoreName(MessageKind kind) {
  return kind == MessageKind::kPersonal ? "Message" : "Forum";
}

HTarget& GetMessageStoreRoot(MessageKind kind) {
  return *AsTarget(
      GetOrCreateObject(&GetCurrentSystem(), GetMessageStoreName(kind), HInterfaceKind::kTarget));
}

HTarget& GetMessageStoreRootFor(uint32_t database, MessageKind kind) {
  return IsMember(database, kind) ? GetMessageDatabaseRoot(database) : GetMessageStoreRoot(kind);
}

HTreeSet& GetMessageTreeSetOf(HObject& root, MessageKind kind) {
  HObject* set = GetOrCreateObject(&root, GetSetName(kind), kAnyView, HTreeSet::kClassName);
  if (auto* messages = dynamic_cast<HTreeSet*>(set)) return *messages;
  throw HServerException(kErrorInternal);
}

HTreeSet& GetMessageTreeSet(MessageKind kind) { return GetMessageTreeSetFor(0, kind); }

HTreeSet& GetMessageTreeSetFor(uint32_t database, MessageKind kind) {
  return GetMessageTreeSetOf(GetMessageStoreRootFor(database, kind), kind);
}

HTreeSet* FindMessageTreeSetFor(uint32_t database, MessageKind kind) {
  if (IsMember(database, kind)) return FindPrivateMessagesOf(database);
  return dynamic_cast<HTreeSet*>(GetMessageStoreRoot(kind).GetObject(GetSetName(kind)));
}

HTarget& GetMessageFor(const MessageAddress& address) {
  if (HTarget* message = FindMessageFor(address)) return *message;
  throw HServerException(kErrorObjectMissing);
}

HTarget* FindMessageFor(const MessageAddress& address) {
  HTreeSet* messages = FindMessageTreeSetFor(address.database, address.kind);
  return messages ? AsTarget(messages->GetByOID(address.id)) : nullptr;
}

HMap& GetMessageUsersMap(MessageKind kind) {
  return *AsMap(GetOrCreateObject(&GetMessageStoreRoot(kind), kUsers, HInterfaceKind::kMap,
                                  HDWordMap::kClassName));
}

HTarget& GetMessageUserEntry(uint32_t user_id, MessageKind kind) {
  return GetOrCreateEntry(GetOrCreateMap(GetMessageStoreRoot(kind), kUsers, HDWordMap::kClassName),
                          user_id);
}

HTarget* FindMessageUserEntry(uint32_t user_id, MessageKind kind) {
  return FindEntry(AsMap(GetMessageStoreRoot(kind).GetObject(kUsers)), user_id);
}

HTarget& GetMessageConfig() {
  return GetOrCreateChild(*GetOrCreateObject(&GetCurrentSystem(), "Config", kAnyView), "Message");
}

void CommitMessageStore(MessageKind kind) {
  HSystem& system = GetCurrentSystem();
  HDatabase* store = system.GetDatabase(GetMessageStoreName(kind));
  if (!store || store->GetAccessMode() <= HDatabase::kReadOnly || store->Commit()) return;
  system.ReportDatabaseError(*store, GetMessageStoreName(kind));
  throw HServerException(kErrorCannotCommit);
}

void CloseMessageStore(MessageKind kind) {
  if (HDatabase* store = GetCurrentSystem().GetDatabase(GetMessageStoreName(kind))) store->Close();
}

HDataObjectInfo::HDataObjectInfo(int32_t type, HValue id_value, uint32_t object_id)
    : type_(type > kDistributed ? kSingleStore : type),
      id_value_(std::move(id_value)),
      object_id_(object_id) {}

HDataObjectInfo::HDataObjectInfo(const MessageAddress& address)
    : HDataObjectInfo(address.IsDistributed() ? kDistributed : kSingleStore,
                      address.IsDistributed() ? HValue(address.database) : HValue(), address.id) {}

bool HDataObjectInfo::SetFromObject(HObject& message) {
  const int32_t type = DatabaseTypeFromName(GetText(message, key::kDatabaseType).GetText());
  if (type > kDistributed) return false;
  *this = HDataObjectInfo(type, HValue(), message.GetOID());
  return true;
}

bool HDataObjectInfo::Differs(int32_t type, const HValue& id_value, uint32_t object_id) const {
  return type != type_ || id_value != id_value_ || object_id != object_id_;
}
