#pragma once

#include "objectdb/model/relation.h"
#include "server/stored.h"

// The shared words for stored maps and for relations.

// A child that is a map, and the map and the list of a relation, made with the class when they are
// missing; `peer_name` is what the members call the relation. A stored one may be of any class that
// offers the view, and kErrorObjectMissing is raised for one that does not.
HMap& GetOrCreateMap(HObject& parent, const char* name, const char* class_name);
HMap& GetOrCreateMapRelation(HObject& owner, const char* name, const char* peer_name,
                             const char* class_name);
HCollection& GetOrCreateListRelation(HObject& owner, const char* name, const char* peer_name,
                                     int32_t kind = kOneToMany,
                                     const char* class_name = HRelationList::kClassName);

// The object at the other end of a relation, or its HCollection; null without the relation.
template <class T = HTarget>
T* FindRelated(HObject* object, const char* relation) {
  HTarget* owner = AsTarget(object);
  return owner ? QueryView<T>(owner->GetRelation(relation)) : nullptr;
}
