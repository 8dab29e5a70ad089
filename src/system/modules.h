#pragma once

#include "objectdb/model/object.h"

// The application modules of the installation. A module is there when its marker file is; phones
// add a filter of their own. Pages read the property of each name: 1 or empty.
class HQXModules : public HObject {
 public:
  HValue GetProperty(const char* name) override;

  // False for an unknown name.
  static bool IsModuleAvailable(const char* name);
  // Phones have no other switch for a module than that.
  static bool IsModuleEnabled(const char* name) { return IsModuleAvailable(name); }
  // Asked for each module that is there; null accepts all.
  static void SetFilter(bool (*filter)(const char* name));
};
