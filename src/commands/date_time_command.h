#pragma once

#include "commands/command.h"

// "DateTime" on pages: makes dates and times, and tidies the fields in which forms send them.
//
//   GetDate(year, month, day)
//   GetTime(hour, minute, second)
//   GetDateTime(year, month, day, hour, minute, second)   all three: no value when there is no such
//                                                         day or time
//   RegulateDate(name)            the request's value of that name becomes empty when it was filled
//                                 in by half, and today when there is no such day
//   RegulateTime(name, seconds)   the same for times, with 0:00 for one that does not exist
//   GetTermYear()                 the last year that date fields offer
class HDateTimeCommand : public HCommandBase {
 public:
  HDateTimeCommand();
};
