// The older product kept a profile for each user, the store "users/OLD ID.odbx": how many rows his
// lists have, his links, and for each library whether he shows its description and when he last
// read the comments of each record.
#pragma once

#include <cstdint>

// Moves the profiles into the personal stores, user by user, and answers 0. A profile is deleted
// once that is committed, and also when the user has settings for libraries already. One that
// cannot be converted stays, and its user is noted as broken (results.h). Every stored object dies.
//
// Once the time is up the answer is the id of the next user, at whom a later call goes on.
uint32_t ConvertPersonalData(uint32_t start_user = 0, int32_t start_time = 0,
                             int32_t limit_seconds = 0);
