/*
 * Creates and finds the elements of the login user's folders, and files them. CreateFolderElement
 * puts an element into the map of all elements, which owns it; FileFolderElement then links it to
 * a folder's two lists, and UnfileFolderElement undoes only that link. The unread count of a
 * folder changes in the same steps, so lists and count stay in accord only if elements move
 * through these two. The Get functions for maps make what is missing, while
 * FindPersonalFolderElements makes nothing.
 */
#include "apps/messages/folders/elements.h"

#include "apps/messages/folders/element_flags.h"
#include "apps/messages/folders/folders.h"
#include "objectdb/stores/database_manager.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace messages;

namespace {

constexpr char kAllElements[] = "Elements";

const char* GetTypeName(ElementType type) {
  return type == ElementType::kMessage ? "Message" : "Memo";
}

bool HasType(HObject& element, ElementType type) {
  return IsSameName(GetText(element, key::kElementType).View(), GetTypeName(type));
}

}  // namespace

HTimeStampMap& GetPersonalFolderElements() {
  return RequireClass<HTimeStampMap>(
      GetOrCreateObject(&GetPersonalCabinet(), kAllElements, kAnyView, HMyFolderMap::kClassName));
}

HTimeStampMap& GetFolderElementsMap(HObject& folder) { return kFolderElements.Get(folder); }

HTimeStampMap& GetFolderWhatsNewMap(HObject& folder) { return kFolderNews.Get(folder); }

HTimeStampMap& GetTrashDeletesMap() {
  return kTrashed.Get(GetPersonalFixedFolder(FixedFolder::kTrash));
}

HTarget& CreateFolderElement(ElementType type, const HValue& created, const HValue& modified,
                             const char* class_name) {
  HTimeStampMap& elements = GetPersonalFolderElements();
  HTarget& element = RequireClass<HTarget>(NewObjectLike(class_name, &elements));
  // The map must take the element before it is described. The key is the creation time, and
  // DescribeElement stores the same value as a property, because later lookups read the key back
  // from there.
  if (!elements.Add(created, &element)) throw HServerException(kErrorInternal);
  DescribeElement(element, type, created, modified);
  return element;
}

void DescribeElement(HObject& element, ElementType type, const HValue& created,
                     const HValue& modified) {
  element.SetProperty(key::kElementType, GetTypeName(type));
  element.SetProperty(key::kCreated, created);
  element.SetProperty(key::kModified, modified);
}

HTarget* FindFolderElement(uint32_t id) {
  HTimeStampMap* elements = FindPersonalFolderElements();
  HTarget* object = elements ? AsTarget(elements->GetDatabase()->GetObject(id)) : nullptr;
  // The id may belong to any object of that database. It counts as an element only if the map
  // lists it under its own creation time.
  return object && elements->Contains(object->GetProperty(key::kCreated), id) ? object : nullptr;
}

HTarget& GetFolderElement(uint32_t id) { return RequireClass<HTarget>(FindFolderElement(id)); }

HTarget* GetElementFolder(HObject& element) { return FindRelated(&element, kFolderElements.peer); }

bool IsFolderElementInTrash(HObject& element) {
  return IsFolder(GetElementFolder(element), FixedFolder::kTrash);
}

int32_t GetElementDatabaseType(HObject& element) {
  return IsMessageElement(element)
             ? DatabaseTypeFromName(GetText(element, key::kDatabaseType).GetText())
             : HDataObjectInfo::kSingleStore;
}

HTarget* FindOwnMessageCopy(HObject& element) {
  // Only the writer can have a second copy of his own, so others are turned away before the copies
  // are searched.
  if (!IsMessageElement(element) || GetId(element, key::kCreatorId) != RequireLoginUserId())
    return nullptr;
  const HValue created = element.GetProperty(key::kCreated);
  for (HTarget* copy : ListCopies(MessageAddress::OfCopy(element), created)) {
    if (copy != &element) return copy;
  }
  return nullptr;
}

// The element must have left its former folder: the count here rises without asking where it lay
// before, and the former folder's count would stay too high.
void FileFolderElement(HTarget& element, HObject& folder) {
  kFolderElements.File(folder, element, element.GetProperty(key::kCreated));
  kFolderNews.File(folder, element, notify::GetChangeTime(element));
  if (IsUnreadMessage(element)) IncrementFolderUnreadCount(folder);
}

void UnfileFolderElement(HTarget& element) {
  // Fetched before unfiling, since the link to the folder is gone afterwards and the count still
  // has to be lowered.
  HTarget* folder = GetElementFolder(element);
  if (!folder || !kFolderElements.Unfile(element) || !kFolderNews.Unfile(element)) {
    throw HServerException(kErrorInternal);
  }
  if (IsUnreadMessage(element)) DecrementFolderUnreadCount(*folder);
}

namespace messages {

HTimeStampMap* FindPersonalFolderElements() {
  HObject* cabinet = FindPersonalCabinet();
  return cabinet ? dynamic_cast<HTimeStampMap*>(cabinet->GetObject(kAllElements)) : nullptr;
}

bool IsMessageElement(HObject& element) { return HasType(element, ElementType::kMessage); }

bool IsMemoElement(HObject& element) { return HasType(element, ElementType::kMemo); }

bool IsUnreadMessage(HObject& element) {
  return IsMessageElement(element) && !HasFlag(element, key::kSent) &&
         !IsFolderElementRead(element);
}

bool IsCopyOf(HObject& element, const MessageAddress& address) {
  return IsMessageElement(element) && MessageAddress::OfCopy(element) == address;
}

std::vector<HTarget*> ListCopies(const MessageAddress& address, const HValue& created) {
  std::vector<HTarget*> copies;
  HTimeStampMap* elements = FindPersonalFolderElements();
  if (!elements) return copies;
  // Several elements can share one creation time, so the key only narrows the search and the
  // address decides.
  for (const HTimeStampItem& item : elements->ListKey(HValue::TimeStamp(created.GetLong()))) {
    HTarget* element = AsTarget(elements->GetItemObject(item));
    if (element && IsCopyOf(*element, address)) copies.push_back(element);
  }
  return copies;
}

void SetElementChangeTime(HTarget& element, const HValue& time) {
  // Found through the news list's own link, since that is the list to be reordered. The check
  // comes before any change, so an element without a news list keeps its old time.
  HTarget* folder = FindRelated(&element, kFolderNews.peer);
  if (!folder) throw HServerException(kErrorInternal);
  element.SetProperty(key::kModified, time);
  kFolderNews.File(*folder, element, time);
  ChangeUnconfirmedKey(element, time);
}

}  // namespace messages
