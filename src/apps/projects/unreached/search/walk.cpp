#include "apps/projects/unreached/search/walk.h"

#include <algorithm>

#include "apps/projects/rights.h"
#include "apps/users/membership.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace HProjectLogic;

namespace {

bool HasClass(HObject& object, std::string_view class_name) {
  const HValue own = object.GetProperty("Class");
  return IsSameName(own.View(), class_name);
}

}  // namespace

bool IsProjectObject(HObject& object) { return HasClass(object, HProject::kClassName); }
bool IsProjectTheme(HObject& object) { return HasClass(object, HProjectTheme::kClassName); }
bool IsProjectTask(HObject& object) { return HasClass(object, HProjectTask::kClassName); }
bool IsProjectDoc(HObject& object) { return HasClass(object, HProjectDoc::kClassName); }

namespace projects {
namespace {

Level GetLevel(HObject& node) {
  constexpr bool (*kTests[])(HObject&) = {IsProjectObject, IsProjectTheme, IsProjectTask};
  const auto own = std::ranges::find_if(kTests, [&](auto test) { return test(node); });
  return static_cast<Level>(own - std::begin(kTests));
}

bool Overlaps(const Period& own, const Period& wanted) {
  if (!wanted.first.IsValid() || !wanted.last.IsValid()) return true;
  if (own.first > own.last) return false;
  if (!own.first.IsValid()) return true;
  return own.first >= wanted.first ? own.first <= wanted.last : own.last >= wanted.first;
}

bool AcceptProject(const Scope& scope, HProject& project) {
  using enum Scope::ProjectStatus;
  if (scope.project_status == (HasValue(project, kFinish) ? kRunning : kFinished)) return false;
  const bool needs_membership =
      scope.only_own_projects || (IsPrivateAccessEnabled() && HasValue(project, kPrivate));
  if (needs_membership && !IsProjectMember(project.GetProjectId(), FindLoginUserId())) return false;
  return Overlaps(GetPeriod(project), scope.period);
}

// Every step answers whether the walk goes on.
class Walk {
 public:
  Walk(const Scope& scope, Direction direction, const Position& start, const Visitor& visit)
      : scope_(scope),
        is_backward_(direction == Direction::kBackward),
        start_(start),
        is_seeking_(start[kProjectLevel] != 0),
        visit_(visit) {}

  void WalkAll() {
    HObject* user = users::FindUser(scope_.user_id);
    if (scope_.user_id != 0 && !user) return;
    std::vector<uint32_t> ids = ListIds(user ? FindRelation(*user, kProjects) : &GetProjectList());
    std::ranges::reverse(ids);
    for (const uint32_t project_id : ids) {
      const std::optional<HDWordItem> entry = projects_.FindFirst(project_id);
      if (entry && !Load(entry->oid, kProjectLevel)) return;
    }
  }

 private:
  using Step = std::function<bool()>;

  std::vector<uint32_t> ListIds(const HContainerList* list) const {
    std::vector<uint32_t> ids = list ? list->GetOIDs() : std::vector<uint32_t>();
    if (scope_.reverse != is_backward_) std::ranges::reverse(ids);
    return ids;
  }

  bool Run(std::initializer_list<Step> steps) const {
    const auto run = [](const Step& step) { return step(); };
    return is_backward_ ? std::all_of(std::rbegin(steps), std::rend(steps), run)
                        : std::ranges::all_of(steps, run);
  }

  // Whether the start, which is still being sought, is known to lie elsewhere.
  bool IsBesideStart(uint32_t id, Level level) const {
    return is_seeking_ && start_[level] != 0 && start_[level] != id;
  }

  bool Load(uint32_t id, Level level) {
    static constexpr bool (Walk::*kWalks[])(HObject&) = {&Walk::WalkProject, &Walk::WalkTheme,
                                                         &Walk::WalkTask, &Walk::WalkDocument};
    // A position names only the innermost theme, so any other may lead to it.
    if (level != kThemeLevel && IsBesideStart(id, level)) return true;
    bool newly_loaded = false;
    HPersist* node = projects_.GetDatabase()->GetObject(id, &newly_loaded);
    if (!node) return true;
    const bool goes_on = (this->*kWalks[level])(*node);
    if (newly_loaded) node->Unload();
    return goes_on;
  }

  bool WalkChildren(HObject& parent, const char* relation, Level level) {
    if (level >= kTaskLevel && !scope_.lists[level] && !scope_.lists[kDocumentLevel]) return true;
    return std::ranges::all_of(ListIds(FindRelation(parent, relation)),
                               [&](uint32_t id) { return Load(id, level); });
  }

  bool WalkProject(HObject& node) {
    auto& project = dynamic_cast<HProject&>(node);
    if (!AcceptProject(scope_, project)) return true;
    return scope_.user_id != 0 ? WalkMember(project) : WalkBranch(project, kProjectLevel);
  }

  bool WalkMember(HProject& project) {
    HObject* member = FindMemberRecord(project, scope_.user_id);
    HContainerList* tasks = member ? FindRelation(*member, kTasks) : nullptr;
    if (!tasks || tasks->IsEmpty()) return true;
    return Run({[&] { return Offer(project, kProjectLevel); },
                [&] { return WalkChildren(*member, kTasks, kTaskLevel); }});
  }

  bool WalkTheme(HObject& theme) { return WalkBranch(theme, kThemeLevel); }

  bool WalkBranch(HObject& branch, Level level) {
    const auto walk_own = [&](const char* relation, Level below) {
      return IsBesideStart(branch.GetOID(), level) || WalkChildren(branch, relation, below);
    };
    return Run({[&] { return Offer(branch, level); },
                [&] { return walk_own(kDocuments, kDocumentLevel); },
                [&] { return walk_own(kTasks, kTaskLevel); },
                [&] { return WalkChildren(branch, kThemes, kThemeLevel); }});
  }

  bool WalkTask(HObject& task) {
    if (!PassesFilter(task, scope_.task_status)) return true;
    return Run({[&] { return Offer(task, kTaskLevel); },
                [&] { return WalkChildren(task, kDocuments, kDocumentLevel); }});
  }

  bool WalkDocument(HObject& document) { return Offer(document, kDocumentLevel); }

  bool Offer(HObject& node, Level level) {
    if (!scope_.lists[level]) return true;
    if (is_seeking_) {
      const bool lies_deeper =
          std::any_of(start_.begin() + level + 1, start_.end(), std::identity());
      if (lies_deeper || start_[level] != node.GetOID()) return true;
      is_seeking_ = false;
    }
    return visit_(node, level);
  }

  const Scope& scope_;
  const bool is_backward_;
  const Position start_;
  bool is_seeking_;
  const Visitor& visit_;
  HDWordMap& projects_ = GetProjectMap();
};

}  // namespace

Position GetPosition(HObject& node) {
  Position position{};
  for (HObject* above = &node; above; above = FindParent(*above)) {
    uint32_t& id = position[GetLevel(*above)];
    if (id == 0) id = above->GetOID();
  }
  return position;
}

void WalkProjects(const Scope& scope, Direction direction, const Position& start,
                  const Visitor& visit) {
  Walk(scope, direction, start, visit).WalkAll();
}

}  // namespace projects
