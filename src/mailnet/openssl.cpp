#include "mailnet/openssl.h"

#include <dlfcn.h>

#include <csignal>
#include <optional>
#include <stdexcept>

#include "foundation/logs/error_log.h"

namespace {

void* Check(void* found) {
  if (!found) throw std::runtime_error(dlerror());
  return found;
}

}  // namespace

OpenSsl::Symbol OpenSsl::Find(const char* name) {
  // The version that the headers belong to. It brings libcrypto along, which is searched as well.
  constexpr char kLibrary[] = "libssl.so." OPENSSL_MSTR(OPENSSL_SHLIB_VERSION);
  static void* const library = Check(dlopen(kLibrary, RTLD_NOW | RTLD_LOCAL));
  return {Check(dlsym(library, name))};
}

const OpenSsl* OpenSsl::Load() {
  static const auto loaded = []() -> std::optional<OpenSsl> {
    std::signal(SIGPIPE, SIG_IGN);  // the library's writes raise it when the peer has gone
    try {
      return OpenSsl();
    } catch (const std::runtime_error& error) {
      WriteErrorLog(HString("no TLS connection is possible: ") + error.what());
      return std::nullopt;
    }
  }();
  return loaded ? &*loaded : nullptr;
}
