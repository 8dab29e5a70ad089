#include "dbapp/search/search.h"

#include "dbapp/search/conditions/library_rules.h"
#include "dbapp/search/logs/log_writers.h"
#include "dbapp/search/mail/notify_headers.h"
#include "dbapp/search/mail/notify_mail.h"
#include "dbapp/search/notices/notices.h"
#include "system/system_hooks.h"

void RegisterRecordSearch() {
  RegisterLibraryRules();
  dbapp::RegisterLibraryLogs();
  dbapp::RegisterNotificationReader();
  dbapp::RegisterRecordNotices();
  GetSystemHooks().set_up_installation.push_back(dbapp::EnsureNotifyPhrase);
}
