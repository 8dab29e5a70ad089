#pragma once

// A moment with its fields on the calendar and the clock of the installation's time zone.

#include <cstdint>

#include "platform/clock.h"

using XN_Timestamp = std::int64_t;  // seconds since 1970-01-01 00:00 UTC

// Each `compare` answers the difference of the first fields that differ: below, equal or above 0 as
// this one is earlier, the same or later.

struct XN_Date {
  int year;
  int month;    // from 1
  int day;      // of the month, from 1
  int weekday;  // from 0, which is Sunday

  int compare(const XN_Date& other) const {
    if (year != other.year) return year - other.year;
    return month != other.month ? month - other.month : day - other.day;
  }
};

struct XN_Time {
  int hour;
  int minute;
  int second;

  int compare(const XN_Time& other) const {
    if (hour != other.hour) return hour - other.hour;
    return minute != other.minute ? minute - other.minute : second - other.second;
  }
};

struct XN_DateTime : XN_Date, XN_Time {
  XN_Timestamp time;

  // Now.
  XN_DateTime() : XN_DateTime(platform::Now().seconds) {}
  explicit XN_DateTime(XN_Timestamp moment) : XN_DateTime(moment, platform::LocalTime(moment)) {}

  int compare(const XN_DateTime& other) const {
    const int days = XN_Date::compare(other);
    return days != 0 ? days : XN_Time::compare(other);
  }

 private:
  XN_DateTime(XN_Timestamp moment, const std::tm& local)
      : XN_Date{local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_wday},
        XN_Time{local.tm_hour, local.tm_min, local.tm_sec},
        time(moment) {}
};
