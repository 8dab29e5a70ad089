#pragma once

#include "objectdb/model/collection.h"
#include "objectdb/model/target.h"
#include "server/named_objects.h"

// The child of that name, made in the parent's store when it is missing. One of another kind raises
// HServerException 501, one that cannot be made 502.

// A plain object.
HTarget& GetChildObject(HObject& parent, const char* name);

// A list of objects.
HCollection& GetChildList(HObject& parent, const char* name);

// A list of values.
HVector& GetChildValues(HObject& parent, const char* name);
