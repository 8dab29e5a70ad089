#include "apps/mail/receiving/auto_receive.h"

#include <algorithm>

#include "apps/mail/layout.h"
#include "apps/mail/receiving/receive_context.h"
#include "apps/mail/receiving/receive_run.h"
#include "apps/mailer/job_round.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "objectdb/stores/database_manager.h"
#include "platform/environment.h"
#include "server/arguments.h"
#include "server/paths.h"
#include "server/server.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/modules.h"

using namespace mail;

namespace {

constexpr char kSection[] = "AutoReceive";
constexpr char kEnabled[] = "EnableAutoReceive";
constexpr int32_t kShortestInterval = 10;

HString GetStateDirectory() { return GetDataDirectory() + "/mail"; }
HString GetStatePath() { return GetStateDirectory() + "/autoReceive"; }

bool HasReceivableAccount(HObject& user) {
  for (HListWalk accounts(&HMailLogic::GetMailAccounts(user));
       HObject* account = accounts.Next();) {
    if (HasFlag(*account, mailer::kSuspend)) continue;
    if (HMailLogic::GetPop3Settings(*account, mailer::Strictness::kLenient)) return true;
  }
  return false;
}

std::vector<uint32_t> ListReceivingUsers() {
  std::vector<uint32_t> ids;
  for (HListWalk users(AsCollection(GetUsersObject())); HObject* user = users.Next();) {
    if (!HasFlag(*user, mailer::kSuspend) && HMailLogic::HasPersonalStore(user->GetOID()) &&
        HasReceivableAccount(*user)) {
      ids.push_back(user->GetOID());
    }
  }
  return ids;
}

// True for the one process that is to serve the slot.
bool ClaimSlot(int32_t slot) {
  HFile file;
  if (!HMailLogic::OpenAutoReceiveFile(file)) return false;
  const int32_t now = notify::GetNow().GetLong();
  const int32_t served = HMailLogic::ReadAutoReceiveTime(file).value_or(0);
  if (SecondsSince(served, now) <= now - slot) return false;
  HMailLogic::WriteAutoReceiveTime(file, slot);
  return true;
}

}  // namespace

bool mail::AutoReceiveIfDue() {
  const auto [disabled, interval] = HMailLogic::GetAutoReceiveSettings();
  if (disabled) return false;
  HMailLogic::CommitPersonalStore();  // the state file may have to be waited for
  if (!ClaimSlot(HMailLogic::GetAutoReceiveSlot(HMailLogic::GetAutoReceiveMinute(), interval))) {
    return false;
  }
  HMailLogic::AutoReceiveAll();
  return true;
}

void mail::EnableAutoReceive(bool on) {
  HTarget& config = HMailLogic::GetConfig();
  if (on && !HasFlag(config, kEnabled)) HMailLogic::RemoveAutoReceiveFile();
  SetFlag(config, kEnabled, on);
}

namespace HMailLogic {

AutoReceiveSettings GetAutoReceiveSettings() {
  const HServer& server = GetCurrentServer();
  AutoReceiveSettings settings;
  settings.disabled = server.GetSetting(kSection, "Disable").GetLong() == 1 ||
                      !HQXModules::IsModuleAvailable("Mail") || !HasFlag(GetConfig(), kEnabled);
  const int32_t interval = server.GetSetting(kSection, "Interval").GetLong();
  if (interval > 0) settings.interval = std::max(interval, kShortestInterval);
  return settings;
}

int32_t GetAutoReceiveMinute() {
  const std::string directory = platform::GetEnvironment("X_TARVEX_PLEXON_USER_DIR").value_or("");
  const size_t slash = directory.rfind('/');
  if (slash == directory.npos || slash + 2 > directory.size()) return 0;
  return static_cast<int32_t>(std::strtoull(directory.c_str() + slash + 2, nullptr, 10) % 60);
}

int32_t GetAutoReceiveSlot(int32_t minute, int32_t interval) {
  const int32_t now = notify::GetNow().GetLong();
  HDateTime first(GetCurrentSystem().GetRequestDate(), HTime(0, minute));
  if (now < first.GetTime()) first.date.PrevDay();
  return now - static_cast<int32_t>((now - first.GetTime()) % (interval * int64_t{60}));
}

bool OpenAutoReceiveFile(HFile& file) {
  if (!CreateDirectoryPath(GetStateDirectory())) throw HServerException(kErrorInternal);
  return OpenExclusively(file, GetStatePath(), 10);
}

std::optional<int32_t> ReadAutoReceiveTime(HFile& file) {
  if (file.GetLength() != sizeof(int32_t)) return std::nullopt;
  file.SeekToBegin();
  const int32_t time_stamp = file.ReadInt32(true);
  return time_stamp < 0 ? std::nullopt : std::optional(time_stamp);
}

void WriteAutoReceiveTime(HFile& file, int32_t time_stamp) {
  file.SeekToBegin();
  file.WriteInt32(time_stamp, true);
  file.SetLength(sizeof time_stamp);
}

void RemoveAutoReceiveFile() { RemoveFile(GetStatePath()); }

bool HasPersonalStore(uint32_t user_id) {
  return IsFile(GetCurrentSystem().MakeDatabasePath(kPersonal, user_id));
}

void AutoReceiveAll() {
  HQXDataSystem& system = GetDBDataSystem();
  const std::vector<uint32_t> user_ids = ListReceivingUsers();
  CommitPersonalStore();
  mailer::BeginRound();
  system.SetStoreMode(kPersonal, HDatabaseEntry::kWrite);
  // The trash may hold notes, whose files are shared ones.
  system.SetStoreMode("Cabinet", HDatabaseEntry::kWrite);
  for (const uint32_t id : user_ids) {
    const HGeneralSystem::ActingUser acting(system, id);
    if (const int32_t code = Attempt(ReceiveAndForward)) {
      HCGIArgs::GetInstance().Remove(kFailedAddress);
      WriteReceiveErrorLog(id, 0, "AutoReceive", code);
    }
  }
}

}  // namespace HMailLogic
