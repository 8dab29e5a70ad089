#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "apps/mail/receiving/receive_context.h"

// Downloaded messages wait in the user's folder "mail" until they are stored, under the id of their
// account and their position on its server: "7-3". What a run has left there, the next stores
// first.

// What a run has done so far.
struct HMailReceiveTotals {
  // Files and messages that it has left.
  int32_t waiting = 0;
  int32_t notifications = 0;
  int32_t fetched = 0;
  int64_t fetched_bytes = 0;
  // The ids of the new mails that are no spam, until the next commit.
  std::vector<uint32_t> filed;
  // The keys of the messages that it has found too large.
  std::set<HString> oversize;
};

namespace mail {

// How many mails one run takes.
inline constexpr int32_t kMostMailsInRun = 100;

// Where a message is to wait. kErrorCannotCreateFolder when the folder cannot be made.
HString GetPendingPath(uint32_t account_id, int32_t position);

}  // namespace mail

namespace HMailLogic {

// Stores a waiting file as a mail of the account that its name tells, and files that. An empty file
// is only removed.
void StoreReceivedMail(HMailReceiveContext& context, HMailReceiveTotals& totals,
                       const HString& path);

// kErrorInternal when the folder cannot be read.
//
// True when all are stored; false when more were waiting than one run takes.
bool StorePendingMails(HMailReceiveContext& context, HMailReceiveTotals& totals);
int32_t CountPendingMails();

}  // namespace HMailLogic
