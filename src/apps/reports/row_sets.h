#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/search_condition.h"
#include "objectdb/model/relation.h"
#include "objectdb/search/search.h"
#include "objectdb/trees/time_maps.h"

// The two relations in which reports are filed, and their children "RowSet", through which pages
// list and search them. Neither shows a report that the login user may not read. Among the
// "SearchItems", "Company", "Member" and "Comment" stand for all that a report has of them.

namespace reports {

// The keys of a search and of its conditions; see searches.h.
inline constexpr char kAnySuffices[] = "OR";
inline constexpr char kConditions[] = "Conditions";
inline constexpr char kConditionField[] = "IID";
inline constexpr char kConditionOperator[] = "Expr";
inline constexpr char kConditionOperand[] = "Text";

}  // namespace reports

// "Rows" reports of a list, from the id "Head" on: the first page for an unknown one, the last page
// for -1. "Prev" and "Next" are the heads of the pages around, and empty where there is none.
//
// A "SearchText" leaves what has its words in the "SearchItems". A "SearchExpr" leaves what
// contains that object's values in one of them, or with "SearchAND" in all.
class HReportCollection : public HObject, public HCollection, public HIterator, public HSearch {
 public:
  explicit HReportCollection(HContainerList& list) : list_(list) {}

  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;
  bool SetObject(const char* name, HObject* object) override;
  bool RemoveObject(const char* name) override { return SetObject(name, nullptr); }

  // The page as it stands; these four do not fill it.
  int32_t GetCount() override { return static_cast<int32_t>(page_.size()); }
  bool IsEmpty() override { return page_.empty(); }
  HObject* GetHead() override { return page_.empty() ? nullptr : Load(page_.front()); }
  HObject* GetTail() override { return page_.empty() ? nullptr : Load(page_.back()); }

  bool ContainsOID(uint32_t oid) override;
  bool Contains(HObject* object) override;
  HObject* GetByOID(uint32_t oid) override { return ContainsOID(oid) ? Load(oid) : nullptr; }
  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

  bool Match(HObject* report) override;

 protected:
  bool MatchProperty(HObject* report, const HString& name, const HString& word) override;

 private:
  bool IsSearching() const { return !text_.IsEmpty() || expression_.Get(); }
  HObject* Load(uint32_t oid) const;
  // Frees a report that it has loaded in vain.
  bool Shows(uint32_t oid);
  // The place of the earliest of `count` shown reports before that place; itself without any.
  size_t StepBack(const std::vector<uint32_t>& oids, size_t place, size_t count);
  void Fill();
  bool MatchExpression(HObject& report, HObject& expression);

  HContainerList& list_;
  int32_t rows_ = 0;
  HValue head_;
  HValue previous_;
  HValue next_;
  std::vector<uint32_t> page_;
  // The page is empty, and not only yet to be filled.
  bool has_found_none_ = false;
  // The report that the walk answers next.
  size_t position_ = 0;
  HObjectPointer expression_;
  bool match_all_ = false;
};

class HReportRelationList : public HRelationList {
 public:
  static constexpr char kClassName[] = "ReportRelationList";

  using HRelationList::HRelationList;
  const char* GetClassName() const override { return kClassName; }
  HObject* GetObject(const char* name) override;
  // Refused also while somebody holds its collection.
  bool CanUnload() override { return rows_.GetRefCount() == 0 && HRelationList::CanUnload(); }

 private:
  HReportCollection rows_{*this};
};

// Reports by day, as HBTreeCollection tells. Its "SearchExpr" is a search with conditions, and
// replaces the one before. A report is not found by its companies when one of them is closed to the
// login user.
class HReportDateCollection : public HBTreeCollection<HDateItem> {
 public:
  using HBTreeCollection::HBTreeCollection;

  bool SetObject(const char* name, HObject* search) override;
  bool Match(HObject* report) override;

 protected:
  bool IsFiltered() override { return true; }
  bool Accepts(HObject* report) override;
  bool MayBeHead(HObject* report) override;
  bool MatchProperty(HObject* report, const HString& name, const HString& word) override;

 private:
  std::vector<HSearchCondition> conditions_;
};

// Frees the reports that its pages refuse: a reader may be let into few of many.
class HReportDateRelation : public HDateRelation {
 public:
  static constexpr char kClassName[] = "ReportDateRelation";

  using HDateRelation::HDateRelation;
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override {
    SetCanDeactivate(true);
    return &rows_;
  }

 private:
  HReportDateCollection rows_{*this};
};
