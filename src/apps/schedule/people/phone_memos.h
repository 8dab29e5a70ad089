#pragma once

#include <cstdint>

#include "apps/schedule/notices/event_mail.h"

class HProperties;

// A phone memo tells somebody of a call that he has missed. His object in the schedule lists them
// as "Memos" and counts them as "UnreadMemos". A memo tells who called ("Whom") and when ("CTime"),
// what he wanted ("Request"), "Tel", "Memo", who took the call ("Writer", "UID"), and "Read".
//
// The words of its alert and its mail come from the page, as arguments of the request: "Title",
// "TitleWhom" behind the caller's name and "TitleNone" in its place, and the labels "TitleTime",
// "TitleTel", "TitleMemo" and "TitleWriter".
namespace schedule {

inline constexpr char kMemoIsRead[] = "Read";

enum class MemoForm { kShort, kFull };
// Whose account a memo is sent on with.
enum class MemoSender { kSystem, kAddressee };

// One of the login user's; null when there is none.
HObject* FindOwnMemo(uint32_t memo_id);

}  // namespace schedule

namespace CalendarLogic {

// Stores the login user's memo for that user, who is alerted and may get it by mail. The call's
// time is "MemoDate" of the form with the page's value "MemoTime", or else now. Answers the memo's
// id; 0 for an unknown user. kErrorNobodyLoggedIn when nobody is logged in.
uint32_t EntryMemo(uint32_t user_id, const HProperties& form);

// " 様" behind a caller's name, and nothing behind one that ends with a title, such as "小川部長".
HString GetCallerTitle(const HString& name);

// The steps of that. Mail never raises: it answers false.
schedule::MailTexts FormatMemoTexts(const HProperties& labels, HObject& memo,
                                    schedule::MemoForm form);
void PostMemoAlert(uint32_t user_id, const HProperties& labels, HObject& memo);
bool ForwardMemo(uint32_t user_id, const HProperties& labels, HObject& memo);
bool SendMemoMail(HObject& user, schedule::MemoSender sender, mailer::SystemMail mail);

// Memos are sent on unless the user has said no. Answers the id of his object; the errors are those
// of StoreForwarding.
uint32_t SetMemoForwarding(const schedule::Forwarding& wish);
// Whether he has an address for it, and there is an account to send with.
bool CanForwardMemo(uint32_t user_id);

// "None", "Unread" or "Read". Of a user whose memos are private, others learn only of their own.
HString GetMemoReadState(uint32_t user_id);
bool IsPrivateMemoUser(uint32_t user_id);
// They are the arguments "UID" of the request.
void SetPrivateMemoUsers();

}  // namespace CalendarLogic
