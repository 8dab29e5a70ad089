#pragma once

#include <string_view>

#include "foundation/text/string.h"

// The line of that name in a head, whose lines end with CR LF: what stands behind its colon,
// without blanks around it. Empty when there is none.
std::string_view FindHeaderLine(std::string_view head, std::string_view name);

// The parameter of a header line: the text of "filename" in `form-data; name=x; filename="a.txt"`.
// Browsers send a quote within a name as "%22", and older ones a backslash as it is.
bool GetHeaderParameter(std::string_view line, std::string_view name, HString& value);
