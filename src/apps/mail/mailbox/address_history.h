#pragma once

#include <cstdint>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

// For each address that the user has had to do with, his last 100 mails with it: those from it that
// he has read, and those that he has sent to it. An entry tells "Mail", "CTime" and "MTime"; its
// "Elements" and an element's "Histories" are the two ends of one relation.

// The mails of one address, for pages. They set "Mail" (an address, with or without a name), "Sort"
// ("EventTime", as at the start, or "Subject"; anything else leaves the stored order) and "Reverse"
// (from the least up).
class HMailHistoryList : public HObject, public HCollection, public HIterator {
 public:
  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

  int32_t GetCount() override { return static_cast<int32_t>(ids_.size()); }
  bool IsEmpty() override { return ids_.empty(); }
  void RemoveAll() override { ids_.clear(); }
  bool ContainsOID(uint32_t id) override;
  bool Contains(HObject* element) override { return element && ContainsOID(element->GetOID()); }
  HObject* GetByOID(uint32_t id) override;
  // HMemoryException for an empty list.
  HObject* GetHead() override;
  HObject* GetTail() override;

  // Sorts the mails.
  HIterator* GetIterator() override;
  bool HasNext() override { return next_ < ids_.size(); }
  // kErrorObjectMissing after the last.
  HObject* Next() override;

 private:
  void SetAddress(const HString& text);

  std::vector<uint32_t> ids_;
  HString address_;
  HString sort_;
  int32_t reverse_ = 0;
  size_t next_ = 0;
};

namespace HMailLogic {

// Enters a read mail under its sender, a sent one under each recipient. False for other elements,
// and for a mail without such an address.
bool AddMailToHistory(HTarget& element);
// The same by id; a missing element is passed over.
void AddSentMailToHistory(uint32_t element_id);
// False for an empty address.
bool AddHistoryEntry(const HString& address, HTarget& element);

// Null for an empty address. Without `create` also for an unknown one, and for one whose mails are
// all gone, which is removed then.
HTarget* GetHistoryEntry(const HString& address, bool create);
// The entry of that id; null when there is none, or when it had no mails and is removed now.
// kErrorObjectMissing for another object.
HTarget* RemoveEmptyHistoryEntry(uint32_t entry_id);
// Removes every entry without mails.
void CleanHistories();

// The page's one list, set to that address.
HMailHistoryList& GetHistoryList(const HString& address);

}  // namespace HMailLogic
