#pragma once

#include <cstdint>
#include <span>

#include "apps/notify/application_table.h"
#include "foundation/text/string.h"

// Turns the mention alerts of the spool into notifications. Both handlers deal with every alert.

void SetMentionAlertHandlers(notify::SpoolHandlers& handlers);

// A mention that is known already keeps its creator and moves to the end of the list.
bool AddNotificationFromAlert(const HInternalAlertData& alert, HProperties& properties);
// A mention that is not known is passed over.
bool RemoveNotificationFromAlert(const HInternalAlertData& alert, HProperties& properties);

// Copies the seven lines of a schedule's mention; `kind` is the letter behind the event's id.
void SetScheduleNotificationProperties(const HInternalAlertData& alert, char kind, HObject& entry);

namespace notify {

// The lines that an application has added to its alert, from 0 on.
HString GetApplicationLine(const HInternalAlertData& alert, int32_t index);

struct LetterName {
  char letter;
  const char* name;
};
// Sets "Type" to the name of the letter; one that is not among them leaves it.
void SetNotificationType(HObject& entry, std::span<const LetterName> types, char letter);

}  // namespace notify
