#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "apps/mail/mailbox/folders.h"
#include "apps/mail/mailbox/sizes.h"

// What lies in the folders: received mail, sent mail and notes. The map "Elements" owns them all,
// by their "CTime"; each is listed by exactly one folder, which counts those that are unread.
//
// kErrorObjectMissing for an id that is none of the user's elements, kErrorInternal where a
// relation refuses.

namespace mail {

struct ElementType {
  // Its "ElementType".
  const char* name;
  const char* class_name;
  Counter counter;
};
inline constexpr ElementType kReceivedMail = {"Mail", "Mail", Counter::kReceived};
inline constexpr ElementType kSentMail = {"SentMail", "SentMail", Counter::kSent};
inline constexpr ElementType kNote = {"Note", "MyFolderElement", Counter::kNotes};

HMyFolderMap& GetElements();
// Null for a user who has never had any.
HMyFolderMap* FindElements();

// The counter that its "Size" belongs to; nothing for an element of an unknown type.
std::optional<Counter> GetCounterOf(HObject& element);
// Its folder, which it must have.
HMyFolder& GetFolderOf(HTarget& element);
// Gives an element that lies in a folder another size, and keeps counter and index in step.
void Resize(HTarget& element, uint32_t size);
// Puts a new element with its "Size" into any folder, the trash too, and counts it.
void FileNewElement(HTarget& element, HMyFolder& folder);

}  // namespace mail

namespace HMailLogic {

// A new element of that moment, in no folder yet. Whether there is room is for CheckElementLimit.
HTarget& NewElement(const mail::ElementType& type, int32_t time_stamp);
// Null when there is none.
HTarget* GetElement(uint32_t id);
HTarget& GetElementOrThrow(uint32_t id);
HMyFolder* GetElementFolder(HTarget& element);

bool IsMailElement(HObject& element);
bool IsSentMailElement(HObject& element);
bool IsNoteElement(HObject& element);
bool IsUnreadMail(HObject& element);

// The two halves of a move. The trash needs more: see trash.h.
void PutElement(HTarget& element, HMyFolder& folder);
void TakeElement(HTarget& element);
// Also into the trash, and out of it. False when the element lies there already.
bool MoveElement(HTarget& element, HMyFolder& folder);
void MoveElements(std::span<const uint32_t> ids, uint32_t folder_id);

// Only an unread received mail changes; it enters the history of its sender's address.
void MarkRead(uint32_t id);
// False for a missing element.
bool SetFlag(uint32_t id, bool on);
// Notes that it was answered or forwarded; a missing element is passed over.
void SetElementIconType(uint32_t id, const HString& state);

}  // namespace HMailLogic
