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
  if (!begins("http:") && !begins("https:") && !begins("//")) return false;
  HString own;
  return !GetCurrentServer().GetBaseURL(own) || !begins(own.View());
}

std::string MakeDetour(std::string_view escaped) {
  const HString address = HtmlToPlainText(escaped);
  return HString::Formatted("%s?p=outside&amp;To=%s", GetCurrentServer().GetProgramName(),
                            UrlEncodeForm(address.View()))
      .GetText();
}

}  // namespace

void LeadLinksOutside(std::string& page) {
  const std::string_view text = page;
  std::string changed;
  size_t copied = 0;
  // Quotation marks in texts are escaped, so these stand only in tags.
  for (size_t at = 0; (at = text.find("=\"", at)) != text.npos;) {
    at += 2;
    const std::string_view before = text.substr(0, at);
    const size_t end = std::min(text.size(), text.find('"', at));
    const std::string_view value = text.substr(at, end - at);
    if (before.ends_with(kLink) && IsOutside(value)) {
      changed.append(text.substr(copied, at - copied)).append(MakeDetour(value));
      copied = end;
    } else if (before.ends_with(kPicture) && IsOutside(value)) {
      changed.append(text.substr(copied, at - kPicture.size() - copied)).append(kPictureText);
      copied = at;
    }
    at = end;
  }
  if (copied != 0) page = changed.append(text.substr(copied));
}
