#include "objectdb/search/search_draft_condition.h"

#include "foundation/values/named_table.h"

HValue HDBSearchDraftCondition::GetProperty(const char* name) {
  constexpr Named<HValue HDBSearchDraftCondition::*> kValues[] = {
      {"FID", &HDBSearchDraftCondition::fid_},
      {"Text", &HDBSearchDraftCondition::text_},
      {"Expr", &HDBSearchDraftCondition::expr_},
      {"DaySpanValue", &HDBSearchDraftCondition::day_span_value_},
      {"DaySpanExpr", &HDBSearchDraftCondition::day_span_expr_},
      {"DayValue", &HDBSearchDraftCondition::day_value_},
  };
  const auto* value = FindNamed(kValues, name);
  return value ? this->**value : HValue();
}
