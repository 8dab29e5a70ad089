#pragma once

#include <cstdint>
#include <optional>

#include "foundation/values/value.h"

class HInternalAlertData;
class HObject;
class HTarget;

// A copy of a message as a private alert, with the link to its page.

struct MessageLink {
  // The arguments of the page, each behind a "&".
  HString query;
  // It leads to the follows of a message whose text the user knows; else it is empty.
  HString anchor;
};
// The database id is empty for the store "Message". Nothing when one of the other ids is 0.
enum class LinkedPart { kMessage, kFollows };
std::optional<MessageLink> BuildMessageLinkSuffix(const HValue& database, uint32_t message_id,
                                                  uint32_t element_id, LinkedPart part);
// Leaves of an address what follows the name of the message's page; false for any other address.
bool StripFolderViewPage(HString& address);

// Fills the record, its link too. False for an element that is no copy of a message, and for a
// message of the store "Message" that is gone.
bool FillNoticeFromFolderElement(HInternalAlertData& alert, HObject& element);
// Stores that record among the login user's private alerts, with "FID", "EID", "URL", "Suffix" and
// "Read".
bool BuildStoredMessageNotice(HTarget& element);
