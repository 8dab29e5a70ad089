#include "system/secrets.h"

#include <openssl/evp.h>

#include <array>
#include <memory>
#include <string>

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
  if (!IsHexId(key, 2 * kKeySize)) throw HServerException(101);
  return key;
}

// One key for each purpose, so that what one use gives away helps with no other.
std::string GetKey(std::string_view purpose) {
  struct InstallationKey {
    std::string text = ReadInstallationKey();
  };
  return HmacSha256(GetPageState<InstallationKey>().text, purpose);
}

using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

unsigned char* Bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }
const unsigned char* Bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

std::string Seal(std::string_view purpose, const HString& text) {
  const std::string key = GetKey(purpose);
  std::string sealed(kNonceSize + static_cast<size_t>(text.GetLength()) + kTagSize, '\0');
  platform::FillRandom(sealed.data(), kNonceSize);
  unsigned char* body = Bytes(sealed) + kNonceSize;
  const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  int size = 0;
  if (!cipher ||
      !EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, Bytes(std::string_view(key)),
                          Bytes(sealed)) ||
      !EVP_EncryptUpdate(cipher.get(), body, &size, Bytes(text.View()), text.GetLength()) ||
      !EVP_EncryptFinal_ex(cipher.get(), body + size, &size) ||
      !EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, kTagSize, body + text.GetLength())) {
    throw HServerException(101);
  }
  return sealed;
}

bool Unseal(std::string_view purpose, std::string_view sealed, std::string& text) {
  if (sealed.size() < kNonceSize + kTagSize) return false;
  const std::string key = GetKey(purpose);
  std::string tag(sealed.substr(sealed.size() - kTagSize));
  const std::string_view body = sealed.substr(kNonceSize, sealed.size() - kNonceSize - kTagSize);
  text.resize(body.size());
  const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  int size = 0;
  return cipher &&
         EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, Bytes(std::string_view(key)),
                            Bytes(sealed)) &&
         EVP_DecryptUpdate(cipher.get(), Bytes(text), &size, Bytes(body),
                           static_cast<int>(body.size())) &&
         EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, kTagSize, tag.data()) &&
         EVP_DecryptFinal_ex(cipher.get(), Bytes(text) + size, &size) > 0;
}

}  // namespace

HString SealSecret(const HString& text) {
  if (text.IsEmpty()) return HString();
  return std::string(kSealed) + EncodeBase64(Seal(kForStore, text));
}

HString OpenSecret(const HString& stored) {
  const std::string_view text = stored.View();
  if (!text.starts_with(kSealed)) return stored;
  std::string secret;
  try {
    if (Unseal(kForStore, DecodeBase64(text.substr(kSealed.size())), secret)) return secret;
  } catch (const HException&) {
    // The key itself cannot be read.
  }
  GetCurrentServer().LogError("A stored secret does not open with the key of this installation");
  return HString();
}

HString SealForLink(const HString& text) { return EncodeBase64(Seal(kForLinks, text)); }

HString OpenFromLink(const HString& sealed) {
  std::string text;
  return Unseal(kForLinks, DecodeBase64(sealed.View()), text) ? HString(text) : HString();
}

HString KeyedDigest(const char* purpose, const HString& text) {
  return ToHex(HmacSha256(GetKey(std::string("digest ") + purpose), text.View()));
}
