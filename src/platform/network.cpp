#include "platform/network.h"

#include <arpa/inet.h>

std::optional<std::array<char, 16>> platform::ReadIpv6Address(const char* text) {
  std::array<char, 16> bytes{};
  if (inet_pton(AF_INET6, text, bytes.data()) != 1) return std::nullopt;
  return bytes;
}
