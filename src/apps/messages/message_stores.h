#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HMap;
class HObject;
class HTarget;
class HTreeSet;

// Where messages lie. The entries of the board are in the store "Forum". Personal messages are in a
// member of the message database, or, the older ones, in the store "Message", whose database id is
// 0. Ids repeat from store to store.

enum class MessageKind { kBulletin, kPersonal };

// One message or entry, wherever it lies.
struct MessageAddress {
  MessageKind kind = MessageKind::kPersonal;
  uint32_t database = 0;
  uint32_t id = 0;

  static MessageAddress Entry(uint32_t id) { return {MessageKind::kBulletin, 0, id}; }
  static MessageAddress Personal(uint32_t database, uint32_t id) {
    return {MessageKind::kPersonal, database, id};
  }
  // That of a personal message, and that of the message which a folder element stands for.
  static MessageAddress OfMessage(HObject& message);
  static MessageAddress OfCopy(HObject& element);

  bool IsEntry() const { return kind == MessageKind::kBulletin; }
  bool IsDistributed() const { return !IsEntry() && database != 0; }
  auto operator<=>(const MessageAddress&) const = default;
};

// Who carries out a removal. The system itself needs no log-in and no right.
enum class MessageActor { kUser, kSystem };

// The "DatabaseType" of what lies in the message database.
inline constexpr char kDistributedType[] = "Distributed";

// "Message" or "Forum": the store, and the folder of its older attachments.
const char* GetMessageStoreName(MessageKind kind);
HTarget& GetMessageStoreRoot(MessageKind kind);
HTarget& GetMessageStoreRootFor(uint32_t database, MessageKind kind);

// The set of all messages of a store, made when it is missing.
HTreeSet& GetMessageTreeSetOf(HObject& root, MessageKind kind);
HTreeSet& GetMessageTreeSet(MessageKind kind);
HTreeSet& GetMessageTreeSetFor(uint32_t database, MessageKind kind);
// Null for a store that has never held a message.
HTreeSet* FindMessageTreeSetFor(uint32_t database, MessageKind kind);

// "Get" raises kErrorObjectMissing for a message that is not there.
HTarget& GetMessageFor(const MessageAddress& address);
HTarget* FindMessageFor(const MessageAddress& address);
inline HTarget& GetMessage(uint32_t id, MessageKind kind) { return GetMessageFor({kind, 0, id}); }
inline HTarget* FindMessage(uint32_t id, MessageKind kind) { return FindMessageFor({kind, 0, id}); }

// What the two stores keep for each user: in "Message" his change notices, in "Forum" his entries
// and categories.
HMap& GetMessageUsersMap(MessageKind kind);
HTarget& GetMessageUserEntry(uint32_t user_id, MessageKind kind);
HTarget* FindMessageUserEntry(uint32_t user_id, MessageKind kind);

// The installation's settings for messages.
HTarget& GetMessageConfig();

// Commits that store alone, if it is open for writing; kErrorCannotCommit when that fails. Passes
// that change several stores use HQXDataSystem::CommitAndClose instead.
void CommitMessageStore(MessageKind kind);
void CloseMessageStore(MessageKind kind);

// Names a personal message to those who keep files about it.
class HDataObjectInfo {
 public:
  enum Type : int32_t { kUnset = -1, kSingleStore = 0, kDistributed = 1 };

  HDataObjectInfo() = default;
  // A type above the known ones is the single store.
  HDataObjectInfo(int32_t type, HValue id_value, uint32_t object_id);
  explicit HDataObjectInfo(const MessageAddress& address);

  // Takes the type and the id of a message, and leaves the database id empty.
  bool SetFromObject(HObject& message);

  int32_t GetType() const { return type_; }
  // The database id; empty in the single store.
  const HValue& GetIdValue() const { return id_value_; }
  uint32_t GetObjectId() const { return object_id_; }
  bool Differs(int32_t type, const HValue& id_value, uint32_t object_id) const;

 private:
  int32_t type_ = kUnset;
  HValue id_value_;
  uint32_t object_id_ = 0;
};
