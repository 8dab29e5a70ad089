#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

// An address that somebody typed into a text.
struct TextLink {
  size_t begin;
  size_t end;
  bool is_mail;
};

// The first http, https or mail address at `start` or behind. Signs that end a sentence are not
// part of it.
std::optional<TextLink> FindTextLink(std::string_view text, size_t start);
