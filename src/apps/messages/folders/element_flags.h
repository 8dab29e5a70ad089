#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HObject;
class HTarget;

// What the login user's copy of a message notes about him: whether he has read it, was dropped,
// wants its news, and has confirmed. Memos take none of this.

bool IsFolderElementRead(HObject& element);
// Both keep the folder's count, and leave a sent copy alone. An unread copy has never been seen.
void MarkFolderElementRead(HObject& element);
void MarkFolderElementUnread(HObject& element);

bool IsFolderElementOut(HObject& element);
void SetFolderElementOut(HObject& element, bool is_out);

// kErrorObjectMissing for an unknown element, kErrorFormerReceiver for a user who was dropped.
void SubscribeFolderElement(uint32_t id);
void UnsubscribeFolderElement(uint32_t id);
// Whether the element lies in a subscribed folder, and he has not stopped the news of this copy, or
// else of the message's other one.
enum class Copies { kEither, kThisOne };
bool IsMessageElementSubscribed(HObject& element, Copies copies = Copies::kEither);

// The sender's copy tells whether he has asked for confirmation.
bool ElementUsesConfirm(HObject& element);
void SetElementUseConfirm(HObject& element, bool uses_confirm);

bool IsElementConfirmed(HObject& element);
void MarkElementUnconfirmed(HObject& element);
// Clears that mark on all his copies of the message, and takes them off the list below.
void ConfirmFolderElement(HObject& element);

// The list of the copies that wait for his confirmation, by "MTime". The last two leave an element
// alone that is not listed.
void AddUnconfirmedElement(HTarget& element, const HValue& time);
void ChangeUnconfirmedKey(HTarget& element, const HValue& time);
void RemoveUnconfirmedElement(HTarget& element);
