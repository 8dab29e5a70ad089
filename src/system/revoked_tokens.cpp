#include "system/revoked_tokens.h"

#include <utility>
#include <vector>

#include "foundation/page_state.h"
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
  for (const Revocation& each : std::exchange(GetRevocations(), {})) {
    GetTokenStore().RemoveTokensOfUser(each.user_id, each.keep);
  }
}

}  // namespace

void RevokeTokensOfUser(uint32_t user_id, const HString& keep) {
  GetRevocations().push_back({user_id, keep});
}

CommitQueue GetRevokedTokensQueue() {
  return {.drop = Drop, .committed = NoteCommit, .stores_closed = RemoveTokens};
}
