// The vocabulary for stored objects: their flags and values, their children, the lists that hang
// below them. Every application uses these words and has none of its own for the same. "Find" makes
// nothing and answers null for what is missing; "GetOrCreate" makes it; "Require" raises
// kErrorObjectMissing.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <source_location>
#include <span>
#include <type_traits>
#include <vector>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/flag.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/map.h"
#include "objectdb/model/target.h"
#include "objectdb/model/value_list.h"
#include "server/named_objects.h"

// What must be there: kErrorObjectMissing for null, which names the caller's line.
template <class T>
T& Require(T* object, std::source_location caller = std::source_location::current()) {
  if (!object) throw HServerException(kErrorObjectMissing, caller);
  return *object;
}

// The child of that name; null when it is missing or of another class.
template <class T = HTarget>
T* FindChild(HObject& parent, const char* name) {
  return dynamic_cast<T*>(parent.GetObject(name));
}

// The same, made when it is missing. kErrorObjectMissing for one of another class.
template <class T = HTarget>
T& GetOrCreateChild(HObject& parent, const char* name) {
  return Require(dynamic_cast<T*>(GetOrCreateObject(&parent, name, kAnyView, T::kClassName)));
}

// The same for a list of objects and a list of values. A stored one may be of any class that offers
// the view.
HCollection& GetOrCreateList(HObject& parent, const char* name);
HVector& GetOrCreateValues(HObject& parent, const char* name);

// A list of objects is given to the words below as the object or as its view. This is its view;
// null for none.
template <class List>
HCollection* ToCollection(List* list) {
  if constexpr (std::is_convertible_v<List*, HCollection*>) {
    return list;
  } else {
    return AsCollection(list);
  }
}

// The member of a list with that id; null without the list, without the member, and for one of
// another class.
template <class T = HObject, class List>
T* FindMember(List* list, uint32_t id) {
  HCollection* members = ToCollection(list);
  return members ? dynamic_cast<T*>(members->GetByOID(id)) : nullptr;
}

// The members of that class, in order; none for a missing list.
template <class T = HObject, class List>
std::vector<T*> ListMembers(List* list) {
  std::vector<T*> members;
  HCollection* collection = ToCollection(list);
  if (!collection) return members;
  for (HListWalk walk(collection); HObject* object = walk.Next();) {
    if (T* member = dynamic_cast<T*>(object)) members.push_back(member);
  }
  return members;
}

// A new member at the end of a list.
template <class T = HTarget, class List>
T& AddMember(List& list) {
  T& member =
      Require(dynamic_cast<T*>(NewObjectLike(T::kClassName, dynamic_cast<HObject*>(&list))));
  if (!Require(ToCollection(&list)).Add(&member)) throw HServerException(kErrorCannotMakeObject);
  return member;
}

// What a map with unique keys has under the key; null without it, without the map, and for one of
// another class.
template <class T = HTarget>
T* FindEntry(HMap* map, const HValue& key) {
  return map ? dynamic_cast<T*>(map->Seek(key)) : nullptr;
}

// A new entry of a map. kErrorInternal when the map refuses it.
template <class T = HTarget>
T& AddEntry(HMap& map, const HValue& key) {
  HObject* entry = NewObjectLike(T::kClassName, dynamic_cast<HObject*>(&map));
  if (!map.Add(key, entry)) throw HServerException(kErrorInternal);
  return Require(dynamic_cast<T*>(entry));
}

// What a map with unique keys has under the key, made when it is missing.
template <class T = HTarget>
T& GetOrCreateEntry(HMap& map, const HValue& key) {
  HObject* entry = map.Seek(key);
  return entry ? Require(dynamic_cast<T*>(entry)) : AddEntry<T>(map, key);
}

// The values of a list, in order; none for a missing list.
std::vector<HValue> ListValues(HObject* list);

// Appends the value unless the list has it; true when it had not.
bool AddOnce(HVector& list, const HValue& value);

// Replaces the values of a list by these ids.
void SetIds(HVector& list, std::span<const uint32_t> ids);

bool HasId(std::span<const uint32_t> ids, uint32_t id);

// The id that a property keeps; 0 without one.
inline uint32_t GetId(HObject& object, const char* key) {
  return object.GetProperty(key).GetDWord();
}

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

// For what is deleted for good so many seconds after a stored time: whether they have passed. A
// time that is still to come, because the clock ran ahead, becomes now, so that nothing goes early.
bool HasStayedFor(HObject& object, const char* key, int64_t seconds);

// Whoever goes through such things asks first whether the clock can be trusted: one look at a wrong
// one would delete what nobody can bring back. `key` keeps when it was last asked, to the day.
// Where that is a month ago or still to come, the answer is no until the next day.
bool MayDeleteByAge(HObject& settings, const char* key);

// Gives the target these properties as the source has them, and takes those that the source lacks.
void CopyProperties(HObject& target, HObject& source, std::initializer_list<const char*> keys);

// Moves a value that the list has to its end.
void MoveValueToTail(HVector& list, const HValue& value);
