#pragma once

#include <cstdint>
#include <optional>

#include "apps/messages/message_form.h"
#include "foundation/values/date_time.h"

// An entry may have a term: it waits until its publishing time and is finished after its finishing
// time; in between, and at both moments, it is publishing. A publishing date without a time begins
// at 0:00, a finishing date without one lasts until 23:59:59.
//
// A form asks for either end with a flag, and gives it in the fields "PublishDate.Year",
// "PublishDate.Month", "PublishDate.Day", "PublishTime.Hour" and "PublishTime.Minute", or in the
// same with "Finish". All errors are HQXException.

inline constexpr char kSetPublish[] = "SetPublish";
inline constexpr char kSetFinish[] = "SetFinish";

// False for an entry without a publishing time.
bool GetPublishDateTime(HObject& entry, int32_t& time_stamp);

// Whether the publishing time must lie ahead: always, or only for an entry that is still waiting.
enum class TermCheck { kAlways, kWhileWaiting };

// The unset value when no date is filled in. Checked, it raises kErrorBadPublishDate for a moment
// that does not exist, kErrorPublishDatePast for a day and kErrorPublishTimePast for a time that
// has passed.
HDateTime ReadPublishDateTime(const MessageForm& form, TermCheck check);
// The same, always checked: kErrorBadFinishDate, kErrorFinishDatePast and kErrorFinishTimePast.
HDateTime ReadFinishDateTime(const MessageForm& form);
// Replaces the entry's term by the form's. kErrorTermReversed when it would end before it begins.
void SetBulletinTerm(HObject& entry, const MessageForm& form, TermCheck check);

namespace messages {

struct BulletinTerm {
  std::optional<HDateTime> publish;
  std::optional<HDateTime> finish;

  // Where an end has no time, the dates decide.
  bool IsReversed() const;
};

// The two halves of SetBulletinTerm, for those who check before there is an entry.
BulletinTerm ReadBulletinTerm(const MessageForm& form, TermCheck check);
void StoreBulletinTerm(HObject& entry, const BulletinTerm& term);

bool IsWaiting(HObject& entry);
bool IsFinished(HObject& entry);
inline bool IsPublishing(HObject& entry) { return !IsWaiting(entry) && !IsFinished(entry); }

}  // namespace messages
