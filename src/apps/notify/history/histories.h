#pragma once

#include <cstdint>
#include <span>

#include "apps/notify/application_table.h"
#include "apps/notify/history/notice_history.h"

// A user has two histories, each the child "Histories" of an object of his "Personal" store, whose
// "Limit" is their bound (100 without one):
//
//   Notice    the items that were news when he opened them, one entry for each item
//   Mention   the notifications that he has read, one entry for each of them
//
// Both are made when they are missing. kErrorNobodyLoggedIn when nobody is logged in.

// The list of that name. Any other name than "Notice" gives a plain one.
HContainerList& GetHistoryList(const HString& name);
bool IsNoticeHistoryList(HObject* list);

// Lets an application record an item that the user opens; call it before his read mark is set.
// Answers the entry, or null when the item was no news. Nobody checks access here.
//
// The names, in any case: "CalendarMemo", "WorkFlow", "Message", "Mail", "Report", "Forum", "File",
// "Calendar", "CalendarFollow", "Project", "Notify", "Library". Any other adds an empty entry.
HNoticeHistory* AddNoticeHistory(const HString& application, const notify::OpenedItem& item);
// The builder of "Notify": a notification from outside, by its id.
HNoticeHistory* AddNotifyHistory(HNoticeHistoryList& list, const notify::OpenedItem& item);

HNoticeHistoryList& GetMentionHistoryList();
// Whether the mention history has an entry about that board entry or message with exactly that
// time. With the request's time: whether this request has just read a mention in it.
bool HasForumHistoryAt(uint32_t entry_id, int32_t time);
bool HasMessageHistoryAt(uint32_t database_id, uint32_t message_id, int32_t time);

// False when the list does not have it.
bool RemoveHistoryEntry(HCollection& list, uint32_t id);
// From the history "Notice" and from the mention history; false at the first that is not there.
bool RemoveNoticeHistories(std::span<const uint32_t> ids);
bool RemoveHistoryEntries(std::span<const uint32_t> ids);

namespace notify {

// What the mention history keeps of a notification, as far as that tells it: subject, data, times,
// creator and modifier, with the operation kChanged. A builder adds what its application knows:
//
//   HistoryRecord record = notify::DescribeNotification(entry, HistoryDataType::kReport, id);
//   record.id1 = entry.GetProperty("FID").GetDWord();
//   HNoticeHistory& history = GetMentionHistoryList().AddHistory(record);
//   history.SetProperty("RID", id);
HistoryRecord DescribeNotification(HObject& notification, HistoryDataType type, uint32_t oid);

// Gives an entry these properties of another object as its parameters.
void CopyParameters(HObject& from, std::initializer_list<const char*> names, HNoticeHistory& entry);

}  // namespace notify
