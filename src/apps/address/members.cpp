#include "apps/address/members.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/named_table.h"
#include "foundation/values/properties.h"
#include "objectdb/model/map.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "objectdb/model/value_list.h"
#include "server/children.h"
#include "server/named_objects.h"
#include "server/system.h"

namespace address {

bool HasFlag(HObject& object, const char* key) { return object.GetProperty(key).GetLong() != 0; }

void StampNow(HObject& object, const char* key) {
  object.SetPropertyTimeStamp(key, GetCurrentSystem().GetRequestTime());
}

HMap& GetKeyedRelation(HObject& owner, const char* name, const char* peer_name,
                       const char* class_name) {
  HMap* map = AsMap(GetOrCreateRelation(&owner, name, kKeyed, peer_name, class_name));
  if (!map) throw HServerException(kErrorObjectMissing);
  return *map;
}

HTarget& AppendObject(HObject& parent, const char* list) {
  HPersist* object = NewObjectLike(HTarget::kClassName, &parent);
  RequireDone(GetChildList(parent, list).Add(object));
  return *AsTarget(object);
}

std::vector<HTarget*> ListObjects(HCollection* list) {
  std::vector<HTarget*> objects;
  for (HListWalk walk(list); HObject* object = walk.Next();) {
    if (HTarget* target = AsTarget(object)) objects.push_back(target);
  }
  return objects;
}

void RequireDone(bool done) {
  if (!done) throw HServerException(kErrorInternal);
}

std::vector<HValue> ListArguments(const HProperties& arguments, const char* name) {
  std::vector<HValue> values;
  for (const HProperty& argument : arguments) {
    if (IsSameName(argument.name, name)) values.push_back(argument.value);
  }
  return values;
}

bool AddOnce(HVector& values, const HValue& value) {
  return !values.Contains(value) && values.Add(value);
}

}  // namespace address
