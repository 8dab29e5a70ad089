#include "system/system_hooks.h"

SystemHooks& GetSystemHooks() {
  static SystemHooks hooks;
  return hooks;
}
