#include "server/login_tokens.h"

#include <cstdlib>
#include <optional>

#include "foundation/exception.h"
#include "foundation/files/file.h"
#include "foundation/values/date_time.h"
#include "platform/clock.h"
#include "platform/file_system.h"
#include "platform/random.h"
#include "server/paths.h"
#include "server/session_id.h"

namespace {

constexpr int32_t kTokenDigits = 48;
// What is left to a retired token. No other one is touched so late: phones log in anew before.
constexpr int32_t kRetirement = 60;

HString GetTokenDirectory() { return GetUserDirectory() + "xn5/token"; }

// The path of a token's file; false for a text that is no token.
bool GetTokenPath(const HString& token, HString& path) {
  if (!IsHexId(token.View(), kTokenDigits)) return false;
  path = GetTokenDirectory() + "/" + token.GetText();
  return true;
}

// A file holds the user's id and when it was made, by platform::FileTime; 0 in older ones.
struct Token {
  uint32_t user_id = 0;
  int64_t issued = 0;
};

// Nothing when the file cannot be read now.
std::optional<Token> ReadTokenFile(const std::string& path) {
  std::string text;
  if (platform::ReadWholeFile(path, text)) return std::nullopt;
  char* rest = nullptr;
  Token token{.user_id = static_cast<uint32_t>(std::strtoul(text.c_str(), &rest, 10))};
  token.issued = std::strtoll(rest, nullptr, 10);
  return token;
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

int64_t HTokenStore::GetSecondsLeft(const std::string& path) const {
  const auto status = platform::GetStatus(path);
  if (!status || status->is_directory) return -1;
  return lifetime_ - SecondsSince(status->modified, platform::Now().seconds);
}

uint32_t HTokenStore::ReadToken(const HString& token) const {
  HString path;
  if (!GetTokenPath(token, path) || !IsAlive(path.GetText())) return 0;
  return ReadTokenFile(path.GetText()).value_or(Token()).user_id;
}

bool HTokenStore::WriteToken(const HString& token, uint32_t user_id) const {
  HString path;
  if (!GetTokenPath(token, path)) return false;
  MakePrivateDirectory(GetTokenDirectory());
  return !platform::CreatePrivateFile(
      path.GetText(), std::to_string(user_id) + " " + std::to_string(platform::FileTime()));
}

void HTokenStore::Touch(const HString& token) const {
  HString path;
  if (GetTokenPath(token, path) && GetSecondsLeft(path.GetText()) > kRetirement)
    SetFileTimeUtf8(path, 0);
}

void HTokenStore::Retire(const HString& token) const {
  HString path;
  if (GetTokenPath(token, path) && GetSecondsLeft(path.GetText()) > kRetirement)
    SetFileTimeUtf8(path, platform::Now().seconds - lifetime_ + kRetirement);
}

void HTokenStore::Purge() const {
  for (const auto& entry : ListTokens()) {
    if (!IsAlive(entry.path)) platform::RemoveFile(entry.path);
  }
}

bool HTokenStore::RemoveTokensOfUser(uint32_t user_id, const HString& keep,
                                     int64_t issued_until) const {
  bool are_gone = true;
  for (const auto& entry : ListTokens()) {
    if (keep == entry.name) continue;
    const std::optional<Token> token = ReadTokenFile(entry.path);
    if (token && (token->user_id != user_id || token->issued > issued_until)) continue;
    if (!token || platform::RemoveFile(entry.path)) are_gone &= !platform::IsFile(entry.path);
  }
  return are_gone;
}

HString NewLoginTokenId() { return platform::RandomHex(kTokenDigits / 2); }

void RemoveTokenFile(const HString& token) {
  HString path;
  if (GetTokenPath(token, path) && IsFile(path)) RemoveFileRetry(path, 10, 100);
}
