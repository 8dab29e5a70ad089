/*
 * Turns the arguments of a request into one GraphSettings and judges nothing in it.
 * ReadGraphSettings takes the single values by name and leaves the numbered inputs to ReadGroups
 * and ReadTotalings, which try a fixed run of numbers from 1 and keep the inputs that are filled
 * in. The result keeps their order but not their numbers.
 */
#include "dbapp/values/unreached/graph_form.h"

#include "server/arguments.h"

namespace {

constexpr int kGroupInputs = 3;
constexpr int kTotalingInputs = 10;

HString Numbered(const char* name, int number) { return HString::Formatted("%s%d", name, number); }

GraphGroup ReadGroup(const HProperties& form, const HString& name) {
  return {.field = form.GetValue(name),
          .date_format = form.GetValue(HString("DateFormat") + name),
          .separate_items = form.GetValue(HString("IsSeparateItems") + name)};
}

std::vector<GraphGroup> ReadGroups(const HProperties& form) {
  std::vector<GraphGroup> groups;
  for (int i = 1; i <= kGroupInputs; ++i) {
    GraphGroup group = ReadGroup(form, Numbered("GFID", i));
    // Any value that is not empty becomes 1, and an empty one becomes 0.
    group.separate_items = group.separate_items.IsEmpty() ? 0 : 1;
    if (!group.field.IsEmpty()) groups.push_back(group);
  }
  return groups;
}

std::vector<GraphTotaling> ReadTotalings(const HProperties& form) {
  std::vector<GraphTotaling> totalings;
  for (int i = 1; i <= kTotalingInputs; ++i) {
    const HString type = form.GetValue(Numbered("TType", i)).GetString();
    // The type decides whether a totaling counts: a TFID4 without a TType4 is dropped.
    if (!type.IsEmpty()) totalings.push_back({form.GetValue(Numbered("TFID", i)).GetDWord(), type});
  }
  return totalings;
}

}  // namespace

GraphSettings ReadGraphSettings() {
  const HProperties& form = HCGIArgs::GetInstance();
  return {.name = form.GetValue("Name").GetString(),
          .type = form.GetValue("GT").GetString(),
          .stack_type = form.GetValue("ST").GetString(),
          .groups = ReadGroups(form),
          .totalings = ReadTotalings(form),
          .cross = ReadGroup(form, "CFID"),
          .sort_key = form.GetValue("SID").GetString(),
          .order = form.GetValue("Order").GetLong() != 0};
}
