#include "apps/mail/mailbox/address_history.h"

#include <algorithm>

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "foundation/page_state.h"
#include "mailnet/mail_address.h"
#include "objectdb/stores/database.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/string_maps.h"
#include "server/stored.h"

using namespace mail;

namespace {

constexpr char kHistories[] = "Histories";
constexpr char kElements[] = "Elements";
constexpr char kAddress[] = "Mail";
constexpr int32_t kMostMails = 100;

HUniqueStringMap& GetHistories() {
  return dynamic_cast<HUniqueStringMap&>(*GetOrCreateObject(&HMailLogic::GetPersonalMail(),
                                                            kHistories, HInterfaceKind::kMap,
                                                            HUniqueStringMap::kClassName));
}

HCollection& GetLinks(HTarget& object, const char* name, const char* peer_name) {
  return *AsCollection(
      GetOrCreateRelation(&object, name, kManyToMany, peer_name, HRelationList::kClassName));
}

// Null when it had no mails, and is gone now.
HTarget* KeepUnlessEmpty(HTarget& entry) {
  HCollection* mails = AsCollection(entry.GetRelation(kElements));
  if (mails && !mails->IsEmpty()) return &entry;
  GetHistories().Remove(entry.GetProperty(kAddress), entry.GetOID());
  return nullptr;
}

void DropOldest(HCollection& mails, const HString& address) {
  HMailHistoryList oldest_first;
  oldest_first.SetProperty(kAddress, address);
  oldest_first.SetProperty("Reverse", 1);
  for (HIterator* walk = oldest_first.GetIterator();
       mails.GetCount() > kMostMails && walk->HasNext();) {
    mails.Remove(walk->Next());
  }
}

// The order of two mails, from the least up.
bool IsBefore(HObject& a, HObject& b, bool by_subject) {
  int order = by_subject ? a.GetProperty(kSubject).Compare(b.GetProperty(kSubject)) : 0;
  if (order == 0) order = a.GetProperty(kCTime).Compare(b.GetProperty(kCTime));
  return order != 0 ? order < 0 : a.GetOID() < b.GetOID();
}

}  // namespace

HView HMailHistoryList::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HValue HMailHistoryList::GetProperty(const char* name) {
  const Named<HValue> values[] = {{kAddress, address_}, {"Sort", sort_}, {"Reverse", reverse_}};
  const HValue* value = FindNamed(values, name);
  return value ? *value : HValue();
}

void HMailHistoryList::SetProperty(const char* name, const HValue& value) {
  using List = HMailHistoryList;
  static constexpr Named<void (*)(List&, const HValue&)> kSetters[] = {
      {kAddress, [](List& list, const HValue& text) { list.SetAddress(text.GetString()); }},
      {"Sort", [](List& list, const HValue& key) { list.sort_ = key.GetString(); }},
      {"Reverse", [](List& list, const HValue& flag) { list.reverse_ = flag.GetLong(); }},
  };
  if (const auto* set = FindNamed(kSetters, name)) (*set)(*this, value);
}

void HMailHistoryList::SetAddress(const HString& text) {
  HString name;
  address_ = HString();
  ParseMailAddress(text, name, address_);
  ids_.clear();
  HTarget* entry = HMailLogic::GetHistoryEntry(address_, false);
  if (!entry) return;
  for (HListWalk mails(AsCollection(entry->GetRelation(kElements)));
       HObject* mail = mails.Next();) {
    ids_.push_back(mail->GetOID());
  }
}

bool HMailHistoryList::ContainsOID(uint32_t id) { return std::ranges::count(ids_, id) > 0; }

HObject* HMailHistoryList::GetByOID(uint32_t id) {
  return ContainsOID(id) ? HMailLogic::GetElement(id) : nullptr;
}

HObject* HMailHistoryList::GetHead() {
  if (ids_.empty()) throw HMemoryException();
  return HMailLogic::GetElement(ids_.front());
}

HObject* HMailHistoryList::GetTail() {
  if (ids_.empty()) throw HMemoryException();
  return HMailLogic::GetElement(ids_.back());
}

HIterator* HMailHistoryList::GetIterator() {
  next_ = 0;
  const bool by_subject = IsSameName(sort_, kSubject);
  if (!by_subject && !sort_.IsEmpty() && !IsSameName(sort_, "EventTime")) return this;
  std::vector<HObject*> mails;
  for (const uint32_t id : ids_) {
    if (HObject* mail = HMailLogic::GetElement(id)) mails.push_back(mail);
  }
  std::ranges::sort(mails, [=](HObject* a, HObject* b) { return IsBefore(*a, *b, by_subject); });
  if (reverse_ == 0) std::ranges::reverse(mails);
  ids_.resize(mails.size());
  std::ranges::transform(mails, ids_.begin(), &HObject::GetOID);
  return this;
}

HObject* HMailHistoryList::Next() {
  if (!HasNext()) throw HServerException(kErrorObjectMissing);
  return HMailLogic::GetElement(ids_[next_++]);
}

namespace HMailLogic {

bool AddMailToHistory(HTarget& element) {
  HStringList addresses;
  const auto take = [&](const char* key) {
    SplitMailAddressList(GetText(element, key), addresses, false, true);
  };
  if (IsMailElement(element) && HasFlag(element, kRead)) take(kFrom);
  if (IsSentMailElement(element)) {
    for (const char* key : {kTo, kCc, kBcc}) take(key);
  }
  for (const HString& address : addresses) AddHistoryEntry(address, element);
  return !addresses.IsEmpty();
}

void AddSentMailToHistory(uint32_t element_id) {
  if (HTarget* element = GetElement(element_id)) AddMailToHistory(*element);
}

bool AddHistoryEntry(const HString& address, HTarget& element) {
  HTarget* entry = GetHistoryEntry(address, true);
  if (!entry) return false;
  HCollection& mails = GetLinks(*entry, kElements, kHistories);
  GetLinks(element, kHistories, kElements);
  if (!mails.Contains(&element)) mails.Add(&element);
  entry->SetProperty(kMTime, notify::GetNow());
  if (mails.GetCount() > kMostMails) DropOldest(mails, address);
  return true;
}

HTarget* GetHistoryEntry(const HString& address, bool create) {
  if (address.IsEmpty()) return nullptr;
  HUniqueStringMap& histories = GetHistories();
  HTarget* entry = AsTarget(histories.Seek(address));
  if (entry) return create ? entry : KeepUnlessEmpty(*entry);
  if (!create) return nullptr;
  entry = histories.GetDatabase()->NewObject<HTarget>();
  entry->SetPropertyString(kAddress, address);
  entry->SetProperty(kCTime, notify::GetNow());
  entry->SetProperty(kMTime, notify::GetNow());
  if (!histories.Add(address, entry)) throw HServerException(kErrorCannotMakeObject);
  return entry;
}

HTarget* RemoveEmptyHistoryEntry(uint32_t entry_id) {
  HUniqueStringMap& histories = GetHistories();
  HPersist* entry = histories.GetDatabase()->GetObject(entry_id);
  if (!entry) return nullptr;
  if (!histories.Contains(entry->GetProperty(kAddress), entry_id)) {
    throw HServerException(kErrorObjectMissing);
  }
  return KeepUnlessEmpty(*AsTarget(entry));
}

void CleanHistories() {
  HMapWalk entries(&GetHistories(), HWalkOrder::kOldestFirst);
  while (HObject* entry = entries.Next()) KeepUnlessEmpty(*AsTarget(entry));
}

HMailHistoryList& GetHistoryList(const HString& address) {
  HMailHistoryList& list = GetPageState<HMailHistoryList>();
  list.SetProperty(kAddress, address);
  return list;
}

}  // namespace HMailLogic
