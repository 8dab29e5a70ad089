#pragma once

#include <cstddef>
#include <initializer_list>
#include <vector>

#include "foundation/text/string.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/map.h"
#include "objectdb/model/target.h"

// How this folder reaches its part of the "Personal" store. What is asked for with "Open" is made
// when it is missing; the errors are those of server/named_objects.h.
namespace notify {

// The object at that path of children below the root of "Personal", or null. It makes nothing.
HObject* FindPersonal(std::initializer_list<const char*> path);

HTarget& OpenObject(HObject& parent, const char* name);
HContainerList& OpenList(HObject& parent, const char* name);
// A child of that class of maps.
HObject& OpenMap(HObject& parent, const char* name, const char* class_name);
// Relations, by their name here and on the members' side. The map has one member for each text.
HContainerList& OpenListRelation(HObject& owner, const char* name, const char* peer_name);
HObject& OpenTextRelation(HObject& owner, const char* name, const char* peer_name);
HObject& OpenTimeRelation(HObject& owner, const char* name, const char* peer_name);

// The object under a key of a map with unique keys; null without it, and without a map.
HTarget* FindInMap(HObject* map, const HValue& key);
// A new plain object under that key; null when the map refuses it.
HTarget* AddToMap(HObject& map, const HValue& key);

// Moves a stored object to the end of another list; false when one of the two refuses.
bool MoveToList(HObject& object, HCollection& from, HCollection& to);

// These two leave the container's own walk alone, in the middle of which a page may be. Without a
// container there are no members.
//
// The members of a list from its head, of a map from its least key.
std::vector<HObject*> ListMembers(HObject* container, size_t limit = SIZE_MAX);
// From the other end: the newest first, where they stand by time.
std::vector<HObject*> ListMembersBackward(HObject* container, size_t limit = SIZE_MAX);

}  // namespace notify
