/*
 * Adds, drops and replaces the receivers of a personal message and tells the people concerned.
 * Additions end in SetReceivers, which writes the new list and sorts those who came into newcomers
 * and returning; AddMessageReceivers then tells both groups and opens the thread's files to them.
 * Drops freeze the message for those who go and withdraw the files. A distributed message is
 * announced by alerts and has its rows in the folders refreshed, while another one gets notices.
 * The functions that take an element id also require a usable copy of the user's own.
 */
#include "apps/messages/personal/receivers.h"

#include <algorithm>
#include <array>
#include <unordered_set>

#include "apps/messages/attachments.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/message.h"
#include "apps/messages/notifications/mention_alerts.h"
#include "apps/messages/personal/change_notices.h"
#include "apps/messages/personal/copies.h"
#include "apps/messages/personal/frozen_copies.h"
#include "apps/messages/personal/message_alerts.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/stored.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/stamps.h"

using namespace messages;

namespace {

// Those whom SetReceivers let in, kept apart because each group is told differently. With
// kAddedAgain, receivers who were present all along count as newcomers too.
struct Arrivals {
  std::vector<uint32_t> newcomers;
  // They were dropped, or had deleted the message.
  std::vector<uint32_t> returning;
};

// The id comes from the caller, so it must lead to an element that lies in a folder and is a copy
// of this very message. The trash has an error of its own, which each caller chooses to fit its
// operation.
HTarget& GetOwnCopy(uint32_t element_id, const MessageAddress& address, int32_t error_in_trash) {
  HTarget* copy = FindFolderElement(element_id);
  if (!copy || !GetElementFolder(*copy) || !IsCopyOf(*copy, address)) {
    throw HQXException(kErrorCopyMissing);
  }
  if (IsFolderElementInTrash(*copy)) throw HQXException(error_in_trash);
  return *copy;
}

// Builds the list anew from the named ids, so a present receiver who is not named falls out unless
// he has deleted the message. With receivers 1, 2, 3, of whom 3 has deleted it, naming 2, 4, 4
// stores 2, 4, 3 and reports 4 as the one newcomer, if 4 is a user who was never dropped.
Arrivals SetReceivers(HTarget& message, std::span<const uint32_t> user_ids,
                      PresentReceivers present) {
  const std::vector<uint32_t> before = ListIds(message.GetObject(key::kReceiverIds));
  const std::unordered_set<uint32_t> was_receiver(before.begin(), before.end());
  std::unordered_set<uint32_t> named;
  std::vector<uint32_t> receivers;
  Arrivals arrivals;
  for (const uint32_t id : user_ids) {
    HTarget* user = FindUser(id);
    // An unknown id passes if it was a receiver before, so a removed user keeps his place. The
    // insert also skips an id that is named twice.
    if ((!user && !was_receiver.contains(id)) || !named.insert(id).second) continue;
    receivers.push_back(id);
    // Must be read before ClearReceiverOutState below wipes the state that tells a returning user
    // from a newcomer.
    const bool returns = IsOutReceiver(message, id) || HasDeleted(message, id);
    const bool stays = present == PresentReceivers::kKept && was_receiver.contains(id) && !returns;
    // A removed user stays in the list but is not told, and the name stored for him is left as it
    // was.
    if (!user || stays) continue;
    (returns ? arrivals.returning : arrivals.newcomers).push_back(id);
    ClearReceiverOutState(message, id);
    GetRecord(message, key::kReceiverNames).SetValueAt(id, user->GetProperty(key::kName));
  }
  // Nothing has been changed when this throws, because the loop clears states and stores names
  // only for ids it has already put into the list.
  if (receivers.empty()) throw HQXException(kErrorNoReceiver);
  // A copy in the trash still counts, and can be restored.
  std::ranges::copy_if(before, std::back_inserter(receivers),
                       [&](uint32_t id) { return !named.contains(id) && HasDeleted(message, id); });
  // The list is replaced as a whole, which is what gives it the order of the named ids.
  SetIds(GetOrCreateValues(message, key::kReceiverIds), receivers);
  return arrivals;
}

// The one that tells the most of how the message stands.
MessageEvent GetLatestEvent(HObject& message) {
  return WasEditedAfterFollows(message) ? MessageEvent::kModify : MessageEvent::kFollow;
}

// Returning users first get the message back, then hear of mentions, then of its latest state;
// newcomers get it as a new message. The text is renewed first, and ShowReceivers later reads it
// for the folders.
void AlertArrivals(HTarget& message, const Arrivals& arrivals) {
  UpdateReceiversText(message);
  if (!arrivals.returning.empty()) {
    PostMessageAlerts(MessageEvent::kAdd, message, arrivals.returning);
    PostMessageMentionAlerts(message, arrivals.returning);
    PostMessageAlerts(GetLatestEvent(message), message, arrivals.returning);
  }
  if (!arrivals.newcomers.empty()) {
    PostMessageAlerts(MessageEvent::kCreate, message, arrivals.newcomers);
    PostMessageMentionAlerts(message, arrivals.newcomers);
  }
}

// Lists name the receivers: in the copy that the user works through, and in the sender's "Sent".
void ShowReceivers(HTarget& message, HTarget& copy) {
  // Taken once and used for both copies, so that the user's copy and the one in "Sent" show the
  // same.
  const ElementChange change{.receivers = GetText(message, key::kReceiversText),
                             .receiver_count = GetReceiverCount(message)};
  UpdateFolderElementOnChange(copy, change);
  // The login user's own "Sent" copy is changed directly. Another sender gets an alert instead,
  // and a sender who is no longer a user gets nothing.
  const uint32_t sender = GetId(message, key::kCreatorId);
  if (sender != RequireLoginUserId()) {
    if (FindUser(sender)) {
      PostMessageAlerts(GetLatestEvent(message), message, std::array{sender});
    }
  } else if (HTarget* sent = FindStoredFolderElementOf(message, CopyKind::kSent)) {
    UpdateFolderElementOnChange(*sent, change);
  }
}

// Works on its own copy of the ids, so the caller's list stays whole unless it is moved in.
std::vector<uint32_t> WithoutDeleted(HObject& message, std::vector<uint32_t> user_ids) {
  std::erase_if(user_ids, [&message](uint32_t id) { return HasDeleted(message, id); });
  return user_ids;
}

}  // namespace

// Stores the list first, since SetReceivers decides who has to be told. The answer counts the
// login user too if he came, although no files are granted to him here.
int32_t AddMessageReceivers(HTarget& message, std::span<const uint32_t> user_ids,
                            PresentReceivers present) {
  const Arrivals arrivals = SetReceivers(message, user_ids, present);
  if (MessageAddress::OfMessage(message).IsDistributed()) {
    AlertArrivals(message, arrivals);
  } else {
    for (const uint32_t id : arrivals.newcomers) PostReceivedNotice(message, id);
    for (const uint32_t id : arrivals.returning) PostMembershipNotice(message, id, kAddedNotices);
  }
  // The loop goes over copies of both lists, so erasing the login user does not change the sum
  // that is returned below.
  for (std::vector<uint32_t> readers : {arrivals.newcomers, arrivals.returning}) {
    std::erase(readers, RequireLoginUserId());
    GrantThreadFiles(message, readers);
  }
  return static_cast<int32_t>(arrivals.newcomers.size() + arrivals.returning.size());
}

// With sender 5 and receivers 5, 8, 9 the text is the name of 8; with 5 alone it is his own. An
// empty list clears the text. Names come from the message's record, so a removed user can still be
// shown.
void UpdateReceiversText(HObject& message) {
  const std::vector<uint32_t> receivers = ListIds(message.GetObject(key::kReceiverIds));
  const auto other =
      std::ranges::find_if(receivers, [&message](uint32_t id) { return !IsSender(message, id); });
  const uint32_t named = other != receivers.end() ? *other : GetId(message, key::kCreatorId);
  message.SetProperty(key::kReceiversText, receivers.empty()
                                               ? HValue()
                                               : RecordValue(message, key::kReceiverNames, named));
}

bool AddReceiversToMessage(uint32_t element_id, const MessageAddress& address,
                           std::span<const uint32_t> user_ids) {
  HTarget& message = GetMessageFor(address);
  HTarget& copy = GetOwnCopy(element_id, address, kErrorMayNotAddReceivers);
  RequireReceivers(message, kErrorObjectMissing);
  // Without arrivals the version, the modifier and the rows in the folders stay untouched.
  if (AddMessageReceivers(message, user_ids) == 0) return false;
  message.SetProperty(key::kVersion, GetNow());
  if (address.IsDistributed()) {
    StampModifier(message);
    ShowReceivers(message, copy);
  }
  return true;
}

// A missing message answers false here, whereas the functions that add go through GetMessageFor.
// The ids are checked before anything is changed, so an error about the sender leaves all
// receivers in place.
bool DropMessageReceivers(uint32_t element_id, const MessageAddress& address,
                          std::span<const uint32_t> user_ids) {
  HTarget* message = FindMessageFor(address);
  if (!message) return false;
  HTarget& copy = GetOwnCopy(element_id, address, kErrorDropFromTrash);
  RequireReceivers(*message, kErrorObjectMissing);
  std::vector<uint32_t> dropped;
  for (const uint32_t id : user_ids) {
    if (IsSender(*message, id) && FindUser(id)) throw HQXException(kErrorSenderCannotBeDropped);
    // Ids that are not receivers are passed over, and a repeated id is taken once, so nobody is
    // frozen out or told twice.
    if (IsReceiver(*message, id) && std::ranges::count(dropped, id) == 0) dropped.push_back(id);
  }
  message->SetProperty(key::kVersion, GetNow());
  if (dropped.empty()) return false;

  FreezeFor(*message, dropped);
  WithdrawThreadFiles(*message, dropped);
  if (address.IsDistributed()) {
    UpdateReceiversText(*message);
    PostMessageAlerts(MessageEvent::kOut, *message, dropped);
    ShowReceivers(*message, copy);
  } else {
    for (const uint32_t id : dropped) PostMembershipNotice(*message, id, kDroppedNotices);
  }
  return true;
}

// Drops whoever is missing from the new list, then adds. With receivers 1, 2, 3, of whom 3 has
// deleted the message, the new list 2, 4 drops 1 and ends as 2, 4, 3. Leaving out a sender who is
// among the receivers and still a user ends in kErrorSenderCannotBeDropped.
void ApplyDraftReceivers(uint32_t element_id, const MessageAddress& address,
                         std::span<const uint32_t> user_ids) {
  HTarget& message = GetMessageFor(address);
  if (!CanEditMessage(message, RequireLoginUserId()))
    throw HQXException(kErrorMayNotChangeReceivers);
  // Called for its check alone, so that a copy in the trash gives the same error whether somebody
  // would be dropped or not.
  GetOwnCopy(element_id, address, kErrorMayNotAddReceivers);
  std::vector<uint32_t> leaving =
      WithoutDeleted(message, ListIds(message.GetObject(key::kReceiverIds)));
  std::erase_if(leaving, [user_ids](uint32_t id) { return std::ranges::count(user_ids, id) != 0; });
  // Must come before the adding: SetReceivers would leave these users out of the list without
  // telling them or withdrawing their files.
  if (!leaving.empty()) DropMessageReceivers(element_id, address, leaving);
  AddReceiversToMessage(element_id, address, user_ids);
}

namespace messages {

void AddFurtherReceivers(uint32_t element_id, const MessageAddress& address,
                         std::span<const uint32_t> user_ids) {
  HTarget& message = GetMessageFor(address);
  if (!CanEditMessage(message, RequireLoginUserId())) throw HQXException(kErrorMayNotAddReceivers);
  RequireReceivers(message, kErrorInternal);
  // The present receivers have to be named again, because the list is replaced. With 1 and 2
  // present, 2 having deleted the message, adding 2 and 3 gives 1, 2, 2, 3; WithoutDeleted leaves
  // 1, 3, and SetReceivers puts 2 back at the end without reviving him.
  std::vector<uint32_t> all = ListIds(message.GetObject(key::kReceiverIds));
  all.insert(all.end(), user_ids.begin(), user_ids.end());
  AddReceiversToMessage(element_id, address, WithoutDeleted(message, std::move(all)));
}

}  // namespace messages
