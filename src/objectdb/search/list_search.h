#pragma once

#include <cstdint>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/object.h"
#include "objectdb/search/detailed_search.h"

// A stored list as pages show it: "Rows" objects at a time, from the object "HID" on (0: the first
// page, -1: the last one), with the heads of the pages before and after in "PID" and "NID" (0 where
// there is none). The list comes in as the child "Content".
//
// A search text with its "SearchItems", or a source of conditions ("SearchExpr"), leaves only what
// matches. "SearchNum" limits how many objects the searches may examine, and "Pos" counts them.
//
// A page is cut when somebody reads it, and stays until the rows, a head or the conditions are set
// again. It keeps ids, not objects: what has been removed since is passed over.
class HListSearch : public HObject, public HCollection, public HIterator, public HDetailedSearch {
 public:
  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;
  bool SetObject(const char* name, HObject* object) override;
  bool RemoveObject(const char* name) override;
  // "HitTest" answers 1 for an object that the search finds.
  HValue CallMethod(const char* name, const HArgs& args) override;

  // Searches this list from now on. False when there is one already; Reset forgets it.
  bool SetTargetList(HContainerList* list);
  HContainerList* GetTargetList() const { return static_cast<HContainerList*>(target_.Get()); }
  // Forgets the list, the page and what was searched for. The rows and the limit stay.
  void Reset();
  // Whether the page shows the object of that id.
  bool FindResult(uint32_t oid);

  // For searches that walk the list themselves: its places in its own direction, -1 for none. A
  // step answers the id of the object there and goes on to the next place or the one before. From
  // no place it throws HInvalidArgumentException.
  int32_t FirstPosition() const;
  int32_t LastPosition() const;
  uint32_t StepForward(int32_t& position) const { return Step(position, 1); }
  uint32_t StepBack(int32_t& position) const { return Step(position, -1); }
  // The object of that id; null when it cannot be loaded.
  virtual HObject* ResolveElement(uint32_t oid) const;

  // The page as it stands; these four do not cut it.
  int32_t GetCount() override { return static_cast<int32_t>(results_.size()); }
  bool IsEmpty() override { return results_.empty(); }
  HObject* GetHead() override {
    return results_.empty() ? nullptr : ResolveElement(results_.front());
  }
  HObject* GetTail() override {
    return results_.empty() ? nullptr : ResolveElement(results_.back());
  }

  void RemoveAll() override { Reset(); }
  bool ContainsOID(uint32_t oid) override { return FindResult(oid); }
  bool Contains(HObject* object) override;
  HObject* GetByOID(uint32_t oid) override {
    return FindResult(oid) ? ResolveElement(oid) : nullptr;
  }

  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

 protected:
  // Cuts the page unless it is there.
  void Run();
  // Cuts it out of what the search finds.
  virtual void Execute();

 private:
  static constexpr int32_t kLastPage = -1;

  uint32_t Step(int32_t& position, int32_t by) const;
  void DropPage();
  void CutPage(bool filtered);
  // Whether the object is in the list and, when filtered, matches. Frees what it loaded in vain.
  bool Shows(uint32_t oid, bool filtered, int32_t* examined = nullptr);
  // The head of the page before the one that begins at that place.
  int32_t FindPreviousHead(const std::vector<uint32_t>& oids, size_t place, bool filtered);
  bool IsLimitReached() const { return search_limit_ > 0 && examined_ >= search_limit_; }

  int32_t rows_ = 0;
  int32_t head_ = 0;
  int32_t previous_ = 0;
  int32_t next_ = 0;
  int32_t search_limit_ = 0;
  int32_t examined_ = 0;
  bool is_cut_ = false;
  // Whether a page has set "PID" for the next cut.
  bool is_previous_given_ = false;
  HObjectPointer target_;
  std::vector<uint32_t> results_;
  // The result that the walk answers next.
  size_t position_ = 0;
};
