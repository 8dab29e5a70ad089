/*
 * Answers 1 for "IsMyGroup" and leaves other names, and null, to HTarget.
 */
#include "apps/objects/personal_groups.h"

#include "foundation/values/named_table.h"

HValue HMyGroup::GetProperty(const char* name) {
  return name && IsSameName(name, "IsMyGroup") ? HValue(1) : HTarget::GetProperty(name);
}
