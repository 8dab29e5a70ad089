#pragma once

#include <cstdint>

#include "objectdb/model/target.h"

// The user who acts, for operations that cannot do without one. Both raise HServerException 10102
// when nobody is logged in.

// His object in the main store; one who has been deleted counts as nobody.
HTarget& RequireLoginUser();

// His id, which needs no store.
uint32_t RequireLoginId();
