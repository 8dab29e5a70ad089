/*
 * Hashes a text into 32 bits, folding ASCII capitals to small letters unless case matters.
 */
#include "foundation/hash_map.h"

uint32_t StrHashKey(std::string_view key, bool case_sensitive) {
  uint32_t hash = 0;
  for (const char character : key) {
    // Bytes beyond ASCII count as negative numbers.
    int32_t byte = static_cast<signed char>(character);
    if (!case_sensitive && byte >= 'A' && byte <= 'Z') byte += 'a' - 'A';
    // Wraps modulo 2^32; "ab" gives 97 * 5 + 98 = 583.
    hash = hash * 5 + static_cast<uint32_t>(byte);
  }
  return hash;
}
