#include "apps/mailer/blacklist.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <vector>

#include "apps/mailer/errors.h"
#include "foundation/files/config_file.h"
#include "foundation/text/scanning.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/arrays.h"
#include "mailnet/socket_io.h"
#include "platform/environment.h"
#include "server/paths.h"

namespace {

std::optional<uint32_t> ParseNumber(std::string_view text, uint32_t highest) {
  text = TrimmedView(text);
  uint32_t number = 0;
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number);
  if (error != std::errc() || stop != end || number > highest) return std::nullopt;
  return number;
}

std::optional<uint32_t> ParseDottedAddress(std::string_view text) {
  if (std::ranges::count(text, '.') != 3) return std::nullopt;
  uint32_t address = 0;
  for (int i = 0; i < 4; ++i) {
    const auto byte = ParseNumber(TakeUntil(text, '.'), 255);
    if (!byte) return std::nullopt;
    address = address << 8 | *byte;
  }
  return address;
}

// The system takes each of these for the machine that it runs on.
std::string_view NameThisMachine(std::string_view address) {
  constexpr std::string_view kOtherNames[] = {"0.0.0.0", "::", "::1"};
  return std::ranges::count(kOtherNames, address) > 0 ? "127.0.0.1" : address;
}

struct Subnet {
  uint32_t address;
  uint32_t mask;
  uint32_t port;  // 0 for all

  static std::optional<Subnet> Parse(std::string_view entry) {
    const auto address = ParseDottedAddress(TakeUntil(entry, '/'));
    const bool has_port = entry.find(':') != entry.npos;
    const auto bits = ParseNumber(TakeUntil(entry, ':'), 32);
    const auto port = has_port ? ParseNumber(entry, UINT16_MAX) : 0u;
    if (!address || !bits || !port) return std::nullopt;
    return Subnet{*address, *bits == 0 ? 0 : ~0u << (32 - *bits), *port};
  }

  bool Holds(std::string_view host_address, uint16_t host_port) const {
    if (port != 0 && port != host_port) return false;
    const auto dotted = ParseDottedAddress(host_address);
    return mask == 0 || (dotted && ((*dotted ^ address) & mask) == 0);
  }
};

// Nothing when the directory has no such file.
std::optional<HStringArray> ReadEntries(const HString& directory) {
  HConfigFile file;
  HFileException error;
  if (!file.Load(directory + "mailserver.ini", &error)) {
    if (error.GetCause() == kFileErrorNotFound) return std::nullopt;
    throw error;
  }
  HStringArray entries;
  entries.AddSplit(file.GetValue("Black", "Subnet").GetString(), ',');
  return entries;
}

bool IsAllowedIn(const HString& directory, const HString& host, uint16_t port) {
  const auto entries = ReadEntries(directory);
  if (!entries) return true;
  // A connection tries every address of a name.
  const std::vector<HString> addresses = GetHostAddresses(host);
  for (const HString& entry : *entries) {
    const auto subnet = Subnet::Parse(entry);
    const auto is_listed = [&](const HString& address) {
      return subnet->Holds(NameThisMachine(address), port);
    };
    if (subnet && std::ranges::any_of(addresses, is_listed)) return false;
  }
  return !addresses.empty();
}

}  // namespace

bool HMailLogic::IsMailServerAllowed(const HString& host, uint16_t port) {
  return IsAllowedIn(platform::ProgramDirectory() + "/", host, port) &&
         IsAllowedIn(GetUserDirectory(), host, port);
}

void HMailLogic::AssertMailServerAllowed(const HString& host, uint16_t port) {
  if (!IsMailServerAllowed(host, port)) throw HMailException(mailer::kErrorPop3Blacklisted);
}

void HMailLogic::AssertSmtpServerAllowed(const HString& host, uint16_t port) {
  if (host.IsEmpty() || IsMailServerAllowed(host, port)) return;
  throw HMailException(mailer::kErrorSmtpBlacklisted);
}
