#include "apps/mail/mailbox/elements.h"

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/address_history.h"
#include "apps/mail/mailbox/deletion_log.h"
#include "apps/mail/mailbox/filters.h"
#include "apps/mail/mailbox/size_index.h"
#include "apps/mail/mailbox/trash.h"
#include "foundation/error_codes.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"

using namespace mail;

namespace {

constexpr char kElements[] = "Elements";
// The child "Flag" lists the flagged elements of all folders.
constexpr char kFlag[] = "Flag";
constexpr Listing kAllFlagged = {kElements, kFlag, kCTime};

bool IsOfType(HObject& element, const ElementType& type) {
  return IsSameName(GetText(element, kElementType), type.name);
}

void Require(bool condition) {
  if (!condition) throw HServerException(kErrorInternal);
}

bool IsListedAlike(HTarget& element, const HMyFolder& folder) {
  const HObject* by_size = element.GetRelation(kSizeFolder);
  return element.GetRelation(kByChange.peer_name) == &folder && (!by_size || by_size == &folder);
}

}  // namespace

HMyFolderMap* mail::FindElements() {
  return dynamic_cast<HMyFolderMap*>(HMailLogic::GetPersonalMail().GetObject(kElements));
}

HMyFolderMap& mail::GetElements() {
  auto* elements = dynamic_cast<HMyFolderMap*>(GetOrCreateObject(
      &HMailLogic::GetPersonalMail(), kElements, HInterfaceKind::kMap, HMyFolderMap::kClassName));
  if (!elements) throw HServerException(kErrorObjectMissing);
  return *elements;
}

std::optional<Counter> mail::GetCounterOf(HObject& element) {
  for (const ElementType& type : {kReceivedMail, kSentMail, kNote}) {
    if (IsOfType(element, type)) return type.counter;
  }
  return std::nullopt;
}

HMyFolder& mail::GetFolderOf(HTarget& element) {
  HMyFolder* folder = HMailLogic::GetElementFolder(element);
  if (!folder) throw HServerException(kErrorObjectMissing);
  return *folder;
}

void mail::Resize(HTarget& element, uint32_t size) {
  const uint32_t old_size = element.GetProperty(kSize).GetDWord();
  element.SetPropertyDWord(kSize, size);
  HMailLogic::UpdateSizeKey(GetFolderOf(element), element, old_size, size);
  if (const auto counter = GetCounterOf(element)) {
    HMailLogic::AdjustSize(*counter, int64_t{size} - old_size);
  }
}

void mail::FileNewElement(HTarget& element, HMyFolder& folder) {
  if (IsTrash(folder)) {
    HMailLogic::PutIntoTrash(element, HMailLogic::GetInbox().GetOID());
  } else {
    HMailLogic::PutElement(element, folder);
  }
  HMailLogic::AdjustSize(GetCounterOf(element).value(), element.GetProperty(kSize).GetDWord());
}

namespace HMailLogic {

HTarget& NewElement(const ElementType& type, int32_t time_stamp) {
  HMyFolderMap& elements = GetElements();
  HTarget& element = *AsTarget(NewObjectLike(type.class_name, &elements));
  const HValue time = HValue::TimeStamp(time_stamp);
  element.SetPropertyText(kElementType, type.name);
  element.SetProperty(kCTime, time);
  element.SetProperty(kMTime, time);
  if (!elements.Add(time, &element)) throw HServerException(kErrorCannotMakeObject);
  return element;
}

// The store holds other things too, such as the copies of messages.
HTarget* GetElement(uint32_t id) {
  HMyFolderMap* elements = FindElements();
  HTarget* element = elements && id ? AsTarget(elements->GetDatabase()->GetObject(id)) : nullptr;
  return element && elements->Contains(element->GetProperty(kCTime), id) ? element : nullptr;
}

HTarget& GetElementOrThrow(uint32_t id) {
  HTarget* element = GetElement(id);
  if (!element) throw HServerException(kErrorObjectMissing);
  return *element;
}

HMyFolder* GetElementFolder(HTarget& element) {
  return dynamic_cast<HMyFolder*>(element.GetRelation(kByCreation.peer_name));
}

bool IsMailElement(HObject& element) { return IsOfType(element, kReceivedMail); }
bool IsSentMailElement(HObject& element) { return IsOfType(element, kSentMail); }
bool IsNoteElement(HObject& element) { return IsOfType(element, kNote); }
bool IsUnreadMail(HObject& element) { return IsMailElement(element) && !HasFlag(element, kRead); }

void PutElement(HTarget& element, HMyFolder& folder) {
  AddToListing(folder, kByCreation, element);
  AddToListing(folder, kByChange, element);
  AddSizeKey(folder, element, element.GetProperty(kSize).GetDWord());
  if (element.GetRelation(kFlag)) AddToListing(folder, kFlagged, element);
  if (IsUnreadMail(element)) IncrementUnread(folder);
}

void TakeElement(HTarget& element) {
  HMyFolder& folder = GetFolderOf(element);
  Require(element.RemoveRelation(kByCreation.peer_name));
  Require(element.RemoveRelation(kByChange.peer_name));
  if (FindSizeIndex(folder)) Require(element.RemoveRelation(kSizeFolder));
  element.RemoveRelation(kFlagged.peer_name);
  if (IsUnreadMail(element)) DecrementUnread(folder);
}

bool MoveElement(HTarget& element, HMyFolder& folder) {
  HMyFolder& old_folder = GetFolderOf(element);
  Require(IsListedAlike(element, old_folder));
  if (&old_folder == &folder) return false;
  if (IsTrash(folder)) {
    MoveToTrash(element.GetOID());
    LogDeletion(kLogMovedToTrash, DescribeElementForLog(element));
  } else if (IsTrash(old_folder)) {
    RestoreFromTrash(element.GetOID(), folder.GetOID());
  } else {
    TakeElement(element);
    PutElement(element, folder);
  }
  Touch(old_folder);
  Touch(folder);
  return true;
}

void MoveElements(std::span<const uint32_t> ids, uint32_t folder_id) {
  HMyFolder& folder = GetFolder(folder_id);
  const HMyFolder* spam_folder = GetFilterFolder(GetPersonalSpamFilter());
  for (const uint32_t id : ids) {
    HTarget& element = GetElementOrThrow(id);
    // Who throws spam away still wants none of it.
    const bool is_taken_back =
        IsMailElement(element) && !IsTrash(folder) && &GetFolderOf(element) == spam_folder;
    if (MoveElement(element, folder) && is_taken_back) RemoveSenderFromSpamFilter(element);
  }
}

void MarkRead(uint32_t id) {
  HTarget& element = GetElementOrThrow(id);
  if (!IsUnreadMail(element)) return;
  element.SetPropertyLong(kRead, 1);
  DecrementUnread(GetFolderOf(element));
  AddMailToHistory(element);
}

bool SetFlag(uint32_t id, bool on) {
  HTarget* element = GetElement(id);
  if (!element) return false;
  if (on == (element->GetRelation(kFlag) != nullptr)) return true;
  if (!on) return element->RemoveRelation(kFlag) && element->RemoveRelation(kFlagged.peer_name);
  AddToListing(GetOrCreateChild(GetPersonalMail(), kFlag), kAllFlagged, *element);
  AddToListing(GetFolderOf(*element), kFlagged, *element);
  return true;
}

void SetElementIconType(uint32_t id, const HString& state) {
  if (HTarget* element = GetElement(id)) element->SetProperty(kIconType, state);
}

}  // namespace HMailLogic
