#pragma once

#include <cstdint>
#include <span>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

class HCollection;
class HObject;

// Items whose value is a sum of others, or an operation on two. Only items that stand before a
// calculation count; any other operand is 0.

// Computes every calculation among a work's items, by the definitions of its form.
void WorkFlowRecalculateItems(HCollection* definitions, HCollection* items);
// The same for the items of these ids.
void WorkFlowCalculateItems(HCollection* definitions, HCollection* items,
                            std::span<const uint32_t> item_ids);
// Computes one. A division by zero, and a result of more than 15 digits, leave it empty.
// kErrorObjectMissing for a sum without its list of terms.
void WorkFlowCalculate(HCollection& items, HObject& item, HObject& definition);

// The result with 0 to 11 decimals: a long when none is left, unless it has ten digits or more.
enum class WorkFlowRounding { kCut, kNearest };
HValue WorkFlowRoundResult(double result, int32_t decimals, WorkFlowRounding rounding);

struct WorkFlowNumberStyle {
  // Below 0 as many as the number has. Decimals that are all zeros are left out.
  int32_t decimals = -1;
  bool has_commas = true;
};
HString WorkFlowFormatNumber(const HValue& number, const WorkFlowNumberStyle& style);
// The same for a number; any other value gives its text.
HString WorkFlowValueToText(const HValue& value, const WorkFlowNumberStyle& style = {});
