#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HCollection;
class HTarget;

// The groups into which the logged-in user sorts the persons of a book, or of the public part. A
// group has a "Name", a "Version", and its persons in the relation "PersonIndex"; a person is in
// one of a user's groups at most.
namespace AddressLogic {

// What belongs to him in that book, and his groups there.
HTarget& GetMyIndexOwner(uint32_t book_id);
HCollection& GetGroups(uint32_t book_id);
// kErrorObjectMissing for a group that is not his.
HTarget& GetGroup(uint32_t book_id, uint32_t group_id);

// kErrorBlankText for a blank name. The first answers the group's id.
uint32_t AddGroup(uint32_t book_id, const HString& name);
void RenameGroup(uint32_t book_id, uint32_t group_id, const HString& name);
// Its persons stay, and the list of persons no longer opens with it.
void RemoveGroup(uint32_t book_id, uint32_t group_id);

// Puts the person into that group and takes him out of the user's others; out of all for an id that
// is none of them. kErrorObjectMissing for an unknown person, kErrorCardNotReadable for one whom
// the user may not read.
void SetPersonGroup(uint32_t person_id, uint32_t group_id);

}  // namespace AddressLogic

namespace address {

// The person stays only in the logged-in user's group of the public part.
void LeaveGroupsOfOthers(HTarget& person);
// Gives him the place of his present "Key" in every group that holds him.
void SortIntoGroupsAgain(HTarget& person);

}  // namespace address
