/*
 * Keeps a small state of each project in two records and picks from a list the projects of one
 * stage that the login user may read. Changes reach the records through Store; ReadListedStates
 * joins both into one map, by which ListReadableProjects filters the ids. While a record is
 * missing, each project is loaded and asked instead.
 */
#include "apps/projects/listing.h"

#include <unordered_map>

#include "apps/projects/rights.h"
#include "apps/projects/store.h"
#include "objectdb/trees/map_walk.h"

namespace projects {
namespace {

constexpr char kFinishedRecord[] = "Finished";
constexpr char kPrivateRecord[] = "Private";

HRecord* FindRecord(const char* name) { return AsRecord(GetRoot().GetObject(name)); }

// Compares first, so that a state that has not changed causes no write.
void Set(HRecord& record, uint32_t project_id, const HValue& value) {
  if (record.GetValueAt(project_id) != value) record.SetValueAt(project_id, value);
}

// Makes both records together, which lets the callers look for "Finished" alone. An empty value
// takes back an earlier mark, as when a project is resumed.
void Store(uint32_t project_id, const ListedState& state) {
  Set(GetOrCreateChild<HRecord>(GetRoot(), kFinishedRecord), project_id,
      state.is_finished ? HValue(1) : HValue());
  Set(GetOrCreateChild<HRecord>(GetRoot(), kPrivateRecord), project_id,
      state.private_creator ? HValue(*state.private_creator) : HValue());
}

// Nothing before they are kept.
std::optional<std::unordered_map<uint32_t, ListedState>> ReadListedStates() {
  const HRecord* finished = FindRecord(kFinishedRecord);
  const HRecord* with_creator = FindRecord(kPrivateRecord);
  if (!finished || !with_creator) return std::nullopt;
  std::unordered_map<uint32_t, ListedState> states;
  for (const HValueItem& item : finished->GetValues()) states[item.index].is_finished = true;
  for (const HValueItem& item : with_creator->GetValues())
    states[item.index].private_creator = item.value.GetDWord();
  return states;
}

}  // namespace

ListedState ListedState::Of(HProject& project) {
  return {HasValue(project, kFinish),
          HasValue(project, kPrivate) ? std::optional(GetId(project, kUserId)) : std::nullopt};
}

void NoteListedState(HProject& project) {
  if (FindRecord(kFinishedRecord)) {
    return Store(project.GetProjectId(), ListedState::Of(project));
  }
  // The first change writes every project, because one that is missing from the records would pass
  // for running and public.
  for (HMapWalk walk(&GetProjectMap()); HObject* each = walk.Next();) {
    auto& other = dynamic_cast<HProject&>(*each);
    Store(other.GetProjectId(), ListedState::Of(other));
  }
}

void ForgetListedState(uint32_t project_id) {
  // Makes no records: with them in place, NoteListedState would no longer walk the other projects.
  if (FindRecord(kFinishedRecord)) Store(project_id, {});
}

std::vector<uint32_t> ListReadableProjects(const HContainerList* list, Stage stage) {
  std::vector<uint32_t> ids;
  const uint32_t login = FindLoginUserId();
  HDWordMap* const map = FindProjectMap();
  if (!list || !map || login == 0) return ids;
  const auto states = ReadListedStates();
  for (const uint32_t id : list->GetOIDs()) {
    if (!map->ContainsKey(id)) continue;
    // Stays as it is for a project in neither record: running and not private.
    ListedState state;
    if (!states) {
      HProject* project = FindProject(id);
      if (!project) continue;
      state = ListedState::Of(*project);
    } else if (const auto found = states->find(id); found != states->end()) {
      state = found->second;
    }
    const bool is_wanted = state.is_finished == (stage == Stage::kFinished);
    if (is_wanted && HProjectLogic::MayReadListed(id, state, login)) ids.push_back(id);
  }
  return ids;
}

}  // namespace projects
