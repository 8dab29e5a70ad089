#include "apps/notify/notify.h"

#include "apps/notify/alerts/alert_manager.h"
#include "apps/notify/application_table.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/intake.h"
#include "apps/notify/notifications/simple_replies.h"
#include "objectdb/model/class_registry.h"
#include "system/system_hooks.h"

void RegisterNotify() {
  RegisterClasses<HRecycleList, HNoticeHistory, HNoticeHistoryList>();

  SystemHooks& hooks = GetSystemHooks();
  hooks.write_alert_files = CommitAlertFiles;
  hooks.commit_queues.push_back({.drop = [] { GetAlertManager().Clear(); }});

  using notify::Application;
  SetMentionAlertHandlers(notify::GetRow(Application::kMention).spool);
  notify::GetRow(Application::kSimpleReply).spool = {.create = OnSimpleReplyAdded,
                                                     .remove = OnSimpleReplyRemoved,
                                                     .finish = TrimSimpleReplyNotifications};
  notify::GetRow(Application::kExternal).add_history = AddNotifyHistory;
}
