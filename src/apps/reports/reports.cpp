#include "apps/reports/reports.h"

#include "apps/reports/answers.h"
#include "apps/reports/discussion.h"
#include "apps/reports/draft.h"
#include "apps/reports/event_links.h"
#include "apps/reports/form.h"
#include "apps/reports/notices.h"
#include "apps/reports/row_sets.h"
#include "apps/reports/searches.h"
#include "apps/reports/store.h"
#include "apps/schedule/events/deleting.h"
#include "objectdb/model/class_registry.h"
#include "system/system_hooks.h"
#include "system/upgrade.h"

namespace {

// Reports can tell what happened from the beginning.
void AddTextItem() {
  HProperties fields;
  fields.SetValue("Name", "内容");
  fields.SetValue("Type", "Text");
  fields.SetValue("Cols", 40);
  fields.SetValue("Rows", 5);
  HReportLogic::AddFormItem(fields);
}

void SetUpInstallation() {
  HReportLogic::GetReports();
  HReportLogic::GetReportCalendar();
  AddTextItem();
  HReportLogic::GetQueries();
}

void RemoveFilesOfExpiredDraft(HObject& request_draft) {
  if (HRecord* draft = AsRecord(request_draft.GetObject(reports::kRequestDraft))) {
    reports::Answers::OfDraft(*draft).RemoveFiles();
  }
}

}  // namespace

void RegisterReports() {
  RegisterClasses<HReport, HReportRelationList, HReportDateRelation>();
  notify::GetRow(notify::Application::kReport) = {
      .is_valid = IsReportNotificationValid,
      .add_notification_history = AddReportNotificationHistory,
      .add_history = AddReportHistory,
  };
  schedule::SetNoEventHook(HReportLogic::SetNoEvent);
  SystemHooks& hooks = GetSystemHooks();
  hooks.set_up_installation.push_back(SetUpInstallation);
  hooks.request_draft_expired.push_back(RemoveFilesOfExpiredDraft);
  hooks.upgrade_steps.push_back({.name = "ConvertReportCommentFiles",
                                 .below_scheme = kSchemeOfFileLists,
                                 .run = HReportLogic::ConvertFollowAttachFiles});
}
