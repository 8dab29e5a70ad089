/*
 * Fills taro's notifications: notices from other systems, taken from a fixed table, and then the
 * alerts waiting in his spool. Apart from one call to Administer, the work runs as taro, the
 * notices at the time set in their row, so their times lie in the past. The spool files must be
 * there beforehand, so AddNotifications comes after the code that causes them.
 */
#include <vector>

#include "apps/notify/alerts/spool.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/external.h"
#include "apps/notify/notifications/external_settings.h"
#include "apps/notify/notifications/simple_replies.h"
#include "sample/sample.h"

// The alerts are those that the other applications have left. Taro has taken his in; those of all
// others still wait in their spools.

namespace sample {

namespace {

struct Received {
  When when;
  const char* system;
  const char* path;
  const char* sender;
  const char* subject;
  const char* text;
  bool is_read;
};

constexpr Received kReceived[] = {
    {{-8, 10, 5},
     "経費精算",
     "expenses/1042",
     "経理 窓口",
     "先月分の交通費が承認されました",
     "申請番号 1042（18,460円）は今月25日に振り込まれます。",
     true},
    {{-3, 16, 40},
     "勤怠管理",
     "attendance/month",
     "総務 窓口",
     "勤務表の締めは今週金曜です",
     "打刻漏れが1件あります。金曜の17時までに修正してください。",
     true},
    {{-1, 11, 20},
     "経費精算",
     "expenses/1077",
     "経理 窓口",
     "領収書の添付をお願いします",
     "申請番号 1077（会議費）に領収書が添付されていません。",
     false},
    {{0, 8, 15},
     "受注管理",
     "orders/5531",
     "受注 窓口",
     "新しい注文が入りました",
     "注文番号 5531 の希望納期は来月10日です。在庫を確認してください。",
     false},
};

void Receive(const Company& company, const Received& mail) {
  const int32_t now = notify::GetNow().GetLong();
  // The path serves twice, as unique_id and as the tail of the URL, so a new row in kReceived
  // needs a path of its own.
  const uint32_t id = StoreExternalNotify({
      .app_name = company.Text(mail.system),
      .app_version = "1.0",
      .unique_id = mail.path,
      .url = HString("https://portal.example.com/") + mail.path,
      .sender = company.Text(mail.sender),
      .subject = company.Secret(mail.subject),
      .data = company.Secret(mail.text),
      .time = now,
      .receive_time = now,
  });
  // An unread notice ends here. A read one also gets a history entry and the Read mark, both under
  // the id just stored.
  if (!mail.is_read) return;
  AddNoticeHistory("Notify", {.id = id});
  FindExternalNotify(id)->SetProperty("Read", 1);
}

// He has seen the reactions that had come by then. Later ones stay new.
void ConfirmEarlierReplies() {
  std::vector<SpoolFile> files = ScanNotifySpool("SimpleReply");
  std::erase_if(files, [](const SpoolFile& file) {
    // Called for midnight two days ago, this keeps a file from day -5 and drops one from day -1. A
    // file of exactly this moment counts as later.
    return file.alert.modification_time >= notify::GetNow().GetLong();
  });
  ProcessNotifySpoolFiles(files);
  ConfirmSimpleReplyNotifications();
}

}  // namespace

void AddNotifications(const Company& company) {
  company.Administer([] { AddAllowDomain("https://", "portal.example.com"); });
  for (const Received& mail : kReceived) {
    company.Act("taro", mail.when, [&] { Receive(company, mail); });
  }
  // Comes before the full read below, because the confirmation takes no list and should meet only
  // the files processed so far.
  company.Act("taro", {-2, 0, 0}, ConfirmEarlierReplies);
  company.Act("taro", [] { ReadNotifySpool(); });
}

}  // namespace sample
