#pragma once

#include "../../objectdb/memory_database.h"
#include "server/system.h"

// A system with one store in memory, whose named objects it answers, and a visitor to choose.
class VisitedSystem : public HSystem {
 public:
  HObject* GetObject(const char* name) override { return store.GetNamedObject(name); }
  HTarget* GetLoginUser() override { return visitor; }
  bool IsLoggedIn() override { return visitor; }

  MemoryDatabase store;
  HTarget* visitor = nullptr;
};
