#pragma once

#include <cstdint>
#include <span>

#include "apps/notify/alerts/spool.h"

class HObject;

// A mention alert tells a user that an item concerns him by name; it becomes one of his
// notifications. An application fills a record with its builder and posts it.
//
// The item key names the item: a letter for the application, then ids, joined by "-". KIND is a for
// added, m for changed, d for deleted, f for followed, r for a reminder.
//
//   board       b-ENTRY-FOLLOW_NO             b-ENTRY-0-KIND
//   library     c-LIBRARY-RECORD-COMMENT_NO   c-LIBRARY-RECORD-0-KIND
//   message     m-STORE-MESSAGE-FOLLOW_NO     m-STORE-MESSAGE-0-KIND
//   project     p-PROJECT-DOCUMENT-COMMENT_NO
//   report      r-REPORT-COMMENT_NO
//   schedule    s-EVENT-f-FOLLOW_NO           s-EVENT-KIND
//   phone memo  t-MEMO-a
//   workflow    w-WORK-STEP
//
// The item id is the object id of the comment or follow that holds the mention; 0 without one.

// Makes the record a mention. It also overwrites creator, modifier and both times with the user of
// this moment and the request's time, unless nobody acts.
void InitMentionAlert(HInternalAlertData& alert, const HString& item_key, uint32_t item_id);

// The builders that need to look nothing up. The schedule adds subject, excerpt and its seven
// lines: date, "SetTime", "EndTime", "IsRegular", "Banner", "Temporary" and the request's time.
enum class ScheduleChange : char {
  kEntered = 'a',
  kModified = 'm',
  kDeleted = 'd',
  kFollowed = 'f',
};
void InitScheduleMentionAlert(HInternalAlertData& alert, ScheduleChange change, uint32_t event_id,
                              uint32_t item_id, HObject* follow);
void InitPhoneMemoMentionAlert(HInternalAlertData& alert, HObject& memo, const HString& title,
                               const HString& text);

// Posts the mention to these users. Nobody is told of his own doing, but for workflow steps and
// phone memos. A record that its builder left untouched posts nothing.
void PostMentionAlerts(const HInternalAlertData& alert, std::span<const uint32_t> users);
// Withdraws the mention from these users.
void PostMentionDeleteAlerts(const HString& item_key, uint32_t item_id,
                             std::span<const uint32_t> users);

// Puts those of the users who exist, in their order, at the head of the 50 whom the user of this
// moment has mentioned last.
void AddMentionInputHistory(std::span<const uint32_t> users);

namespace notify {

// Adds the two lines that mentions in messages, reports and documents carry: the request's time
// and the condition of a comment.
void AddCommentLines(HInternalAlertData& alert);

}  // namespace notify
