#pragma once

#include <cstdint>

#include "apps/schedule/events/entering.h"
#include "apps/schedule/stored_data.h"

// The event that the login user is entering over several pages: "Temp" of the schedule's object in
// his personal store. It has the fields of those forms as its properties, and the lists "Users" and
// "Facilities". Its "Revision" grows with each step, so that a page can tell whether the draft is
// still what it has shown. Its "EID" is the event that it is to replace, if any. A series has an
// end where "LimitDate" is a date. Pages note in "Entry" which form has begun it, and in "HasTexts"
// that its title was asked for.
//
// Dates and times are values of the page, which may be sent in parts; all else is read from the
// request.
class CalendarDraft {
 public:
  static constexpr char kRevision[] = "Revision";

  CalendarDraft();

  // Takes the values of one page. Unknown steps do nothing.
  //
  //   CL    forgets all
  //   DT    "SetDate", "EndDate", "SetTime", "EndTime", "Banner"
  //   RP    "SetDate", "SetTime", "EndTime", the rule ("Type" and "Day", or for the type "week"
  //         "Week" and "WDay"), "Limit" with "LimitDate", and "Apply" with "ApplyDate"
  //   MM    "Event", "Detail", "Memo", "Private"; "UID" and "FID" become members
  //   USH   every "out" leaves the users, then every "UID" joins them
  //   FSH   the same with facilities and "FID"
  //
  // DT and RP also take "EID". With "RID" and "Date", DT and RP also copy the texts and members of
  // that event. Dates and times that cannot be raise kErrorBadDate to kErrorEndBeforeStart.
  void Take(const HString& step);
  // kErrorHidden for an event that is hidden from the user.
  void CopyMembers(HCalendarEvent& event);

  bool IsBanner() const;
  bool IsSeries() const;
  // The first day on which the event will take place anew. A series that is changed for one day or
  // from a day on keeps the days before.
  HDate GetFirstDay() const;
  HObject& GetFields() const { return fields_; }
  schedule::Members GetMembers() const;

 private:
  void Clear();
  void TakeDates();
  void TakeRule();
  void TakeTexts();
  void TakeUsers();
  void TakeFacilities();
  void CopyTemplate();

  HTarget& fields_;
  HVector& users_;
  HVector& facilities_;
};

namespace schedule {

// Half a time is none, and would make the event last the whole day: kErrorBadTime for a "SetTime"
// or "EndTime" of the page that is neither blank nor valid.
void CheckTimesOfPage();

// The fields of an event by name, wherever they come from.
class EventFields {
 public:
  static EventFields OfPage() { return EventFields(nullptr); }
  static EventFields OfDraft(const CalendarDraft& draft) { return EventFields(&draft.GetFields()); }

  HValue Get(const char* name) const;
  EventTexts GetTexts() const;
  // An end at midnight of a later day becomes the end of the day before.
  EventTimes GetSingleTimes() const;
  // kErrorBadDate for a limit that is wanted and is no date.
  EventTimes GetSeriesTimes(const HDate& first_day) const;

 private:
  explicit EventFields(HObject* draft) : draft_(draft) {}

  HObject* draft_;
};

// Groups take part only with the setting "ShowGroup".
Members KeepShownGroups(Members members);

// The members of a form that sends them with the event: with "SH" every "UID", and with "FSH" every
// "FID"; otherwise the one "ID".
Ids GetSentUsers();
Ids GetSentFacilities();

}  // namespace schedule
