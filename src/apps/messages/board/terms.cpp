/*
 * Reads the term of an entry from a form, checks it, stores it and tells from the stored term
 * whether the entry is waiting or finished. Both ends run through the same helpers, and a TermEnd
 * supplies what differs. On the way in, ReadMoment builds a moment, CheckMoment refuses impossible
 * or past ones and StoreBulletinTerm writes the result; on the way out, GetMoment turns the stored
 * value into a time stamp to compare with the present. Errors are thrown before anything is
 * stored.
 */
#include "apps/messages/board/terms.h"

#include <limits>

#include "apps/messages/stored.h"
#include "server/stored.h"
#include "server/system.h"

using namespace messages;

namespace {

// What tells the two ends of a term apart.
struct TermEnd {
  // Put before the name of a part: "Publish" and "Date.Year" give the field "PublishDate.Year".
  const char* field_prefix;
  const char* stored_name;
  // Stands in when only a date is stored. It is filled in on reading, so the stored value still
  // shows that no time was given.
  HTime time_of_whole_day;
  int32_t error_invalid;
  int32_t error_date_past;
  int32_t error_time_past;
};
constexpr TermEnd kPublishing{"Publish",
                              key::kPublishAt,
                              HTime(0, 0),
                              kErrorBadPublishDate,
                              kErrorPublishDatePast,
                              kErrorPublishTimePast};
constexpr TermEnd kFinishing{"Finish",
                             key::kFinishAt,
                             HTime(23, 59, 59),
                             kErrorBadFinishDate,
                             kErrorFinishDatePast,
                             kErrorFinishTimePast};

// Nothing means that the entry has no such end. Otherwise the answer is never negative, even for a
// moment that has no time stamp.
std::optional<int32_t> GetMoment(HObject& entry, const TermEnd& end) {
  const HValue stored = entry.GetProperty(end.stored_name);
  if (stored.IsEmpty()) return std::nullopt;
  HDateTime moment = stored.GetDateTime();
  if (moment.time == HTime()) moment.time = end.time_of_whole_day;
  if (const int32_t time_stamp = moment.GetTime(); time_stamp >= 0) return time_stamp;
  // What lies beyond the last time stamp is still to come.
  const bool is_ahead = moment.IsValid() && moment.date > GetCurrentSystem().GetRequestDate();
  // The highest stamp keeps an entry waiting, or unfinished, for a day too far ahead to be
  // counted. With 0, which lies before the present, a publishing end no longer holds the entry
  // back and a finishing end is over.
  return is_ahead ? std::numeric_limits<int32_t>::max() : 0;
}

// A number that does not fit its field must not wrap into one that does.
std::optional<int32_t> ReadField(const MessageForm& form, const TermEnd& end, const char* field,
                                 int32_t highest) {
  const HValue value = form.Get((HString(end.field_prefix) + field).GetText());
  if (value.IsEmpty()) return std::nullopt;
  // A month of 65541 becomes 99 and is refused as a date; cut to 16 bits it would pass as 5.
  return std::clamp(value.GetLong(), -1, highest);
}

HDateTime ReadMoment(const MessageForm& form, const TermEnd& end) {
  constexpr int32_t kHighestYear = 9999;
  constexpr int32_t kHighestPart = 99;
  const auto year = ReadField(form, end, "Date.Year", kHighestYear);
  const auto month = ReadField(form, end, "Date.Month", kHighestPart);
  const auto day = ReadField(form, end, "Date.Day", kHighestPart);
  const auto hour = ReadField(form, end, "Time.Hour", kHighestPart);
  const auto minute = ReadField(form, end, "Time.Minute", kHighestPart);
  // Without any part of a date there is no moment, even if a time is filled in.
  if (!year && !month && !day) return HDateTime();
  // Missing parts of a date become -1, so that a half-filled date is invalid and not completed by
  // guesswork. A time is more lenient: hour 9 alone means 9:00.
  return {HDate(year.value_or(-1), month.value_or(-1), day.value_or(-1)),
          hour || minute ? HTime(hour.value_or(0), minute.value_or(0)) : HTime()};
}

HDateTime CheckMoment(const HDateTime& moment, const TermEnd& end) {
  // An end left blank is not an error.
  if (moment == HDateTime()) return moment;
  const bool has_time = moment.time != HTime();
  if (!moment.IsDateValid() || (has_time && !moment.IsTimeValid())) {
    throw HQXException(end.error_invalid);
  }
  const HDateTime now = GetCurrentSystem().GetRequestDateTime();
  // With a time, the exact moment counts, and this test comes first: at 10:00, both today 9:00 and
  // yesterday 12:00 raise the error of the time. Without a time only the day counts, so today
  // still passes.
  if (has_time && moment < now) throw HQXException(end.error_time_past);
  if (moment.date < now.date) throw HQXException(end.error_date_past);
  return moment;
}

}  // namespace

// Leaves time_stamp as it was when there is no publishing time; StampBulletinChange relies on that
// to keep the time it was given.
bool GetPublishDateTime(HObject& entry, int32_t& time_stamp) {
  const std::optional<int32_t> moment = GetMoment(entry, kPublishing);
  if (moment) time_stamp = *moment;
  return moment.has_value();
}

HDateTime ReadPublishDateTime(const MessageForm& form, TermCheck check) {
  const HDateTime moment = ReadMoment(form, kPublishing);
  // Unchecked, the moment comes back as filled in, even if it has passed or does not exist.
  return check == TermCheck::kAlways ? CheckMoment(moment, kPublishing) : moment;
}

HDateTime ReadFinishDateTime(const MessageForm& form) {
  return CheckMoment(ReadMoment(form, kFinishing), kFinishing);
}

void SetBulletinTerm(HObject& entry, const MessageForm& form, TermCheck check) {
  // An entry that is still waiting under its old term gets the full check, whatever the caller
  // asks for, so IsWaiting must run before the new term is stored. One that appeared yesterday can
  // be edited with its publishing date unchanged.
  StoreBulletinTerm(entry, ReadBulletinTerm(form, IsWaiting(entry) ? TermCheck::kAlways : check));
}

namespace messages {

bool BulletinTerm::IsReversed() const {
  // An open end cannot be reversed, and a date that is unset or impossible cannot be compared.
  if (!publish || !finish || !publish->IsDateValid() || !finish->IsDateValid()) return false;
  // Published on 3 May at 15:00 and finished on 3 May without a time, the term is in order, as the
  // dates are equal.
  return publish->IsValid() && finish->IsValid() ? *publish > *finish
                                                 : publish->date > finish->date;
}

BulletinTerm ReadBulletinTerm(const MessageForm& form, TermCheck check) {
  BulletinTerm term;
  // The flag decides: date fields without it are ignored, and the end stays open.
  if (form.IsSet(kSetPublish)) term.publish = ReadPublishDateTime(form, check);
  if (form.IsSet(kSetFinish)) term.finish = ReadFinishDateTime(form);
  if (term.IsReversed()) throw HQXException(kErrorTermReversed);
  return term;
}

// Writes all three properties each time, so that an end missing from the new term clears the old
// one.
void StoreBulletinTerm(HObject& entry, const BulletinTerm& term) {
  entry.SetProperty(key::kEnableTerm, term.publish || term.finish);
  entry.SetProperty(key::kPublishAt, term.publish ? HValue(*term.publish) : HValue());
  entry.SetProperty(key::kFinishAt, term.finish ? HValue(*term.finish) : HValue());
}

// An entry with only a finishing time never waits.
bool IsWaiting(HObject& entry) {
  if (!HasFlag(entry, key::kEnableTerm)) return false;
  const std::optional<int32_t> moment = GetMoment(entry, kPublishing);
  return moment && GetNow().GetLong() < *moment;
}

bool IsFinished(HObject& entry) {
  if (!HasFlag(entry, key::kEnableTerm)) return false;
  const std::optional<int32_t> moment = GetMoment(entry, kFinishing);
  return moment && *moment < GetNow().GetLong();
}

}  // namespace messages
