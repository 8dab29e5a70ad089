#include "script/math_command.h"

#include <cmath>
#include <limits>

#include "foundation/values/named_table.h"
#include "script/numbers.h"

namespace {

bool AreLongs(const HValue& a, const HValue& b) {
  return a.GetType() == HValue::kLong && b.GetType() == HValue::kLong;
}

HValue Multiply(const HArgs& arguments) {
  const HValue a = ToNumber(arguments[0]), b = ToNumber(arguments[1]);
  if (AreLongs(a, b)) return MakeNumber(int64_t{a.GetLong()} * b.GetLong());
  return a.GetDouble() * b.GetDouble();
}

HValue Divide(const HArgs& arguments) {
  const HValue a = ToNumber(arguments[0]), b = ToNumber(arguments[1]);
  if (b.GetDouble() == 0) return HValue();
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
  const bool fits =
      whole >= std::numeric_limits<int32_t>::min() && whole <= std::numeric_limits<int32_t>::max();
  return fits ? HValue(static_cast<int32_t>(whole)) : HValue();
}

HValue IsZero(const HArgs& arguments) {
  return ToNumber(arguments[0]).GetDouble() == 0 ? HValue(1) : HValue();
}

constexpr Named<HValue (*)(const HArgs&)> kMethods[] = {
    {"Multiplies", Multiply}, {"Divides", Divide}, {"Modulus", GetModulus},
    {"Negate", Negate},       {"Cast", Cast},      {"IsZero", IsZero},
};

}  // namespace

HValue HMathCommand::CallMethod(const char* name, const HArgs& arguments) {
  const auto* method = FindNamed(kMethods, name);
  return method && arguments.GetCount() > 0 ? (*method)(arguments) : HValue();
}
