#pragma once

#include <cstdint>

#include "foundation/text/string.h"
#include "foundation/values/date_time.h"

class HProperties;
class HStringList;

// The company's holidays, and the login user's anniversaries, which return every year. A day has at
// most one of each, with a "Name"; a second is kErrorDayTaken.
namespace CalendarLogic {

void AddHoliday(const HDate& day, const HString& name);
// kErrorObjectMissing for a day that is none.
void ReplaceHoliday(const HDate& day, const HString& name);
bool RemoveHoliday(const HDate& day);
// "2024-05-03", "2024/5/3", or "5/3" in that year; unset for any other text.
HDate ReadHoliday(const HString& text, int32_t year);
void RemoveHolidaysOfYear(int32_t year);
// Neither a Saturday, nor a Sunday, nor a holiday.
bool IsWorkingDay(const HDate& day);

// kErrorBadDate for a day that no year has.
void AddAnniversary(int32_t month, int32_t day, const HString& name);
bool RemoveAnniversary(int32_t month, int32_t day);
void ClearAnniversaries();

// A row is a date and a name. These answer 0, or kErrorBadDate for a date that cannot be read, so
// that an import may go on.
//
// The date is one for ReadHoliday in the year of the parameter "Date", without which the answer is
// kErrorInternal. A holiday that is there stays, unless the parameter "Overwrite" is set.
int32_t ImportHolidayRow(const HStringList& row, const HProperties* parameters);
// "5/3" or "2024/5/3". It replaces the anniversary of that day.
int32_t ImportAnniversaryRow(const HStringList& row);

// Fetches the list of holidays that the resource "Calendar.HolidayDataURL" names, as the stored
// file "Calendar/Holiday". kErrorHolidayDownload when the server does not give it, kErrorInternal
// when it cannot be written; the file is unchanged then.
void DownloadHolidayData();
// The file that tells when holidays were last imported by themselves. Its folder is made.
HString GetHolidayImportMarkerPath();
// Such imports are due at 2:00 on the first of March, June, September and December: the last of
// those moments up to this one, or up to now for one that is not valid.
HDateTime GetHolidayUpdatePoint(const HDateTime& moment);

}  // namespace CalendarLogic
