// The alerts about records. One of the application "Library" has the library's id as its key and
// the record's number as its item, 0 for the library as a whole. Its own lines are the time at
// which it was posted, the type of the rule that posted it and, about a comment, that comment's
// key.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "apps/notify/alerts/spool.h"
#include "dbapp/schema/notices/notification_condition.h"

// Makes it an alert about the record, with the first two lines. Subject, text and modifier are the
// caller's.
void FillRecordAlert(HInternalAlertData& alert, uint32_t library, HObject& record,
                     NotificationRuleType type);

// Turns such an alert into a mention; about a comment it may also be an empty one. The key stays
// empty for a record that is missing, unless the rule is one for adding, editing or deleting.
void InitLibraryMentionAlert(HInternalAlertData& alert, uint32_t library, uint32_t record,
                             HObject* comment);

// Posts a notice about a comment to those whom it mentions. Without a comment it has them bring
// their notice in line with the comments that are left.
void PostCommentMentionAlerts(uint32_t library, HObject& record, HObject* comment,
                              std::span<const uint32_t> users);

// Take out those who may not read the record, or the record and its comments, or of whom that
// cannot be told.
void FilterRecordReaders(HTarget& root, uint32_t record, std::vector<uint32_t>& users);
void FilterCommentReaders(HTarget& root, uint32_t record, std::vector<uint32_t>& users);

namespace dbapp {

// For GetLine.
inline constexpr int32_t kPostingTimeLine = HInternalAlertData::kFirstApplicationLine;
inline constexpr int32_t kRuleTypeLine = kPostingTimeLine + 1;
inline constexpr int32_t kCommentKeyLine = kPostingTimeLine + 2;

// A subject names the field whose value is the notice's title, as "%12F". This is the one that
// asks for the record's number instead.
inline constexpr char kNumberAsSubject[] = "%nF";

// The type of the rule that has posted it; `otherwise` when it lacks that line.
NotificationRuleType GetRuleType(const HInternalAlertData& alert,
                                 NotificationRuleType otherwise = {});

// The key and the two lines of an alert, for a record that cannot be asked.
void AddressAlert(HInternalAlertData& alert, uint32_t library, uint32_t record,
                  NotificationRuleType type);
// Tells a comment as its writer left it: all of a notice about it but the third line.
void DescribeComment(HInternalAlertData& alert, uint32_t library, HObject& record,
                     HObject& comment);
// The third line; 0 without a comment.
void AddCommentKeyLine(HInternalAlertData& alert, HObject* comment);

struct Recipients {
  std::vector<uint32_t> notice;
  std::vector<uint32_t> mention;

  bool IsEmpty() const { return notice.empty() && mention.empty(); }
};

// Posts a finished alert as a notice to the one list, and as a mention to the other.
void PostRecordAlert(AlertEvent event, AlertSubtype subtype, HInternalAlertData alert,
                     const Recipients& recipients, HObject* comment = nullptr);

// The item key of a mention in the comment of that number.
HString MakeMentionKey(uint32_t library, uint32_t record, uint32_t comment_number);

// Whether the library's list for comments, if it has one, lets the user read; 0 is the visitor.
bool MayReadComments(HTarget& root, uint32_t user);
// The access check of the record, with no for an answer when it fails.
bool MayReadRecord(uint32_t library, uint32_t record, uint32_t user);

}  // namespace dbapp
