#include "foundation/values/decimals.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>

namespace {

constexpr int32_t kTrueDigits = 15;

HString Print(double number, int32_t decimals) {
  return HString::Formatted("%.*f", decimals, number);
}

void RaiseLastDigit(std::string& digits) {
  for (auto digit = digits.rbegin(); digit != digits.rend(); ++digit) {
    if (*digit == '.') continue;
    if (*digit != '9') {
      ++*digit;
      return;
    }
    *digit = '0';
  }
  digits.insert(digits.begin(), '1');
}

}  // namespace

int32_t CountTrueDecimals(double number) {
  return std::max(kTrueDigits - Print(std::trunc(std::fabs(number)), 0).GetLength(), 0);
}

double RoundNumber(double number, int32_t decimals, NumberRounding rounding) {
  return std::strtod(FormatRounded(number, decimals, rounding).GetText(), nullptr);
}

HString FormatRounded(double number, int32_t decimals, NumberRounding rounding) {
  if (!std::isfinite(number)) return Print(number, 0);
  decimals = std::max(decimals, 0);
  const int32_t known = CountTrueDecimals(number);
  std::string digits(Print(std::fabs(number), known).View());
  if (decimals < known) {
    const size_t end = digits.size() - (known - decimals);
    const bool is_raised = rounding == NumberRounding::kNearest && digits[end] >= '5';
    digits.resize(decimals > 0 ? end : end - 1);
    if (is_raised) RaiseLastDigit(digits);
  } else if (decimals > known) {
    if (known == 0) digits += '.';
    digits.append(decimals - known, '0');
  }
  const bool is_zero = digits.find_first_of("123456789") == digits.npos;
  return HString(number < 0 && !is_zero ? "-" : "") + digits;
}

double AddExactly(double a, double b) {
  const double larger = std::max(std::fabs(a), std::fabs(b));
  return RoundNumber(a + b, CountTrueDecimals(larger), NumberRounding::kNearest);
}
