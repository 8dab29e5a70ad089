#pragma once

#include "objectdb/model/object.h"

// "x" on pages: the small helpers that phone pages are made with. Where nothing else is said they
// write into the page and answer no value; a missing argument counts as no value. What stands as
// `markup` or `attributes` is written as it is, so it must not come from users.
//
//   GetCarrier                            (a property) the carrier of the phone, such as "au"
//   Tarvex, TarvexSup                     (properties) the maker's name
//   GetTimeString(moment, short)          answers "2019/5/1 9:05"; short: what differs from now
//   GetUserString(name, secondary, bold)  answers "name （secondary）" as markup
//   OptionGroup("Creator", name)          options for the groups that the user belongs to
//   GetFirstGroupID()                     answers the group whose data the user sees first
//   DateField(name, value, empty, first_year, last_year, markup, attributes)
//   TimeField(name, value, empty, hours, minutes, markup, attributes, seconds)
//   DateValue(value, format)              the formats stand in foundation/values/date_format.h
//   TimeValue(value, format, seconds)
//   DateTimeValue(value, format, seconds)
//   TimeSpanValue(seconds, style, days, hours, minutes, seconds)   "jp", "en", or with colons
//   DateSpanValue(span, style, years, months, round_up)
//   ViewImage(file_name, query, no_type, markup)   a link that downloads a file
//   GetEmoji(name, no_markup, fallback)   a picture as the carrier's phones know it
//   GetAccesskey(key)                     the attribute that puts a link on a key of the phone
class HMobileLayout : public HObject {
 public:
  HValue GetProperty(const char* name) override;
  HValue CallMethod(const char* name, const HArgs& arguments) override;
};
