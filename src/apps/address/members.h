#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/value.h"
#include "objectdb/model/property_text.h"
#include "server/stored.h"

class HCollection;
class HMap;
class HProperties;
class HTarget;
class HVector;

// The few steps that every part of the address book takes with stored objects and with forms.
namespace address {

// Sets the property to the request's time.
void StampNow(HObject& object, const char* key);

// kErrorInternal for a step that an index or a relation has refused.
void RequireDone(bool done);

// Every value that a form has under the name, in their order.
std::vector<HValue> ListArguments(const HProperties& arguments, const char* name);

}  // namespace address
