#pragma once

#include <cstdint>
#include <vector>

#include "objectdb/model/relation.h"
#include "objectdb/model/value_list.h"
#include "objectdb/trees/number_maps.h"

// The main store's list of projects. "ChangeOrderAll"(name) moves every element whose id the
// request sends under that name to the head, so that the one named last comes first.
class HProjectList : public HContainerList {
 public:
  static constexpr char kClassName[] = "ProjectList";

  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
  HValue CallMethod(const char* name, const HArgs& arguments) override;
};

// The projects of one user, in his own order.
class HProjectRelationList : public HRelatedList<HProjectList> {
 public:
  static constexpr char kClassName[] = "ProjectRelationList";

  using HRelatedList::HRelatedList;
  const char* GetClassName() const override { return kClassName; }
};

class HProjectThemeSet : public HTreeSet {
 public:
  static constexpr char kClassName[] = "ProjectThemeSet";

  using HTreeSet::HTreeSet;
  const char* GetClassName() const override { return kClassName; }
};

class HProjectTaskSet : public HTreeSet {
 public:
  static constexpr char kClassName[] = "ProjectTaskSet";

  using HTreeSet::HTreeSet;
  const char* GetClassName() const override { return kClassName; }
};

class HProjectDocSet : public HTreeSet {
 public:
  static constexpr char kClassName[] = "ProjectDocSet";

  using HTreeSet::HTreeSet;
  const char* GetClassName() const override { return kClassName; }
};

// The tasks of one member. Add puts a task in its place by its first day, then by its last one.
class HProjectTaskRelation : public HRelationList {
 public:
  static constexpr char kClassName[] = "ProjectTaskRelation";

  using HRelationList::HRelationList;
  const char* GetClassName() const override { return kClassName; }
  bool Add(HObject* task) override;
};

// Values that Add keeps in descending order.
class HProjectValues : public HValues {
 public:
  static constexpr char kClassName[] = "ProjectValues";

  using HValues::HValues;
  const char* GetClassName() const override { return kClassName; }
  bool Add(const HValue& value) override;
};

// Objects of one store, for a page to walk. It keeps their ids, and is not stored.
class HProjectNotifiedCollection : public HObject, public HCollection, public HIterator {
 public:
  HView GetInterface(HInterfaceKind kind) override;

  int32_t GetCount() override { return static_cast<int32_t>(ids_.size()); }
  bool IsEmpty() override { return ids_.empty(); }
  // False for an object that is not stored.
  bool Add(HObject* object) override;
  bool ContainsOID(uint32_t oid) override;
  void RemoveAll() override { ids_.clear(); }

  // What has been removed since it was added is passed over.
  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

 private:
  HDatabase* store_ = nullptr;
  std::vector<uint32_t> ids_;
  size_t position_ = 0;
};
