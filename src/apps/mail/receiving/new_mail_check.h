#pragma once

#include <cstdint>
#include <optional>

struct HQXAccountItem;

// Counts what waits for the user of this moment, in files and on his servers, and fetches nothing.
// It runs on his first page after a log-in, so his servers share ten seconds: none is waited for
// longer than what is left of them, and those whose turn comes later are not asked.

namespace mail {

enum class CheckWhen {
  kNow,
  // Only if he wants periodic checks, and his interval has passed since the last.
  kWhenDue,
};

}  // namespace mail

namespace HMailLogic {

// Answers the number, which it also stores as "NewMails". A server that cannot be asked adds
// nothing. kErrorBeingReceived when a run of the user lasts longer than the wait.
int32_t CheckNewMails(mail::CheckWhen when, int32_t wait_seconds);

// In seconds; 0 when there are no periodic checks.
int32_t GetMailCheckInterval();

// The messages on a server that the user does not have; nothing when it cannot be asked, or the
// conversation takes more than `patience` milliseconds.
std::optional<int32_t> CountServerNewMails(const HQXAccountItem& account, int32_t patience);

}  // namespace HMailLogic
