#include "apps/reports/notices.h"

#include "apps/notify/history/histories.h"
#include "apps/notify/history/notice_history.h"
#include "apps/notify/lists/top_page.h"
#include "apps/notify/notifications/reading.h"
#include "apps/reports/delivery.h"
#include "apps/reports/discussion.h"
#include "foundation/page_state.h"
#include "system/login_user.h"

using namespace reports;
using namespace HReportLogic;

namespace {

// Of a notification.
constexpr char kReportId[] = "RID";
constexpr char kCommentId[] = "FID";

// Something that has happened to a report, with the text that stands for it.
struct Happening {
  Stamp stamp;
  HString text;
};

Happening DescribeReport(HReport& report, const StampKeys& keys) {
  return {Stamp::Read(report, keys), report.GetProperty("Company").GetString()};
}

Happening DescribeComment(HObject& comment) {
  return {Stamp::Read(comment, kCommentStamp), comment.GetProperty("Contents").GetString()};
}

HNoticeHistory* Record(HNoticeHistoryList& list, HReport& report, const Happening& happening,
                       HistoryOperation operation) {
  const Stamp creation = Stamp::Read(report, kCreation);
  return &list.AddHistory({.type = HistoryDataType::kReport,
                           .oid = report.GetOID(),
                           .subject = report.GetProperty(kSubject).GetString(),
                           .data = happening.text,
                           .event_time = happening.stamp.time,
                           .creation_time = creation.time,
                           .creator = creation.person,
                           .modifier = happening.stamp.person,
                           .operation = operation});
}

// Null when the login user has made the last change himself, or has read it.
HNoticeHistory* RecordLastChange(HNoticeHistoryList& list, HReport& report, const HValue& read) {
  HObject* comment = comments::FindNewestComment(report);
  const bool is_edit = !comment || notify::GetSeconds(*comment, kCommentStamp.time) <
                                       notify::GetSeconds(report, kLastEdit.time);
  const Happening change = is_edit ? DescribeReport(report, kLastEdit) : DescribeComment(*comment);
  if (change.stamp.person.id == FindLoginUserId() || notify::IsReadSince(read, change.stamp.time)) {
    return nullptr;
  }
  HNoticeHistory* entry = Record(list, report, change, HistoryOperation::kChanged);
  if (is_edit) entry->SetProperty("ContentChanged", 1);
  return entry;
}

class HNotifiedReports : public HTopPageList {
  std::vector<notify::News> CollectNews() override {
    auto news = notify::ListMentionNews(notify::Application::kReport, kReportId);
    const UnreadList list = GetUnreadList(FindLoginUserId());
    for (const uint32_t id : list.ListUnread(FindReadTimes())) {
      if (IsReadable(id)) news.push_back({.id = id, .time = notify::ToSeconds(list.GetTime(id))});
    }
    return news;
  }

  HObject* MakeRow(const notify::News& news) override { return MakeIdRow(kReportId, news); }
};

}  // namespace

void InitReportMentionAlert(HInternalAlertData& alert, uint32_t report_id, uint32_t item_id,
                            HObject* comment) {
  HReport* report = FindReport(report_id);
  if (!report || !comment) return;
  comments::InitCommentMentionAlert(alert, MakeAlertKey(report_id), item_id, *comment,
                                    report->GetProperty(kSubject).GetString());
}

bool IsReportNotificationValid(HObject& notification) {
  HReport* report = FindReport(notification.GetProperty(kReportId).GetDWord());
  return report && report->IsReadable() &&
         comments::FindComment(*report, notification.GetProperty(kCommentId).GetDWord());
}

HNoticeHistory* AddReportNotificationHistory(HObject& notification) {
  const uint32_t report_id = notification.GetProperty(kReportId).GetDWord();
  if (!FindReport(report_id)) return nullptr;
  HistoryRecord record =
      notify::DescribeNotification(notification, HistoryDataType::kReport, report_id);
  record.id1 = notification.GetProperty(kCommentId).GetDWord();
  record.operation = HistoryOperation::kChanged;
  HNoticeHistory& entry = GetMentionHistoryList().AddHistory(record);
  notify::CopyParameters(notification, {kReportId}, entry);
  return &entry;
}

HNoticeHistory* AddReportHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  HReport* report = FindReport(item.id);
  if (!report) return nullptr;
  const Happening creation = DescribeReport(*report, kCreation);
  const bool is_own = creation.stamp.person.id == FindLoginUserId();
  HValue read = GetReadTime(item.id);
  if (read.IsEmpty() && is_own) read = creation.stamp.time;
  if (!IsSubscriber(item.id, FindLoginUserId()) &&
      !comments::IsMentionedSince(*report, FindLoginUserId(), notify::ToSeconds(read))) {
    return nullptr;
  }
  if (read.IsEmpty()) return Record(list, *report, creation, HistoryOperation::kAdded);
  if (!IsReportUpdated(item.id)) return RecordLastChange(list, *report, read);
  HObject* comment = comments::FindNewestComment(*report);
  const Happening change = comment ? DescribeComment(*comment) : creation;
  if (change.stamp.person.id == FindLoginUserId()) return nullptr;
  return Record(list, *report, change, HistoryOperation::kChangedSinceRead);
}

HRowList& GetNotifiedReportIdMap() { return GetPageState<HNotifiedReports>(); }
