/*
 * Keeps the login user's flags as properties on his copy of a message. A missing property is the
 * usual state: an untouched copy is unread, subscribed and confirmed, which is why two of the
 * names are negative. Changes of the read flag also adjust the folder's unread count. Waiting for
 * confirmation has two parts, the mark on the copy and an entry in the cabinet's list; they are
 * set by separate calls, and ConfirmFolderElement clears both.
 */
#include "apps/messages/folders/element_flags.h"

#include <algorithm>

#include "apps/messages/folders/elements.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/personal/participants.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace messages;

namespace {

constexpr char kOut[] = "Out";
constexpr char kUnsubscribed[] = "Unsubscribe";
constexpr char kUnconfirmed[] = "Unconfirmed";
constexpr TimeIndex kUnconfirmedList{"UnconfirmedMessages", "cab"};

// A memo is passed over silently, so callers need not check the type first.
void SetMessageFlag(HObject& element, const char* name, bool value) {
  if (IsMessageElement(element)) element.SetProperty(name, value);
}

std::vector<HTarget*> ListAllCopies(HObject& element) {
  if (!IsMessageElement(element)) return {};
  return ListCopies(MessageAddress::OfCopy(element), element.GetProperty(key::kCreated));
}

HTarget& GetElementToSubscribe(uint32_t id) {
  HTarget& element = GetFolderElement(id);
  if (IsMessageElement(element) &&
      IsFormerReceiver(MessageAddress::OfCopy(element), RequireLoginUserId())) {
    throw HQXException(kErrorFormerReceiver);
  }
  return element;
}

bool LiesInSubscribedFolder(HObject& element) {
  HTarget* folder = GetElementFolder(element);
  return folder && IsPersonalFolderSubscribed(folder->GetOID());
}

}  // namespace

bool IsFolderElementRead(HObject& element) { return HasFlag(element, key::kRead); }

void MarkFolderElementRead(HObject& element) {
  if (!IsUnreadMessage(element)) return;
  element.SetProperty(key::kRead, true);
  if (HTarget* folder = GetElementFolder(element)) DecrementFolderUnreadCount(*folder);
}

void MarkFolderElementUnread(HObject& element) {
  // Must be asked before the flags go. The count rises only if the copy turns from not counted to
  // counted, so marking an unread copy again, or a sent one, leaves it as it is.
  const bool was_counted = IsUnreadMessage(element);
  element.RemoveProperty(key::kRead);
  element.RemoveProperty(key::kAccessed);
  HTarget* folder = GetElementFolder(element);
  if (folder && !was_counted && IsUnreadMessage(element)) IncrementFolderUnreadCount(*folder);
}

bool IsFolderElementOut(HObject& element) { return HasFlag(element, kOut); }

void SetFolderElementOut(HObject& element, bool is_out) { SetMessageFlag(element, kOut, is_out); }

void SubscribeFolderElement(uint32_t id) {
  GetElementToSubscribe(id).RemoveProperty(kUnsubscribed);
}

void UnsubscribeFolderElement(uint32_t id) {
  GetElementToSubscribe(id).SetProperty(kUnsubscribed, true);
}

bool IsMessageElementSubscribed(HObject& element, Copies copies) {
  if (!LiesInSubscribedFolder(element)) return false;
  if (!HasFlag(element, kUnsubscribed)) return true;
  // The copies are asked with kThisOne, so the recursion ends after one level. The list contains
  // this element too, which just fails again on its own flag.
  return copies == Copies::kEither &&
         std::ranges::any_of(ListAllCopies(element), [](HTarget* copy) {
           return IsMessageElementSubscribed(*copy, Copies::kThisOne);
         });
}

bool ElementUsesConfirm(HObject& element) {
  return IsMessageElement(element) && HasFlag(element, key::kUseConfirm);
}

void SetElementUseConfirm(HObject& element, bool uses_confirm) {
  SetMessageFlag(element, key::kUseConfirm, uses_confirm);
}

bool IsElementConfirmed(HObject& element) {
  return IsMessageElement(element) && !HasFlag(element, kUnconfirmed);
}

void MarkElementUnconfirmed(HObject& element) { SetMessageFlag(element, kUnconfirmed, true); }

void ConfirmFolderElement(HObject& element) {
  for (HTarget* copy : ListAllCopies(element)) {
    copy->RemoveProperty(kUnconfirmed);
    RemoveUnconfirmedElement(*copy);
  }
}

void AddUnconfirmedElement(HTarget& element, const HValue& time) {
  kUnconfirmedList.File(GetPersonalCabinet(), element, time);
}

void ChangeUnconfirmedKey(HTarget& element, const HValue& time) {
  // Unfile tells whether the element was listed; without that test a change of time would put
  // confirmed messages on the list.
  if (kUnconfirmedList.Unfile(element)) AddUnconfirmedElement(element, time);
}

void RemoveUnconfirmedElement(HTarget& element) { kUnconfirmedList.Unfile(element); }
