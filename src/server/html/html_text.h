#pragma once

#include <string_view>

#include "foundation/text/string.h"

// What a reader sees of HTML, as plain text: <br>, <hr> and blocks end lines, and of scripts and
// style sheets nothing is left.
HString HtmlToPlainText(std::string_view html);

// The text as HTML that keeps its lines and blanks.
HString PlainTextToHtml(std::string_view text);
