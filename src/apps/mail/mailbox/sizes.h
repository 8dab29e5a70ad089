#pragma once

#include <cstdint>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

class HProperties;
class HStringList;

// How much a user's mail takes, and how much it may. Three counters of bytes tell the size of the
// mailbox without a look at any mail; whoever stores or removes an element adjusts them.

namespace mail {

enum class Counter { kReceived, kSent, kNotes };

// The largest mail, in kilobytes; 0 for no limit.
struct SendReceiveLimits {
  int32_t send = 0;
  int32_t receive = 0;
};

// kErrorAboveSendLimit for a mail of more bytes than the send limit allows.
void CheckSendLimit(int64_t bytes, int32_t limit_kilobytes);
// kErrorMailboxFull, with the limit in the request argument "UserLimit", for a mailbox above it.
void CheckUserLimit(int32_t limit_megabytes);

}  // namespace mail

namespace HMailLogic {

// The counters of the user of this moment. One that older data holds as 31 bits is widened.
uint64_t GetSize(mail::Counter counter);
void SetSize(mail::Counter counter, uint64_t bytes);
// A counter never goes below 0.
void AdjustSize(mail::Counter counter, int64_t change);
inline uint64_t GetReceptSize() { return GetSize(mail::Counter::kReceived); }
inline uint64_t GetSentSize() { return GetSize(mail::Counter::kSent); }
inline uint64_t GetNoteSize() { return GetSize(mail::Counter::kNotes); }
inline void SetReceptSize(uint64_t bytes) { SetSize(mail::Counter::kReceived, bytes); }
inline void SetSentSize(uint64_t bytes) { SetSize(mail::Counter::kSent, bytes); }
inline void SetNoteSize(uint64_t bytes) { SetSize(mail::Counter::kNotes, bytes); }

uint64_t GetTotalSize();
// "1023byte", "2KB", "15MB", "1.50GB".
HString FormatTotalSize();

// Counters of 31 bits stopped at their highest number. Such a mailbox is counted anew, once.
bool NeedsNormalizeTotalSize();
// False for a user who has never had any mail.
bool NormalizeTotalSize();

// What the installation's settings allow at most for one mail, in kilobytes; 0 for any size.
int32_t GetServerMailMaxSize();
// The kind is "send" or "recv", in kilobytes, or "all" for every user's mailbox, in megabytes.
// kErrorAboveServerMaximum above that maximum.
void SetMailLimit(const char* kind, int32_t limit);
mail::SendReceiveLimits GetSendReceiveLimits();
// Writes both as texts, "SendLimit" and "ReceiveLimit", for the error page.
void FormatSendReceiveLimits(HProperties& arguments);

// The limit of a user's mailbox in megabytes: his own, or everybody's; 0 for none.
int32_t GetMailUserLimit(uint32_t user_id);
// A negative limit removes his own. An unknown user is passed over.
void SetUserMailLimit(uint32_t user_id, int32_t limit);
// The same from a row of id, name and limit; an empty limit or -1 changes nothing.
void ImportUserMailLimit(const HStringList& row);
bool IsWithinUserLimit(int32_t limit_megabytes);

// kErrorTooManyElements when the user has as many elements as the installation allows.
void CheckElementLimit();

}  // namespace HMailLogic
