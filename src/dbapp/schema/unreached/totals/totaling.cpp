/*
 * Stores and checks the definition of a totaling: what is worked out, on which field, and by which
 * groups down and across. SetFrom and CopyTo both gather the settings into one structure and hand
 * it to Define, which replaces all but the name. Define keeps to a fixed order, because the check
 * of a group compares it with the type and field already stored. Blank groups are dropped on the
 * way from a form but kept in a copy.
 */
#include "dbapp/schema/unreached/totals/totaling.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/library.h"
#include "server/input.h"

using namespace dbapp;

namespace {

constexpr char kTotalings[] = "Totalings";
constexpr char kField[] = "FID";
constexpr char kGroups[] = "SubFIDs";
constexpr char kGraph[] = "Graph";
constexpr char kCrossTable[] = "CrossTable";
constexpr char kHorizontalGroups[] = "HSubFIDs";
constexpr char kHorizontalDateFormat[] = "DateFormatH1";

}  // namespace

void HDBTotaling::SetName(const HString& name, NameCheck check) {
  if (check == NameCheck::kUtf8) CheckUtf8Text(name);
  SetPropertyString(kPartName, name);
}

uint32_t HDBTotaling::GetFieldID() { return ReadId(kField); }

void HDBTotaling::SetTotalingField(HTarget& root, uint32_t field, const HString& type) {
  // A count drops the field of an earlier definition, so that GetFieldID gives 0 and no group is
  // refused on its account.
  if (IsCounting(type)) return RemoveProperty(kField);
  CheckTotalingField(root, field);
  SetPropertyDWord(kField, field);
}

// Positions count from 1 and the list from 0, so position 1 is index 0. A position past the end
// gives an empty value.
HValue HDBTotaling::GetGroupFieldID(int32_t position) { return GetListed(kGroups, position - 1); }

HValue HDBTotaling::GetDateFormat(int32_t position) {
  return Read(MakeGroupKey(kDateFormat, position).GetText());
}

bool HDBTotaling::HasGraph(int32_t position) {
  return ReadFlag(MakeGroupKey(kGraph, position).GetText());
}

void HDBTotaling::AddGroupField(HTarget& root, const TotalingGroup& group) {
  CheckGroup(root, group.field);
  // Position 0, for a full list, reads as false, and then no flag is written.
  if (const int32_t position = AppendGroup(kGroups, group.field, group.date_format)) {
    WriteFlag(MakeGroupKey(kGraph, position).GetText(), group.has_graph);
  }
}

void HDBTotaling::ClearGroups() { RemoveGroups(kGroups, kGraph); }

bool HDBTotaling::IsCrossTable() { return ReadFlag(kCrossTable); }

void HDBTotaling::SetCrossTable(bool on) { WriteFlag(kCrossTable, on); }

HValue HDBTotaling::GetHorizontalFieldID(int32_t position) {
  return GetListed(kHorizontalGroups, position - 1);
}

HValue HDBTotaling::GetHorizontalDateFormat(int32_t position) {
  return position == 1 ? Read(kHorizontalDateFormat) : HValue();
}

void HDBTotaling::SetHorizontalField(HTarget& root, const HValue& field,
                                     const HValue& date_format) {
  // The check comes first, so an unfit field throws even when a field across is already there. To
  // replace that field, call ClearHorizontal before.
  CheckGroup(root, field);
  HValues& groups = GetValueList(kHorizontalGroups);
  if (!groups.IsEmpty()) return;
  groups.Add(field);
  SetProperty(kHorizontalDateFormat, date_format);
}

void HDBTotaling::ClearHorizontal() {
  GetValueList(kHorizontalGroups).RemoveAll();
  RemoveProperty(kHorizontalDateFormat);
}

void HDBTotaling::SetFrom(HTarget& root, const TotalingSettings& settings, NameCheck check) {
  SetName(settings.name, check);
  TotalingSettings closed_up = settings;
  // Closes the gaps that blank choices leave: field 5, a blank and field 8 become positions 1 and
  // 2. Each date format and graph flag moves along with its field.
  std::erase_if(closed_up.groups, [](const TotalingGroup& group) { return group.field.IsEmpty(); });
  Define(root, closed_up);
}

// All settings are read before the target is changed, so a totaling may even be copied onto
// itself.
void HDBTotaling::CopyTo(HTarget& root, HDBTotaling& target, CopiedName name) {
  if (name == CopiedName::kCopy) target.SetName(GetName(), NameCheck::kUtf8);
  TotalingSettings settings{.type = GetType(),
                            .field = GetFieldID(),
                            .sort_key = GetSortKey(),
                            .order = GetOrder(),
                            .is_cross_table = IsCrossTable(),
                            .horizontal_field = GetHorizontalFieldID(1),
                            .horizontal_date_format = GetHorizontalDateFormat(1)};
  // Takes three positions however many groups there are, with empty ones for the rest. A source
  // with one group gives the target a list of three, which is full: AddGroupField adds nothing to
  // it until ClearGroups is called.
  for (int32_t position = 1; position <= kMostGroups; ++position) {
    settings.groups.push_back(
        {GetGroupFieldID(position), HasGraph(position), GetDateFormat(position)});
  }
  target.Define(root, settings);
}

void HDBTotaling::CheckGroup(HTarget& root, const HValue& field) {
  CheckGroupField(root, field);
  // Compares the ids themselves: with field 12 totaled, group 12 is refused, while a Relation
  // field that shows field 12 has its own id and passes. The test for 0 keeps a group whose id
  // reads as 0 from matching a totaling that has no field stored.
  if (!IsCounting(GetType()) && GetFieldID() != 0 && field.GetDWord() == GetFieldID()) {
    throw HQXException(kErrorGroupIsTotaledField);
  }
}

// The type and field go first, since AddGroupField and SetHorizontalField check each group against
// the stored ones; after them, an old field could refuse a valid group. ClearHorizontal must come
// before SetHorizontalField, which leaves an existing field across in place.
void HDBTotaling::Define(HTarget& root, const TotalingSettings& settings) {
  SetType(settings.type);
  SetTotalingField(root, settings.field, settings.type);
  ClearGroups();
  for (const TotalingGroup& group : settings.groups) AddGroupField(root, group);
  ClearHorizontal();
  SetCrossTable(settings.is_cross_table);
  if (!settings.horizontal_field.IsEmpty()) {
    SetHorizontalField(root, settings.horizontal_field, settings.horizontal_date_format);
  }
  SetSortOrder(settings.sort_key, settings.order);
}

HDBTotalings* GetTotalingsOf(HTarget& root) { return FindChild<HDBTotalings>(root, kTotalings); }

HDBTotalings* GetLibraryTotalings(uint32_t library) {
  return GetTotalingsOf(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBTotalings& GetOrCreateTotalingsOf(HTarget& root) {
  return GetOrCreateChild<HDBTotalings>(root, kTotalings);
}

HDBTotalings& GetOrCreateLibraryTotalings(uint32_t library) {
  return GetOrCreateTotalingsOf(GetLibraryRoot(library));
}
