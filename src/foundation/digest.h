// Message digests and their text forms. Nothing that must stay secret is kept safe by MD5: it names
// things and speaks with peers that know no better.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/string.h"

// Two hexadecimal digits for each byte.
HString ToHex(std::string_view bytes, bool upper_case = false);

std::array<uint8_t, 16> Md5Digest(std::string_view bytes);
// 32 lower-case digits.
HString Md5Hex(std::string_view bytes);

std::array<uint8_t, 32> Sha256Digest(std::string_view bytes);
HString Sha256Hex(std::string_view bytes, bool upper_case = false);

// SHA-2 of 32, 48 or 64 bytes, or named by its bits: 256, 384 or 512. Empty for any other size.
HByteString Sha2Digest(int size, std::string_view bytes);

// HMAC (RFC 2104): bytes that only those who know the key can make of the text.
std::string HmacMd5(std::string_view key, std::string_view text);
std::string HmacSha256(std::string_view key, std::string_view text);
