#include "server/unreached/html_viewer.h"

#include <algorithm>

#include "foundation/text/string.h"
#include "server/html/html_writer.h"
#include "server/response.h"

namespace {

constexpr std::string_view kBlanks = " \t\r\n";

}  // namespace

bool HHtmlViewer::Show(std::string_view html) {
  if (!Sanitize(html)) return false;
  WriteOutput(GetResult());
  return true;
}

std::string HHtmlViewer::MakeText(std::string_view text) const {
  const std::string html = MakeEscapedHtml(text, !IsInside("a"));
  if (IsInside("pre")) return html;
  // At either end of the text they only lay out the markup.
  const size_t begin = std::min(html.find_first_not_of(kBlanks), html.size());
  const size_t end = html.find_last_not_of(kBlanks) + 1;
  std::string lines;
  for (size_t i = 0; i < html.size(); ++i) {
    if (html[i] == '\n' && i > begin && i < end) lines += "<br>";
    lines += html[i];
  }
  return lines;
}
