#pragma once

#include <initializer_list>

#include "objectdb/model/object.h"

// Gives `to` the named properties of `from`. One that `from` lacks is removed.
inline void CopyProperties(HObject& from, std::initializer_list<const char*> keys, HObject& to) {
  for (const char* key : keys) to.SetProperty(key, from.GetProperty(key));
}
