#pragma once

#include <cstdint>

#include "foundation/values/value.h"
#include "objectdb/model/object.h"

// One condition of a search that a user has put together and not stored yet: which field, how it is
// compared and with what, and for dates a span of days. What is not set answers nothing.
class HDBSearchDraftCondition : public HObject {
 public:
  // "FID", "Text", "Expr", "DaySpanValue", "DaySpanExpr" and "DayValue".
  HValue GetProperty(const char* name) override;

  // Typed texts: a number is a number, "da.2019.5.1" a date.
  void SetFID(const char* text) { fid_ = ParseOrNothing(text); }
  void SetText(const char* text) { text_ = ParseOrNothing(text); }
  void SetExpr(const char* text) { expr_ = TextOrNothing(text); }
  void SetDaySpanExpr(const char* text) { day_span_expr_ = TextOrNothing(text); }
  // 0 means not set.
  void SetDaySpanValue(int32_t days) { day_span_value_ = days ? HValue(days) : HValue(); }
  void SetDayValue(uint32_t day) { day_value_ = day ? HValue(day) : HValue(); }

  HString GetFIDText() const { return fid_.GetString(); }
  HString GetTextText() const { return text_.GetString(); }
  HString GetExprText() const { return expr_.GetString(); }
  HString GetDaySpanExprText() const { return day_span_expr_.GetString(); }
  int32_t GetDaySpanValue() const { return day_span_value_.GetLong(); }
  uint32_t GetDayValue() const { return day_value_.GetDWord(); }

 private:
  static HValue ParseOrNothing(const char* text) {
    return text && *text ? HValue::FromText(text) : HValue();
  }
  static HValue TextOrNothing(const char* text) { return text && *text ? HValue(text) : HValue(); }

  HValue fid_;
  HValue text_;
  HValue expr_;
  HValue day_span_value_;
  HValue day_span_expr_;
  HValue day_value_;
};
