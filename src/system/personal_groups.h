#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"

class HObject;

class PersonalLogic {
 public:
  PersonalLogic() = delete;

  struct Group {
    HString name;
    std::vector<uint32_t> users = {};
    std::vector<uint32_t> facilities = {};
    // The user sees this group first.
    bool is_top = false;
  };

  // Changes a group that the logged-in user has made for himself, or makes one for id 0. Members
  // that don't exist are left out. kErrorNobodyLoggedIn when nobody is logged in, kErrorBlankText
  // for a name that is not valid UTF-8, kErrorObjectMissing for an unknown group.
  static HObject& StoreMyGroup(uint32_t id, const Group& group);
};
