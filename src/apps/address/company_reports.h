#pragma once

#include <cstdint>

#include "foundation/values/date_time.h"

class HObject;

// The daily reports that name a company: its child "Reports", newest first. A link tells the
// report's id, "RID", and its "SetDate". The reports keep them up to date; no right is asked.
namespace AddressLogic {

// Adds a link, also a second one to the same report. False for an unknown company; kErrorBadDate
// for a date that is none.
bool AddCardReport(uint32_t company_id, const HDate& date, uint32_t report_id);
// The first link to that report, or null.
HObject* FindCardReport(uint32_t company_id, uint32_t report_id);
// Removes that link, if there is one.
void RemoveCardReport(uint32_t company_id, uint32_t report_id);

}  // namespace AddressLogic
