/*
 * Makes and checks the keys of temporary files and works out the folder that each belongs to. Both
 * constructors end in ExpireNextSlot, which has the folder whose turn comes next removed after the
 * commit. A refused text leaves slot_ at 0, and the path methods answer that with no value or
 * false.
 */
#include "dbapp/schema/temp_file_key.h"

#include "dbapp/core/library.h"
#include "foundation/files/directory.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/arrays.h"
#include "platform/environment.h"
#include "server/server.h"
#include "server/system.h"

namespace {

constexpr int32_t kSlots = 3;
constexpr int32_t kSecondsPerHour = 3600;
constexpr int32_t kHoursPerDay = 24;

HString GetDirectoryOfSlot(int32_t slot) {
  return HString::Formatted("%s/%ld", GetDBTempFileRoot(), slot);
}

HString NameOwner() {
  if (const uint32_t user = dbapp::GetVisitorId()) return HString::Formatted("u%lu", user);
  HString address;
  GetCurrentServer().GetRemoteAddress(address);
  const HValue number = address.MidFrom(address.ReverseFindChar('.') + 1);
  return HString::Formatted("g%lu", number.GetDWord());
}

// Keys can be guessed, so a user's key serves nobody else.
bool IsUsableKey(const HString& text) {
  HStringArray parts;
  if (parts.AddSplit(text.View(), '-') != 4) return false;
  const std::string_view slot = parts[0].View();
  const std::string_view owner = parts[3].View();
  return HString::Formatted("%s-%s-%s-%s", slot, parts[1], parts[2], owner) == text &&
         (slot == "1" || slot == "2" || slot == "3") && IsDigits(parts[1].View()) &&
         IsDigits(parts[2].View()) && IsDigits(owner.substr(1)) &&
         (owner[0] == 'g' || NameOwner() == owner);
}

}  // namespace

HDBTempFileKey::HDBTempFileKey() : slot_(GetDBTempFileSlot()) {
  const int32_t seconds = GetCurrentSystem().GetRequestTime() % kSecondsPerHour;
  text_.Format("%ld-%ld-%d-%s", slot_, seconds, platform::ProcessId(), NameOwner());
  ExpireNextSlot();
}

HDBTempFileKey::HDBTempFileKey(const HString& text) {
  if (!IsUsableKey(text)) return;
  slot_ = text.GetFirstChar() - '0';
  text_ = text;
  ExpireNextSlot();
}

void HDBTempFileKey::ExpireNextSlot() const {
  // A key from an earlier hour must not expire anything: for a key of slot 1 used during slot 2,
  // the next slot would be the one now in use.
  if (slot_ != GetDBTempFileSlot()) return;
  // Slot 1 leads to 2, 2 to 3, and 3 to 3 % 3 + 1 = 1.
  GetCurrentSystem().RemoveAfterCommit(GetDirectoryOfSlot(slot_ % kSlots + 1));
}

std::optional<HString> HDBTempFileKey::GetPath() const {
  if (slot_ == 0) return std::nullopt;
  return GetDirectoryOfSlot(slot_) + "/" + text_;
}

std::optional<HString> HDBTempFileKey::GetSlotDirectory() const {
  if (slot_ == 0) return std::nullopt;
  return GetDirectoryOfSlot(slot_);
}

bool HDBTempFileKey::MakeDirectories() const {
  return slot_ != 0 && CreateDirectoryPath(GetDirectoryOfSlot(slot_));
}

// At 18000 seconds the hour is 5, and 5 % 3 + 1 gives slot 3. As 24 is a multiple of 3, the turn
// goes on unbroken over midnight, from slot 3 at hour 23 to slot 1 at hour 0.
int32_t GetDBTempFileSlot() {
  return GetCurrentSystem().GetRequestTime() / kSecondsPerHour % kHoursPerDay % kSlots + 1;
}

HString GetDBTempFileRoot() { return GetFileDirectory() + "/DB/File"; }
