/*
 * Writes dates, times and spans. Dates and times ask their format for its code with each value,
 * while spans read their units and "ViewFormat" once, at construction. The viewer of calculated
 * results formats nothing itself: it hands the record to an inner viewer once it knows there is a
 * result.
 */
#include "dbapp/values/unreached/viewers/time_viewers.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/values/unreached/viewers/markup.h"
#include "foundation/values/date_format.h"
#include "server/response.h"

namespace {

// GetWeekDay is the index, so its 0 must be Sunday and its 6 Saturday.
constexpr const char* kWeekDays[] = {"日", "月", "火", "水", "木", "金", "土"};

HString GetViewFormat(HDBField& field) { return field.GetProperty("ViewFormat").GetString(); }

}  // namespace

void HDBDateValueViewer::WriteFilled(const HValue& value, HRecord&) {
  WriteFormattedDate(value.GetDate(), GetFormatCode());
}

void HDBTimeValueViewer::WriteFilled(const HValue& value, HRecord&) {
  WriteFormattedTime(value.GetTime(), GetFormatCode(), ShowsSeconds());
}

void HDBDateTimeValueViewer::WriteFilled(const HValue& value, HRecord&) {
  WriteFormattedDateTime(value.GetDateTime(), GetFormatCode(), ShowsSeconds());
}

void HDBCalendarKeyValueViewer::WriteFilled(const HValue& value, HRecord&) {
  const HDate date = value.GetDate();
  // An invalid date has no weekday to look up, and its parentheses stay empty.
  const char* week_day = date.IsValid() ? kWeekDays[date.GetWeekDay()] : "";
  WriteOutput(HString::Formatted("%ld月 %ld日 (%s)", date.month, date.day, week_day));
}

HDBTimeSpanValueViewer::HDBTimeSpanValueViewer(HDBValueGetter& getter, HDBField& settings)
    : FilledValueViewer(getter),
      units_(TimeSpanUnits::Of(settings)),
      format_(GetViewFormat(settings)) {}

void HDBTimeSpanValueViewer::WriteFilled(const HValue& value, HRecord&) {
  WriteOutput(DBFormatTimeSpanViewText(value.GetLong(), format_, units_));
}

HDBDateSpanValueViewer::HDBDateSpanValueViewer(HDBValueGetter& getter, HDBField& settings)
    : FilledValueViewer(getter),
      units_(DateSpanUnits::Of(settings)),
      format_(GetViewFormat(settings)) {}

void HDBDateSpanValueViewer::WriteFilled(const HValue& value, HRecord&) {
  WriteOutput(DBFormatDateSpanViewText(value.GetLong(), format_, units_));
}

void HDBTimeCalcValueViewer::WriteValue(HRecord& record) {
  // The missing result is checked before the inner viewer, so it is reported even where no viewer
  // fits the kind of value.
  if (calculation_.IsValueMissing(&record)) return dbapp::markup::WriteCalcError();
  if (!inner_) return dbapp::markup::WriteBlank();
  // The inner viewer gets the record, reads the value through its own getter and handles an empty
  // one itself.
  inner_->WriteValue(record);
}
