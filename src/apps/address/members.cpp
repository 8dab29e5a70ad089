#include "apps/address/members.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/named_table.h"
#include "foundation/values/properties.h"
#include "objectdb/model/map.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "objectdb/model/value_list.h"
#include "server/stored.h"
#include "server/system.h"

namespace address {

void StampNow(HObject& object, const char* key) {
  object.SetPropertyTimeStamp(key, GetCurrentSystem().GetRequestTime());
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

}  // namespace address
