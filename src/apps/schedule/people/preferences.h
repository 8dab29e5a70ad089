#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HTarget;

// What a user has chosen for his own schedule.
namespace CalendarLogic {

// These two raise kErrorNobodyLoggedIn when nobody is logged in.
//
// The hours of his day table, "SetHour" and "EndHour"; 8 and 20 stand in for those that cannot be.
void SetDayHours(int32_t first_hour, int32_t last_hour);
// His own "Places", one on each line, and whether they replace the company's.
enum class CompanyPlaces { kShown = 0, kHidden = 1 };
void SetPlaces(const HString& lines, CompanyPlaces company_places);

// Whether presence follows the schedule, for everybody and for the login user. 0 is not stored.
void SetSyncWhere(int32_t value);
void SetPersonalSyncWhere(int32_t value);

// A user's schedule can be fetched from outside under a secret key. His "Config" "Ical" tells
// whether he may ("Allow") and does ("Use"), and the "Key". These lie in the main store, which the
// caller marks for writing. kErrorObjectMissing for an unknown user.
HTarget& GetIcalConfig(uint32_t user_id);
void SetIcalAllow(uint32_t user_id, int32_t value);
void SetIcalUse(uint32_t user_id, int32_t value);
// Gives him a key unless he has one to keep, whose entry in "PublicUrlKeyMap" is then the answer.
enum class KeyRenewal { kKeep, kRenew };
HTarget* GetPublicUrlKey(uint32_t user_id, KeyRenewal renewal);
// The login user's address. Empty unless this is a hosted installation, reached by a host name that
// begins with the tenant's.
HString GetPublicCalendarUrl();

}  // namespace CalendarLogic
