#include "foundation/text/scramble.h"

#include <algorithm>
#include <array>

#include "platform/random.h"

namespace {

// 47 letters, one for each value. The order and the keys below are part of links that people have
// kept.
constexpr std::string_view kAlphabet = "QbTzMdHvEwKpYcRnAuJgXsFyDkWmPeZhGtNaVxCjSrBfUqL";
constexpr int kModulus = 47;
constexpr int kKeys = 24;
constexpr int kMultipliers[kKeys] = {5,  31, 12, 44, 7,  19, 38, 23, 3, 41, 17, 29,
                                     10, 36, 21, 8,  45, 14, 33, 26, 2, 39, 18, 11};
constexpr int kAddends[kKeys] = {17, 4, 39, 22, 8,  45, 13, 30, 26, 1, 35, 11,
                                 42, 6, 19, 33, 24, 9,  46, 15, 37, 2, 28, 20};
static_assert(kAlphabet.size() == kModulus);

constexpr size_t kLongestText = 234;
constexpr char kDigits[] = "0123456789ABCDEF";

int ValueOf(char letter) {
  const size_t value = kAlphabet.find(letter);
  return value == kAlphabet.npos ? -1 : static_cast<int>(value);
}

constexpr auto kInverses = [] {
  std::array<int, kKeys> inverses{};
  for (int key = 0; key < kKeys; ++key) {
    while (kMultipliers[key] * ++inverses[key] % kModulus != 1) continue;
  }
  return inverses;
}();

}  // namespace

bool ScrambleText(HString& out, std::string_view text, int start) {
  if (text.size() > kLongestText) return false;
  start = start < 0 ? static_cast<int>(platform::RandomNumber() % kKeys) : start % kKeys;
  std::string digits;
  for (const char byte : text) {
    digits += kDigits[static_cast<uint8_t>(byte) >> 4];
    digits += kDigits[byte & 15];
  }
  HString scrambled(static_cast<int>(digits.size()) + 3);
  int sum = 0;
  int key = start;
  for (const char digit : digits) {
    scrambled += kAlphabet[((digit + 1 - '0') * kMultipliers[key] + kAddends[key]) % kModulus];
    sum += digit;
    key = (key + 1) % kKeys;
  }
  scrambled += kAlphabet[sum % kModulus];
  scrambled += kAlphabet[start];
  out = std::move(scrambled);
  return true;
}

bool UnscrambleText(HString& out, std::string_view scrambled, int* start) {
  if (scrambled.size() < 2 || scrambled.size() % 2 != 0) return false;
  if (scrambled.size() == 2) return true;
  int key = ValueOf(scrambled.back());
  if (key < 0 || key >= kKeys) return false;
  if (start) *start = key;
  HString text(static_cast<int>(scrambled.size()) / 2);
  int sum = 0;
  int byte = 0;
  for (size_t i = 0; i < scrambled.size() - 2; ++i, key = (key + 1) % kKeys) {
    const int value = ValueOf(scrambled[i]);
    if (value < 0) return false;
    const int character = (value + kModulus - kAddends[key]) * kInverses[key] % kModulus - 1 + '0';
    const auto* digit = std::find(kDigits, kDigits + 16, character);
    if (digit == kDigits + 16) return false;
    sum += character;
    byte = byte << 4 | static_cast<int>(digit - kDigits);
    if (i % 2 == 1) {
      const char whole = static_cast<char>(byte);
      text.Append(std::string_view(&whole, 1));
    }
  }
  out = std::move(text);
  return kAlphabet[sum % kModulus] == scrambled[scrambled.size() - 2];
}
