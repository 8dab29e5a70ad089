#include "system/login_tries.h"

#include <array>
#include <string_view>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/digest.h"
#include "foundation/values/date_time.h"
#include "platform/clock.h"
#include "platform/file_system.h"
#include "platform/network.h"
#include "server/paths.h"
#include "server/server.h"
#include "server/sweep.h"

namespace {

constexpr uint64_t kMostTries = 10;
constexpr int64_t kSeconds = 60;
constexpr int32_t kLoggedBytes = 100;

HString GetVisitor() {
  HString address;
  GetCurrentServer().GetRemoteAddress(address);
  return address;
}

// Whoever has one address of IPv6 has the other 2^64 of its network too.
HString GetNetwork(const HString& address) {
  const auto bytes = platform::ReadIpv6Address(address.GetText());
  if (!bytes) return address;
  const std::string_view network(bytes->data(), 8);
  const bool is_ipv4 = network.find_first_not_of('\0') == network.npos;
  return is_ipv4 ? address : Sha256Hex(network);
}

// One byte for each try. The sweep of old files soon clears it away: strangers can make many.
std::string GetPath(const HString& account) {
  const HString pair = GetNetwork(GetVisitor()) + "\n" + account;
  return (GetBriefDirectory() + "/login-" + Sha256Hex(pair.View())).GetText();
}

}  // namespace

bool CountLoginTry(const HString& account) {
  for (const HString& directory : {GetTempDirectory(), GetBriefDirectory()}) {
    MakePrivateDirectory(directory);
  }
  platform::File file;
  const platform::OpenMode mode{.access = platform::Access::kReadWrite,
                                .creation = platform::Creation::kIfMissing,
                                .private_file = true};
  if (file.Open(GetPath(account), mode)) throw HServerException(kErrorBusy);
  file.LockRange(0, 0, true);
  if (SecondsSince(file.Status().modified, platform::Now().seconds) > kSeconds) file.SetLength(0);
  const uint64_t tries = file.Length();
  if (tries >= kMostTries) return false;
  file.WriteAt(tries, "x", 1);
  return true;
}

void ForgetLoginTries(const HString& account) { platform::RemoveFile(GetPath(account)); }

void LogRefusedPassword(const HString& account) {
  GetCurrentServer().LogError(HString::Formatted("refused a password for \"%s\" from %s",
                                                 account.Left(kLoggedBytes), GetVisitor()));
}
