/*
 * Connects both ends of the notice system. Changes from the record editors go to the event
 * functions, while mentions skip the rules and are posted from here directly. The library's row of
 * the notification table gets the functions that later turn alerts into notices and judge or file
 * them.
 */
#include "dbapp/search/notices/notices.h"

#include "apps/notify/alerts/mention_alerts.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/search/notices/events.h"
#include "dbapp/search/notices/notice_history.h"
#include "dbapp/search/notices/record_alerts.h"
#include "dbapp/search/notices/record_notices.h"

namespace {

class Notifier : public RecordNotifier {
  void OnAdded(const RecordChange& change) override { NotifyRecordAdded(change); }
  void OnEdited(const RecordChange& change) override { NotifyRecordEdited(change); }
  void OnDeleted(const RecordDeletion& deletion) override { NotifyRecordDeleted(deletion); }
  void OnCommentChanged(const RecordCommentChange& change) override {
    NotifyCommentWritten(change);
  }

  void OnMentioned(uint32_t library, uint32_t record, uint32_t comment,
                   std::span<const uint32_t> users) override {
    HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
    HInternalAlertData alert;
    // An empty alert counts as kAdded, so where no comment is found the key ends in "-a".
    InitLibraryMentionAlert(alert, library, record, FindRecordComment(root, record, comment));
    PostMentionAlerts(alert, users);
  }

  void OnMentionsWithdrawn(uint32_t library, uint32_t record, uint32_t comment, uint32_t number,
                           std::span<const uint32_t> users) override {
    // The key must equal the one made at posting, hence the comment's number and not its id.
    PostMentionDeleteAlerts(dbapp::MakeMentionKey(library, record, number), comment, users);
  }
};

}  // namespace

void dbapp::RegisterRecordNotices() {
  // Static, so that the registered pointer outlives this call.
  static Notifier notifier;
  RecordNotifier::Register(&notifier);

  notify::Row& row = notify::GetRow(notify::Application::kLibrary);
  InitLibraryAlertHandlers(row.spool);
  row.is_valid = IsLibraryNotificationValid;
  row.add_notification_history = AddLibraryNotificationHistory;
  row.add_history = AddLibraryHistory;
}
