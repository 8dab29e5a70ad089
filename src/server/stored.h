// The vocabulary for stored objects: their flags and values, their children, the lists that hang
// below them. Every application uses these words and has none of its own for the same. "Find" makes
// nothing and answers null for what is missing; "GetOrCreate" makes it; "Require" raises
// HServerException 501.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/flag.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"
#include "objectdb/model/value_list.h"
#include "server/named_objects.h"

// What must be there: HServerException 501 for null.
template <class T>
T& Require(T* object) {
  if (!object) throw HServerException(kErrorObjectMissing);
  return *object;
}

// The child of that name; null when it is missing or of another class.
template <class T = HTarget>
T* FindChild(HObject& parent, const char* name) {
  return dynamic_cast<T*>(parent.GetObject(name));
}

// The same, made when it is missing. HServerException 501 for one of another class.
template <class T = HTarget>
T& GetOrCreateChild(HObject& parent, const char* name) {
  return Require(dynamic_cast<T*>(GetOrCreateObject(&parent, name, kAnyView, T::kClassName)));
}

// The member of a list with that id; null without the list, without the member, and for one of
// another class.
template <class T = HObject>
T* FindMember(HObject* list, uint32_t id) {
  HCollection* members = AsCollection(list);
  return members ? dynamic_cast<T*>(members->GetByOID(id)) : nullptr;
}

// The members of that class, in order; none for a missing list.
template <class T = HObject>
std::vector<T*> ListMembers(HObject* list) {
  std::vector<T*> members;
  if (!AsCollection(list)) return members;
  for (HListWalk walk(AsCollection(list)); HObject* object = walk.Next();) {
    if (T* member = dynamic_cast<T*>(object)) members.push_back(member);
  }
  return members;
}

// A new member at the end of a list.
template <class T = HTarget>
T& AddMember(HObject& list) {
  T& member = Require(dynamic_cast<T*>(NewObjectLike(T::kClassName, &list)));
  if (!Require(AsCollection(&list)).Add(&member)) throw HServerException(kErrorCannotMakeObject);
  return member;
}

// What a map with unique keys has under the key, made when it is missing. HServerException 101 when
// the map refuses it.
template <class T, class Map>
T& GetOrCreateEntry(Map& map, const HValue& key) {
  HObject* entry = map.Seek(key);
  if (!entry) {
    entry = NewObjectLike(T::kClassName, &map);
    if (!map.Add(key, entry)) throw HServerException(kErrorInternal);
  }
  return Require(dynamic_cast<T*>(entry));
}

// The values of a list, in order; none for a missing list.
std::vector<HValue> ListValues(HObject* list);

// Appends the value unless the list has it; true when it had not.
bool AddOnce(HVector& list, const HValue& value);

// Whether a stored switch is on: a number other than 0. A stored 0 is off.
inline bool HasFlag(HObject& object, const char* key) {
  return object.GetProperty(key).GetLong() != 0;
}
// Whether anything is stored under the key: a 0 is something, an empty text is not.
inline bool HasValue(HObject& object, const char* key) {
  return !object.GetProperty(key).IsEmpty();
}
// Stores 1, or removes the key.
inline void SetFlag(HObject& object, const char* key, bool on) {
  object.SetProperty(key, TrueOrEmpty(on));
}

// Gives the target these properties as the source has them, and takes those that the source lacks.
void CopyProperties(HObject& target, HObject& source, std::initializer_list<const char*> keys);

// These move a value within its list. Nothing happens when it is missing or at that end already.
void MoveValueUp(HVector& list, const HValue& value);
void MoveValueDown(HVector& list, const HValue& value);
void MoveValueToHead(HVector& list, const HValue& value);
void MoveValueToTail(HVector& list, const HValue& value);
