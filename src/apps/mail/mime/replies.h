#pragma once

#include "foundation/text/string.h"

class HObject;

// What an answer to a received mail begins with.
namespace mail {

// The fields "To" and "Cc" as they came. A decoded name may hold commas that part no addresses.
inline constexpr char kToRaw[] = "ToRaw";
inline constexpr char kCcRaw[] = "CcRaw";
// Whom an answer goes to.
inline constexpr char kReplyTo[] = "ReplyTo";

// The subject behind "Re: " or "Fwd: ", unless it begins so already.
HString GetReplySubject(HObject& mail);
HString GetForwardSubject(HObject& mail);

// A decoded "From" or "Reply-To" as a list of recipients: a name that has come out of its encoding
// with an "@" or a mark that parts addresses is quoted, or a part of it would pass for an address.
// Others are not, because recipients see the marks around a Japanese name.
HString ToRecipients(const HString& decoded_field);

// Who gets a copy of a reply to all: everybody in "To" and "Cc", once, but the account that received
// the mail and whom the reply itself goes to. kErrorObjectMissing when the logged-in user has no
// account at all.
HString ListReplyCc(HObject& mail);

}  // namespace mail
