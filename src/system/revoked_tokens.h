#pragma once

#include <cstdint>

#include "foundation/text/string.h"
#include "server/commit_queues.h"

// Removes every log-in token of a user but the one to keep, once the request has committed and
// holds no store: all tokens are read for that.
void RevokeTokensOfUser(uint32_t user_id, const HString& keep = HString());

CommitQueue GetRevokedTokensQueue();
