#pragma once

#include <cstdint>
#include <vector>

#include "apps/messages/message_form.h"

// The message that the login user is writing over several pages: "Message"/"Temp" of his personal
// store. It keeps the fields as they were sent, the receivers ("Users"), and the offered files that
// he has taken off ("OutFiles").
namespace messages {

void ClearDraft();

// Does the first of these that the form asks for:
//
//   "MM"   takes every "out" off the receivers, and adds every "UID"
//   "CT"   keeps the fields; every "out" is a file taken off, every "File" one that stays
//   "R"    addresses the receivers of the message "DBID", "MID"
//   "RM"   the same for the message of the user's element "EID"
//
// kErrorNoRight for a message in which he takes no part.
void UpdateDraft(const MessageForm& form);

std::vector<uint32_t> GetDraftReceivers();

}  // namespace messages
