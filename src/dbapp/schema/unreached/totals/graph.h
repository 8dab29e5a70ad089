#pragma once

#include <cstdint>
#include <vector>

#include "dbapp/schema/unreached/totals/aggregation.h"

struct GraphGroup {
  HValue field = {};
  HValue date_format = {};
  // For a check box list: each checked item is counted by itself.
  HValue separate_items = {};
};

struct GraphTotaling {
  uint32_t field = 0;
  HString type = {};  // a word of HDBTotalingType
};

// What a form says about a graph.
struct GraphSettings {
  HString name = {};
  HString type = {};
  HString stack_type = {};
  std::vector<GraphGroup> groups = {};
  std::vector<GraphTotaling> totalings = {};
  GraphGroup cross = {};  // of a pivot table
  HString sort_key = {};
  bool order = false;
};

// A chart of up to ten totalings by up to three groups. Indexes count from 0.
class HDBGraph : public dbapp::Aggregation {
 public:
  static constexpr char kClassName[] = "DBGraph";

  using Aggregation::Aggregation;
  const char* GetClassName() const override { return kClassName; }

  // kErrorBlankText without a name, kErrorBadValue for more than 100 characters.
  void SetName(const HString& name, NameCheck check);
  // The words are those of text/keywords.h. What is stored and is none of them reads as empty.
  HString GetType();
  // kErrorBlankText for an unknown type.
  void SetType(const HString& type);
  bool IsTable();
  bool IsPivot();
  HString GetStackType();
  // Kept only where such a graph can be stacked in that way.
  void SetStackType(const HString& graph_type, const HString& stack_type);

  int32_t GetGroupCount();
  HValue GetGroupFieldID(int32_t index);
  HValue GetDateFormat(int32_t index);
  HValue GetSeparateItems(int32_t index);
  // A fourth group is passed over.
  void AddGroupField(HTarget& root, const GraphGroup& group);
  void ClearGroups();

  int32_t GetTotalingCount();
  uint32_t GetTotalingFieldID(int32_t index);
  HString GetTotalingType(int32_t index);
  // An eleventh totaling is passed over.
  void AddTotaling(HTarget& root, const GraphTotaling& totaling);
  void ClearTotalings();

  HValue GetCrossFieldID();
  HValue GetCrossDateFormat();
  HValue GetCrossSeparateItems();
  // kErrorGraphCrossType for a field that makes no groups.
  void SetCrossField(HTarget& root, const HValue& field);
  void SetCrossDateFormat(const HValue& format);
  void SetCrossSeparateItems(const HValue& flag);

  // Pies and pivot tables keep only the first totaling. kErrorBlankText without any, and for a
  // pivot table without its cross field.
  void SetFrom(HTarget& root, const GraphSettings& settings, NameCheck check);
  // All but whether the items of the cross field are counted apart.
  void CopyTo(HTarget& root, HDBGraph& target, CopiedName name);

 private:
  void SetCross(HTarget& root, const GraphGroup& cross);
};

class HDBGraphs : public dbapp::PartList<HDBGraph> {
 public:
  static constexpr char kClassName[] = "DBGraphs";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  HDBGraph* FindGraph(uint32_t id) { return FindPart(id); }
  HDBGraph& AddGraph() { return AddNew(); }
};

// "Graphs" of the root.
HDBGraphs* GetGraphsOf(HTarget& root);
HDBGraphs* GetLibraryGraphs(uint32_t library);
HDBGraphs& GetOrCreateGraphsOf(HTarget& root);
HDBGraphs& GetOrCreateLibraryGraphs(uint32_t library);
