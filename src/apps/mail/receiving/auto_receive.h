#pragma once

#include <cstdint>
#include <optional>

class HFile;

// Automatic receiving: a job that starts every minute, and receives for everybody once in each slot
// of the day. A state file keeps the beginning of the last slot that was served.

namespace mail {

struct AutoReceiveSettings {
  bool disabled = false;
  // The length of a slot, in minutes.
  int32_t interval = 30;
};

// The job's step: receives for everybody, unless that is disabled or the slot has been served. True
// when it did.
bool AutoReceiveIfDue();

// The setting "EnableAutoReceive". Switched on, receiving begins with the next start of the job.
void EnableAutoReceive(bool on);

}  // namespace mail

namespace HMailLogic {

// From [AutoReceive] "Disable" and "Interval" (at least 10), the module and that setting.
mail::AutoReceiveSettings GetAutoReceiveSettings();

// The minute after midnight at which this installation's first slot begins. It comes from the
// number in the name of the user directory, so that the tenants of one machine take turns.
int32_t GetAutoReceiveMinute();
// The beginning of the slot that the request lies in.
int32_t GetAutoReceiveSlot(int32_t minute, int32_t interval);

// Opens the state file for this process alone; false when another keeps it for ten seconds.
// kErrorInternal when its folder cannot be made.
bool OpenAutoReceiveFile(HFile& file);
// Nothing when it holds no time.
std::optional<int32_t> ReadAutoReceiveTime(HFile& file);
void WriteAutoReceiveTime(HFile& file, int32_t time_stamp);
void RemoveAutoReceiveFile();

bool HasPersonalStore(uint32_t user_id);

// A run for each user who has used the system and has an account to receive. One user's failure is
// a line in "errorlog.txt", and the next follows.
void AutoReceiveAll();

}  // namespace HMailLogic
