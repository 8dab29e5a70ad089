/*
 * Collects one page of search matches from the project trees, along with the positions at which
 * the previous, next and last pages begin. Pages first set the scope, the texts and the head by
 * name. Walking the collection or reading a position then calls Build, which walks the trees
 * forward for the page itself and backward for the other two positions. What is set after that no
 * longer changes the page. A position whose project id is 0 means there is none.
 */
#include "apps/projects/unreached/search/collection.h"

#include <bit>

#include "foundation/page_state.h"
#include "objectdb/search/page_cutter.h"

using namespace projects;

namespace {

constexpr Named<HProjectCollection::Kind> kSwitches[] = {
    {"EnableProject", HProjectCollection::kProjects},
    {"EnableTheme", HProjectCollection::kThemes},
    {"EnableTask", HProjectCollection::kTasks},
    {"EnableDoc", HProjectCollection::kDocuments},
};

constexpr Named<Level> kSearches[] = {{"SearchProject", kProjectLevel},
                                      {"SearchTheme", kThemeLevel},
                                      {"SearchTask", kTaskLevel},
                                      {"SearchDoc", kDocumentLevel}};

// What follows the letter of a position.
constexpr Named<Level> kPositionIds[] = {
    {"PID", kProjectLevel}, {"TID", kThemeLevel}, {"KID", kTaskLevel}, {"BID", kDocumentLevel}};

// Each setter only stores its value in the scope, which the walks read later, so the order in
// which a page sets them does not matter.
constexpr Named<void (*)(Scope&, const HValue&)> kScopeSetters[] = {
    {"Reverse", [](Scope& scope, const HValue& value) { scope.reverse = value.GetLong() == 1; }},
    {"UID", [](Scope& scope, const HValue& value) { scope.user_id = value.GetDWord(); }},
    {"ProjectStatus",
     [](Scope& scope, const HValue& value) {
       scope.project_status = Scope::ProjectStatus{value.GetLong()};
     }},
    {"TaskStatus",
     [](Scope& scope, const HValue& value) {
       scope.task_status = HProjectLogic::TaskFilter{value.GetLong()};
     }},
    {"MemberProject",
     [](Scope& scope, const HValue& value) { scope.only_own_projects = value.GetLong() != 0; }},
    {"SearchSetDate",
     [](Scope& scope, const HValue& value) { scope.period.first = value.GetDate(); }},
    {"SearchEndDate",
     [](Scope& scope, const HValue& value) { scope.period.last = value.GetDate(); }},
};

// Turns the bit of a kind into an index: 1, 2, 4, 8 become 0, 1, 2, 3. The kind must be exactly
// one of these, as 0 would give 32, far beyond the lists.
size_t ToLevel(HProjectCollection::Kind kind) {
  return static_cast<size_t>(std::countr_zero(static_cast<uint32_t>(kind)));
}

}  // namespace

HView HProjectCollection::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return nullptr;
}

// The settings are looked up before the positions, so "HPID" is answered without building. Any
// other position builds the page first, and an unknown name gives an empty value.
HValue HProjectCollection::GetProperty(const char* name) {
  // A page asks "HPID" to learn whether it has set a head, perhaps before it has set the rest.
  const Named<HValue> settings[] = {{"Reverse", scope_.reverse},
                                    {"Rows", rows_},
                                    {"UID", scope_.user_id},
                                    {"HPID", head_[kProjectLevel]}};
  if (const HValue* setting = FindNamed(settings, name)) return *setting;
  if (const Kind* kind = FindNamed(kSwitches, name)) return IsKindEnabled(*kind);
  const uint32_t* id = FindPositionId(name);
  if (!id) return HValue();
  // The id points into a member of this object, so reading it after Build gives the value that
  // Build has put there.
  Build();
  return *id;
}

// Of the positions only those with H can be set; P, N and L are results, and setting them is
// ignored. The search texts go to all four searches alike, so that each level is matched against
// the same words.
void HProjectCollection::SetProperty(const char* name, const HValue& value) {
  if (!name) return;
  if (const auto* set = FindNamed(kScopeSetters, name)) {
    (*set)(scope_, value);
  } else if (const Kind* kind = FindNamed(kSwitches, name)) {
    SetKindEnabled(*kind, value.GetLong() != 0);
  } else if (IsSameName(name, "Rows")) {
    rows_ = value.GetLong();
  } else if (IsSameName(name, "SearchText") || IsSameName(name, "SearchAND")) {
    for (const auto& search : kSearches) GetSearch(search.value).SetProperty(name, value);
  } else if (uint32_t* id = FindPositionId(name); id && IsSameName({name, 1}, "H")) {
    *id = value.GetDWord();
  }
}

HObject* HProjectCollection::GetObject(const char* name) {
  const Level* level = FindNamed(kSearches, name);
  return level ? &GetSearch(*level) : nullptr;
}

bool HProjectCollection::SetObject(const char* name, HObject* object) {
  if (!name || !IsSameName(name, "SearchExpr")) return false;
  for (const auto& search : kSearches) GetSearch(search.value).SetObject(name, object);
  return true;
}

HIterator* HProjectCollection::GetIterator() {
  Build();
  return page_.GetIterator();
}

// The rows are tested first, so a call before "Rows" is set does not use up the one build.
void HProjectCollection::Build() {
  if (rows_ <= 0 || std::exchange(is_built_, true)) return;
  // A search for one user lists no themes. Doing this here makes it hold even if the page enables
  // themes after setting "UID".
  if (scope_.user_id != 0) SetKindEnabled(kThemes, false);
  for (HProjectListSearch& search : node_searches_) search.ParseSearchText();
  if (head_[kProjectLevel] != 0) previous_ = FindPageBefore(head_);
  FillPage();
  // Without a next page, the current one is the last and the position stays empty. An empty
  // position makes the walk start from the very end.
  if (next_[kProjectLevel] != 0) last_ = FindPageBefore({});
}

void HProjectCollection::SetKindEnabled(Kind kind, bool is_enabled) {
  scope_.lists[ToLevel(kind)] = is_enabled;
}

bool HProjectCollection::IsKindEnabled(Kind kind) const { return scope_.lists[ToLevel(kind)]; }

// The first letter chooses the position and the rest the level: "NTID" is the theme id of the next
// page. Null and empty names are turned away first, because the code reads the first character and
// what follows it.
uint32_t* HProjectCollection::FindPositionId(const char* name) {
  if (!name || !*name) return nullptr;
  const Named<Position*> positions[] = {
      {"H", &head_}, {"P", &previous_}, {"N", &next_}, {"L", &last_}};
  Position* const* position = FindNamed(positions, std::string_view(name, 1));
  const Level* level = FindNamed(kPositionIds, name + 1);
  return position && level ? &(**position)[*level] : nullptr;
}

// Projects have a search of another type, so the array starts with themes and the level is shifted
// by one.
HObject& HProjectCollection::GetSearch(Level level) {
  if (level == kProjectLevel) return project_search_;
  return node_searches_[level - 1];
}

bool HProjectCollection::MatchKind(HObject& node, Level level) {
  return dynamic_cast<HSearch&>(GetSearch(level)).Match(&node);
}

// A node that the cutter does not take stays off the page, and the walk ends when the cutter is
// done.
void HProjectCollection::FillPage() {
  PageCutter<Position> cutter(static_cast<size_t>(rows_));
  WalkProjects(scope_, Direction::kForward, head_, [&](HObject& node, Level level) {
    // With a head set, the first node walked goes on the page unmatched; once the page holds
    // something, the others must match. A head that has ceased to match thus still begins its
    // page.
    const bool is_head = head_[kProjectLevel] != 0 && page_.IsEmpty();
    if (!is_head && !MatchKind(node, level)) return true;
    if (cutter.Take(GetPosition(node))) page_.Add(&node);
    return !cutter.IsDone();
  });
  next_ = cutter.GetNext().value_or(Position{});
}

// Walks backward and keeps the last match it took. With 3 rows and matches A to E, the page before
// E begins at B, and the last page, sought with an empty end, at C. Before B there is only A, so A
// is the answer.
Position HProjectCollection::FindPageBefore(const Position& end) {
  PageCutter<Position> cutter(static_cast<size_t>(rows_), PageCutter<Position>::Until::kFull);
  bool is_at_end = end[kProjectLevel] != 0;
  WalkProjects(scope_, Direction::kBackward, end, [&](HObject& node, Level level) {
    // The end itself belongs to the following page and is skipped, once only. The exchange stands
    // first so that the flag is cleared on the first node, whether that matches or not.
    if (std::exchange(is_at_end, false) || !MatchKind(node, level)) return true;
    cutter.Take(GetPosition(node));
    return !cutter.IsDone();
  });
  return cutter.GetLast().value_or(Position{});
}

HProjectCollection& HProjectLogic::GetProjectCollection() {
  return GetPageState<HProjectCollection>();
}
