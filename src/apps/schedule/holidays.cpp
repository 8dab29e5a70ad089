#include "apps/schedule/holidays.h"

#include <cstdio>

#include "apps/schedule/calendar/banner_map.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/stored_data.h"
#include "foundation/error_codes.h"
#include "foundation/values/properties.h"
#include "platform/file_system.h"
#include "server/input.h"
#include "server/paths.h"
#include "server/resources.h"
#include "server/stored.h"
#include "server/system.h"
#include "server/unreached/http_client.h"

using namespace schedule;

namespace CalendarLogic {
namespace {

constexpr char kHolidays[] = "Holidays";
constexpr int32_t kSunday = 0;
constexpr int32_t kSaturday = 6;
constexpr int32_t kHttpOk = 200;
constexpr int32_t kUpdateHour = 2;
constexpr int32_t kMonthsBetweenUpdates = 3;

HBannerMap& GetHolidays() { return GetOrCreateChild<HBannerMap>(GetCalendarRoot(), kHolidays); }

HBannerMap& GetAnniversaries() {
  return GetOrCreateChild<HAnniversaryMap>(GetPersonalCalendar(), "Anniversaries");
}

void AddNamed(HBannerMap& map, const HDate& day, const HString& name) {
  AddEntry(map, day).SetPropertyString("Name", name);
}

// Unset for numbers that name no day. They are checked here, since a date keeps only a byte of
// each.
HDate MakeDate(int32_t year, int32_t month, int32_t day) {
  const bool fits =
      year >= 0 && year <= kLastDate.year && day >= 1 && day <= HDate::GetDaysInMonth(year, month);
  return fits ? HDate(year, month, day) : HDate();
}

HDate RequireAnniversaryKey(int32_t month, int32_t day) {
  const HDate key = MakeDate(HAnniversaryMap::kYear, month, day);
  if (!key.IsValid()) throw HServerException(kErrorBadDate);
  return key;
}

// "2024/5/3", or "5/3" in that year; unset for anything else.
HDate ParseDay(const HString& text, int32_t year) {
  if (HDate date; ParseSlashDate(text, date)) return date;
  int month = 0, day = 0;
  char rest = 0;
  const bool is_read = std::sscanf(text.GetText(), "%4d/%4d %c", &month, &day, &rest) == 2;
  return is_read ? MakeDate(year, month, day) : HDate();
}

HString GetField(const HStringList& row, int32_t index) {
  return index < row.GetCount() ? *std::next(row.begin(), index) : HString();
}

HString MakeFolder(const HString& path) {
  if (!IsDirectory(path) && !CreateDirectoryPath(path)) throw HServerException(kErrorInternal);
  return path;
}

}  // namespace

void AddHoliday(const HDate& day, const HString& name) { AddNamed(GetHolidays(), day, name); }

void ReplaceHoliday(const HDate& day, const HString& name) {
  if (!RemoveHoliday(day)) throw HServerException(kErrorObjectMissing);
  AddHoliday(day, name);
}

bool RemoveHoliday(const HDate& day) { return GetHolidays().RemoveByKey(day); }

HDate ReadHoliday(const HString& text, int32_t usual_year) {
  int year = 0, month = 0, day = 0;
  const bool is_read = std::sscanf(text.GetText(), "%4d-%2d-%2d", &year, &month, &day) == 3;
  return is_read ? MakeDate(year, month, day) : ParseDay(text, usual_year);
}

void RemoveHolidaysOfYear(int32_t year) {
  for (const HDate day : Days(MakeDate(year, 1, 1), MakeDate(year, 12, 31))) RemoveHoliday(day);
}

bool IsWorkingDay(const HDate& day) {
  if (day.GetWeekDay() == kSunday || day.GetWeekDay() == kSaturday) return false;
  HMap* holidays = AsMap(GetCalendarRoot().GetObject(kHolidays));
  return !holidays || !holidays->ContainsKey(day);
}

void AddAnniversary(int32_t month, int32_t day, const HString& name) {
  AddNamed(GetAnniversaries(), RequireAnniversaryKey(month, day), name);
}

bool RemoveAnniversary(int32_t month, int32_t day) {
  return GetAnniversaries().RemoveByKey(RequireAnniversaryKey(month, day));
}

void ClearAnniversaries() { GetAnniversaries().RemoveAll(); }

int32_t ImportHolidayRow(const HStringList& row, const HProperties* parameters) {
  const HValue base = parameters ? parameters->GetValue("Date") : HValue();
  if (base.GetType() != HValue::kDate || !base.GetDate().IsValid()) return kErrorInternal;
  const HDate day = ReadHoliday(GetField(row, 0), base.GetDate().year);
  if (!day.IsValid()) return kErrorBadDate;
  if (parameters->GetValue("Overwrite").GetLong() == 0 && GetHolidays().ContainsKey(day)) return 0;
  RemoveHoliday(day);
  AddHoliday(day, GetField(row, 1));
  return 0;
}

int32_t ImportAnniversaryRow(const HStringList& row) {
  const HDate day = ParseDay(GetField(row, 0), HAnniversaryMap::kYear);
  if (!day.IsValid()) return kErrorBadDate;
  RemoveAnniversary(day.month, day.day);
  AddAnniversary(day.month, day.day, GetField(row, 1));
  return 0;
}

void DownloadHolidayData() {
  HSystem& system = GetCurrentSystem();
  const HHttpResponse response =
      system.RequestWithoutCache(FindResourceText("Calendar.HolidayDataURL"));
  if (response.GetStatusCode() != kHttpOk) {
    system.SetHttpErrorInfo(response);
    throw HQXException(kErrorHolidayDownload);
  }
  const HString path = MakeFolder(GetFileDirectory() + "/Calendar") + "/Holiday";
  if (platform::WriteWholeFile(path.GetText(), response.GetBody())) {
    throw HServerException(kErrorInternal);
  }
}

HString GetHolidayImportMarkerPath() {
  return MakeFolder(GetDataDirectory() + "/system") + "/autoImportHoliday";
}

HDateTime GetHolidayUpdatePoint(const HDateTime& moment) {
  const HDateTime now = moment.IsValid() ? moment : GetCurrentSystem().GetRequestDateTime();
  const HDate day = now.time.hour < kUpdateHour ? DayBefore(now.date) : now.date;
  return {MoveByMonths({day.year, day.month, 1}, -(day.month % kMonthsBetweenUpdates)),
          {kUpdateHour, 0}};
}

}  // namespace CalendarLogic
