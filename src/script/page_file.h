#pragma once

#include <string>

#include "foundation/string.h"

// Whether a request may ask for the page. Fragments, whose names begin with "_", only run within
// other pages, and the error page "er" only for an error.
bool MayBeRequested(const HString& page, bool is_error);

// Reads the file of a page, "NAME.html" in the server's folder of pages or else in the shared one.
// PageError 302 when there is none, and for a name that leads elsewhere.
std::string ReadPageFile(const HString& page);
