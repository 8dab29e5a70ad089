// Who is told of an event. Several rules may apply to it; what has been seen is shared among them,
// so that nobody is told twice.
#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "foundation/text/string.h"

class HDBStringBinarySearchTree;
class HObject;

using SeenRecipients = std::set<uint32_t>;

// Whether the user is neither the visitor, who has caused the event, nor seen already.
bool IsNewRecipient(uint32_t user, const SeenRecipients& seen);
// Adds the user of that id, or the members of that group, as far as they are new.
void AddRecipient(uint32_t id, std::vector<uint32_t>& recipients, SeenRecipients& seen);

struct MailRecipients {
  std::vector<HString> addresses;
  // For those who want notices on their phones, and who these are.
  std::vector<HString> mobile_addresses;
  std::vector<uint32_t> mobile_users;
  // Who reads at `addresses`; 0 for one that a rule itself names.
  std::vector<uint32_t> users = {};
};

// Adds the address at which the user wants his notices, unless he is suspended, has none, or it has
// been seen.
void AddUserMailAddress(HObject& user, MailRecipients& recipients, HDBStringBinarySearchTree& seen);

namespace dbapp {

// Enters an address among those seen; false for the empty one and for one that is there.
bool IsNewAddress(const HString& address, HDBStringBinarySearchTree& seen);

}  // namespace dbapp
