#include "server/login_tokens.h"

#include <cstdlib>
#include <optional>

#include "foundation/exception.h"
#include "foundation/files/file.h"
#include "platform/clock.h"
#include "platform/file_system.h"
#include "platform/random.h"
#include "server/paths.h"
#include "server/session_id.h"

namespace {

constexpr int32_t kTokenDigits = 48;

HString GetTokenDirectory() { return GetUserDirectory() + "xn5/token"; }

// The path of a token's file; false for a text that is no token.
bool GetTokenPath(const HString& token, HString& path) {
  if (!IsHexId(token.View(), kTokenDigits)) return false;
  path = GetTokenDirectory() + "/" + token.GetText();
  return true;
}

// Nothing when the file cannot be read now.
std::optional<uint32_t> ReadUserId(const std::string& path) {
  std::string text;
  if (platform::ReadWholeFile(path, text)) return std::nullopt;
  return static_cast<uint32_t>(std::strtoul(text.c_str(), nullptr, 10));
}

// Every token file there is.
std::vector<platform::DirectoryEntry> ListTokens() {
  std::vector<platform::DirectoryEntry> entries;
  platform::ListDirectory(GetTokenDirectory().GetText(), entries);
  std::erase_if(entries, [](const auto& entry) {
    return entry.is_directory || !IsHexId(entry.name, kTokenDigits);
  });
  return entries;
}

}  // namespace

HTokenStore& GetTokenStore() {
  static HTokenStore store;
  return store;
}

bool HTokenStore::IsAlive(const std::string& path) const {
  const auto status = platform::GetStatus(path);
  return status && !status->is_directory && status->modified + lifetime_ >= platform::Now().seconds;
}

uint32_t HTokenStore::ReadToken(const HString& token) const {
  HString path;
  if (!GetTokenPath(token, path) || !IsAlive(path.GetText())) return 0;
  return ReadUserId(path.GetText()).value_or(0);
}

bool HTokenStore::WriteToken(const HString& token, uint32_t user_id) const {
  HString path;
  if (!GetTokenPath(token, path)) return false;
  MakePrivateDirectory(GetTokenDirectory());
  return !platform::CreatePrivateFile(path.GetText(), std::to_string(user_id));
}

void HTokenStore::Purge() const {
  for (const auto& entry : ListTokens()) {
    if (!IsAlive(entry.path)) platform::RemoveFile(entry.path);
  }
}

bool HTokenStore::RemoveTokensOfUser(uint32_t user_id, const HString& keep) const {
  bool are_gone = true;
  for (const auto& entry : ListTokens()) {
    if (keep == entry.name) continue;
    const std::optional<uint32_t> owner = ReadUserId(entry.path);
    if (owner && *owner != user_id) continue;
    if (!owner || platform::RemoveFile(entry.path)) are_gone &= !platform::IsFile(entry.path);
  }
  return are_gone;
}

HString NewLoginTokenId() { return platform::RandomHex(kTokenDigits / 2); }

void TouchTokenFile(const HString& token) {
  HString path;
  if (GetTokenStore().ReadToken(token) && GetTokenPath(token, path)) SetFileTimeUtf8(path, 0);
}

void RemoveTokenFile(const HString& token) {
  HString path;
  if (GetTokenPath(token, path) && IsFile(path)) RemoveFileRetry(path, 10, 100);
}
