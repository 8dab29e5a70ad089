#pragma once

#include <string_view>

#include "foundation/text/string.h"
#include "foundation/values/date_time.h"

// Dates and times as pages show them. A short code chooses the form, letters in their exact case;
// an empty or unknown one means the plain form. Fields are shown as they are, valid or not.
//
//   dates         "" 2019/5/1     "nmd" 5/1        "ym" 2019/5         "y" 2019
//                 "ymdjp" 2019年5月1日  "ymnjp" 2019年5月   "nmdjp" 5月1日  "nmnjp" 5月
//                 "emdjp" 令和元年5月1日  "emnjp" 令和元年5月  "emddt" R1.5.1
//   times         "" 13:05        "12" 1:05 PM     "24jp" 13時05分     "12jp" 午後1時05分
//   both          "" or "12", or "24" or "12" before "ymdjp", "emdjp" or "nmdjp";
//                 "ymd", "ym" and "y" leave out the time
struct DateFormatter {
  // These append to `out`.
  static void FormatDate(HString& out, const HDate& date, std::string_view code);
  static void FormatTime(HString& out, const HTime& time, std::string_view code, bool with_seconds);
  static void FormatDateTime(HString& out, const HDateTime& moment, std::string_view code,
                             bool with_seconds);
  // The year by its era, "平成31", or with the era's initial, "H31". Dates before the first era
  // have only their plain year.
  static void AppendEraYear(HString& out, const HDate& date, bool with_name);
};

// The same, into the answer to the present request.
void WriteFormattedDate(const HDate& date, std::string_view code);
void WriteFormattedTime(const HTime& time, std::string_view code, bool with_seconds);
void WriteFormattedDateTime(const HDateTime& moment, std::string_view code, bool with_seconds);
