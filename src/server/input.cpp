#include "server/input.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/charset.h"
#include "foundation/text/text_checks.h"

namespace {

constexpr size_t kMaxDigits = 4;

using Numbers = std::array<int32_t, 3>;

// Reads up to three numbers with a sign between them; answers how many, or 0 for any other text.
size_t ReadNumbers(std::string_view text, char separator, Numbers& numbers) {
  for (size_t count = 0; count < numbers.size(); ++count) {
    const std::string_view digits = text.substr(0, text.find(separator));
    if (!IsDigits(digits) || digits.size() > kMaxDigits) return 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), numbers[count]);
    if (digits.size() == text.size()) return count + 1;
    text.remove_prefix(digits.size() + 1);
  }
  return 0;
}

}  // namespace

void CheckUtf8Text(std::string_view text) {
  if (!IsValidUtf8(text)) throw HServerException(kErrorBlankText);
}

void RequireNonBlankText(std::string_view text) {
  if (IsBlankText(text)) throw HServerException(kErrorBlankText);
}

bool ParseSlashDate(std::string_view text, HDate& date) {
  Numbers numbers{};
  const bool read = ReadNumbers(text, '/', numbers) == 3 &&
                    std::max(numbers[1], numbers[2]) <= 31 &&
                    date.Set(numbers[0], numbers[1], numbers[2]);
  if (!read) date = HDate();
  return read;
}

bool ParseColonTime(std::string_view text, HTime& time) {
  Numbers numbers{};
  const bool read = ReadNumbers(text, ':', numbers) >= 2 &&
                    *std::max_element(numbers.begin(), numbers.end()) < 60 &&
                    time.Set(numbers[0], numbers[1], numbers[2], 0);
  if (!read) time = HTime();
  return read;
}

bool ParseDateTimeText(std::string_view text, HDateTime& moment) {
  const size_t blank = std::min(text.find(' '), text.size());
  const std::string_view time = text.substr(std::min(blank + 1, text.size()));
  if (ParseSlashDate(text.substr(0, blank), moment.date) && ParseColonTime(time, moment.time)) {
    return true;
  }
  moment = HDateTime();
  return false;
}
