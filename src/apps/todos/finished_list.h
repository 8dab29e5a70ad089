#pragma once

#include "apps/todos/filter.h"
#include "objectdb/trees/time_maps.h"

// The "RowSet" of the finished to-dos: pages of them as of any map, with what filter.h tells. The
// days are those on which a to-do was finished; one that does not tell its day passes. Without a
// search text the filter alone decides.
class HToDoHistoryCollection : public HBTreeCollection<HDateItem> {
 public:
  using HBTreeCollection::HBTreeCollection;
  void SetProperty(const char* name, const HValue& value) override;

 protected:
  bool IsFiltered() override { return filter_.IsSet() || HBTreeCollection::IsFiltered(); }
  bool Accepts(HObject* item) override;

 private:
  todos::Filter filter_;
};

// The finished to-dos by the day on which they were finished, the latest first.
class HToDoHistoryRelation : public HDateRelation {
 public:
  static constexpr char kClassName[] = "ToDoHistoryRelation";

  using HDateRelation::HDateRelation;
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override { return &rows_; }

 private:
  HToDoHistoryCollection rows_{*this};
};
