#pragma once

#include "apps/notify/application_table.h"

// What the login user's two histories keep of messages and entries. Each answers the new entry, or
// null when there is nothing to record.

// A message that he opens, by its id, its database and its "CTime": recorded while he subscribes to
// it, or has just read a mention in it.
HNoticeHistory* AddMessageHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);
// An entry, by its id and the group and category of its box: likewise, if somebody else has changed
// it since he last looked.
HNoticeHistory* AddForumHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);

// A notification that he has read, for the mention history.
HNoticeHistory* AddMessageNotificationHistory(HObject& notification);
HNoticeHistory* AddForumNotificationHistory(HObject& notification);
