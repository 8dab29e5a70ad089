/*
 * Hooks projects into the rest of the system: their stored classes, their row in the notification
 * table, and their steps for installation and upgrade. The steps are merely queued here and run
 * when the hooks are called. A second call would queue them twice.
 */
#include "apps/projects/projects.h"

#include "apps/projects/documents/discussion.h"
#include "apps/projects/notices.h"
#include "apps/projects/objects/lists.h"
#include "apps/projects/objects/nodes.h"
#include "apps/projects/rights.h"
#include "apps/projects/store.h"
#include "objectdb/model/class_registry.h"
#include "system/system_hooks.h"
#include "system/upgrade.h"

void RegisterProjects() {
  RegisterClasses<HProjectObject, HProject, HProjectTheme, HProjectTask, HProjectDoc, HProjectList,
                  HProjectRelationList, HProjectThemeSet, HProjectTaskSet, HProjectDocSet,
                  HProjectTaskRelation, HProjectValues>();
  notify::GetRow(notify::Application::kProject) = {
      .is_valid = IsProjectNotificationValid,
      .add_notification_history = AddProjectNotificationHistory,
      .add_history = AddProjectHistory,
  };
  SystemHooks& hooks = GetSystemHooks();
  // GetProjectList is called for its side effect of making the list. Setting the property lets a
  // new installation have private projects from the start.
  hooks.set_up_installation.push_back([] {
    HProjectLogic::GetProjectList();
    projects::GetRoot().SetProperty(projects::kAllowsPrivate, 1);
  });
  hooks.upgrade_steps.push_back({.name = "ConvertProjectCommentFiles",
                                 .below_scheme = kSchemeOfFileLists,
                                 .run = HProjectLogic::ConvertFollowAttachFiles});
}
