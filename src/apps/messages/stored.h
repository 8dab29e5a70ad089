#pragma once

#include <cstdint>
#include <vector>

#include "apps/messages/errors.h"
#include "apps/messages/keys.h"
#include "apps/notify/stamps.h"
#include "apps/users/membership.h"
#include "foundation/error_codes.h"
#include "foundation/values/vector.h"
#include "objectdb/model/property_text.h"
#include "objectdb/model/record.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/time_maps.h"
#include "server/stored.h"
#include "system/login_user.h"

// Short ways to the stored members of objects, for the modules of this application. "Get" makes a
// member that is missing; everything else takes a missing one for empty and creates nothing.

namespace messages {

using notify::GetNow;
using users::FindUser;

// Administrators do not log in on phones, but the rules know them.
bool IsAdministrator();
bool BelongsToGroup(HObject& user, uint32_t group_id);

inline int32_t TimeOf(HObject& object, const char* name) {
  return object.GetProperty(name).GetLong();
}
bool ListHolds(HObject& object, const char* list, const HValue& value);
void RemoveFromList(HObject& object, const char* list, const HValue& value);

HRecord& GetRecord(HObject& object, const char* name, const char* class_name = HRecord::kClassName);
HValue RecordValue(HObject& object, const char* record, uint32_t index);
void RemoveFromRecord(HObject& object, const char* record, uint32_t index);

// A relation that files objects under time stamps.
struct TimeIndex {
  const char* name;
  // What the relation is called on the side of the filed objects.
  const char* peer;
  const char* class_name = HTimeStampRelation::kClassName;

  HTimeStampMap& Get(HObject& owner) const;
  HTimeStampMap* Find(HObject& owner) const;
  // Files the object under that time, away from where this index or that of another owner has it.
  // kErrorInternal when that is refused.
  void File(HObject& owner, HTarget& object, const HValue& time) const;
  // False when the object was not filed.
  bool Unfile(HTarget& object) const { return object.RemoveRelation(peer); }
};

// Gives back the memory of an object that a long walk has done with, unless it is changed or held.
void Unload(HObject* object);

}  // namespace messages
