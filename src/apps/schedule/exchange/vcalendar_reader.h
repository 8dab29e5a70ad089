#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "apps/schedule/exchange/vcalendar_event.h"
#include "mailnet/mime_entity.h"

class HObject;

// Reads the calendar part of a mail: Open or Load, then Parse, then GetValues. Of several events it
// reads the first, and counts the others. What cannot be read stays unset.
class HVCalendar {
 public:
  // Takes the part at that path of a stored mail of that user; false for user 0.
  // kErrorObjectMissing for an object that is no mail, and for a missing part. The mail application
  // defines it.
  bool Open(uint32_t user_id, HObject* mail, const HString& part_path);
  // kErrorObjectMissing for a part that is not "text/calendar".
  void Load(const CMIMEEntity& part);

  // False without a part, and for one without a body.
  bool Parse();
  // Nothing until that has succeeded.
  const std::optional<HVCalendarEvent>& GetValues() const { return values_; }

  // "20240501T090000", in the years from 1970 to 2038 and without seconds. With "Z" behind it that
  // is universal time; with zeros for the date it is a time alone.
  enum class Form { kDateAndTime, kDateOnly };
  static std::optional<HDateTime> ParseDateTime(std::string_view text, Form form);

 private:
  std::optional<CMIMEEntity> part_;
  std::optional<HVCalendarEvent> values_;
};

// The query of the page on which the login user enters the event that was read. Empty without a
// user, and without a start date.
HString GetVCalEntryQuery(const HVCalendar& reader);
