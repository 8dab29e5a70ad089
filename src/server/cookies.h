#pragma once

#include <cstdint>

#include "foundation/text/string.h"

struct CookieOptions {
  // Seconds since 1970; 0 for a cookie that ends with the browser's session.
  int64_t expires = 0;
  // Empty for the folder that the program is reached in.
  HString path = {};
  HString domain = {};
  bool http_only = false;
};

// The value of a cookie: one set by this request comes before one that the browser sent.
// False when there is none.
bool GetCookieValue(const char* name, HString& value);
// Sets a cookie with the answer. A later call for the same name replaces the earlier one.
void WriteSetCookie(const char* name, const HString& value, const CookieOptions& options = {});
void DeleteCookie(const char* name);
