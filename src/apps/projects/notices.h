#pragma once

#include <cstdint>

#include "apps/notify/application_table.h"

class HRowList;

// What the notifications, the histories and the start page learn of projects.

// Leaves the record untouched when the document or the comment is missing.
void InitProjectMentionAlert(HInternalAlertData& alert, uint32_t project_id, uint32_t document_id,
                             uint32_t item_id, HObject* comment);

bool IsProjectNotificationValid(HObject& notification);
HNoticeHistory* AddProjectNotificationHistory(HObject& notification);
// The ids are the project's, the item's, and 0 for a document or 1 for a task. kErrorObjectMissing
// for an unknown project.
HNoticeHistory* AddProjectHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);

// Rows with "PID" and "Mention": the projects in which the login user has something unread, or is
// mentioned.
HRowList& GetNotifiedProjectIds();
