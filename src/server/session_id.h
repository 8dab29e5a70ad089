#pragma once

#include <algorithm>
#include <cstddef>
#include <string_view>

// Whether a text that came from outside has exactly the form of an id from the system's random
// source, and so can name a file.
constexpr bool IsHexId(std::string_view text, size_t digits) {
  return text.size() == digits && std::all_of(text.begin(), text.end(), [](char c) {
           return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'f');
         });
}
