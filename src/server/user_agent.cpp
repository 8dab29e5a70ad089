#include "server/user_agent.h"

#include <cstdlib>

#include "server/request.h"

namespace {

bool Says(const char* word) { return GetRequestVariable("HTTP_USER_AGENT").Find(word) >= 0; }

}  // namespace

bool UserAgentIsAndroid() { return Says("Android"); }

bool UserAgentIsIOS() { return Says("iPhone") || Says("iPad") || Says("iPod"); }

bool UserAgentIsMac() { return Says("Mac"); }

bool UserAgentIsPlexonMobile() { return Says("plexon_mobile"); }

bool UserAgentIsRavik() { return Says("RAVIK"); }

bool UserAgentIsSafari() { return Says("AppleWebKit"); }

bool UserAgentIsMSIE5(bool or_later) {
  constexpr std::string_view kName = "MSIE ";
  const HString agent = GetRequestVariable("HTTP_USER_AGENT");
  const int32_t name = agent.Find(kName.data());
  if (name < 0) return false;
  const double version = std::strtod(agent.GetText() + name + kName.size(), nullptr);
  return or_later ? version >= 5.0 : version == 5.0;
}

bool UserAgentIsNetscape4(bool or_later) {
  return (Says("Mozilla/4") && !Says("compatible")) || (or_later && Says("Netscape"));
}

std::string_view GetNumberKeys() {
  return UserAgentIsIOS() ? "istyle=\"4\"" : "istyle=\"4\" inputmode=\"decimal\"";
}
