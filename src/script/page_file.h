#pragma once

#include <string>

#include "foundation/text/string.h"

// Reads the file of a page, "NAME.html" in the server's folder of pages or else in the shared one.
// kErrorPageMissing when there is none, and for a name that leads elsewhere.
std::string ReadPageFile(const HString& page);

// The same for a page that a request asks for. It gets no fragments, whose names begin with "_" and
// which only run within other pages, and the error page "er" only for an error.
std::string ReadRequestedPage(const HString& page, bool is_error);
