#include "mailnet/mail_date.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <ctime>
#include <utility>

#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/date_time.h"
#include "foundation/values/named_table.h"
#include "platform/clock.h"

namespace {

constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                   "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
constexpr const char* kWeekDays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};

// Minutes east of Greenwich.
constexpr Named<int32_t> kZones[] = {
    {"JST", 540},   {"GMT", 0},    {"WET", 0},    {"UT", 0},     {"IDL", -720},  {"IDLW", -720},
    {"NT", -660},   {"AEDT", 660}, {"ACDT", 630}, {"HST", -600}, {"BDT", -600},  {"CAT", -600},
    {"AHST", -600}, {"ACST", 570}, {"YST", -540}, {"HDT", -540}, {"AKST", -540}, {"PST", -480},
    {"YDT", -480},  {"MST", -420}, {"PDT", -420}, {"CST", -360}, {"MDT", -360},  {"EST", -300},
    {"CDT", -300},  {"AST", -240}, {"EDT", -240}, {"ADT", -180}, {"AT", -120},   {"WAT", -60},
    {"CET", 60},    {"MET", 60},   {"MEWT", 60},  {"SWT", 60},   {"FWT", 60},    {"EET", 120},
    {"MEST", 120},  {"FST", 120},  {"MSK", 180},  {"IT", 210},   {"ZP4", 240},   {"ZP5", 300},
    {"IST", 330},   {"ZP6", 360},  {"SST", 420},  {"WAST", 420}, {"JT", 450},    {"CCT", 480},
    {"WST", 480},   {"WADT", 480}, {"KST", 540},  {"CAST", 570}, {"SAST", 570},  {"JDT", 600},
    {"EAST", 600},  {"AEST", 600}, {"CADT", 630}, {"SADT", 630}, {"EADT", 660},  {"NZT", 720},
    {"NZST", 720},  {"IDLE", 720}, {"NZDT", 780},
};

// The number that a text begins with; 0 for none.
int32_t ToNumber(std::string_view text) {
  int32_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

// Reads "10:20:30 " or "10:20 ", the seconds or the whole rest also without a blank behind.
bool ReadTime(std::string_view& text, std::tm& fields) {
  if (!SplitNumberAt(text, ':', fields.tm_hour)) return false;
  if (!SplitNumberAt(text, ':', fields.tm_min)) {
    if (!SplitNumberAt(text, ' ', fields.tm_min)) {
      if (text.empty() || text.find_first_not_of("0123456789") != text.npos) return false;
      fields.tm_min = ToNumber(std::exchange(text, {}));
    }
  } else if (!SplitNumberAt(text, ' ', fields.tm_sec)) {
    fields.tm_sec = ToNumber(std::exchange(text, {}));
  }
  return fields.tm_hour >= 0 && fields.tm_hour <= 23 && fields.tm_min >= 0 && fields.tm_min < 60 &&
         fields.tm_sec >= 0 && fields.tm_sec < 60;
}

int32_t GetZoneMinutes(std::string_view zone) {
  if (zone[0] != '+' && zone[0] != '-') {
    const int32_t* minutes = FindNamed(kZones, zone);
    return minutes ? *minutes : 0;
  }
  const std::string_view digits = zone.substr(1);
  const int32_t minutes = ToNumber(digits.substr(0, 2)) * 60 +
                          ToNumber(digits.substr(std::min<size_t>(2, digits.size()), 2));
  return zone[0] == '-' ? -minutes : minutes;
}

}  // namespace

bool SplitAt(std::string_view& text, char character, std::string_view& head) {
  const size_t position = text.find(character);
  if (position == text.npos) return false;
  head = text.substr(0, position);
  text.remove_prefix(position + 1);
  while (!text.empty() && StrIsSpace(text[0])) text.remove_prefix(1);
  return true;
}

bool SplitNumberAt(std::string_view& text, char character, int32_t& number) {
  std::string_view head;
  if (!SplitAt(text, character, head)) return false;
  number = ToNumber(head);
  return true;
}

int32_t MonthFromName(std::string_view name) {
  for (int32_t month = 0; month < 12; ++month)
    if (IsSameName(name, kMonths[month])) return month + 1;
  return 0;
}

bool ParseRfc822Date(int32_t& time_stamp, std::string_view text) {
  text = TrimmedView(text);
  std::string_view head;
  SplitAt(text, ',', head);  // the week day

  std::tm fields{};
  int32_t year = 0;
  if (!SplitNumberAt(text, ' ', fields.tm_mday) || fields.tm_mday >= 60) return false;
  if (!SplitAt(text, ' ', head)) return false;
  fields.tm_mon = MonthFromName(head) - 1;
  if (fields.tm_mon < 0 || !SplitNumberAt(text, ' ', year)) return false;
  if (year >= 70 && year <= 99) year += 1900;
  if (year >= 0 && year <= 38) year += 2000;
  if (year < 1970 || year > 2038) return false;
  fields.tm_year = year - 1900;
  if (!ReadTime(text, fields)) return false;

  const int64_t seconds = text.empty() ? platform::FromLocalTime(fields)
                                       : int64_t{timegm(&fields)} - GetZoneMinutes(text) * 60;
  if (seconds < 0 || seconds > INT32_MAX) return false;
  time_stamp = static_cast<int32_t>(seconds);
  return true;
}

HString FormatRfc822Date(int32_t time_stamp, int32_t zone_offset) {
  const std::time_t shifted = std::time_t{time_stamp} + zone_offset;
  std::tm fields;
  gmtime_r(&shifted, &fields);
  const int32_t minutes = std::abs(zone_offset) / 60;
  return HString::Formatted("%s, %02d %s %d %02d:%02d:%02d %s%02d%02d", kWeekDays[fields.tm_wday],
                            fields.tm_mday, kMonths[fields.tm_mon], fields.tm_year + 1900,
                            fields.tm_hour, fields.tm_min, fields.tm_sec,
                            zone_offset < 0 ? "-" : "+", minutes / 60, minutes % 60);
}

HString FormatRfc822Date(int32_t time_stamp) {
  return FormatRfc822Date(time_stamp,
                          static_cast<int32_t>(platform::LocalTime(time_stamp).tm_gmtoff));
}

HString FormatStandardTimeOffset() {
  // Of two moments half a year apart, one has standard time.
  constexpr int64_t kHalfYear = 182 * 24 * 60 * 60;
  const int64_t now = CurrentTimeStamp();
  std::tm local = platform::LocalTime(now);
  if (local.tm_isdst > 0) local = platform::LocalTime(now + kHalfYear);
  const auto minutes = static_cast<int32_t>(local.tm_gmtoff / 60);
  return HString::Formatted("%s%02d:%02d", minutes < 0 ? "-" : "+", std::abs(minutes) / 60,
                            std::abs(minutes) % 60);
}
