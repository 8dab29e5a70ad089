#include "apps/address/mail_index.h"

#include <algorithm>

#include "apps/address/card_access.h"
#include "apps/address/cards.h"
#include "apps/address/members.h"
#include "foundation/values/arrays.h"
#include "mailnet/mail_address.h"
#include "objectdb/trees/string_maps.h"
#include "server/named_objects.h"

namespace {

constexpr char kPersonId[] = "PID";

HString GetAddressPart(std::string_view text) {
  HString name, mail_address;
  ParseMailAddress(text, name, mail_address);
  return mail_address;
}

std::vector<HObject*> ListEntries(HMap& index, const HString& mail_address) {
  std::vector<HObject*> entries;
  auto* map = dynamic_cast<HStringMap*>(&index);
  if (!map) return entries;
  for (const HStringItem& item : map->ListKey(mail_address)) {
    if (HObject* entry = map->GetItemObject(item)) entries.push_back(entry);
  }
  return entries;
}

bool Contains(const std::vector<HString>& texts, const HString& text) {
  return std::ranges::find(texts, text) != texts.end();
}

}  // namespace

namespace AddressLogic {

HMap& GetMailIndex() {
  return *AsMap(
      GetOrCreateObject(&GetAddressRoot(), "Mails", HInterfaceKind::kMap, HStringMap::kClassName));
}

std::vector<HString> ExtractMailAddresses(const HString& text) {
  HString separated = text;
  separated.ReplaceChar(' ', ',');
  HStringArray pieces;
  pieces.AddSplit(separated, ',');
  std::vector<HString> addresses;
  for (const HString& piece : pieces) {
    const HString found = GetAddressPart(piece);
    if (!found.IsEmpty() && !Contains(addresses, found)) addresses.push_back(found);
  }
  return addresses;
}

HObject* FindMailIndexEntry(HMap& index, const HString& mail_address, uint32_t person_id) {
  for (HObject* entry : ListEntries(index, mail_address)) {
    if (entry->GetProperty(kPersonId).GetDWord() == person_id) return entry;
  }
  return nullptr;
}

uint32_t FindPersonByMail(const HString& text) {
  const HString mail_address = GetAddressPart(text);
  if (mail_address.IsEmpty()) return 0;
  for (HObject* entry : ListEntries(GetMailIndex(), mail_address)) {
    HRecord* person = FindPersonCard(entry->GetProperty(kPersonId).GetDWord());
    if (person && MayReadCard(*person)) return person->GetOID();
  }
  return 0;
}

}  // namespace AddressLogic

void address::UpdateMailIndex(uint32_t person_id, const HString& old_mail,
                              const HString& new_mail) {
  using namespace AddressLogic;
  HMap& index = GetMailIndex();
  const std::vector<HString> before = ExtractMailAddresses(old_mail);
  const std::vector<HString> now = ExtractMailAddresses(new_mail);
  for (const HString& mail_address : before) {
    const HObject* entry = FindMailIndexEntry(index, mail_address, person_id);
    if (entry && !Contains(now, mail_address)) index.Remove(mail_address, entry->GetOID());
  }
  for (const HString& mail_address : now) {
    if (Contains(before, mail_address)) continue;
    HPersist* entry = NewObjectLike(HTarget::kClassName, &GetAddressRoot());
    entry->SetProperty(kPersonId, person_id);
    RequireDone(index.Add(mail_address, entry));
  }
}
