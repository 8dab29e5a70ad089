#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HObject;
class HProperties;

// The users' mail accounts, and the one of the system's own mail. Passwords are stored sealed. A
// form never gets one: it shows a mask and sends that back, also as "Code", and a mask that comes
// back unchanged leaves the password alone.
//
// Saving logs in at the servers (apps/mailer/trials.h).

namespace mail {

enum class AccountKind {
  kPersonal,
  // HSystemLogic::GetMailConfig, which holds its servers itself.
  kSystem,
};

}  // namespace mail

namespace HMailLogic {

// From a form with "Mail", "MailServerID", "Name", "Password", "SMTPName", "SMTPPassword", "Leave",
// "LeaveSpan" and "Suspend"; for the system's also with the fields of a server.
//
// kErrorBadValue for a name or password that is too long, kErrorBlankText for an account with a
// name and no server, kErrorObjectMissing for an unknown server; HMailException when a log-in
// fails.
void SetAccountValues(HObject& account, const HProperties& form, mail::AccountKind kind);
// kErrorBadValue unless mail that is left stays for 1 to 100 days, or for good with 0.
void SetLeave(HObject& account, const HProperties& form);

// These two answer the new account's id; the second's is empty.
uint32_t AddMailAccount(uint32_t user_id, const HProperties& form);
uint32_t CreateMailAccount(uint32_t user_id);
// An unknown account is passed over.
void ModifyMailAccount(uint32_t user_id, uint32_t account_id, const HProperties& form);
bool RemoveMailAccount(uint32_t user_id, uint32_t account_id);
// The address that his mail comes from. No server is asked, since none of its own fields change.
void SetAccountAddress(HObject& account, const HString& address);

// What the logged-in user may set himself, as far as the installation lets him: of the account
// "MailAccountID", or of a new one for 0.
void SetAccountOptions(const HProperties& form);
// The name that his mail comes from.
void SetAccountTitle(uint32_t account_id, const HString& title);
// Signature 0 is none. An unknown account or signature changes nothing.
void SetDefaultSignature(uint32_t account_id, uint32_t signature_id);

// User 0 is the logged-in one.
HString GetPasswordMask(uint32_t user_id, uint32_t account_id);

// The logged-in user's signatures, each with "Name" and "Data". kErrorBlankText for a name that is
// no text, kErrorObjectMissing for changing an unknown one.
uint32_t AddSignature(const HString& name, const HString& text);
void ModifySignature(uint32_t signature_id, const HString& name, const HString& text);
void RemoveSignature(uint32_t signature_id);
HObject& GetSignature(uint32_t signature_id);

}  // namespace HMailLogic
