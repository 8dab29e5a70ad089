#pragma once

#include <cstdint>
#include <optional>

#include "foundation/text/string.h"

// What the web server tells about the request, beside its arguments.

// How a request came in. Without a web server the program runs from a command line.
enum class RequestMethod : int32_t { kCommandLine = 0, kPost = 1, kGet = 2, kHead = 3 };

// Nothing for a method that this system does not serve.
std::optional<RequestMethod> ReadRequestMethod();

// A variable of the web server; empty when it is not set.
HString GetRequestVariable(const char* name);

// The length of the request's body. HServerException 10601 when it is no number, or as large as the
// largest 32-bit one.
int32_t GetContentLength();
