/*
 * Keeps the edit lock of a record in three of its own properties: the time it was taken, and
 * either a user's id or a guest's session text. Validity is worked out from that time whenever it
 * is asked for, so a lock that has run out stays noted until the record is locked again or the
 * lock is released. Saving relies on this, as CheckEditLock asks who took the last lock and not
 * whether it is still valid. The functions at the end keep second values in a child record, under
 * the same field ids.
 */
#include "dbapp/core/records/record.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/library.h"
#include "foundation/values/named_table.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

namespace {

constexpr char kLockTime[] = "ETime";
constexpr char kLockUser[] = "EID";
constexpr char kLockSession[] = "SSID";
constexpr char kHiddenValues[] = "Hidden1";

// A "LockTime" of 30 gives 1800 seconds; 0, 31 or a missing root gives the standard 300.
int32_t GetLockSeconds(HTarget* root) {
  constexpr int32_t kStandardMinutes = 5;
  constexpr int32_t kMostMinutes = 30;
  const int32_t minutes = root ? root->GetProperty("LockTime").GetLong() : 0;
  return 60 * (minutes >= 1 && minutes <= kMostMinutes ? minutes : kStandardMinutes);
}

}  // namespace

// The two names in the table are worked out, not stored. The getters behind them read the stored
// keys through this same method, so those keys must never enter the table.
HValue HDBRecord::GetProperty(const char* name) {
  static constexpr Named<HValue (HDBRecord::*)()> kSessions[] = {
      {"EditSession", &HDBRecord::GetEditSession},
      {"LastSession", &HDBRecord::GetLastSession},
  };
  if (const auto* get = FindNamed(kSessions, name)) return (this->**get)();
  return HRecord::GetProperty(name);
}

HObject* HDBRecord::GetObject(const char* name) {
  static constexpr Named<HTarget* (HDBRecord::*)()> kUsers[] = {
      {"Editor", &HDBRecord::GetEditor},
      {"LastLocker", &HDBRecord::GetLastLocker},
  };
  if (const auto* get = FindNamed(kUsers, name)) return (this->**get)();
  return HRecord::GetObject(name);
}

// A value of any other type counts as no lock.
int32_t HDBRecord::GetEditTime() {
  const HValue time = GetProperty(kLockTime);
  return time.GetType() == HValue::kTimeStamp ? time.GetLong() : 0;
}

// The limit itself still counts: with five minutes, a lock is valid after 300 seconds and no
// longer after 301.
bool HDBRecord::IsEditLockValid() {
  const int32_t taken = GetEditTime();
  return taken != 0 && SecondsSince(taken, GetCurrentSystem().GetRequestTime()) <=
                           GetLockSeconds(GetLibraryRootOf(*this));
}

HTarget* HDBRecord::GetEditUser() { return FindUser(GetProperty(kLockUser).GetDWord()); }

HValue HDBRecord::GetLastSession() {
  return GetEditTime() != 0 ? GetProperty(kLockSession) : HValue();
}

// For a signed-in visitor only the user counts, whatever session text he passes. An empty session
// must not match, or a guest without one would pass for the holder of a user's lock, which has no
// session text either.
bool HDBRecord::WasLastLockedBy(const HString& session) {
  if (HTarget* visitor = GetCurrentLoginUser()) return visitor == GetLastLocker();
  return !session.IsEmpty() && GetLastSession().GetString() == session;
}

void HDBRecord::AcquireEditLock(const HString& session) {
  if (IsEditLocked()) return;
  // Clears what an expired lock left. Only one kind of holder is written below, and the id of an
  // earlier user must not stand beside a guest's session.
  RemoveEditLock();
  SetDBTimeStamp(*this, kLockTime);
  if (const uint32_t visitor = GetVisitorId()) {
    SetProperty(kLockUser, visitor);
  } else {
    SetProperty(kLockSession, session);
  }
}

void HDBRecord::CheckEditLock(const HString& session) {
  if (WasLastLockedBy(session)) return;
  throw HQXException(IsEditLocked() ? kErrorLockedByAnother : kErrorLockNotHeld);
}

// A lock of somebody else is left alone without an error.
void HDBRecord::ReleaseEditLock(const HString& session) {
  if (WasLastLockedBy(session)) RemoveEditLock();
}

void HDBRecord::ForceReleaseEditLock(uint32_t library) {
  if (HasEditAccessById(library)) RemoveEditLock();
}

void HDBRecord::RemoveEditLock() {
  for (const char* key : {kLockTime, kLockUser, kLockSession}) RemoveProperty(key);
}

HValue GetHiddenFieldValue(HObject& record, uint32_t field) {
  HRecord* values = AsRecord(record.GetObject(kHiddenValues));
  return values ? values->GetValueAt(field) : HValue();
}

void SetHiddenFieldValue(HObject& record, uint32_t field, const HValue& value) {
  GetOrCreateChild<HRecord>(record, kHiddenValues).SetValueAt(field, value);
}

void RemoveHiddenFieldValue(HObject& record, uint32_t field) {
  if (HRecord* values = AsRecord(record.GetObject(kHiddenValues))) values->RemoveValueAt(field);
}
