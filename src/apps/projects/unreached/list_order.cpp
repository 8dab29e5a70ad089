/*
 * Sorts the objects of a collection into groups by "SubID" and hands the groups out one after
 * another. SortBySubID gives the sorted ids and the list of groups; CollectSubIDRun is then called
 * once for each group, starting at the index that the last call answered. This works because
 * sorting puts the ids of a group side by side.
 */
#include "apps/projects/unreached/list_order.h"

#include <algorithm>

#include "apps/projects/store.h"

using namespace projects;

namespace {

constexpr char kGroupId[] = "SubID";

// Inserts before the first smaller group, which needs a list that is already descending: 7 added
// to 9, 5, 2 gives 9, 7, 5, 2.
void AddGroup(HVector& groups, uint32_t group) {
  if (group == 0 || groups.Contains(group)) return;
  for (int32_t place = 0; place < groups.GetCount(); ++place) {
    if (groups.GetAt(place).GetDWord() >= group) continue;
    groups.InsertAt(place, group);
    return;
  }
  groups.Add(group);
}

}  // namespace

namespace HProjectLogic {

// Adds to both lists without emptying them first. If an argument is not of the expected kind,
// nothing happens.
void SortBySubID(const HArgs& arguments) {
  HVector* sorted = AsVector(arguments[0].GetObject());
  HCollection* collection = AsCollection(arguments[1].GetObject());
  HVector* groups = AsVector(arguments[2].GetObject());
  if (!sorted || !collection || !groups) return;
  std::vector<uint32_t> ids;
  for (HListWalk walk(collection); HObject* object = walk.Next();) {
    ids.push_back(object->GetOID());
    AddGroup(*groups, GetId(*object, kGroupId));
  }
  QuickSortBySubID(ids, *collection);
  for (const uint32_t id : ids) sorted->Add(id);
}

// Each id must belong to an object in the collection, since the lookup is used unchecked. Ids with
// equal "SubID" come in no fixed order.
void QuickSortBySubID(std::span<uint32_t> ids, HCollection& collection) {
  std::ranges::sort(ids, std::greater(),
                    [&](uint32_t id) { return GetId(*collection.GetByOID(id), kGroupId); });
}

int32_t CollectSubIDRun(const HArgs& arguments) {
  HVector* run = AsVector(arguments[0].GetObject());
  const HVector* sorted = AsVector(arguments[1].GetObject());
  HCollection* collection = AsCollection(arguments[2].GetObject());
  int32_t index = arguments[4].GetLong();
  if (run) run->RemoveAll();
  if (!run || !sorted || !collection) return index;
  // For sorted ids whose "SubID" is 9, 9, 5, a start at 0 with 9 collects two ids and answers 2;
  // from there, 5 collects one and answers 3. An id without an object ends the run too.
  for (; index < sorted->GetCount(); ++index) {
    HObject* object = collection->GetByOID(sorted->GetAt(index).GetDWord());
    if (!object || GetId(*object, kGroupId) != arguments[3].GetDWord()) break;
    run->Add(object->GetOID());
  }
  return index;
}

// Moving each one to the tail in turn gives the form's order: A, B, C, D with B, A sent becomes C,
// D, B, A. Ids that match no member are passed over.
void MoveListedUsersToEnd(HObject& collection, const HProperties& form, const HString& name) {
  for (const uint32_t user_id : ListFormIds(form, name)) {
    if (const HObject* member = FindByProperty(&collection, kUserId, user_id)) {
      AsCollection(&collection)->MoveToTail(member->GetOID());
    }
  }
}

}  // namespace HProjectLogic
