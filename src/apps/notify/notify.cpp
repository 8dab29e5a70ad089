#include "apps/notify/notify.h"

#include "apps/notify/alerts/alert_manager.h"
#include "apps/notify/application_table.h"
#include "apps/notify/errors.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/intake.h"
#include "apps/notify/notifications/simple_replies.h"
#include "foundation/exception.h"
#include "objectdb/model/class_registry.h"
#include "objectdb/stores/transaction_connection.h"
#include "server/commit_queues.h"

namespace {

constexpr char kQueue[] = "alerts";

// Without a journal, nobody could do more about a file that was not written than the log tells.
void CarryOut() {
  if (CommitAlertFiles()) return;
  const std::vector<std::string> left = ListAlertEntries();
  GetAlertManager().Clear();
  if (!IsCommitJournaled()) return;
  GetCommitJournal()->SetLeft(kQueue, left);
  throw HQXException(kErrorCannotCreateFolder);
}

}  // namespace

void RegisterNotify() {
  RegisterClasses<HRecycleList, HNoticeHistory, HNoticeHistoryList>();

  GetCommitQueues().push_back({.name = kQueue,
                               .drop = [] { GetAlertManager().Clear(); },
                               .committed = CarryOut,
                               .list = ListAlertEntries,
                               .perform = PostLeftAlert});

  using notify::Application;
  SetMentionAlertHandlers(notify::GetRow(Application::kMention).spool);
  notify::GetRow(Application::kSimpleReply).spool = {.create = OnSimpleReplyAdded,
                                                     .remove = OnSimpleReplyRemoved,
                                                     .finish = TrimSimpleReplyNotifications};
  notify::GetRow(Application::kExternal).add_history = AddNotifyHistory;
}
