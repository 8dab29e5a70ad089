#pragma once

#include <cstdint>
#include <vector>

#include "dbapp/schema/unreached/totals/aggregation.h"

struct TotalingGroup {
  HValue field = {};
  bool has_graph = false;
  HValue date_format = {};
};

// What a form says about a totaling.
struct TotalingSettings {
  HString name = {};
  HString type = {};  // a word of HDBTotalingType
  uint32_t field = 0;
  // Empty ones are passed over.
  std::vector<TotalingGroup> groups = {};
  HString sort_key = {};
  bool order = false;
  bool is_cross_table = false;
  HValue horizontal_field = {};
  HValue horizontal_date_format = {};
};

// The total, average, maximum, minimum or count of one field, by up to three groups and perhaps by
// one more across. Positions count from 1; there is only position 1 across.
class HDBTotaling : public dbapp::Aggregation {
 public:
  static constexpr char kClassName[] = "DBTotaling";

  using Aggregation::Aggregation;
  const char* GetClassName() const override { return kClassName; }

  void SetName(const HString& name, NameCheck check);
  HString GetType() { return ReadText(kType); }
  void SetType(const HString& type) { SetPropertyString(kType, type); }
  // 0 for a count.
  uint32_t GetFieldID();
  void SetTotalingField(HTarget& root, uint32_t field, const HString& type);

  HValue GetGroupFieldID(int32_t position);
  HValue GetDateFormat(int32_t position);
  bool HasGraph(int32_t position);
  // A fourth group, and a second one across, are passed over. The field that is totaled makes no
  // group: kErrorGroupIsTotaledField.
  void AddGroupField(HTarget& root, const TotalingGroup& group);
  void ClearGroups();

  bool IsCrossTable();
  void SetCrossTable(bool on);
  HValue GetHorizontalFieldID(int32_t position);
  HValue GetHorizontalDateFormat(int32_t position);
  void SetHorizontalField(HTarget& root, const HValue& field, const HValue& date_format);
  void ClearHorizontal();

  void SetFrom(HTarget& root, const TotalingSettings& settings, NameCheck check);
  // Every group keeps its position, an empty one too.
  void CopyTo(HTarget& root, HDBTotaling& target, CopiedName name);

 private:
  void CheckGroup(HTarget& root, const HValue& field);
  // All but the name, with the groups as they are given.
  void Define(HTarget& root, const TotalingSettings& settings);
};

class HDBTotalings : public dbapp::PartList<HDBTotaling> {
 public:
  static constexpr char kClassName[] = "DBTotalings";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  HDBTotaling* FindTotaling(uint32_t id) { return FindPart(id); }
  HDBTotaling& AddTotaling() { return AddNew(); }
};

// "Totalings" of the root.
HDBTotalings* GetTotalingsOf(HTarget& root);
HDBTotalings* GetLibraryTotalings(uint32_t library);
HDBTotalings& GetOrCreateTotalingsOf(HTarget& root);
HDBTotalings& GetOrCreateLibraryTotalings(uint32_t library);
