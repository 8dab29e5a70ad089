#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <vector>

#include "apps/mail/receiving/receive_context.h"

// A message above the receive limit stays on its server. The user sees it in the list "ErrMails",
// with "UID", "Size", "MailAccountID", and as far as its header tells them "TimeStamp", "From" and
// "Subject".

struct HMailErrorData {
  HString uid;
  uint32_t size = 0;
  int32_t date = 0;
  HString from = {};
  HString subject = {};
};

// An entry that the user wants to have deleted on its server.
struct HMailErrorInfo {
  uint32_t entry_id;
  // 0 stands for any.
  uint32_t account_id;
  HString uid;
  uint32_t size;
  bool deleted = false;
};

namespace mail {

// What tells such a message from all others of the user.
HString MakeOversizeKey(uint32_t account_id, const HString& uid);

std::set<HString> ListOversizeKeys();
void AddOversizeEntry(uint32_t account_id, const HMailErrorData& message);
// Removes the entries of all other keys.
void KeepOversizeEntries(const std::set<HString>& keys);

}  // namespace mail

namespace HMailLogic {

// Adds what the header of the message tells, if the server gives it.
void ReadErrorMailHeaders(CPOP3Client& client, int32_t position, HMailErrorData& message);

// Deletes the messages of these entries on their servers, and then the entries. When no server has
// any message, all entries go. kErrorBeingReceived while mail is being received.
void DeleteErrorMails(std::span<const uint32_t> entry_ids);
// That on one server; answers how many messages it had. kErrorServerDeleteFailed when the log-in
// fails for no better known reason, kErrorNoListing when the server does not list its messages.
int32_t DeleteServerMails(const HQXAccountItem& account, std::span<HMailErrorInfo> chosen);

}  // namespace HMailLogic
