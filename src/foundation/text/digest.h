// Message digests and their text forms. Nothing that must stay secret is kept safe by MD5: it names
// things and speaks with peers that know no better.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/string.h"

// Two hexadecimal digits for each byte.
HString ToHex(std::string_view bytes, bool upper_case = false);

std::array<uint8_t, 16> Md5Digest(std::string_view bytes);
// 32 lower-case digits.
HString Md5Hex(std::string_view bytes);

// The same of bytes that come in parts. The final step leaves nothing of them in the context.
struct HMd5Context {
  alignas(8) uint8_t state[96];
};
void Md5Init(HMd5Context& context);
void Md5Update(HMd5Context& context, std::string_view bytes);
std::array<uint8_t, 16> Md5Final(HMd5Context& context);

std::array<uint8_t, 32> Sha256Digest(std::string_view bytes);
HString Sha256Hex(std::string_view bytes, bool upper_case = false);

// SHA-2 of 32, 48 or 64 bytes, or named by its bits: 256, 384 or 512. Empty for any other size.
HByteString Sha2Digest(int size, std::string_view bytes);

// The same in parts. False, with the context as it was, for any other size.
struct HSha2Context {
  int size;
  alignas(8) uint8_t state[216];
};
bool Sha2Init(HSha2Context& context, int size);
void Sha2Update(HSha2Context& context, std::string_view bytes);
HByteString Sha2Final(HSha2Context& context);

// HMAC (RFC 2104): bytes that only those who know the key can make of the text.
std::string HmacMd5(std::string_view key, std::string_view text);
std::string HmacSha256(std::string_view key, std::string_view text);
