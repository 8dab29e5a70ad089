#pragma once

#include "objectdb/model/object.h"

// A property as text; empty when the object lacks it.
inline HString GetText(HObject& object, const char* key) {
  return object.GetProperty(key).GetString();
}
