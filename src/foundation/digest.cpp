// The digests' plain entry points: the library's newer ones load its configuration and providers
// first, which a process that serves one request would pay for every time.
#define OPENSSL_SUPPRESS_DEPRECATED
#include "foundation/digest.h"

#include <openssl/md5.h>
#include <openssl/sha.h>

namespace {

// Runs the three steps of one OpenSSL digest. kSize must be the number of bytes that kFinal
// writes, since it writes into the array without knowing its length.
template <class Context, size_t kSize, auto kInit, auto kUpdate, auto kFinal>
std::array<uint8_t, kSize> Digest(std::string_view bytes) {
  std::array<uint8_t, kSize> digest;
  Context context;
  kInit(&context);
  kUpdate(&context, bytes.data(), bytes.size());
  kFinal(digest.data(), &context);
  return digest;
}

// The view borrows the array's bytes, so it must not outlive the digest. A temporary digest lasts
// only to the end of the full expression.
template <size_t kSize>
std::string_view ViewOf(const std::array<uint8_t, kSize>& digest) {
  return {reinterpret_cast<const char*>(digest.data()), kSize};
}

template <auto kDigest>
std::string Hmac(std::string_view key, std::string_view text) {
  // Copies the digest into a string before the temporary array ends.
  const auto digest = [](std::string_view bytes) { return std::string(ViewOf(kDigest(bytes))); };
  // Both MD5 and SHA-256 work on blocks of 64 bytes. A digest with another block size, such as
  // SHA-512 with 128, cannot use this template as it is.
  constexpr size_t kBlockSize = 64;
  // A key of 64 bytes is used as it is; one of 65 is replaced by its digest, 16 bytes for MD5, and
  // padded with zeros by the next line.
  std::string inner = key.size() > kBlockSize ? digest(key) : std::string(key);
  inner.resize(kBlockSize);
  // Copied before the XOR, as both pads start from the same padded key.
  std::string outer = inner;
  for (char& byte : inner) byte ^= 0x36;
  for (char& byte : outer) byte ^= 0x5C;
  return digest(outer + digest(inner.append(text)));
}

}  // namespace

HString ToHex(std::string_view bytes, bool upper_case) {
  const char* const digits = upper_case ? "0123456789ABCDEF" : "0123456789abcdef";
  HString text(static_cast<int>(bytes.size()) * 2 + 1);
  for (const char byte : bytes) {
    // Without the cast a byte from 0x80 up could be negative where char is signed, and so would
    // the index. 0xA7 gives 10 and then 7, hence "a7".
    text += digits[static_cast<uint8_t>(byte) >> 4];
    text += digits[byte & 15];
  }
  return text;
}

std::array<uint8_t, 16> Md5Digest(std::string_view bytes) {
  return Digest<MD5_CTX, 16, MD5_Init, MD5_Update, MD5_Final>(bytes);
}

std::array<uint8_t, 32> Sha256Digest(std::string_view bytes) {
  return Digest<SHA256_CTX, 32, SHA256_Init, SHA256_Update, SHA256_Final>(bytes);
}

HString Md5Hex(std::string_view bytes) { return ToHex(ViewOf(Md5Digest(bytes))); }

HString Sha256Hex(std::string_view bytes, bool upper_case) {
  return ToHex(ViewOf(Sha256Digest(bytes)), upper_case);
}

HByteString Sha2Digest(int size, std::string_view bytes) {
  switch (size) {
    case 32:
    case 256:
      return ViewOf(Sha256Digest(bytes));
    case 48:
    case 384:
      // SHA-384 runs on the context of SHA-512 and differs in its start values and its shorter
      // result.
      return ViewOf(Digest<SHA512_CTX, 48, SHA384_Init, SHA384_Update, SHA384_Final>(bytes));
    case 64:
    case 512:
      return ViewOf(Digest<SHA512_CTX, 64, SHA512_Init, SHA512_Update, SHA512_Final>(bytes));
    default:
      return {};
  }
}

std::string HmacMd5(std::string_view key, std::string_view text) {
  return Hmac<Md5Digest>(key, text);
}

std::string HmacSha256(std::string_view key, std::string_view text) {
  return Hmac<Sha256Digest>(key, text);
}
