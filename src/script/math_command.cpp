/*
 * Implements the arithmetic methods that pages call by name. CallMethod looks the name up in a
 * table and passes the arguments on; the functions first turn their operands into numbers with
 * ToNumber, so texts work as well. Two longs are reckoned in 64 bits and narrowed by MakeNumber,
 * other pairs as doubles.
 */
#include "script/math_command.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>

#include "foundation/page_state.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "script/numbers.h"

namespace {

bool AreLongs(const HValue& a, const HValue& b) {
  return a.GetType() == HValue::kLong && b.GetType() == HValue::kLong;
}

HValue Multiply(const HArgs& arguments) {
  const HValue a = ToNumber(arguments[0]), b = ToNumber(arguments[1]);
  // Widening first keeps the product exact: 100000 times 100000 overflows a long and comes out as
  // the double 10000000000.
  if (AreLongs(a, b)) return MakeNumber(int64_t{a.GetLong()} * b.GetLong());
  return a.GetDouble() * b.GetDouble();
}

HValue Divide(const HArgs& arguments) {
  const HValue a = ToNumber(arguments[0]), b = ToNumber(arguments[1]);
  if (b.GetDouble() == 0) return HValue();
  // Truncates toward zero, so -7 by 2 gives -3. In 64 bits the lowest long divided by -1 does not
  // overflow.
  if (AreLongs(a, b)) return MakeNumber(int64_t{a.GetLong()} / b.GetLong());
  return a.GetDouble() / b.GetDouble();
}

HValue GetModulus(const HArgs& arguments) {
  const int64_t a = ToNumber(arguments[0]).GetLong(), b = ToNumber(arguments[1]).GetLong();
  return b == 0 ? HValue() : MakeNumber(a % b);
}

HValue Negate(const HArgs& arguments) {
  const HValue number = ToNumber(arguments[0]);
  if (number.GetType() == HValue::kLong) return MakeNumber(-int64_t{number.GetLong()});
  return -number.GetDouble();
}

HValue Cast(const HArgs& arguments) {
  const double number = ToNumber(arguments[0]).GetDouble();
  const HString kind = arguments[1].GetString();
  if (IsSameName(kind.View(), "double")) return number;
  const double whole = std::trunc(number);
  // Checked while still a double, because converting an out-of-range double to int32_t is
  // undefined. NaN fails both comparisons and gives no value.
  const bool fits =
      whole >= std::numeric_limits<int32_t>::min() && whole <= std::numeric_limits<int32_t>::max();
  return fits ? HValue(static_cast<int32_t>(whole)) : HValue();
}

HValue IsZero(const HArgs& arguments) {
  return TrueOrEmpty(ToNumber(arguments[0]).GetDouble() == 0);
}

// Computes its members on demand, so a range stores just two numbers whatever its length.
class NumberRange : public HObject, public HVector {
 public:
  NumberRange(int32_t first, int32_t count) : first_(first), count_(count) {}

  HView GetInterface(HInterfaceKind kind) override {
    return kind == HInterfaceKind::kVector ? HView(static_cast<HVector*>(this)) : HView();
  }
  int32_t GetCount() const override { return count_; }
  HValue GetAt(int32_t index) const override {
    return index >= 0 && index < count_ ? HValue(first_ + index) : HValue();
  }

 private:
  int32_t first_;
  int32_t count_;
};

HValue MakeRange(const HArgs& arguments) {
  constexpr int64_t kLongestRange = 1000;  // the ends can come from the request
  const int32_t first = ToNumber(arguments[0]).GetLong();
  // 64 bits hold the distance between any two longs. From 3 to 7 gives 5; from 5 to 3 gives -1,
  // which is clamped to an empty list.
  const int64_t count = int64_t{ToNumber(arguments[1]).GetLong()} - first + 1;
  // The value points at the range, so the page state owns it. A deque leaves earlier ranges in
  // place as more are added.
  return HValue(&GetPageState<std::deque<NumberRange>>().emplace_back(
      first, static_cast<int32_t>(std::clamp(count, int64_t{0}, kLongestRange))));
}

constexpr Named<HValue (*)(const HArgs&)> kMethods[] = {
    {"Multiplies", Multiply}, {"Divides", Divide}, {"Modulus", GetModulus}, {"Negate", Negate},
    {"Cast", Cast},           {"IsZero", IsZero},  {"Range", MakeRange},
};

}  // namespace

HValue HMathCommand::CallMethod(const char* name, const HArgs& arguments) {
  const auto* method = FindNamed(kMethods, name);
  return method && arguments.GetCount() > 0 ? (*method)(arguments) : HValue();
}
