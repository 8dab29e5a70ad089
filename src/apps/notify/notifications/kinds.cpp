#include "apps/notify/notifications/kinds.h"

#include <algorithm>

#include "foundation/values/named_table.h"

namespace notify {
namespace {

using enum Application;

constexpr Kind kKinds[] = {
    {'b', kForum, "Forum", "Forum", {"BID", "FNUM"}, {"BID"}},
    {'c', kLibrary, "Library", "Divuzizod", {"DID", "RID", "FNUM"}, {"DID", "RID"}},
    {'m', kMessage, "Message", "Message", {"DBID", "EID", "FNUM"}, {"DBID", "EID"}},
    {'p', kProject, "Project", "Project", {"PID", "DID", "FNUM"}, {"PID", "DID"}},
    {'r', kReport, "Report", "Report", {"RID", "FNUM"}, {"RID"}},
    {'s', kSchedule, "Schedule", "Schedule", {"EID", nullptr, "FNUM"}, {"EID"}},
    {'t', kPhoneMemo, "PhoneMemo", "PhoneMemo", {"MID"}, {"MID"}},
    {'w', kWorkFlow, "Workflow", "WorkFlow", {"WID", "CurrentTitleID"}, {"WID"}},
};

template <class Predicate>
const Kind* FindKindIf(Predicate matches) {
  const Kind* kind = std::ranges::find_if(kKinds, matches);
  return kind != std::end(kKinds) ? kind : nullptr;
}

}  // namespace

const Kind* FindKind(char letter) {
  return FindKindIf([&](const Kind& kind) { return kind.letter == letter; });
}

const Kind* FindKind(std::string_view name) {
  return FindKindIf([&](const Kind& kind) { return IsSameName(kind.name, name); });
}

const Kind* FindKind(Application application) {
  return FindKindIf([&](const Kind& kind) { return kind.application == application; });
}

}  // namespace notify
