/*
 * Creates, changes, deletes and copies themes. EntryTheme and ModifyTheme run the checks that can
 * refuse a form first (plan, leader, size of the copy or place of the parent) and only then touch
 * the tree. Copying walks down from the source node, adding each copy below its own copied parent.
 * The copies keep the days of their sources until FitChildPeriods moves them into the new theme's
 * period.
 */
#include "apps/projects/tree/themes.h"

#include <algorithm>

#include "apps/projects/errors.h"
#include "apps/projects/tree/tasks.h"
#include "apps/projects/tree/tree.h"
#include "apps/projects/tree/view.h"
#include "apps/projects/unread.h"
#include "server/stored.h"
#include "system/stamps.h"

using namespace projects;

namespace {

HObject& ReadLeader(const HProperties& form) {
  return GetUser(HValue(RequireText(form, kLeaderId)).GetDWord());
}

// Climbs from the node to the root. A node lies in itself, so ModifyTheme also refuses a theme as
// its own parent.
bool LiesIn(HObject& node, const HObject& theme) {
  HObject* above = &node;
  while (above && above != &theme) above = FindParent(*above);
  return above != nullptr;
}

// Takes the themes and tasks below it off the room; false when that does not suffice.
bool FitsInto(size_t& room, HObject& branch) {
  // The room is shared by the whole recursion: from 1000, a branch with 3 tasks and 2 themes
  // leaves 995 for what those two themes hold. Comparing before subtracting keeps the unsigned
  // number from wrapping round.
  const std::vector<HObject*> themes = ListRelated(branch, kThemes);
  const size_t count = ListRelated(branch, kTasks).size() + themes.size();
  if (count > room) return false;
  room -= count;
  return std::ranges::all_of(themes, [&room](HObject* theme) { return FitsInto(room, *theme); });
}

// A theme may be copied into itself, and so doubles what it holds each time.
HObject* FindThemeToCopy(HProject& project, const HProperties& form) {
  size_t room = 1000;
  if (form.GetValue("Child").IsEmpty()) return nullptr;
  // An "AID" that names no theme gives null, and the new theme then stays empty without an error.
  HObject* theme = FindNode(project, kTheme, form.GetValue("AID").GetDWord());
  if (theme && !FitsInto(room, *theme)) throw HQXException(kErrorCopyTooLarge);
  return theme;
}

}  // namespace

namespace HProjectLogic {

uint32_t EntryTheme(uint32_t project_id, const HProperties& form, const Period& period) {
  HProject& project = GetProject(project_id);
  const Plan plan = ReadPlan(project, form, period);
  HObject& leader = ReadLeader(form);
  HObject* source = FindThemeToCopy(project, form);

  HObject& theme = AddNode(project, kTheme, plan.parent);
  ApplyPlan(plan, kTheme, theme);
  SetLeader(theme, leader);
  StampNew(theme);
  TouchProject(project);
  if (&plan.parent != &project) OpenFolder(project_id, plan.parent.GetOID());
  // The new theme may itself lie below the source by now. Its id is left out, or the copy would go
  // on copying itself without end.
  if (source) {
    CopyChildren(project, *source, theme, theme.GetOID());
    FitChildPeriods(theme);
  }
  return theme.GetOID();
}

void ModifyTheme(uint32_t project_id, uint32_t theme_id, const HProperties& form,
                 const Period& period) {
  HProject& project = GetProject(project_id);
  RequireText(form, kName);
  HObject& theme = GetNode(project, kTheme, theme_id);
  const Plan plan = ReadPlan(project, form, period);
  // Must come before ApplyPlan, which would otherwise hang the theme below itself and cut the
  // branch off from the project.
  if (LiesIn(plan.parent, theme)) throw HQXException(kErrorBelowItself);
  HObject& leader = ReadLeader(form);

  ApplyPlan(plan, kTheme, theme);
  // Reads the period that ApplyPlan has just set, so it cannot run earlier.
  FitChildPeriods(theme);
  SetLeader(theme, leader);
  StampModifier(theme);
  TouchProject(project);
}

void DeleteTheme(uint32_t project_id, uint32_t theme_id) {
  HProject& project = GetProject(project_id);
  HObject* theme = FindNode(project, kTheme, theme_id);
  if (!theme) return;
  RemoveNode(project, kTheme, *theme);
  TouchProject(project);
}

void CopyChildren(HProject& project, HObject& source, HObject& target, uint32_t left_out_id) {
  for (HObject* task : ListRelated(source, kTasks)) {
    CopyTask(project, *task, AddNode(project, kTask, target));
  }
  for (HObject* theme : ListRelated(source, kThemes)) {
    if (theme->GetOID() == left_out_id) continue;
    HObject& copy = AddNode(project, kTheme, target);
    CopyThemeValues(*theme, copy);
    CopyChildren(project, *theme, copy, left_out_id);
  }
}

void CopyThemeValues(HObject& source, HObject& copy) {
  CopyPlan(source, copy);
  CopyProperties(copy, source, {kLeaderId, kLeader});
}

}  // namespace HProjectLogic
