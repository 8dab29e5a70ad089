#pragma once

#include <string_view>
#include <vector>

#include "foundation/text/string.h"

// What a reader sees of HTML, as plain text: <br>, <hr> and blocks end lines, and white space only
// parts words, but in <pre>. Of scripts and style sheets nothing is left.
HString HtmlToPlainText(std::string_view html);

// The web addresses that its links lead to, each once.
std::vector<HString> ListWebLinks(std::string_view html);

// The text as HTML that keeps its lines and blanks.
HString PlainTextToHtml(std::string_view text);
