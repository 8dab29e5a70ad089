/*
 * Gathers the people to be told of an event, as user ids or as mail addresses. Each path has its
 * own record of what was seen, which the caller must pass on from rule to rule.
 */
#include "dbapp/schema/notices/recipients.h"

#include "apps/objects/users.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/search_result.h"
#include "server/stored.h"
#include "system/smart_logic.h"

using namespace dbapp;

bool IsNewRecipient(uint32_t user, const SeenRecipients& seen) {
  return user != GetVisitorId() && !seen.contains(user);
}

// Each user is marked at once, so one who belongs to two groups is added only for the first.
void AddRecipient(uint32_t id, std::vector<uint32_t>& recipients, SeenRecipients& seen) {
  for (const HTarget* user : ListUsersOf({&id, 1})) {
    if (!IsNewRecipient(user->GetOID(), seen)) continue;
    recipients.push_back(user->GetOID());
    seen.insert(user->GetOID());
  }
}

void AddUserMailAddress(HObject& user, MailRecipients& recipients,
                        HDBStringBinarySearchTree& seen) {
  // Both ways out come before the pushes, so an address and its user keep the same index in their
  // paired vectors.
  if (HasFlag(user, "Suspend")) return;
  const bool is_mobile = IsNotifySmart(user);
  const HString address =
      (is_mobile ? SmartLogic::GetUserMobileMail(&user) : user.GetProperty("Mail")).GetString();
  if (!IsNewAddress(address, seen)) return;
  (is_mobile ? recipients.mobile_addresses : recipients.addresses).push_back(address);
  (is_mobile ? recipients.mobile_users : recipients.users).push_back(user.GetOID());
}

bool dbapp::IsNewAddress(const HString& address, HDBStringBinarySearchTree& seen) {
  return !address.IsEmpty() && !seen.Contains(address) && seen.Insert(address);
}
