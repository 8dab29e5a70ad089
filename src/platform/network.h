#pragma once

#include <array>
#include <optional>

namespace platform {

// The bytes of an address such as "2001:db8::1"; nothing for any other text.
std::optional<std::array<char, 16>> ReadIpv6Address(const char* text);

}  // namespace platform
