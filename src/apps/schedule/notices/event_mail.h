#pragma once

#include <cstdint>

#include "apps/mailer/system_mail.h"
#include "apps/schedule/stored_data.h"

// The plain mail that tells the users of an event of it, from the system's own account.
namespace schedule {

enum class EventMailType : int32_t { kEntered = 0, kChanged = 1, kDeleted = 2, kFixed = 3 };

struct EventMailForm {
  EventMailType type = EventMailType::kEntered;
  // The dates of all candidates stand in place of the event's own, with their facilities if each
  // has its own.
  bool lists_candidates = false;
  bool has_facility_per_candidate = false;
  bool shows_company = true;
};

struct MailTexts {
  HString subject;
  HString body;
};

// A user's wish to have something sent on by mail.
struct Forwarding {
  uint32_t is_wanted = 0;
  // "Other" for the address below; anything else for his own.
  HString type = {};
  HString address = {};
};

// Stores it in the login user's object, and answers that. kErrorNobodyLoggedIn for nobody,
// kErrorBadValue for an address of more than 100 bytes.
HTarget& StoreForwarding(const mailer::ForwardKeys& keys, const Forwarding& wish);

}  // namespace schedule

namespace CalendarLogic {

// " 5 月 1 日（水） 9:00 ～ 10:00", "毎週 水曜日（終日）".
HString GetEventDateText(const ScheduledEvent& event);
// One line for each candidate; empty for an event that is not temporary.
HString GetCandidateDatesText(HCalendarEvent& event, bool has_facility_per_candidate);
schedule::MailTexts BuildEventMail(const ScheduledEvent& event,
                                   const schedule::EventMailForm& form);

// Queues one mail for every 50 of the users who have an address for it, as blind copies. False when
// the installation sends no such mail, when nobody has an address, and on any failure: they never
// raise.
bool SendEventMail(const schedule::Ids& user_ids, const ScheduledEvent& event,
                   const schedule::EventMailForm& form);
// The same, but only those who may read the card of the event's company are told of that.
bool SendEventMailByCompany(const schedule::Ids& user_ids, const ScheduledEvent& event,
                            schedule::EventMailForm form);

// Empty for a user who has not asked for such mail, or is suspended.
HString GetNotifyMailAddress(uint32_t user_id);
void SetNotifyForward(const schedule::Forwarding& wish);

}  // namespace CalendarLogic
