/*
 * Ties the general comment threads to reports. GetThread describes a report to the comments code,
 * which does the work on the comments themselves. What is added here is the effect on the report:
 * AddComment and DeleteComment keep its kLastChange in step with its comments, and carry the
 * change on to the subscribers' unread lists.
 */
#include "apps/reports/discussion.h"

#include "apps/comments/attach_files.h"
#include "apps/reports/delivery.h"
#include "apps/reports/notices.h"

using namespace reports;

namespace {

// The callbacks hold the report by reference, so a thread is made anew for each call and must not
// outlive the report.
comments::Thread GetThread(HReport& report) {
  const auto init_alert = [&report](HInternalAlertData& alert, HObject& comment) {
    InitReportMentionAlert(alert, report.GetOID(), comment.GetOID(), &comment);
  };
  return {.kind = kReportThreads,
          .item = report,
          .alert_key = MakeAlertKey(report.GetOID()),
          .title = report.GetProperty(kSubject).GetString(),
          .may_be_mentioned = [&report](uint32_t user_id) { return report.IsOpenTo(user_id); },
          .init_mention_alert = init_alert};
}

// Its newest comment or its last edit, whichever is later; without either its creation.
Stamp FindLastChange(HReport& report) {
  const Stamp edit = Stamp::Read(report, kLastEdit);
  if (HObject* comment = comments::FindNewestComment(report)) {
    const Stamp written = Stamp::Read(*comment, kCommentStamp);
    // With an edit at 9:00 and a comment at 10:00 the comment's stamp is answered; with an edit at
    // 11:00 the edit's.
    if (!notify::IsReadSince(edit.time, written.time)) return written;
  }
  return edit.time.IsEmpty() ? Stamp::Read(report, kCreation) : edit;
}

}  // namespace

HString reports::MakeAlertKey(uint32_t report_id) { return HString::Formatted("r-%lu", report_id); }

namespace HReportLogic {

uint32_t AddComment(uint32_t report_id, const comments::NewComment& comment) {
  // Comes before any change, so an empty comment leaves no trace.
  comments::CheckNotEmpty(comment);
  HReport& report = GetReport(report_id);
  const uint32_t comment_id = comments::AddComment(GetThread(report), comment).GetOID();
  Stamp::Now().Write(report, kLastChange);
  DeliverToSubscribers(report);
  CleanNotifiedData();
  return comment_id;
}

void DeleteComment(uint32_t report_id, uint32_t comment_id) {
  HReport& report = GetReport(report_id);
  comments::DeleteComment(GetThread(report), comment_id);
  // Has to follow the deletion, or the deleted comment could still count as the newest. If
  // comments of 10:00 and 11:00 follow an edit of 9:00, deleting the later one sets the report
  // back to 10:00, and it is no longer new to a subscriber who read it at 10:30.
  const Stamp change = FindLastChange(report);
  change.Write(report, kLastChange);
  for (const uint32_t user_id : IdList(report, kSubscribers).Get()) {
    GetUnreadList(user_id).SetBack(report_id, change.time);
  }
}

// Unlike AddComment, this neither stamps a last change nor delivers the report.
bool SimpleReply(uint32_t report_id, uint32_t comment_id, const HString& kind, ReplyAction action) {
  if (!IsReadable(report_id)) throw HQXException(kErrorNotReadable);
  return comments::ReplySimply(GetThread(GetReport(report_id)), comment_id, kind, action);
}

void RenumberComments(HReport& report) { comments::RenumberComments(kReportThreads, report); }

HMap& GetCommentNumbers(HReport& report) {
  return comments::GetCommentNumbers(kReportThreads, report);
}

// The area is the one that kReportThreads names, so files attached here lie where the thread's own
// functions look for them.
void AttachDraftFiles(HObject& comment, std::span<const uint32_t> draft_ids) {
  AttachDraftFilesTo(comment, draft_ids, AttachFileArea(kStore));
}

void RemoveCommentFiles(HObject& comment) { RemoveAttachFiles(comment, AttachFileArea(kStore)); }

void PostCommentMentions(uint32_t report_id, HObject& comment, std::span<const uint32_t> user_ids) {
  comments::PostMentions(GetThread(GetReport(report_id)), comment, user_ids);
}

void PostCommentMentionDeletes(uint32_t report_id, HObject& comment) {
  comments::WithdrawMentions(GetThread(GetReport(report_id)), comment);
}

void ConvertFollowAttachFiles() {
  VisitReports([](HReport& report) { comments::ConvertCommentFiles(kReportThreads, report); });
}

}  // namespace HReportLogic
