#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/value.h"
#include "objectdb/model/property_text.h"

class HCollection;
class HMap;
class HProperties;
class HTarget;
class HVector;

// The few steps that every part of the address book takes with stored objects and with forms.
namespace address {

// Whether the property is a number other than 0.
bool HasFlag(HObject& object, const char* key);
// Sets the property to the request's time.
void StampNow(HObject& object, const char* key);

// The map of a keyed relation, made when missing.
HMap& GetKeyedRelation(HObject& owner, const char* name, const char* peer_name,
                       const char* class_name);

// A new object at the end of the list of that name.
HTarget& AppendObject(HObject& parent, const char* list);
// The objects of a list as they are now, for those who change it on their way. Null is empty.
std::vector<HTarget*> ListObjects(HCollection* list);

// HServerException 101 for a step that an index or a relation has refused.
void RequireDone(bool done);

// Every value that a form has under the name, in their order.
std::vector<HValue> ListArguments(const HProperties& arguments, const char* name);
// Appends the value unless it is there; true when it was not.
bool AddOnce(HVector& values, const HValue& value);

}  // namespace address
