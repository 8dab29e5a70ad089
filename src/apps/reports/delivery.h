#pragma once

#include <cstdint>
#include <span>

#include "apps/comments/unread_list.h"
#include "apps/reports/store.h"

// Who is told of a report, and what is new to whom. A user's entry in the store has his unread list
// ("Notified", "NTS") and the relations "Received" and "Sent", the latest first. Reading only notes
// a time in his own store; the list is cleaned when he next writes the common one.
//
// An operation on a missing report raises kErrorObjectMissing.
namespace HReportLogic {

// kErrorObjectMissing for an id that is no user's.
HTarget& GetReportUser(uint32_t user_id);
HTarget* FindReportUser(uint32_t user_id);

// Nobody is notified of his own doing.
void MarkNotified(uint32_t user_id, uint32_t report_id);
void RemoveNotified(uint32_t user_id, uint32_t report_id);
void RemoveReceived(uint32_t user_id, uint32_t report_id);

// Each concerns every user "Notify" of the form. Who is added subscribes, and gets the report.
void AddNotify(uint32_t report_id, const HProperties& form);
void RemoveNotify(uint32_t report_id, const HProperties& form);
// Replaces the list, and answers whether the login user may still read the report.
bool SetNotify(uint32_t report_id, const HProperties& form);
// He keeps his subscription as long as he may read it.
void RemoveNotifyUser(uint32_t report_id, uint32_t user_id);

void Subscribe(uint32_t report_id);
void Unsubscribe(uint32_t report_id);

// The login user reads the report now; kErrorNotReadable when he may not. After a hundred new
// readings it cleans his list, if it is the first in the request to open the store.
void Read(uint32_t report_id);
void CleanNotifiedData();
// Whether he has subscribed, and was notified again since he read it, though nobody else has edited
// it or commented.
bool IsReportUpdated(uint32_t report_id);

}  // namespace HReportLogic

namespace reports {

UnreadList GetUnreadList(uint32_t user_id);
// When the login user has read which report; null when he has read none.
HRecord* FindReadTimes();
// Empty for never.
HValue GetReadTime(uint32_t report_id);

// Puts a new report first in what its author has sent and received.
void FileWithAuthor(HReport& report, uint32_t author_id);
// Notifies the user, and puts the report first in what he has received.
void Deliver(HReport& report, uint32_t user_id);
void DeliverToSubscribers(HReport& report);

// Makes these the users to notify, and subscribes the new ones. Answers those.
std::vector<uint32_t> ReplaceNotify(HReport& report, std::span<const uint32_t> user_ids);
// Takes the report from all who have subscribed or received it, and may no longer read it.
void WithdrawFromStrangers(HReport& report);
// The same from everybody, for a report that is about to go.
void WithdrawFromAll(HReport& report);

}  // namespace reports
