#pragma once

// A moment with its fields on the calendar and the clock of the installation's time zone.

#include <cstdint>

#include "platform/clock.h"

using XN_Timestamp = std::int64_t;  // seconds since 1970-01-01 00:00 UTC

struct XN_DateTime {
  XN_Timestamp time;
  int minute;
  int hour;
  int day;      // of the month, from 1
  int month;    // from 1
  int weekday;  // from 0, which is Sunday

  explicit XN_DateTime(XN_Timestamp moment) : XN_DateTime(moment, platform::LocalTime(moment)) {}

 private:
  XN_DateTime(XN_Timestamp moment, const std::tm& local)
      : time(moment),
        minute(local.tm_min),
        hour(local.tm_hour),
        day(local.tm_mday),
        month(local.tm_mon + 1),
        weekday(local.tm_wday) {}
};
