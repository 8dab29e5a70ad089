#include "system/system_hooks.h"

#include "system/presence.h"
#include "system/revoked_tokens.h"

namespace {

template <class Markers>
CommitQueue GetMarkerQueue() {
  return {.drop = [] { Markers::GetInstance().DropQueued(); },
          .committed = [] { Markers::GetInstance().Commit(); }};
}

SystemHooks MakeOwnHooks() {
  SystemHooks hooks;
  hooks.commit_queues = {GetMarkerQueue<HTimeCardStatusFileManager>(),
                         GetMarkerQueue<HWhereStatusFileManager>(), GetRevokedTokensQueue()};
  return hooks;
}

}  // namespace

SystemHooks& GetSystemHooks() {
  static SystemHooks hooks = MakeOwnHooks();
  return hooks;
}
