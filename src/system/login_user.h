#pragma once

#include <cstdint>

#include "foundation/text/string.h"
#include "objectdb/model/target.h"

// The user who acts. "Require" is for operations that cannot do without one: kErrorNobodyLoggedIn
// when nobody is logged in. "Find" answers 0 then.

// His object in the main store; one who has been deleted counts as nobody.
HTarget& RequireLoginUser();
// The id of that object.
uint32_t RequireLoginUserId();
uint32_t FindLoginUserId();

// The name of his group that a form has sent, as the group has it; empty unless he is in one of
// that name. Phones send some signs as others that look like them.
HString FindOwnGroupName(const HString& sent);

// His id as the session has it, which needs no store.
uint32_t RequireLoginId();
uint32_t FindLoginId();
