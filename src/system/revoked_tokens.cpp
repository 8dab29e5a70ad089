#include "system/revoked_tokens.h"

#include <utility>
#include <vector>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/page_state.h"
#include "foundation/values/value.h"
#include "server/login_tokens.h"

namespace {

struct Revocation {
  uint32_t user_id;
  HString keep;
  bool is_committed = false;
};

std::vector<Revocation>& GetRevocations() { return GetPageState<std::vector<Revocation>>(); }

void Drop() {
  std::erase_if(GetRevocations(), [](const Revocation& each) { return !each.is_committed; });
}

void NoteCommit() {
  for (Revocation& each : GetRevocations()) each.is_committed = true;
}

void RemoveTokens() {
  Drop();
  bool are_gone = true;
  for (const Revocation& each : std::exchange(GetRevocations(), {})) {
    are_gone &= GetTokenStore().RemoveTokensOfUser(each.user_id, each.keep);
  }
  if (!are_gone) throw HServerException(kErrorInternal);
}

// The token to keep is a secret, so the journal has none. Its user logs in again.
std::vector<std::string> ListRevocations() {
  std::vector<std::string> entries;
  for (const Revocation& each : GetRevocations()) {
    if (!each.is_committed) entries.push_back(std::to_string(each.user_id));
  }
  return entries;
}

// Since then he may have logged in with his new password.
void RevokeLate(std::string& entry, int64_t time) {
  if (!GetTokenStore().RemoveTokensOfUser(HValue(HString(entry)).GetDWord(), HString(), time)) {
    throw HServerException(kErrorInternal);
  }
}

}  // namespace

void RevokeTokensOfUser(uint32_t user_id, const HString& keep) {
  GetRevocations().push_back({user_id, keep});
}

CommitQueue GetRevokedTokensQueue() {
  return {.name = "revoked tokens",
          .drop = Drop,
          .committed = NoteCommit,
          .stores_closed = RemoveTokens,
          .list = ListRevocations,
          .perform = RevokeLate};
}
