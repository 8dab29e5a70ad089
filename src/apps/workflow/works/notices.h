#pragma once

#include <cstdint>

#include "apps/notify/application_table.h"
#include "foundation/text/string.h"
#include "foundation/values/value.h"

// How a user hears of a work that has come to him: by a notification and, if he wishes, by mail.

void InitWorkflowMentionAlert(HInternalAlertData& alert, HObject& work, uint32_t user_id);
void WorkFlowPostAlert(HObject& work, uint32_t user_id);

// Queues the mail, which leaves after the commit. False when he gets none; it never fails the
// request.
bool WorkFlowForwardMail(HObject& work, uint32_t user_id);

// Empty for a user who does not hold the work.
struct WorkFlowMail {
  HString subject;
  HString body;
};
enum class WorkFlowReader { kAtDesk, kOnPhone };
WorkFlowMail WorkFlowComposeReminderMail(HObject& work, uint32_t user_id, WorkFlowReader reader);
// The link to the work for that user's phone, or with the id 0 those for desks.
HString WorkFlowGetAccessUrlText(uint32_t work_id, uint32_t phone_user_id);

// Stores where the logged-in user wants such mail, and answers the id of his settings.
// kErrorBadValue for an address of more than 100 bytes.
uint32_t WorkFlowSetForwardSettings(bool forward, const HValue& type, const HString& address);

// The workflow's row in the table of notifications.
bool IsWorkflowNotificationValid(HObject& notification);
HNoticeHistory* AddWorkflowNotificationHistory(HObject& notification);
HNoticeHistory* AddWorkFlowHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);
