#include "apps/mail/mime/calendar_parts.h"

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mime/received_mail.h"
#include "apps/notify/stamps.h"
#include "apps/schedule/stored_data.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/text_functions.h"
#include "server/form_fields.h"
#include "system/login_user.h"

namespace {

using Rule = CalendarRepeatRule;

void FillMoment(HCGIArgs& form, const char* day, const char* time, const HDateTime& moment) {
  form.SetValue(day, moment.IsDateValid() ? HValue(moment.date) : notify::GetNow());
  if (moment.IsTimeValid()) form.SetValue(time, moment.time);
}

void FillType(HCGIArgs& form, const char* field, int32_t type) {
  if (const char* name = Rule{type}.GetTypeName()) form.SetValue(field, name);
}

void FillSeries(HCGIArgs& form, const HVCalendarEvent& event) {
  const HDate today = schedule::GetToday();
  const bool names_weekday = event.repeat >= Rule::kWeekly && event.repeat <= Rule::kLastWeek;
  form.SetValue("RP", 1);
  FillType(form, "RType", event.repeat);
  if (event.repeat == Rule::kWeekly) FillType(form, "WType", event.repeat_detail);
  form.SetValue("MDay", event.repeat == Rule::kMonthly ? event.day : today.day);
  form.SetValue("wday", names_weekday ? event.day : today.GetWeekDay());
  if (event.limit.IsValid()) form.SetValue("Limit", 1);
  form.SetValue("LimitDate", event.limit.IsValid() ? HValue(event.limit) : notify::GetNow());
}

// An event of this system has no place but its facilities.
HString DescribeWithPlace(const HVCalendarEvent& event) {
  if (event.location.IsEmpty()) return event.description;
  const HString place = "場所: " + event.location;
  return event.description.IsEmpty() ? place : place + "\r\n" + event.description;
}

}  // namespace

bool HVCalendar::Open(uint32_t user_id, HObject* object, const HString& part_path) {
  if (user_id == 0) return false;
  auto* mail = dynamic_cast<HMail*>(object);
  if (!mail) throw HServerException(kErrorObjectMissing);
  mail->SetProperty("Prefix", "Personal");
  mail->SetProperty("Key", HString::Formatted("%lu", user_id));
  HMailCore* part = mail->FindPartByPath(part_path);
  const CMIMEEntity* entity = part ? part->GetEntity() : nullptr;
  if (!entity) throw HServerException(kErrorObjectMissing);
  Load(*entity);
  return true;
}

HVCalendar HMailLogic::ReadCalendarPart(uint32_t element_id, const HString& path) {
  const uint32_t user_id = RequireLoginId();
  HObject* element = GetElement(element_id);
  if (!element || !IsMailElement(*element)) throw HServerException(kErrorObjectMissing);
  HVCalendar reader;
  if (reader.Open(user_id, element, path)) reader.Parse();
  return reader;
}

void mail::FillEntryForm(HCGIArgs& form, const HVCalendarEvent& event) {
  FillMoment(form, "SetDate", "SetTime", event.start);
  FillMoment(form, "EndDate", "EndTime", event.end);
  // The sender's menu is not offered, but it may be all the title that the event has.
  const HString& title = event.summary.IsEmpty() ? event.menu : event.summary;
  form.SetValue("Detail", ShortenText(title.View(), kMostTitleCharacters, 0));
  form.SetValue("Memo", DescribeWithPlace(event));
  if (event.is_repeating) FillSeries(form, event);
  if (event.is_private) form.SetValue("Private", 1);
}
