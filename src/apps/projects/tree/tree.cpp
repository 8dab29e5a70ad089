/*
 * Finds nodes by name, path or id, keeps periods nested, and holds the steps that the forms of
 * themes and tasks share. ReadPlan makes the checks and changes nothing; ApplyPlan then writes the
 * checked plan to a node. Deletion runs through RemoveNode and RemoveSubtree, which call each
 * other down the tree, so a node leaves its set only after all below it has gone.
 */
#include "apps/projects/tree/tree.h"

#include <algorithm>

#include "apps/projects/documents/documents.h"
#include "apps/projects/errors.h"
#include "apps/projects/unread.h"
#include "server/named_objects.h"
#include "server/stored.h"

using namespace projects;

namespace {

HObject* FindChildByName(uint32_t project_id, uint32_t parent_id, const NodeKind& kind,
                         const HString& name) {
  HObject* parent = FindBranch(HProjectLogic::GetProject(project_id), parent_id);
  if (!parent) return nullptr;
  return HProjectLogic::FindByProperty(FindRelation(*parent, kind.relation), kName, name);
}

// Always gives at least one name, an empty one for an empty path, so the caller may read the
// front. "A \B" gives "A" and "B"; the last name is not trimmed.
std::vector<HString> SplitPath(std::string_view path) {
  std::vector<HString> names;
  for (size_t end; (end = path.find('\\')) != path.npos; path.remove_prefix(end + 1)) {
    names.emplace_back(path.substr(0, end)).TrimRight();
  }
  names.emplace_back(path);
  return names;
}

}  // namespace

namespace HProjectLogic {

HObject* FindThemeByName(uint32_t project_id, uint32_t parent_id, const HString& name) {
  return FindChildByName(project_id, parent_id, kTheme, name);
}

HObject* FindTaskByName(uint32_t project_id, uint32_t parent_id, const HString& name) {
  return FindChildByName(project_id, parent_id, kTask, name);
}

uint32_t ResolveThemePath(uint32_t project_id, const HString& path) {
  const std::vector<HString> names = SplitPath(path.View());
  HObject* node = &GetProject(project_id);
  // The first name only has to match the project; the others are looked up one level at a time.
  // The project's name alone therefore answers the project's own id.
  if (names.front() != GetText(*node, kName)) return 0;
  for (auto name = names.begin() + 1; node && name != names.end(); ++name) {
    node = FindThemeByName(project_id, node->GetOID(), *name);
  }
  return node ? node->GetOID() : 0;
}

// Both ends count, so a period equal to the node's own is within it.
bool IsWithinPeriod(HObject& node, const Period& period) {
  const Period own = GetPeriod(node);
  return period.first >= own.first && period.last <= own.last;
}

// Works from the top down, because the fitted days of a child are the bounds for its own children.
// Within the 10th to the 20th, a child from the 5th to the 15th becomes 10th to 15th, and one from
// the 25th to the 30th shrinks to the 20th alone. The node's first day must not lie after its
// last, as std::clamp requires.
void FitChildPeriods(HObject& node) {
  const Period bounds = GetPeriod(node);
  const auto fit = [&](const HDate& day) { return std::clamp(day, bounds.first, bounds.last); };
  for (const char* relation : {kTasks, kThemes}) {
    for (HObject* child : ListRelated(node, relation)) {
      const Period period = GetPeriod(*child);
      const Period fitted{fit(period.first), fit(period.last)};
      if (fitted != period) SetPeriod(*child, fitted);
      FitChildPeriods(*child);
    }
  }
}

void RemoveSubtree(HProject& project, HObject& node) {
  for (HObject* document : ListRelated(node, kDocuments)) RemoveDocument(project, *document);
  // The notices are kept by task id, so they are cleared here for tasks only, while the node still
  // exists.
  if (dynamic_cast<HProjectTask*>(&node)) UnnotifyAll(project, kUnreadTasks, node.GetOID());
  for (HObject* task : ListRelated(node, kTasks)) RemoveNode(project, kTask, *task);
  for (HObject* theme : ListRelated(node, kThemes)) RemoveNode(project, kTheme, *theme);
}

}  // namespace HProjectLogic

namespace projects {

HObject* FindBranch(HProject& project, uint32_t id) {
  return id == project.GetOID() ? &project : FindNode(project, kTheme, id);
}

// The order of the checks decides which error a form with several faults gets: name, parent,
// dates, then the fit into the parent. The plan refers to the parent itself, which must outlive
// it.
Plan ReadPlan(HProject& project, const HProperties& form, const Period& period) {
  const HString name = RequireText(form, kName);
  HObject& parent = Require(FindBranch(project, form.GetValue(kParentField).GetDWord()));
  CheckPeriod(period);
  if (!HProjectLogic::IsWithinPeriod(parent, period)) throw HQXException(kErrorOutsideParent);
  return {name, form.GetValue(kMemo).GetString(), parent, period};
}

// Serves new and existing nodes alike: EntryTheme calls it for a node that already hangs below the
// plan's parent.
void ApplyPlan(const Plan& plan, const NodeKind& kind, HObject& node) {
  MoveNode(node, kind, plan.parent);
  node.SetProperty(kName, plan.name);
  node.SetProperty(kMemo, plan.memo);
  SetPeriod(node, plan.period);
}

// The stamp is set after the properties are copied. The place in the tree is not copied; the
// caller chooses it when it adds the node.
void CopyPlan(HObject& source, HObject& copy) {
  CopyProperties(copy, source, {kName, kMemo, kFirstDay, kLastDay});
  StampNew(copy);
}

void RemoveNode(HProject& project, const NodeKind& kind, HObject& node) {
  HProjectLogic::RemoveSubtree(project, node);
  FindSet(project, kind)->Remove(&node);
}

}  // namespace projects
