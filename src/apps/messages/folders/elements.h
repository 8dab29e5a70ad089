#pragma once

#include <cstdint>
#include <vector>

#include "apps/messages/message_stores.h"
#include "apps/messages/stored.h"
#include "apps/objects/my_folder.h"

// What lies in the login user's folders: copies of messages, and memos. An element is owned by the
// map of all elements, under its "CTime", and is linked to the two lists of one folder. A list that
// refuses it is kErrorInternal.

namespace messages {

// A folder's elements by their creation, and by their latest change.
inline constexpr TimeIndex kFolderElements{"Elements", key::kFolder, HMyFolderRelation::kClassName};
inline constexpr TimeIndex kFolderNews{key::kWhatsNew, "WFolder", HMyFolderRelation::kClassName};
// Those of the trash, by when they came there.
inline constexpr TimeIndex kTrashed{"Deletes", "DFolder", HMyFolderRelation::kClassName};

}  // namespace messages

HTimeStampMap& GetPersonalFolderElements();
// Made when they are missing.
HTimeStampMap& GetFolderElementsMap(HObject& folder);
HTimeStampMap& GetFolderWhatsNewMap(HObject& folder);
HTimeStampMap& GetTrashDeletesMap();

// A new element, in no folder yet.
enum class ElementType { kMessage, kMemo };
HTarget& CreateFolderElement(ElementType type, const HValue& created, const HValue& modified,
                             const char* class_name = HMyFolderElement::kClassName);

// What every element tells of itself; a draft that is not stored yet needs it for the filters.
void DescribeElement(HObject& element, ElementType type, const HValue& created,
                     const HValue& modified);

// Null, or kErrorObjectMissing, for the id of anything that is not among his elements.
HTarget* FindFolderElement(uint32_t id);
HTarget& GetFolderElement(uint32_t id);

// Null for an element in no folder.
HTarget* GetElementFolder(HObject& element);
bool IsFolderElementInTrash(HObject& element);
// One of HDataObjectInfo::Type.
int32_t GetElementDatabaseType(HObject& element);
// The other copy of a message that he has sent to himself; null without one.
HTarget* FindOwnMessageCopy(HObject& element);

// Into a folder, and out of it. An unread received message counts in the folder where it lies.
void FileFolderElement(HTarget& element, HObject& folder);
void UnfileFolderElement(HTarget& element);

namespace messages {

HTimeStampMap* FindPersonalFolderElements();

bool IsMessageElement(HObject& element);
bool IsMemoElement(HObject& element);
bool IsUnreadMessage(HObject& element);
bool IsCopyOf(HObject& element, const MessageAddress& address);
// His copies of the message that was created at that time.
std::vector<HTarget*> ListCopies(const MessageAddress& address, const HValue& created);

// Sets "MTime", and moves the element to that time in the lists that are ordered by it.
void SetElementChangeTime(HTarget& element, const HValue& time);

}  // namespace messages
