/*
 * Draws random bytes from the kernel; the number and the hexadecimal text both go through the one
 * loop that stops only when the whole buffer is filled or the call fails.
 */
#include "platform/random.h"

#include <sys/random.h>

#include <cerrno>
#include <system_error>
#include <vector>

namespace platform {

void FillRandom(void* buffer, std::size_t size) {
  auto* place = static_cast<unsigned char*>(buffer);
  while (size > 0) {
    const ssize_t got = getrandom(place, size, 0);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) throw std::system_error(errno, std::generic_category(), "getrandom");
    // getrandom may hand over fewer bytes than asked for; the next round then fills only the rest.
    place += got;
    size -= static_cast<std::size_t>(got);
  }
}

std::uint64_t RandomNumber() {
  std::uint64_t number;
  FillRandom(&number, sizeof number);
  return number;
}

std::string RandomHex(std::size_t bytes) {
  std::vector<unsigned char> random(bytes);
  FillRandom(random.data(), bytes);
  std::string text;
  text.reserve(bytes * 2);
  for (const unsigned char byte : random) {
    // The high half comes first: 0x3F gives "3", then "f".
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

}  // namespace platform
