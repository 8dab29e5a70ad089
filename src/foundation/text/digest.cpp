// The digests' plain entry points: the library's newer ones load its configuration and providers
// first, which a process that serves one request would pay for every time.
#define OPENSSL_SUPPRESS_DEPRECATED
#include "foundation/text/digest.h"

#include <openssl/crypto.h>
#include <openssl/md5.h>
#include <openssl/sha.h>

namespace {

// The library's context lies in ours, which has room for the largest.
template <class Context, class Holder>
Context* In(Holder& holder) {
  // A library context larger than our state would be written past its end; this stops the build
  // instead. The holders align their state to 8 bytes for the sake of the cast below.
  static_assert(sizeof(Context) <= sizeof holder.state);
  return reinterpret_cast<Context*>(holder.state);
}

// The view points into the array, so a temporary digest must be used up within the same
// expression, as Md5Hex does.
template <size_t kSize>
std::string_view ViewOf(const std::array<uint8_t, kSize>& digest) {
  return {reinterpret_cast<const char*>(digest.data()), kSize};
}

template <auto kDigest>
std::string Hmac(std::string_view key, std::string_view text) {
  const auto digest = [](std::string_view bytes) { return std::string(ViewOf(kDigest(bytes))); };
  // The block size of both MD5 and SHA-256. A digest with larger blocks, such as SHA-512 with its
  // 128 bytes, could not use this template as it is.
  constexpr size_t kBlockSize = 64;
  // A key longer than a block is replaced by its digest; either is then filled up with zero bytes.
  // The outer block is copied before the XOR, since both start from the same padded key.
  std::string inner = key.size() > kBlockSize ? digest(key) : std::string(key);
  inner.resize(kBlockSize);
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
    // Without the cast a char of 0x80 or more could be negative and index before the digits. 0xE9
    // gives 14 and 9, so "e9".
    text += digits[static_cast<uint8_t>(byte) >> 4];
    text += digits[byte & 15];
  }
  return text;
}

void Md5Init(HMd5Context& context) { MD5_Init(In<MD5_CTX>(context)); }

void Md5Update(HMd5Context& context, std::string_view bytes) {
  MD5_Update(In<MD5_CTX>(context), bytes.data(), bytes.size());
}

std::array<uint8_t, 16> Md5Final(HMd5Context& context) {
  std::array<uint8_t, 16> digest;
  MD5_Final(digest.data(), In<MD5_CTX>(context));
  // Unlike a plain memset, OPENSSL_cleanse is not optimised away. The context needs Md5Init before
  // it is used again.
  OPENSSL_cleanse(&context, sizeof context);
  return digest;
}

std::array<uint8_t, 16> Md5Digest(std::string_view bytes) {
  HMd5Context context;
  Md5Init(context);
  Md5Update(context, bytes);
  return Md5Final(context);
}

std::array<uint8_t, 32> Sha256Digest(std::string_view bytes) {
  std::array<uint8_t, 32> digest;
  SHA256_CTX context;
  SHA256_Init(&context);
  SHA256_Update(&context, bytes.data(), bytes.size());
  SHA256_Final(digest.data(), &context);
  return digest;
}

HString Md5Hex(std::string_view bytes) { return ToHex(ViewOf(Md5Digest(bytes))); }

HString Sha256Hex(std::string_view bytes, bool upper_case) {
  return ToHex(ViewOf(Sha256Digest(bytes)), upper_case);
}

bool Sha2Init(HSha2Context& context, int size) {
  switch (size) {
    case 32:
    case 256:
      context.size = 32;
      return SHA256_Init(In<SHA256_CTX>(context));
    case 48:
    case 384:
      context.size = 48;
      // SHA-384 is SHA-512 with other starting values and a shorter result, so both share
      // SHA512_CTX. The digest length kept in it makes SHA512_Final write 48 bytes here.
      return SHA384_Init(In<SHA512_CTX>(context));
    case 64:
    case 512:
      context.size = 64;
      return SHA512_Init(In<SHA512_CTX>(context));
    default:
      return false;
  }
}

void Sha2Update(HSha2Context& context, std::string_view bytes) {
  if (context.size == 32) {
    SHA256_Update(In<SHA256_CTX>(context), bytes.data(), bytes.size());
  } else {
    SHA512_Update(In<SHA512_CTX>(context), bytes.data(), bytes.size());
  }
}

HByteString Sha2Final(HSha2Context& context) {
  uint8_t digest[64];
  // Read first, because the cleansing below clears context.size as well.
  const int size = context.size;
  if (size == 32) {
    SHA256_Final(digest, In<SHA256_CTX>(context));
  } else {
    SHA512_Final(digest, In<SHA512_CTX>(context));
  }
  OPENSSL_cleanse(&context, sizeof context);
  return std::string_view(reinterpret_cast<const char*>(digest), static_cast<size_t>(size));
}

HByteString Sha2Digest(int size, std::string_view bytes) {
  HSha2Context context;
  if (!Sha2Init(context, size)) return {};
  Sha2Update(context, bytes);
  return Sha2Final(context);
}

std::string HmacMd5(std::string_view key, std::string_view text) {
  return Hmac<Md5Digest>(key, text);
}

std::string HmacSha256(std::string_view key, std::string_view text) {
  return Hmac<Sha256Digest>(key, text);
}
