#pragma once

#include "apps/notify/application_table.h"

// What notifications and the two histories need to know of events and phone memos;
// apps/notify/application_table.h tells when each is called.

// None holds that is out of date. Otherwise one of a deletion does, and any other while the user
// may see the event, its follow is there, and he has not opened the event since.
bool IsScheduleNotificationValid(HObject& notification);
// While the memo is there and unread.
bool IsPhoneMemoNotificationValid(HObject& notification);

HNoticeHistory* AddScheduleNotificationHistory(HObject& notification);
HNoticeHistory* AddPhoneMemoNotificationHistory(HObject& notification);

// The item is an event, any second id, and one of the user's "NotifyEvents" that he has not read.
HNoticeHistory* AddCalendarHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);
// The same with one of his follow notices.
HNoticeHistory* AddCalendarFollowHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);
// The item is one of his phone memos.
HNoticeHistory* AddCalendarMemoHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);

namespace schedule {

void FillNotificationRows();

}  // namespace schedule
