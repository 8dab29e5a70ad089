/*
 * Holds the checks and the stored lists that totalings and graphs share. A field is first followed
 * through its Relation fields to the one that has the values, by a way that differs between
 * totalings and graphs, and the type found there decides whether it may be summed or make groups.
 * Groups are stored as a list, with their further settings in numbered properties beside it, so
 * the two must be changed together.
 */
#include "dbapp/schema/unreached/totals/aggregation.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/text/keywords.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

constexpr char kSortKey[] = "SID";
constexpr char kOrder[] = "Order";

using FindShownField = HDBField* (*)(HDBField& relation_field);

// Totalings follow a relation whoever asks; graphs only one that the visitor may follow.
HDBField* FindShownForTotaling(HDBField& field) {
  HTarget& related = Require(Require(field.GetLookupRelation()).GetRelatedRoot());
  return FindLibraryField(related, field.GetProperty(HDBField::kRelatedField).GetDWord());
}

HDBField* FindShownForGraph(HDBField& field) { return &Require(field.GetLookupSourceField()); }

// The field that has the values; null for a word and for an unknown id.
HDBField* FindValueField(HTarget& root, const HValue& id, FindShownField find_shown) {
  // Libraries may show each other's Relation fields.
  constexpr int32_t kLongestChain = 16;
  HDBField* field = FindLibraryField(root, id.GetDWord());
  // Up to 16 Relation fields are followed; if the field reached after that is still one, the chain
  // is given up. Without the limit, two fields that show each other would keep this loop running
  // forever.
  for (int32_t steps = 0; field && field->GetTypeCode() == kRelation; ++steps) {
    if (steps == kLongestChain) throw HServerException(kErrorObjectMissing);
    field = find_shown(*field);
  }
  return field;
}

bool CanBeSummed(HDBField& field) {
  const HDBFieldType type = GetTypeOfValues(field);
  // Spans of time are let in by name, next to the types that have the trait.
  return type == kDateSpan || HasTrait(type, FieldTrait::kMayBeSummed);
}

void CheckSummed(HDBField* field, int32_t code) {
  if (!field) throw HQXException(kErrorTotaledFieldMissing);
  if (!CanBeSummed(*field)) throw HQXException(code);
}

// No field is no error here, unlike in CheckSummed: a group may be a word such as "Creator", for
// which FindValueField answers null.
void CheckGroup(HDBField* field, FieldTrait wanted, int32_t code) {
  if (field && !HasTrait(field->GetTypeCode(), wanted)) throw HQXException(code);
}

}  // namespace

void CheckTotalingField(HTarget& root, uint32_t field) {
  CheckSummed(FindValueField(root, field, FindShownForTotaling), kErrorTotalingFieldType);
}

void CheckGraphTotalingField(HTarget& root, uint32_t field) {
  CheckSummed(FindValueField(root, field, FindShownForGraph), kErrorGraphTotalType);
}

void CheckGroupField(HTarget& root, const HValue& group) {
  CheckGroup(FindValueField(root, group, FindShownForTotaling), FieldTrait::kGroupsTotals,
             kErrorTotalingFieldType);
}

void CheckGraphGroupField(HTarget& root, const HValue& group) {
  CheckGroup(FindValueField(root, group, FindShownForGraph), FieldTrait::kGroupsGraphs,
             kErrorGraphGroupType);
}

namespace dbapp {

HString Aggregation::GetSortKey() { return Read(kSortKey).IsEmpty() ? "r" : ReadText(kSortKey); }

bool Aggregation::GetOrder() { return ReadFlag(kOrder); }

void Aggregation::SetSortOrder(const HString& key, bool order) {
  SetPropertyString(kSortKey, key);
  WriteFlag(kOrder, order);
}

HString Aggregation::MakeGroupKey(const char* setting, int32_t position) {
  return HString::Formatted("%s%d", setting, position);
}

// A list that was never stored reads as an empty value, and CountListed gives 0 for it, so readers
// need not create it.
HValue Aggregation::GetListed(const char* list, int32_t index) {
  const HVector* values = AsVector(GetObject(list));
  return values ? values->GetAt(index) : HValue();
}

int32_t Aggregation::CountListed(const char* list) {
  const HVector* values = AsVector(GetObject(list));
  return values ? values->GetCount() : 0;
}

int32_t Aggregation::AppendGroup(const char* list, const HValue& group, const HValue& date_format) {
  HValues& groups = GetValueList(list);
  if (groups.GetCount() >= kMostGroups) return 0;
  // A stored list takes the empty text, but not nothing.
  groups.Add(group.IsEmpty() ? HValue("") : group);
  // The count is read after the group was added, so it is the new group's position: the first
  // group gets "DateFormat1". The caller uses the returned position to name its own settings in
  // the same way.
  SetProperty(MakeGroupKey(kDateFormat, groups.GetCount()).GetText(), date_format);
  return groups.GetCount();
}

// Goes through all three positions whatever the list held, so nothing is left behind for a later
// group. A graph, for one, writes its separate items setting only for check box lists; an old
// value would otherwise be read as that of the new group in the same position.
void Aggregation::RemoveGroups(const char* list, const char* setting) {
  GetValueList(list).RemoveAll();
  for (int32_t position = 1; position <= kMostGroups; ++position) {
    RemoveProperty(MakeGroupKey(kDateFormat, position).GetText());
    RemoveProperty(MakeGroupKey(setting, position).GetText());
  }
}

bool IsCounting(const HString& totaling_type) {
  return GetTotalingTypeCode(totaling_type) == HDBTotalingType::kCount;
}

// Follows Relation fields in the way of graphs, so it throws where that way is closed; a word or
// an unknown id gives false.
bool IsCheckBoxListGroup(HTarget& root, const HValue& group) {
  HDBField* field = FindValueField(root, group, FindShownForGraph);
  return field && field->GetTypeCode() == kCheckBoxList;
}

}  // namespace dbapp
