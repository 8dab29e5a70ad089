#include "foundation/values/hash_map.h"

namespace {

// Bytes beyond ASCII count as negative numbers.
template <bool CaseSensitive>
uint32_t GetByte(char character) {
  const int32_t byte = static_cast<signed char>(character);
  const bool is_upper = !CaseSensitive && byte >= 'A' && byte <= 'Z';
  return static_cast<uint32_t>(is_upper ? byte + ('a' - 'A') : byte);
}

template <bool CaseSensitive>
uint32_t HashKey(std::string_view key) {
  uint32_t hash = 0;
  const char* byte = key.data();
  const char* const end = byte + key.size();
  // Four bytes in one step: the processor then need not wait for each sum.
  for (; end - byte >= 4; byte += 4) {
    hash = hash * 625 + GetByte<CaseSensitive>(byte[0]) * 125 +
           GetByte<CaseSensitive>(byte[1]) * 25 + GetByte<CaseSensitive>(byte[2]) * 5 +
           GetByte<CaseSensitive>(byte[3]);
  }
  for (; byte != end; ++byte) hash = hash * 5 + GetByte<CaseSensitive>(*byte);
  return hash;
}

}  // namespace

uint32_t StrHashKey(std::string_view key, bool case_sensitive) {
  return case_sensitive ? HashKey<true>(key) : HashKey<false>(key);
}
