/*
 * Gives the answers of a thread their numbers and keeps the owning set, the relation from number
 * to follow, and the highest number in step. AddNumberedFollow uses the rest: it numbers an older
 * thread, inserts the new follow in both places and then raises the maximum. The "Find" functions
 * change nothing, while the "Get" functions create what is lacking.
 */
#include "apps/comments/follows.h"

#include "foundation/error_codes.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "server/stored.h"

HTreeSet* FindMessageFollows(HObject& thread) { return FindChild<HTreeSet>(thread, kFollows); }

HTreeSet& GetMessageFollows(HObject& thread) {
  return GetOrCreateChild<HTreeSet>(thread, kFollows);
}

HTarget* FindFollow(HObject& thread, uint32_t id) {
  return FindMember<HTarget>(FindMessageFollows(thread), id);
}

HTarget* FindNewestFollow(HObject& thread) {
  return AsTarget(HMapWalk(FindMessageFollows(thread)).Next());
}

HMap& GetFollowNumbers(HObject& thread, FollowThread kind) {
  const char* peer = kind == FollowThread::kMessage ? "Messages" : "EventFollow";
  HMap* numbers = AsMap(
      GetOrCreateRelation(&thread, "FollowNumbers", kKeyed, peer, HDWordRelation::kClassName));
  if (!numbers) throw HServerException(kErrorObjectMissing);
  return *numbers;
}

void RenumberFollows(HObject& thread, FollowThread kind) {
  HMap& numbers = GetFollowNumbers(thread, kind);
  numbers.RemoveAll();  // it would refuse a follow or a number that it holds
  int32_t number = 0;
  // Walked against the usual order, so that counting up gives 1 to the oldest. Follows numbered 2,
  // 5 and 6 become 1, 2 and 3.
  HMapWalk follows(&GetMessageFollows(thread), HWalkOrder::kOldestFirst);
  while (HObject* follow = follows.Next()) {
    follow->SetPropertyLong(kFollowNumber, ++number);
    numbers.Add(number, follow);
  }
  thread.SetPropertyLong(kMaxFollowNumber, number);
}

bool NumberFollowsOnce(HObject& thread, FollowThread kind) {
  if (!thread.GetProperty(kMaxFollowNumber).IsEmpty()) return false;
  RenumberFollows(thread, kind);
  return true;
}

HTarget& AddNumberedFollow(HObject& thread, FollowThread kind) {
  // Must precede the insertion, or the new follow would be numbered along with the old ones and
  // then again below.
  NumberFollowsOnce(thread, kind);
  HTreeSet& follows = GetMessageFollows(thread);
  HTarget* follow = follows.GetDatabase()->NewObject<HTarget>();
  const int32_t number = thread.GetProperty(kMaxFollowNumber).GetLong() + 1;
  // If either refuses the follow, the error comes before the highest number changes.
  if (!follows.Add(follow) || !GetFollowNumbers(thread, kind).Add(number, follow)) {
    throw HServerException(kErrorInternal);
  }
  thread.SetPropertyLong(kMaxFollowNumber, number);
  follow->SetPropertyLong(kFollowNumber, number);
  return *follow;
}
