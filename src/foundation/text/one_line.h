#pragma once

#include "foundation/text/string.h"

// The text with a blank for each line break, be that CR LF, CR or LF.
inline HString ToOneLine(HString text) {
  for (const char* line_break : {"\r\n", "\r", "\n"}) text.Replace(line_break, " ");
  return text;
}
