#include "mobile/outside_links.h"

#include <algorithm>
#include <string_view>

#include "foundation/text/string_search.h"
#include "foundation/text/text_functions.h"
#include "server/html/html_text.h"
#include "server/server.h"

namespace {

constexpr std::string_view kLink = " href=\"";
constexpr std::string_view kPicture = " src=\"";
constexpr std::string_view kPictureText = " alt=\"";

bool IsOutside(std::string_view address) {
  const auto begins = [address](std::string_view start) {
    return address.size() >= start.size() &&
           StrCompareNoCaseN(address.data(), start.data(), static_cast<int>(start.size())) == 0;
  };
  HString own;
  if (GetCurrentServer().GetBaseURL(own) && begins(own.View())) return false;
  return begins("http:") || begins("https:") || begins("//");
}

std::string MakeDetour(std::string_view escaped) {
  const HString address = HtmlToPlainText(escaped);
  return HString::Formatted("%s?p=outside&amp;To=%s", GetCurrentServer().GetProgramName(),
                            UrlEncodeForm(address.View()))
      .GetText();
}

}  // namespace

void LeadLinksOutside(std::string& page) {
  std::string changed;
  std::string_view rest = page;
  // Quotation marks in texts are escaped, so these stand only in tags.
  for (size_t at; (at = rest.find("=\"")) != rest.npos;) {
    const std::string_view before = rest.substr(0, at + 2);
    const size_t end = std::min(rest.size(), rest.find('"', at + 2));
    const std::string_view value = rest.substr(at + 2, end - at - 2);
    rest.remove_prefix(end);
    if (before.ends_with(kLink) && IsOutside(value)) {
      changed.append(before).append(MakeDetour(value));
    } else if (before.ends_with(kPicture) && IsOutside(value)) {
      changed.append(before.substr(0, before.size() - kPicture.size()));
      changed.append(kPictureText).append(value);
    } else {
      changed.append(before).append(value);
    }
  }
  page = changed.append(rest);
}
