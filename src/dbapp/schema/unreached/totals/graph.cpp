/*
 * Stores and checks the definition of a graph: its type, groups, totalings, cross field and
 * sorting. SetFrom fills it from a form and CopyTo from another graph, both through the single
 * setters, so that the same checks apply. Totalings are kept in two lists that run side by side,
 * and the settings of groups in properties numbered by position. The type has to be stored before
 * the cross field is handled, since it decides whether one is kept.
 */
#include "dbapp/schema/unreached/totals/graph.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/library.h"
#include "dbapp/core/text/keywords.h"
#include "server/input.h"

using namespace dbapp;

namespace {

constexpr char kGraphs[] = "Graphs";
constexpr char kStackType[] = "StackType";
constexpr char kGroups[] = "GroupFIDs";
constexpr char kSeparateItems[] = "IsSeparateItems";
constexpr char kTotalingTypes[] = "TotalingTypes";
constexpr char kTotalingFields[] = "TotalingFIDs";
constexpr char kCrossField[] = "CFID";
constexpr char kCrossDateFormat[] = "DateFormatCFID";
constexpr char kCrossSeparateItems[] = "IsSeparateItemsCFID";

constexpr size_t kLongestName = 100;  // in units of UTF-16
constexpr int32_t kMostTotalings = 10;

}  // namespace

void HDBGraph::SetName(const HString& name, NameCheck check) {
  if (name.IsEmpty()) throw HServerException(kErrorBlankText);
  // Counted in units of UTF-16, so a character outside the basic plane takes two: 50 of them fill
  // the limit.
  if (name.ToUnicodeString().size() > kLongestName) throw HServerException(kErrorBadValue);
  if (check == NameCheck::kUtf8) CheckUtf8Text(name);
  SetPropertyString(kPartName, name);
}

HString HDBGraph::GetType() { return IsGraphType(ReadText(kType)) ? ReadText(kType) : HString(); }

void HDBGraph::SetType(const HString& type) {
  if (!IsGraphType(type)) throw HServerException(kErrorBlankText);
  SetPropertyString(kType, type);
}

bool HDBGraph::IsTable() { return IsTableGraphType(GetType()); }

bool HDBGraph::IsPivot() { return IsPivotGraphType(GetType()); }

HString HDBGraph::GetStackType() {
  return IsStackType(ReadText(kStackType)) ? ReadText(kStackType) : HString();
}

// The graph type is passed in and not read from the graph. A pair that does not fit removes what
// was stored, so no stacking is left over from an earlier type.
void HDBGraph::SetStackType(const HString& graph_type, const HString& stack_type) {
  if (IsStackableGraphType(graph_type) && IsStackType(stack_type)) {
    SetPropertyString(kStackType, stack_type);
  } else {
    RemoveProperty(kStackType);
  }
}

int32_t HDBGraph::GetGroupCount() { return CountListed(kGroups); }

HValue HDBGraph::GetGroupFieldID(int32_t index) { return GetListed(kGroups, index); }

HValue HDBGraph::GetDateFormat(int32_t index) {
  // Indexes count from 0 but the stored settings from 1: index 0 reads "DateFormat1".
  return Read(MakeGroupKey(kDateFormat, index + 1).GetText());
}

HValue HDBGraph::GetSeparateItems(int32_t index) {
  return Read(MakeGroupKey(kSeparateItems, index + 1).GetText());
}

void HDBGraph::AddGroupField(HTarget& root, const GraphGroup& group) {
  CheckGraphGroupField(root, group.field);
  const int32_t position = AppendGroup(kGroups, group.field, group.date_format);
  // Position 0 means that the list was full and nothing was added, so there is no group to give
  // the setting to. For groups that are no check box list the setting is not written, whatever the
  // caller passed.
  if (position != 0 && IsCheckBoxListGroup(root, group.field)) {
    SetProperty(MakeGroupKey(kSeparateItems, position).GetText(), group.separate_items);
  }
}

void HDBGraph::ClearGroups() { RemoveGroups(kGroups, kSeparateItems); }

int32_t HDBGraph::GetTotalingCount() { return CountListed(kTotalingTypes); }

uint32_t HDBGraph::GetTotalingFieldID(int32_t index) {
  return GetListed(kTotalingFields, index).GetDWord();
}

HString HDBGraph::GetTotalingType(int32_t index) {
  return GetListed(kTotalingTypes, index).GetString();
}

void HDBGraph::AddTotaling(HTarget& root, const GraphTotaling& totaling) {
  const bool counts = IsCounting(totaling.type);
  // The field is checked before the limit, so an unfit field throws even when the totaling would
  // have been passed over. A count skips the check, as its field is not used.
  if (!counts) CheckGraphTotalingField(root, totaling.field);
  if (GetTotalingCount() >= kMostTotalings) return;
  GetValueList(kTotalingTypes).Add(totaling.type);
  // Both lists grow by one each time, so that one index finds the type and the field of the same
  // totaling. A count stores 0 to hold its place: a count followed by a sum of field 7 gives the
  // fields 0 and 7.
  GetValueList(kTotalingFields).Add(counts ? 0 : totaling.field);
}

void HDBGraph::ClearTotalings() {
  GetValueList(kTotalingTypes).RemoveAll();
  GetValueList(kTotalingFields).RemoveAll();
}

HValue HDBGraph::GetCrossFieldID() { return Read(kCrossField); }

HValue HDBGraph::GetCrossDateFormat() { return Read(kCrossDateFormat); }

HValue HDBGraph::GetCrossSeparateItems() { return Read(kCrossSeparateItems); }

void HDBGraph::SetCrossField(HTarget& root, const HValue& field) {
  try {
    CheckGraphGroupField(root, field);
  } catch (const HQXException& error) {
    // The shared check reports an unfit type as a fault of a group; here it is turned into the
    // code for the cross field. Other codes go on unchanged.
    if (error.GetCode() != kErrorGraphGroupType) throw;
    throw HQXException(kErrorGraphCrossType);
  }
  PutProperty(kCrossField, field);
}

void HDBGraph::SetCrossDateFormat(const HValue& format) { PutProperty(kCrossDateFormat, format); }

void HDBGraph::SetCrossSeparateItems(const HValue& flag) { PutProperty(kCrossSeparateItems, flag); }

void HDBGraph::SetFrom(HTarget& root, const GraphSettings& settings, NameCheck check) {
  SetName(settings.name, check);
  SetType(settings.type);
  SetStackType(settings.type, settings.stack_type);
  ClearGroups();
  for (const GraphGroup& group : settings.groups) AddGroupField(root, group);

  // At least one totaling is required, and this is tested before the old ones are cleared. The
  // name, type and groups have been written by then.
  if (settings.totalings.empty()) throw HServerException(kErrorBlankText);
  ClearTotalings();
  for (const GraphTotaling& totaling : settings.totalings) {
    AddTotaling(root, totaling);
    // The loop ends after the first totaling unless the graph type has axes; later ones are
    // neither checked nor stored.
    if (!IsAxisGraphType(settings.type)) break;
  }
  SetCross(root, settings.cross);
  SetSortOrder(settings.sort_key, settings.order);
}

void HDBGraph::SetCross(HTarget& root, const GraphGroup& cross) {
  // Reads the type that SetFrom has just stored. For other types the three cross settings are
  // overwritten with empty text, so that those of a former pivot table do not stay.
  if (!IsPivot()) {
    for (const char* key : {kCrossField, kCrossDateFormat, kCrossSeparateItems}) {
      SetPropertyText(key, "");
    }
    return;
  }
  if (cross.field.IsEmpty()) throw HServerException(kErrorBlankText);
  SetCrossField(root, cross.field);
  SetCrossDateFormat(cross.date_format);
  // The flag says whether the form sent any value at all, so a text "0" counts as yes.
  // AddGroupField, in contrast, stores the value as it came.
  if (IsCheckBoxListGroup(root, cross.field))
    SetCrossSeparateItems(!cross.separate_items.IsEmpty());
}

void HDBGraph::CopyTo(HTarget& root, HDBGraph& target, CopiedName name) {
  // Copying a graph onto itself must stop here: clearing the target's groups and totalings would
  // empty the lists that the loops then read.
  if (&target == this) return;
  if (name == CopiedName::kCopy) target.SetName(GetName(), NameCheck::kUtf8);
  target.SetType(GetType());
  target.SetStackType(GetType(), GetStackType());
  target.ClearGroups();
  for (int32_t i = 0; i < GetGroupCount(); ++i) {
    // Each group is checked again against the given root, so a field that no longer makes groups
    // there stops the copy with an exception.
    target.AddGroupField(root, {GetGroupFieldID(i), GetDateFormat(i), GetSeparateItems(i)});
  }
  target.ClearTotalings();
  for (int32_t i = 0; i < GetTotalingCount(); ++i) {
    target.AddTotaling(root, {GetTotalingFieldID(i), GetTotalingType(i)});
  }
  target.SetCrossField(root, GetCrossFieldID());
  target.SetCrossDateFormat(GetCrossDateFormat());
  target.SetSortOrder(GetSortKey(), GetOrder());
}

HDBGraphs* GetGraphsOf(HTarget& root) { return FindChild<HDBGraphs>(root, kGraphs); }

HDBGraphs* GetLibraryGraphs(uint32_t library) {
  return GetGraphsOf(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBGraphs& GetOrCreateGraphsOf(HTarget& root) { return GetOrCreateChild<HDBGraphs>(root, kGraphs); }

HDBGraphs& GetOrCreateLibraryGraphs(uint32_t library) {
  return GetOrCreateGraphsOf(GetLibraryRoot(library));
}
