#pragma once

#include <cstdint>
#include <span>

#include "apps/comments/comment_thread.h"
#include "apps/reports/store.h"

namespace reports {

inline constexpr comments::ThreadKind kReportThreads{
    .file_area = kStore, .peer_name = "Report", .log_prefix = "HReportLogic"};

// What the alerts about a report and its comments begin with.
HString MakeAlertKey(uint32_t report_id);

}  // namespace reports

// The comments on a report; apps/comments/comment_thread.h tells the rules and the errors. Only who
// may read the report can be mentioned. kErrorObjectMissing for a missing report.
namespace HReportLogic {

// It counts as the report's last change, and goes to the subscribers. Answers its id.
uint32_t AddComment(uint32_t report_id, const comments::NewComment& comment);
// The report is then no newer to anybody than what is left of it.
void DeleteComment(uint32_t report_id, uint32_t comment_id);
// To the report itself with comment 0. kErrorNotReadable unless the login user may read it.
bool SimpleReply(uint32_t report_id, uint32_t comment_id, const HString& kind, ReplyAction action);

void RenumberComments(HReport& report);
HMap& GetCommentNumbers(HReport& report);
void AttachDraftFiles(HObject& comment, std::span<const uint32_t> draft_ids);
void RemoveCommentFiles(HObject& comment);
void PostCommentMentions(uint32_t report_id, HObject& comment, std::span<const uint32_t> user_ids);
void PostCommentMentionDeletes(uint32_t report_id, HObject& comment);
// Brings the comments of all reports from the older form, with one file, into today's.
void ConvertFollowAttachFiles();

}  // namespace HReportLogic
