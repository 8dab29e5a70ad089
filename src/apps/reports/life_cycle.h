#pragma once

#include <cstdint>

#include "apps/reports/store.h"

// Entering, changing and deleting reports, with all that refers to them: the date index, the cards
// of their companies, their events and the users' lists. The request's draft is taken as it is;
// callers check it first. Its files move into the report.
//
// An operation on a missing report raises kErrorObjectMissing, unless it says otherwise.
namespace HReportLogic {

// The draft's own "Private" does not count for a new report.
enum class Privacy { kPublic, kPrivate };

// These three answer the new id, and raise what CheckReportCount raises.
//
// The login user's report, for the draft's event if it has one.
uint32_t Entry(Privacy privacy);
// A day of a series becomes an event of its own first. kErrorEventMissing when the event does not
// take place on that day, kErrorEventClosed when he may not change it, kErrorEventReported when it
// has a report.
uint32_t EntryFromEvent(uint32_t event_id, const HDate& day, Privacy privacy);
// Anybody's report; the id of the author may be 0.
uint32_t CreateReport(const reports::Stamp& creation, Privacy privacy);

// Writes the draft back and tells the subscribers. Answers whether the login user may still read
// the report.
bool Modify(uint32_t report_id);
void Public(uint32_t report_id);
// kErrorNotParticipant unless the login user takes part.
void MakePrivate(uint32_t report_id);

// Nothing for a missing report.
void Delete(uint32_t report_id);
// All that Delete does but to remove the report itself.
void RemoveReportData(HReport& report);
// Those that were last changed before that time stamp.
void DeleteReportsBefore(int32_t time);

// Each appends one, whose id may be 0; kErrorBlankText for an empty name. The first answers whether
// there is a card that now lists the report.
bool AddReportCompany(uint32_t report_id, uint32_t company_id, const HString& name);
void AddReportMember(uint32_t report_id, uint32_t user_id, const HString& name);

}  // namespace HReportLogic
