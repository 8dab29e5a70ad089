#pragma once

#include <cstdint>
#include <string>

#include "foundation/text/string.h"

// The tokens that log a phone in again without a password: one file for each, named by the token
// and holding the user's id and the time of issue. Only 48 lower-case hexadecimal digits are a
// token; for any other text every operation here answers "none" and touches no file.
class HTokenStore {
 public:
  // Seconds that a token lives after its last use; three days unless set.
  void SetLifetime(int32_t seconds) { lifetime_ = seconds; }
  // The user whom a living token names, else 0.
  uint32_t ReadToken(const HString& token) const;
  // False when the name is taken or the file cannot be written.
  bool WriteToken(const HString& token, uint32_t user_id) const;
  // Lets a living token live on from now, but for one that is retired.
  void Touch(const HString& token) const;
  // Lets a token that was replaced live for another minute: several tabs may have sent it at once,
  // and an answer with the new one may get lost.
  void Retire(const HString& token) const;
  // Deletes the tokens that have expired.
  void Purge() const;
  // Deletes every token of a user but the one to keep, which may be empty, and those issued later
  // than that moment of platform::FileTime. False when one that is his may be left.
  bool RemoveTokensOfUser(uint32_t user_id, const HString& keep,
                          int64_t issued_until = INT64_MAX) const;

 private:
  bool IsAlive(const std::string& path) const { return GetSecondsLeft(path) >= 0; }
  // Below 0 for an expired token, and where there is none.
  int64_t GetSecondsLeft(const std::string& path) const;

  int32_t lifetime_ = 259200;
};

// The cookie that carries a token.
inline constexpr char kLoginTokenCookie[] = "AUTOLOGINTOKEN";

HTokenStore& GetTokenStore();
// A token from the system's random source.
HString NewLoginTokenId();
// Deletes the token; a busy file is tried ten times, 100 ms apart.
void RemoveTokenFile(const HString& token);
