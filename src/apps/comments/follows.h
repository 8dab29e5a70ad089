#pragma once

#include <cstdint>

#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"

// A thread is a message, an entry of the board, or what an event keeps in the message database. Its
// set "Follows" owns the answers to it. Each has a number "No", 1 for the oldest, under which the
// thread's relation "FollowNumbers" finds it. "MaxFollowNum" is the highest number given; a thread
// without it has never been numbered. Numbers are not used again.

inline constexpr char kFollows[] = "Follows";
inline constexpr char kFollowNumber[] = "No";
inline constexpr char kMaxFollowNumber[] = "MaxFollowNum";

// The kinds differ in the name under which a follow knows its thread.
enum class FollowThread { kMessage, kEvent };

// The follows, which HMapWalk walks newest first. "Find" answers null where there are none yet.
HTreeSet* FindMessageFollows(HObject& thread);
HTreeSet& GetMessageFollows(HObject& thread);
// The follow with that id, and the newest; null when there is none.
HTarget* FindFollow(HObject& thread, uint32_t id);
HTarget* FindNewestFollow(HObject& thread);

HMap& GetFollowNumbers(HObject& thread, FollowThread kind);
// Numbers the follows from 1 on.
void RenumberFollows(HObject& thread, FollowThread kind);
// The same for a thread that has never been numbered; false for any other.
bool NumberFollowsOnce(HObject& thread, FollowThread kind);

// A new follow in the thread, with the next number and nothing else.
HTarget& AddNumberedFollow(HObject& thread, FollowThread kind);
