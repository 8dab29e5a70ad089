#include "apps/workflow/drafts/calculation.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

#include "apps/workflow/forms/items.h"
#include "apps/workflow/store.h"
#include "foundation/values/decimals.h"
#include "server/named_objects.h"
#include "server/stored.h"

using namespace workflow;

namespace {

constexpr double kLargestResult = 1e15;
constexpr int32_t kMostDecimals = 11;
constexpr int32_t kLongestInteger = 9;

HString Print(double number, int32_t decimals) {
  return HString::Formatted("%.*f", decimals, number);
}

double Read(const HString& text) { return std::strtod(text.GetText(), nullptr); }

class Operands {
 public:
  Operands(HCollection& items, HObject& calculation) : items_(items), stop_(calculation.GetOID()) {}

  double Get(uint32_t definition_id) const {
    HObject* item = WorkFlowFindByValueBefore(&items_, "IID", definition_id, stop_);
    if (!item) return 0;
    const bool is_way = GetType(*item) == ItemType::kRouteSearch;
    return item->GetProperty(is_way ? kFareValue : kValue).GetDouble();
  }

  double Get(HObject& definition, const OperandKeys& keys) const {
    const HValue id = definition.GetProperty(keys.item);
    return id.IsEmpty() ? definition.GetProperty(keys.number).GetDouble() : Get(id.GetDWord());
  }

 private:
  HCollection& items_;
  uint32_t stop_;
};

std::optional<double> Compute(HObject& definition, const Operands& operands) {
  if (IsSum(definition)) {
    double sum = 0;
    HObject* terms = GetOrCreateObject(&definition, kSumTerms, HInterfaceKind::kVector);
    for (const uint32_t id : ListIds(terms)) sum = AddExactly(sum, operands.Get(id));
    return sum;
  }
  const double a = operands.Get(definition, kOperands[0]);
  const double b = operands.Get(definition, kOperands[1]);
  if (HasText(definition, "Operator", "Plus")) return AddExactly(a, b);
  if (HasText(definition, "Operator", "Minus")) return AddExactly(a, -b);
  if (HasText(definition, "Operator", "Multi")) return a * b;
  return b == 0 ? std::nullopt : std::optional(a / b);
}

HString InsertCommas(std::string_view digits) {
  std::string text;
  for (size_t i = 0; i < digits.size(); ++i) {
    if (i > 0 && (digits.size() - i) % 3 == 0) text += ',';
    text += digits[i];
  }
  return text;
}

}  // namespace

void WorkFlowRecalculateItems(HCollection* definitions, HCollection* items) {
  std::vector<uint32_t> ids;
  for (HObject* item : ListMembers(items)) {
    if (RequireType(*item) == ItemType::kCalculation) ids.push_back(item->GetOID());
  }
  WorkFlowCalculateItems(definitions, items, ids);
}

void WorkFlowCalculateItems(HCollection* definitions, HCollection* items,
                            std::span<const uint32_t> item_ids) {
  if (!definitions || !items) return;
  for (const uint32_t id : item_ids) {
    HObject* item = &Require(FindMember(items, id));
    HObject* definition = definitions->GetByOID(item->GetProperty("IID").GetDWord());
    // Where the form has lost the definition meanwhile, the item's own copy of it serves.
    WorkFlowCalculate(*items, *item, definition ? *definition : *item);
  }
}

void WorkFlowCalculate(HCollection& items, HObject& item, HObject& definition) {
  const std::optional<double> result = Compute(definition, Operands(items, item));
  if (!result || !(std::fabs(*result) < kLargestResult)) return item.RemoveProperty(kValue);
  item.SetProperty(kValue, WorkFlowRoundResult(*result, definition.GetProperty("Decimal").GetLong(),
                                               WorkFlowRounding::kCut));
}

HValue WorkFlowRoundResult(double result, int32_t decimals, WorkFlowRounding rounding) {
  decimals = std::clamp(decimals, 0, kMostDecimals);
  const HString exact = Print(result, std::min(CountTrueDecimals(result), kMostDecimals));
  HString text = rounding == WorkFlowRounding::kCut ? exact : Print(Read(exact), decimals);
  const HString whole = text.SpanExcluding(".");
  text = text.Left(std::min(text.GetLength(), whole.GetLength() + 1 + decimals));
  if (text.View().find_first_of("123456789", whole.GetLength()) != std::string_view::npos) {
    return Read(text);
  }
  return whole.GetLength() <= kLongestInteger ? HValue(HValue(whole).GetLong()) : Read(exact);
}

HString WorkFlowFormatNumber(const HValue& number, const WorkFlowNumberStyle& style) {
  const double value = number.GetDouble();
  const bool is_automatic = style.decimals < 0;
  const int32_t decimals = is_automatic ? std::min(CountTrueDecimals(value), 10) : style.decimals;
  const HString text = Print(std::fabs(value), decimals);
  const HString whole = text.SpanExcluding(".");
  HString fraction = text.MidFrom(whole.GetLength());
  HString digits = fraction;
  digits.TrimRightChar('0');
  if (digits.GetLength() <= 1) {
    fraction = HString();
  } else if (is_automatic) {
    fraction = digits;
  }
  return HString(value < 0 ? "-" : "") + (style.has_commas ? InsertCommas(whole.View()) : whole) +
         fraction;
}

HString WorkFlowValueToText(const HValue& value, const WorkFlowNumberStyle& style) {
  return IsNumber(value) ? WorkFlowFormatNumber(value, style) : value.GetString();
}
