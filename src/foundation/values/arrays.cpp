#include "foundation/values/arrays.h"

#include <cstdlib>
#include <limits>
#include <string>
#include "foundation/text/scanning.h"

namespace {

// Calls `add` for every part that is not empty, and answers how many it took.
template <typename Add>
int32_t ForEachPart(std::string_view text, char separator, Add add) {
  int32_t added = 0;
  while (!text.empty()) {
    const std::string_view part = TakeUntil(text, separator);
    if (!part.empty() && add(part)) ++added;
  }
  return added;
}

}  // namespace

int32_t HDWordArray::AddNumbers(std::string_view text, char separator) {
  return ForEachPart(text, separator, [this](std::string_view part) {
    const std::string digits(part);
    char* end = nullptr;
    const int64_t number = std::strtoll(digits.c_str(), &end, 0);
    const bool is_number = end != digits.c_str() && end == digits.c_str() + digits.size() &&
                           number >= std::numeric_limits<int32_t>::min() &&
                           number <= std::numeric_limits<uint32_t>::max();
    if (is_number) Add(static_cast<uint32_t>(number));
    return is_number;
  });
}

void HStringArray::SetAtGrow(int32_t index, const char* text, int length) {
  HArray::SetAtGrow(index, HString(text, length));
}

void HStringArray::InsertAt(int32_t index, const char* text, int32_t count) {
  HArray::InsertAt(index, HString(text), count);
}

int32_t HStringArray::AddSplit(std::string_view text, char separator) {
  return ForEachPart(text, separator, [this](std::string_view part) {
    Add(part);
    return true;
  });
}

int32_t HValueArray::AddParsed(std::string_view text, char separator) {
  return ForEachPart(text, separator, [this](std::string_view part) {
    Add(HValue::FromText(part));
    return true;
  });
}
