#include "server/cookies.h"

#include <algorithm>
#include <ctime>
#include <optional>
#include <string>
#include <vector>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/scanning.h"
#include "server/answer.h"
#include "server/request.h"

namespace {

using ChangedCookie = HAnswer::ChangedCookie;

std::vector<ChangedCookie>& GetChangedCookies() { return HAnswer::GetInstance().GetCookies(); }

void Remember(const char* name, std::optional<HString> value) {
  for (ChangedCookie& cookie : GetChangedCookies()) {
    if (cookie.name != name) continue;
    cookie.value = std::move(value);
    return;
  }
  GetChangedCookies().push_back({name, std::move(value)});
}

// "Thu, 01 Jan 1970 00:00:01 GMT"
std::string FormatExpiry(int64_t seconds) {
  const std::time_t time = seconds;
  std::tm fields{};
  gmtime_r(&time, &fields);
  char text[40];
  return {text, std::strftime(text, sizeof text, "%a, %d %b %Y %H:%M:%S GMT", &fields)};
}

// The folder that the program is reached in.
std::string GetScriptFolder() {
  const HString script = GetRequestVariable("SCRIPT_NAME");
  const int32_t end = script.ReverseFindChar('/');
  return end < 0 ? "/" : std::string(script.Left(end + 1).View());
}

void WriteCookieLine(const char* name, const HString& value, const CookieOptions& options) {
  std::string line = std::string(name) + "=" + std::string(value.View());
  if (options.expires) line += "; expires=" + FormatExpiry(options.expires);
  const std::string path =
      options.path.IsEmpty() ? GetScriptFolder() : std::string(options.path.View());
  for (const std::string_view part :
       {std::string_view(name), value.View(), std::string_view(path), options.domain.View()}) {
    if (part.find(';') != std::string_view::npos) throw HServerException(kErrorInternal);
  }
  line += "; path=" + path;
  if (!options.domain.IsEmpty()) line += "; domain=" + std::string(options.domain.View());
  if (GetCurrentRequest().IsHttps()) line += "; secure";
  if (options.http_only) line += "; HttpOnly";
  line += "; SameSite=Lax";
  HAnswer::GetInstance().SetHeaderLine("Set-Cookie " + std::string(name), "Set-Cookie", line);
}

}  // namespace

bool GetCookieValue(const char* name, HString& value) {
  for (const ChangedCookie& cookie : GetChangedCookies()) {
    if (cookie.name != name) continue;
    if (cookie.value) value = *cookie.value;
    return cookie.value.has_value();
  }
  const HString sent = GetRequestVariable("HTTP_COOKIE");
  std::string_view rest = sent.View();
  while (!rest.empty()) {
    std::string_view cookie = TakeUntil(rest, ';');
    cookie = SkipBlanks(cookie);
    const size_t equals = cookie.find('=');
    if (equals == std::string_view::npos || cookie.substr(0, equals) != name) continue;
    value = cookie.substr(equals + 1);
    return true;
  }
  return false;
}

void WriteSetCookie(const char* name, const HString& value, const CookieOptions& options) {
  WriteCookieLine(name, value, options);
  Remember(name, value);
}

void DeleteCookie(const char* name) {
  WriteCookieLine(name, HString(), {.expires = 1, .http_only = true});
  Remember(name, std::nullopt);
}
