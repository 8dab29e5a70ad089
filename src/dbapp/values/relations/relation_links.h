// The links that lead from a record to what its relations find.
#pragma once

#include <cstdint>
#include <vector>

class HDBField;
class HDBFieldRelation;
class HProperties;
class HTarget;

// HDBFieldRelation::IsUsable, and whether its search is fuzzy. kErrorObjectMissing for an unknown
// relation.
bool CanFollowFieldRelation(uint32_t library, uint32_t relation);
inline bool IsFieldRelationUsable(uint32_t library, uint32_t relation) {
  return CanFollowFieldRelation(library, relation);
}
bool IsFuzzyRelation(HTarget& root, uint32_t relation);

// The relations with this key field that show a link in that place and that the visitor may follow.
enum class RelationLinkPlace { kList, kForm };
std::vector<HDBFieldRelation*> CollectLinkRelations(uint32_t library, HDBField& field,
                                                    RelationLinkPlace place);
// The first relation for which there is an argument such as "RL12", or 0.
uint32_t FindRelationInRequest(uint32_t library, const HProperties& arguments);

// Writes the link of a record into the page: an icon and the relation's name.
void WriteRelationLink(uint32_t library, uint32_t record, HDBFieldRelation& relation);
