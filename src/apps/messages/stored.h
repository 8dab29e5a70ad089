#pragma once

#include <cstdint>
#include <vector>

#include "apps/messages/errors.h"
#include "apps/messages/keys.h"
#include "apps/notify/stamps.h"
#include "apps/users/membership.h"
#include "foundation/error_codes.h"
#include "foundation/values/vector.h"
#include "objectdb/model/record.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/time_maps.h"
#include "system/login_user.h"

// Short ways to the stored members of objects, for the modules of this application. "Get" makes a
// member that is missing; everything else takes a missing one for empty and creates nothing.

// The list of values of that name.
HVector& GetItemsChild(HObject& object, const char* name);

namespace messages {

using notify::GetNow;
using users::FindUser;

// HServerException 10102 when nobody is logged in.
inline uint32_t GetLoginId() { return RequireLoginUser().GetOID(); }
// Administrators do not log in on phones, but the rules know them.
bool IsAdministrator();
bool BelongsToGroup(HObject& user, uint32_t group_id);

inline bool IsSet(HObject& object, const char* name) {
  return object.GetProperty(name).GetLong() != 0;
}
inline uint32_t IdOf(HObject& object, const char* name) {
  return object.GetProperty(name).GetDWord();
}
inline int32_t TimeOf(HObject& object, const char* name) {
  return object.GetProperty(name).GetLong();
}
inline HString TextOf(HObject& object, const char* name) {
  return object.GetProperty(name).GetString();
}

std::vector<uint32_t> IdsOf(HObject& object, const char* list);
bool ListHolds(HObject& object, const char* list, const HValue& value);
// Appends the value unless the list holds it.
void AddToList(HObject& object, const char* list, const HValue& value);
void RemoveFromList(HObject& object, const char* list, const HValue& value);
void SetList(HObject& object, const char* list, const std::vector<uint32_t>& ids);

HRecord& GetRecord(HObject& object, const char* name, const char* class_name = HRecord::kClassName);
HValue RecordValue(HObject& object, const char* record, uint32_t index);
void RemoveFromRecord(HObject& object, const char* record, uint32_t index);

// The object under the key in a map by numbers; a plain one is made when it is missing.
HTarget& GetMapEntry(HObject& owner, const char* map, uint32_t key);
HTarget* FindMapEntry(HObject& owner, const char* map, uint32_t key);

// The object at the other end of a relation, or null.
HTarget* FindRelated(HObject& object, const char* relation);
// A relation that lists objects; `peer` is its name on their side.
HCollection& GetRelationList(HObject& owner, const char* name, int32_t kind, const char* peer);
inline HCollection* FindRelationList(HObject& owner, const char* name) {
  return users::FindRelated(&owner, name);
}

// A relation that files objects under time stamps.
struct TimeIndex {
  const char* name;
  // What the relation is called on the side of the filed objects.
  const char* peer;
  const char* class_name = HTimeStampRelation::kClassName;

  HTimeStampMap& Get(HObject& owner) const;
  HTimeStampMap* Find(HObject& owner) const;
  // Files the object under that time, away from where this index or that of another owner has it.
  // HServerException 101 when that is refused.
  void File(HObject& owner, HTarget& object, const HValue& time) const;
  // False when the object was not filed.
  bool Unfile(HTarget& object) const { return object.RemoveRelation(peer); }
};

// Gives back the memory of an object that a long walk has done with, unless it is changed or held.
void Unload(HObject* object);

}  // namespace messages
