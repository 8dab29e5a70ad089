#pragma once

#include <cstdint>

#include "objectdb/model/container_list.h"

// A list of bounded length whose entries never leave the store: one that is removed waits in a
// second list until it is used again. The oldest entry is the head.
//
// Neither the bound, which is the property "Limit", nor that second list is stored with it. Whoever
// opens the list sets them. Steps that fail raise kErrorObjectMissing or kErrorCannotMakeObject.
class HRecycleList : public HContainerList {
 public:
  static constexpr char kClassName[] = "RecycleList";

  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
  void SetProperty(const char* name, const HValue& value) override;

  // Sends removed entries to the owner's "RemovedList", which is made when it is missing. False
  // when that child is no plain list.
  bool OpenRemovedList(HObject& owner);
  // With such a list, an id that is not here raises kErrorObjectMissing.
  bool RemoveByOID(uint32_t oid) override;

  // Removes the oldest entries until one more fits. False when there was nothing to do.
  virtual bool Trim();
  // The object to fill as the newest entry: the entry of that id, or else a removed one, or else a
  // new one of that class.
  virtual HPersist& Acquire(const char* class_name, uint32_t id);
  // Makes an entry of the source, or of this list when there is none, the newest entry.
  virtual void Reuse(HPersist& entry, HContainerList* source);

 protected:
  // Deletes nothing.
  bool OnRemoveItem(HPersist*) override { return true; }
  // Takes from an entry what must not come back when it is used again.
  virtual void ClearEntry(HPersist&) {}

  // 0 or less for no bound.
  int32_t limit_ = 0;

 private:
  HContainerList* GetRemovedList() const { return static_cast<HContainerList*>(removed_.Get()); }

  HObjectPointer removed_;
};
