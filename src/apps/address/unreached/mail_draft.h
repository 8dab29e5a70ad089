#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HObject;
class HProperties;
class HTarget;
class HVector;

// The recipients that the logged-in user has chosen for the mail that he is writing: the lists of
// texts "AddressTo", "AddressCc" and "AddressBcc" of his mail draft. No list holds a text twice.
namespace AddressLogic {

HTarget& GetMailDraft();
void ClearMailDraft();

// Appends the addresses of a text that commas separate.
void AddAddressText(HVector& list, const HString& text);
void AddToMailDraft(const HString& to, const HString& cc, const HString& bcc);

// The form's button "AddTo", "AddCc" or "AddBcc" chooses the list, and without one nothing changes.
// Adds the "Persons", "SelectUsers" and "SelectGroups" that it names by id, and notes in
// "SelectAddress" which were new. Unknown ids are passed over, and so are persons whom the user may
// not read.
void AddSelectedToMailDraft(const HProperties& arguments);
// Likewise "RemoveTo" removes the form's values of "MailTo", and so on.
void RemoveFromMailDraft(const HProperties& arguments);

// The text for a person, user or group: "Name" <first@example.jp>, <second@example.jp>
HString FormatAddressEntry(HObject& recipient);

// Appends the id of that user, or those of that group's members, unless the list has them.
void AddUserOrGroupMembers(HVector& user_ids, uint32_t id);

}  // namespace AddressLogic
