// Searches that are stored with a library, so that users can run them again or be limited to them.
// Making conditions of them, and storing a draft as one, is the business of dbapp/search.
#pragma once

#include <cstdint>
#include <vector>

#include "dbapp/core/design_part.h"

// Up to three groups of conditions, numbered from 1, all of which must hold. Within a group all
// conditions must, or with its OR flag one. A condition is a plain object with the keys below.
class HDBQuery : public dbapp::DesignPart {
 public:
  static constexpr char kClassName[] = "DBQuery";
  static constexpr int32_t kGroupCount = 3;

  static constexpr char kField[] = "FID";  // a field's id, or a word of HDBRecordInfo
  static constexpr char kText[] = "Text";
  static constexpr char kOperator[] = "Expr";
  static constexpr char kLogin[] = "Login";  // the visitor takes the place of the text
  static constexpr char kDaySpanValue[] = "DaySpanValue";
  static constexpr char kDaySpanUnit[] = "DaySpanExpr";
  static constexpr char kDayValue[] = "DayValue";

  using DesignPart::DesignPart;
  const char* GetClassName() const override { return kClassName; }
  // Pages also read "Deny" and "CheckAlive".
  HValue GetProperty(const char* name) override;

  // Unless its list grants the user all four rights and he may read every field that it looks at.
  // User 0 is the visitor.
  bool IsDenied(uint32_t user = 0);
  // Whether all those fields still exist.
  bool IsAlive();

  // The keys of a group; null for a number that is none.
  static const char* GetConditionsKey(int32_t group);
  static const char* GetOrKey(int32_t group);
  static const char* GetFuzzyKey(int32_t group);

  HContainerList* GetConditionList(int32_t group);
  // These two raise kErrorObjectMissing for a number that is no group.
  HContainerList& GetOrCreateConditionList(int32_t group);
  HTarget& AddCondition(int32_t group);
  // These pass over such a number.
  void SetOrFlag(int32_t group, uint32_t flag);
  void SetFuzzyFlag(int32_t group, uint32_t flag);
  void RemoveGroup(int32_t group);

 private:
  std::vector<uint32_t> ListFieldIds();
};

class HDBQueries : public dbapp::PartList<HDBQuery> {
 public:
  static constexpr char kClassName[] = "DBQueries";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  HDBQuery* FindQuery(uint32_t id) { return FindPart(id); }
};

// "Queries" of the root.
HDBQueries* GetLibraryQueriesOf(HTarget& root);
HDBQueries* GetLibraryQueries(uint32_t library);
HDBQueries& GetOrCreateLibraryQueriesOf(HTarget& root);
HDBQueries& GetOrCreateLibraryQueries(uint32_t library);

// Whether the query exists and is not denied to the visitor.
bool IsUsableQuery(uint32_t library, uint32_t query, OnMissingPart on_missing);

// Flags and access list are replaced; the conditions come behind those that the target has. It
// loses a second or third group that the source lacks.
void CopyQueryConditions(HDBQuery& source, HDBQuery& target);

namespace dbapp {

// A part that holds only for the records which its own child "Query" finds.
class FilteredPart : public DesignPart {
 public:
  using DesignPart::DesignPart;

  HDBQuery* GetQuery();
  // A new query takes the place of the present one.
  void SetQuery(HDBQuery& query);
  HDBQuery& CreateQuery();
  void RemoveQuery();

 protected:
  // If there is one.
  void CopyQueryTo(FilteredPart& other);
};

}  // namespace dbapp
