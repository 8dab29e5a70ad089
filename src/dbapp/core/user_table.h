#pragma once

#include "dbapp/core/library.h"
#include "system/system_logic.h"

struct HDBUserTable {
  // The first user of that "Name", ASCII case and blanks around the given name aside, or null.
  static HTarget* FindUserByName(const HString& name) {
    return dbapp::FindUser(HSystemLogic::FindUserIdByName(name));
  }
};
