#pragma once

#include <cstdint>
#include <optional>

#include "apps/messages/message_stores.h"
#include "objectdb/model/target.h"

// The login user's copies of personal messages: elements of his folders, filed under the message's
// "CTime", that name it by "DBID" and "EID" and keep what lists show of it. Whoever writes to
// himself has two, the sent and the received one.

enum class CopyKind { kReceived, kSent };

// Null when he has none.
HTarget* FindFolderElementOfMessage(const MessageAddress& address, const HValue& created,
                                    CopyKind kind);
HTarget* FindStoredFolderElementOf(HObject& message, CopyKind kind);
inline HTarget* FindStoredFolderElement(uint32_t id, const HValue& created, CopyKind kind) {
  return FindFolderElementOfMessage(MessageAddress::Personal(0, id), created, kind);
}

struct MessageCopies {
  HTarget* message = nullptr;
  HTarget* received = nullptr;
  HTarget* sent = nullptr;

  // The copy that stands for the message: the received one, unless only the sent one is outside
  // the trash. Null without any.
  HTarget* GetPreferred() const;
};
// All null for a message that is not there.
MessageCopies CollectFolderElementsOfMessage(const MessageAddress& address);
// That id when it is one of his copies of the message, else that of the preferred one, else 0.
uint32_t ResolveMessageElementId(uint32_t element_id, const MessageAddress& address);

// Files the sender's copy of a new message in "Sent".
HTarget& CreateSenderFolderElement(HObject& message);

// What a copy learns of a change. Parts that are left out stay as they are.
struct ElementChange {
  std::optional<HString> receivers = {};
  int32_t receiver_count = 0;
  // The rest counts only when this, the excerpt or the modifier is another than the copy has.
  HValue time = {};
  std::optional<HString> excerpt = {};
  std::optional<HString> modifier = {};
  uint32_t modifier_id = 0;
  int32_t file_count = 0;
};
// True when the copy has moved to that time in the lists that are ordered by change.
bool UpdateFolderElementOnChange(HTarget& element, const ElementChange& change);

// Mark his received copy as read; false when he has none.
bool MarkMessageElementRead(const MessageAddress& address, const HValue& created);
bool MarkStoredMessageElementRead(uint32_t id);

namespace messages {

// His copies, by the time under which they are filed. The message is not looked up.
MessageCopies FindCopies(const MessageAddress& address, const HValue& created);

// Whether a delivery that comes late may still give him a copy: not once he has deleted the
// message, which would otherwise go while that copy is there.
bool IsStillWanted(HObject* message);

// A received copy that is not stored yet, with the names of its message.
class CopyDraft : public HTarget {
 public:
  CopyDraft(const MessageAddress& address, const HValue& created, const HValue& modified);
};

// A new received copy of the message as he may see it, in the folder that his filters choose.
HTarget& FileReceivedCopy(HObject& message);

// He has been dropped from the message, which may be gone. When this news has overtaken his copy he
// gets it now: the message goes only once he has removed it.
void MarkCopyDropped(HTarget* copy, HObject* message);
// He is a receiver again: a copy in the trash comes back as unread, if it is still wanted.
void ReadmitCopy(HTarget& copy, HObject* message);
// Whether a change at that time must not reach the copy any more.
bool IsAfterDropping(HObject& copy, int32_t time);

// Whether the copy is an unread received one, or somebody else has changed the message since the
// user last looked at it.
bool IsCopyNew(HObject& copy);

}  // namespace messages
