#pragma once

#include <cstdint>
#include <vector>

#include "apps/messages/personal/copies.h"

class HRecord;
class HVector;

// How changes of the messages in the store "Message" reach their participants. The writer leaves
// the message's id in each user's entry of that store, the latest first, and the user's own
// requests apply what they find there:
//
//   RIDs               received
//   WIDs, SIDs         received and sent ones that have changed, each once
//   AIDs, AIDTimes     he was added again, and when
//   OIDs, OIDTimes     he was dropped, and when
//   DIDs               deleted, each with its "CTime"
//
// Notices stay until he clears them. His folders' root notes what is applied, under the names
// "RIDs", "AIDTimes" and "OIDTimes", so that applying them again changes nothing.

// One of a user's lists, and his record of deleted messages; both are made when they are missing.
HVector& GetMessageUserList(uint32_t user_id, const char* name);
HRecord& GetDeletedMessageRecord(HObject& user_entry);

// To the sender and the receivers. kErrorObjectMissing for a message without "UIDs".
void PostMessageChangeNotices(HObject& message);
void PostMessageDeleteNotices(HObject& message);
// Their steps for one user. Somebody without an entry is told nothing, and somebody who is no user
// any more loses his.
void MoveToFrontOfUserList(uint32_t user_id, uint32_t message_id, const char* name);
void RecordDeletedForUser(uint32_t user_id, uint32_t message_id, const HValue& created);

namespace messages {

struct MembershipNotices {
  const char* list;
  const char* times;
};
inline constexpr MembershipNotices kAddedNotices{"AIDs", "AIDTimes"};
inline constexpr MembershipNotices kDroppedNotices{"OIDs", "OIDTimes"};

void PostReceivedNotice(HObject& message, uint32_t user_id);
void PostMembershipNotice(HObject& message, uint32_t user_id, const MembershipNotices& notices);

}  // namespace messages

// Applies all of the login user's notices to his folders; without any it changes nothing.
// kErrorNobodyLoggedIn when nobody is logged in.
enum class StoreAfterUse { kStaysOpen, kClosed };
void ReceiveStoredMessages(StoreAfterUse store = StoreAfterUse::kStaysOpen);

// Its steps. Of a notice that he was added and one that he was dropped, the later one counts.
void ApplyAddedAndLeftMessages();
// False when the notice is applied already.
bool ApplyReceiverAddNotice(HTarget& message);
bool ApplyReceiverOutNotice(HTarget& message);
// Brings his copy up to date; once he is dropped, only as far as that moment.
void RefreshStoredFolderElement(HObject& message, CopyKind kind);
void RefreshFolderElementsOfMessages(const std::vector<uint32_t>& message_ids, CopyKind kind);

// Forgets his notices together with the marks of what is applied. Call it after receiving.
void ClearUserMessageProfile();
