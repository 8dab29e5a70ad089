/*
 * Turns a five-field repetition text into one set of bits per field and tests moments against
 * these sets. parse() empties the object and drives a Reader, which consumes the text from the
 * front, field by field; matches() then looks up single bits. Both shift by the lowest numbers in
 * kRanges, so a change there affects reading and matching alike.
 */
#include "chronod/time_expression.h"

#include <algorithm>
#include <cctype>
#include <optional>
#include <string>

#include "chronod/logger.h"

namespace {

// The order is that of the fields in the text; the values index kRanges, bits_ and kBytes.
enum { kMinute, kHour, kDay, kMonth, kWeekday };

struct Range {
  int lowest;
  int highest;
};
constexpr Range kRanges[] = {{0, 59}, {0, 23}, {1, 31}, {1, 12}, {0, 6}};

class Reader {
 public:
  explicit Reader(std::string_view text) : rest_(text) {}

  // The next character; 0 at the end.
  char next() const { return rest_.empty() ? '\0' : rest_[0]; }

  // Sets the bits of a field's items. An error keeps those before it.
  bool parseField(Range range, std::uint64_t& bits) {
    do {
      if (!parseItem(range, bits)) return false;
    } while (take(','));
    return true;
  }

  // False when no blank follows: the text has no further field.
  bool skipToNextField() {
    constexpr std::string_view kBlanks = " \t";
    // The search answers npos when no blank is left, and remove_prefix() must not go past the end,
    // hence std::min().
    rest_.remove_prefix(std::min(rest_.find_first_of(kBlanks), rest_.size()));
    if (rest_.empty()) return false;
    rest_.remove_prefix(std::min(rest_.find_first_not_of(kBlanks), rest_.size()));
    return true;
  }

 private:
  bool take(char character) {
    if (next() != character) return false;
    rest_.remove_prefix(1);
    return true;
  }

  // No digits at all are 0: a field without its setting stands for the first minute or hour.
  std::optional<int> readNumber() {
    constexpr int kTooLarge = 1'000'000;
    int number = 0;
    // Letters stay in the loop so that "5a" is an error and not a 5. The cap keeps the product
    // within an int, however many digits come.
    for (; std::isalnum(static_cast<unsigned char>(next())); rest_.remove_prefix(1)) {
      if (!std::isdigit(static_cast<unsigned char>(next()))) return std::nullopt;
      number = std::min(number * 10 + (next() - '0'), kTooLarge);
    }
    return number;
  }

  bool parseItem(Range range, std::uint64_t& bits) {
    std::optional<int> first = range.lowest, last = range.highest, step = 1;
    if (!take('*')) {
      first = last = readNumber();
      if (!first) return false;
      if (!take('-')) return setBit(range, *first, bits);
      if (next() == '\0') return false;
      last = readNumber();
      if (!last) return false;
    }
    if (take('/')) step = readNumber();
    if (!step || *step == 0) return false;
    // For the minutes "10-20/5" sets 10, 15 and 20.
    for (int number = *first; number <= *last; number += *step)
      if (!setBit(range, number, bits)) return false;
    return true;
  }

  // The check comes before the shift and keeps it between 0 and 59: day 1 is bit 0, day 31 is bit
  // 30.
  static bool setBit(Range range, int number, std::uint64_t& bits) {
    if (number < range.lowest || number > range.highest) return false;
    bits |= std::uint64_t{1} << (number - range.lowest);
    return true;
  }

  std::string_view rest_;
};

}  // namespace

bool XN_TimeExpression::parse(std::string_view text) {
  *this = {};
  Reader reader(text);
  for (int field = kMinute; field <= kWeekday; ++field) {
    if (field == kDay) any_day_ = reader.next() == '*';
    if (field == kWeekday) any_weekday_ = reader.next() == '*';
    if (reader.parseField(kRanges[field], bits_[field]) &&
        (field == kWeekday || reader.skipToNextField()))
      continue;
    XN_Logger::printMessage(XN_Logger::kError, "parse error !!! [%s]", std::string(text).c_str());
    if (field != kWeekday) return false;
  }
  // Just enough bytes for the bits of each field, such as 3 for 24 hours.
  constexpr std::size_t kBytes[] = {8, 3, 4, 2, 1};
  for (int field = kMinute; field <= kWeekday; ++field)
    XN_Logger::printHexDump(XN_Logger::kInformation, &bits_[field], kBytes[field]);
  return true;
}

// The numbers must lie in the ranges of their fields, for the shift does not check them.
bool XN_TimeExpression::matches(int minute, int hour, int day, int month, int weekday) const {
  const auto selects = [&](int field, int number) {
    return (bits_[field] >> (number - kRanges[field].lowest) & 1) != 0;
  };
  if (!selects(kMinute, minute) || !selects(kHour, hour) || !selects(kMonth, month)) return false;
  if (any_day_ || any_weekday_) return selects(kDay, day) && selects(kWeekday, weekday);
  return selects(kDay, day) || selects(kWeekday, weekday);
}
