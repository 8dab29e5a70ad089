#include "apps/users/user_list.h"

#include "apps/users/administrators.h"
#include "foundation/page_state.h"
#include "system/system_hooks.h"

void RegisterUsers() {
  GetSystemHooks().get_child.push_back(
      {"QXAdmin", []() -> HObject* { return &GetPageState<HQXAdmin>(); }});
}
