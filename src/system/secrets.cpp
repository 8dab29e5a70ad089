// The cipher's plain entry points: the library's newer ones come with all of its algorithms, whose
// tables every process would relocate at its start.
#define OPENSSL_SUPPRESS_DEPRECATED
#include "system/secrets.h"

#include <openssl/aes.h>
#include <openssl/crypto.h>
#include <openssl/modes.h>

#include <memory>
#include <new>
#include <optional>
#include <string>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/files/file.h"
#include "foundation/page_state.h"
#include "foundation/text/base64.h"
#include "foundation/text/digest.h"
#include "platform/file_system.h"
#include "platform/random.h"
#include "server/paths.h"
#include "server/server.h"
#include "server/session_id.h"

namespace {

constexpr std::string_view kSealed = "{s1}";
// What the keys of the two kinds of seal are for.
constexpr std::string_view kForStore = "seal";
constexpr std::string_view kForLinks = "link";
constexpr size_t kKeySize = 32;
constexpr size_t kNonceSize = 12;
constexpr size_t kTagSize = 16;

// The first user of the installation makes the key; of two at once, the other takes it over.
std::string ReadInstallationKey() {
  const HString folder = GetUserDirectory() + "xn5p";
  const std::string path = (folder + "/installation.key").GetText();
  std::string key;
  if (platform::ReadWholeFile(path, key)) {
    MakePrivateDirectory(folder);
    const std::error_code error = platform::CreatePrivateFile(path, platform::RandomHex(kKeySize));
    if (error && error != std::errc::file_exists) ThrowFileException(error);
    platform::ReadWholeFile(path, key);
  }
  if (!IsHexId(key, 2 * kKeySize)) throw HServerException(kErrorInternal);
  return key;
}

// One key for each purpose, so that what one use gives away helps with no other.
std::string GetKey(std::string_view purpose) {
  struct InstallationKey {
    std::string text = ReadInstallationKey();
  };
  return HmacSha256(GetPageState<InstallationKey>().text, purpose);
}

const unsigned char* Bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}
unsigned char* Bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

// AES-256 in Galois/counter mode, for one text: the nonce must differ from text to text.
class Cipher {
 public:
  Cipher(std::string_view key, std::string_view nonce) : mode_(nullptr, CRYPTO_gcm128_release) {
    AES_set_encrypt_key(Bytes(key), 8 * kKeySize, &key_);
    mode_.reset(CRYPTO_gcm128_new(&key_, EncryptBlock));
    if (!mode_) throw std::bad_alloc();
    CRYPTO_gcm128_setiv(mode_.get(), Bytes(nonce), nonce.size());
  }
  ~Cipher() { OPENSSL_cleanse(&key_, sizeof key_); }

  std::string Encrypt(std::string_view text) {
    std::string encrypted(text.size(), '\0'), tag(kTagSize, '\0');
    CRYPTO_gcm128_encrypt(mode_.get(), Bytes(text), Bytes(encrypted), text.size());
    CRYPTO_gcm128_tag(mode_.get(), Bytes(tag), tag.size());
    return encrypted + tag;
  }

  // Nothing unless the tag proves every byte.
  std::optional<std::string> Decrypt(std::string_view encrypted, std::string_view tag) {
    std::string text(encrypted.size(), '\0');
    CRYPTO_gcm128_decrypt(mode_.get(), Bytes(encrypted), Bytes(text), text.size());
    if (CRYPTO_gcm128_finish(mode_.get(), Bytes(tag), tag.size()) != 0) return std::nullopt;
    return text;
  }

 private:
  static void EncryptBlock(const unsigned char* in, unsigned char* out, const void* key) {
    AES_encrypt(in, out, static_cast<const AES_KEY*>(key));
  }

  AES_KEY key_;
  std::unique_ptr<GCM128_CONTEXT, decltype(&CRYPTO_gcm128_release)> mode_;
};

std::string Seal(std::string_view purpose, const HString& text) {
  std::string nonce(kNonceSize, '\0');
  platform::FillRandom(nonce.data(), nonce.size());
  return nonce + Cipher(GetKey(purpose), nonce).Encrypt(text.View());
}

std::optional<std::string> Unseal(std::string_view purpose, std::string_view sealed) {
  if (sealed.size() < kNonceSize + kTagSize) return std::nullopt;
  const size_t end = sealed.size() - kTagSize;
  return Cipher(GetKey(purpose), sealed.substr(0, kNonceSize))
      .Decrypt(sealed.substr(kNonceSize, end - kNonceSize), sealed.substr(end));
}

}  // namespace

HString SealSecret(const HString& text) {
  if (text.IsEmpty()) return HString();
  return std::string(kSealed) + EncodeBase64(Seal(kForStore, text));
}

HString OpenSecret(const HString& stored) {
  const std::string_view text = stored.View();
  if (!text.starts_with(kSealed)) return stored;
  try {
    if (const auto secret = Unseal(kForStore, DecodeBase64(text.substr(kSealed.size()))))
      return *secret;
  } catch (const HException&) {
    // The key itself cannot be read.
  }
  GetCurrentServer().LogError("A stored secret does not open with the key of this installation");
  return HString();
}

HString SealForLink(const HString& text) { return EncodeBase64(Seal(kForLinks, text)); }

HString OpenFromLink(const HString& sealed) {
  return Unseal(kForLinks, DecodeBase64(sealed.View())).value_or("");
}

HString KeyedDigest(const char* purpose, const HString& text) {
  return ToHex(HmacSha256(GetKey(std::string("digest ") + purpose), text.View()));
}
