#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "dbapp/core/created_objects.h"
#include "dbapp/core/records/record_order.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

// A record that was found.
struct HDBSearchResult {
  HValue sort_value;
  uint32_t number = 0;
  uint32_t oid = 0;
};

// Records that an index has found, sorted once and then paged like every other list: pages set
// "Rows" (0 for all), "Head" (a sort value) and "HID", and read "HitCount", and "Prev" and "Next"
// (record numbers) with "PID" and "NID". Equal values go by object id.
//
// As a collection it counts all records, not those of the page, and takes a record's number where
// others take an object id.
class HDBSearchResultCollection : public HObject,
                                  public HCollection,
                                  public HIterator,
                                  public HDBObjectCreator {
 public:
  HDBSearchResultCollection(HTarget& root, RecordOrder order);
  // An empty one that lives until the page ends.
  static HDBSearchResultCollection& Create(HTarget& root, const RecordOrder& order);

  // Sorts these records and puts them behind those that it has.
  void AddRecords(HIterator& records);

  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

  int32_t GetCount() override { return static_cast<int32_t>(entries_.size()); }
  bool IsEmpty() override { return entries_.empty(); }
  bool Contains(HObject* record) override { return Find(record) != entries_.end(); }
  bool ContainsOID(uint32_t number) override { return Contains(FindRecord(number)); }
  HObject* GetByOID(uint32_t number) override;
  HObject* GetHead() override { return IsEmpty() ? nullptr : FindRecord(entries_.front().number); }
  HObject* GetTail() override { return IsEmpty() ? nullptr : FindRecord(entries_.back().number); }
  bool Remove(HObject* record) override;
  bool RemoveByOID(uint32_t number) override { return Remove(FindRecord(number)); }
  bool RemoveHead() override;
  bool RemoveTail() override;
  void RemoveAll() override { Erase(entries_.begin(), entries_.end()); }

  HIterator* GetIterator() override;
  bool HasNext() override { return page_ && position_ < page_->end; }
  // kErrorObjectMissing past the end of the page, and for a record that is gone.
  HObject* Next() override;

 private:
  using Entries = std::vector<HDBSearchResult>;
  // Places in the entries.
  struct Page {
    size_t begin = 0;
    size_t end = 0;
    std::optional<size_t> previous = {};
    std::optional<size_t> next = {};
  };

  bool IsBefore(const HDBSearchResult& a, const HDBSearchResult& b) const;
  size_t FindHead() const;
  const Page& GetPage();
  HObject* FindRecord(uint32_t number) const;
  Entries::iterator Find(HObject* record);
  void Erase(Entries::iterator first, Entries::iterator last);

  HObjectPointer root_;
  RecordOrder order_;
  Entries entries_;

  int32_t rows_ = 0;
  HValue head_;
  HValue head_id_;
  std::optional<Page> page_;
  size_t position_ = 0;
};

// Texts in the order of their bytes, found by halving.
class HDBStringBinarySearchTree {
 public:
  enum class Repeats { kKeep, kRefuse };
  explicit HDBStringBinarySearchTree(Repeats repeats) : repeats_(repeats) {}

  // False when it is refused.
  bool Insert(const HString& text);
  bool Contains(const HString& text) const;
  int32_t GetCount() const { return static_cast<int32_t>(texts_.size()); }
  // Null outside the list.
  const HString* GetAt(int32_t index) const;

 private:
  Repeats repeats_;
  std::vector<HString> texts_;
};
