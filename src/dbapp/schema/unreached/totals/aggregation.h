// What totalings and graphs have in common: the definition of sums over a library's records,
// grouped by up to three fields. Nothing in this system works them out.
//
// A group is the id of a field, or one of the words "Creator", "Modifier", "CTime" and "MTime". A
// Relation field is judged by the field that it shows; without that it is kErrorObjectMissing.
#pragma once

#include <cstdint>

#include "dbapp/core/design_part.h"

class HDBField;

// What is summed must be a number or a span. kErrorTotaledFieldMissing for an unknown field; for
// one of another type kErrorTotalingFieldType in a totaling, kErrorGraphTotalType in a graph.
void CheckTotalingField(HTarget& root, uint32_t field);
void CheckGraphTotalingField(HTarget& root, uint32_t field);
// Text, File and Numbering fields make no groups, nor do check box lists in a totaling:
// kErrorTotalingFieldType there, kErrorGraphGroupType in a graph. An unknown field passes.
void CheckGroupField(HTarget& root, const HValue& group);
void CheckGraphGroupField(HTarget& root, const HValue& group);

enum class NameCheck { kNone, kUtf8 };
enum class CopiedName { kLeaveOut, kCopy };

namespace dbapp {

class Aggregation : public DesignPart {
 public:
  static constexpr int32_t kMostGroups = 3;

  using DesignPart::DesignPart;

  // What the rows of the result are sorted by, "r" unless something else is said.
  HString GetSortKey();
  bool GetOrder();
  void SetSortOrder(const HString& key, bool order);

 protected:
  static constexpr char kType[] = "Type";
  static constexpr char kDateFormat[] = "DateFormat";

  // A setting that each group has, such as "DateFormat2"; positions count from 1.
  static HString MakeGroupKey(const char* setting, int32_t position);
  // The value at that index of a list; empty outside it.
  HValue GetListed(const char* list, int32_t index);
  int32_t CountListed(const char* list);
  // Appends a group with its date format and answers its position, or 0 when there are three.
  int32_t AppendGroup(const char* list, const HValue& group, const HValue& date_format);
  // Empties the list, and removes the date formats and one more setting of its groups.
  void RemoveGroups(const char* list, const char* setting);
};

// Whether the word is "Count", which needs no field.
bool IsCounting(const HString& totaling_type);
// Whether a graph's group is a check box list, or a Relation field that shows one.
bool IsCheckBoxListGroup(HTarget& root, const HValue& group);

}  // namespace dbapp
