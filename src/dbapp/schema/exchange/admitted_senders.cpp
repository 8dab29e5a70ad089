/*
 * Decides whether the sender of a mail is on a list of admitted ones, and maintains that list. An
 * entry names either a user by id or a piece of an address, and one matching entry is enough. Both
 * ways of adding check their input and then share AddEntry, which does not make a second entry for
 * the same value.
 */
#include "dbapp/schema/exchange/admitted_senders.h"

#include <vector>

#include "dbapp/core/errors.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/stores/database.h"

namespace {

HString GetMailAddress(HObject* user) {
  HString address = user->GetProperty("Mail").GetString();
  address.Trim();
  return address;
}

}  // namespace

bool HDBMailRecordAdmitted::AdmitsAddress(const char* address, HCollection* users) {
  const HString sender = address;
  // A user id settles the matter alone: if that user cannot be found, the entry admits nobody, and
  // "Address" is not looked at.
  if (const uint32_t user_id = GetProperty("UID").GetDWord()) {
    HObject* user = users ? users->GetByOID(user_id) : nullptr;
    // The whole address has to match, apart from case. The test for an empty sender keeps a user
    // without a mail address from matching a mail without a sender.
    return user && !sender.IsEmpty() && GetMailAddress(user).CompareNoCase(sender) == 0;
  }
  // An entry that names nobody admits nobody.
  const HString part = GetProperty("Address").GetString();
  return !part.IsEmpty() && sender.Find(part) >= 0;
}

bool HDBMailRecordAdmittedList::AdmitsAnyAddress(const char* address, HCollection* users) {
  for (HCollectionItem& item : GetItems()) {
    auto* entry = dynamic_cast<HDBMailRecordAdmitted*>(item.Resolve(GetDatabase()));
    // Items that do not resolve to an entry of this class are passed over.
    if (entry && entry->AdmitsAddress(address, users)) return true;
  }
  return false;
}

HDBMailRecordAdmitted* HDBMailRecordAdmittedList::AddUser(uint32_t user_id, HCollection* users) {
  HObject* user = users ? users->GetByOID(user_id) : nullptr;
  if (!user) throw HServerException(kErrorObjectMissing);
  if (GetMailAddress(user).IsEmpty()) throw HQXException(dbapp::kErrorSenderWithoutAddress);
  // The entry keeps the id and not the address, so the user's mail address is read anew at each
  // check and a later change to it counts.
  return AddEntry("UID", user_id);
}

HDBMailRecordAdmitted* HDBMailRecordAdmittedList::AddAddress(const char* address) {
  HString trimmed = address;
  trimmed.Trim();
  if (trimmed.IsEmpty()) throw HQXException(dbapp::kErrorEmptySenderAddress);
  return AddEntry("Address", trimmed);
}

HDBMailRecordAdmitted* HDBMailRecordAdmittedList::AddEntry(const char* property,
                                                           const HValue& value) {
  for (HCollectionItem& item : GetItems()) {
    auto* entry = dynamic_cast<HDBMailRecordAdmitted*>(item.Resolve(GetDatabase()));
    if (!entry) continue;
    const HValue present = entry->GetProperty(property);
    if (!present.IsEmpty() && present.GetString().CompareNoCase(value.GetString()) == 0) {
      return entry;
    }
  }
  auto* entry = GetDatabase()->NewObject<HDBMailRecordAdmitted>();
  entry->SetProperty(property, value);
  // The answer is null when the list does not take the new entry.
  return Add(entry) ? entry : nullptr;
}

void HDBMailRecordAdmittedList::RemoveUsers() {
  // The ids are gathered first, because removing an item during the walk would change the list
  // being walked. Entries with an address alone are not gathered and stay.
  std::vector<uint32_t> entries;
  for (HCollectionItem& item : GetItems()) {
    HPersist* entry = item.Resolve(GetDatabase());
    if (entry && entry->GetProperty("UID").GetDWord() != 0) entries.push_back(item.GetOID());
  }
  for (const uint32_t entry : entries) RemoveByOID(entry);
}
