#pragma once

#include <cstdint>

#include "apps/notify/application_table.h"

class HRowList;

// What the notifications, the histories and the start page learn of reports.

// Leaves the record untouched when the report or the comment is missing.
void InitReportMentionAlert(HInternalAlertData& alert, uint32_t report_id, uint32_t item_id,
                            HObject* comment);
// Whether its comment still exists, in a report that the login user may read.
bool IsReportNotificationValid(HObject& notification);
HNoticeHistory* AddReportNotificationHistory(HObject& notification);
HNoticeHistory* AddReportHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);

// Rows with "RID" and "Mention": the reports that are new to the login user, or mention him.
HRowList& GetNotifiedReportIdMap();
