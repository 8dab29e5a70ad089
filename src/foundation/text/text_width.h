// How wide a text is on paper and terminals, in columns, and where its lines may break.
#pragma once

#include <string_view>

#include "foundation/text/string.h"

struct UBreakIterator;
struct UText;

// 2 for full-width characters, 1 for half-width and Latin ones, 0 for combining marks and scripts
// without a width of their own.
int StrCodePointWidth(int code_point);
int StrDisplayWidth(std::string_view text);
inline int GetDisplayWidth(const HString& text) { return StrDisplayWidth(text.View()); }

// The process's own iterators over the characters that readers see (1) and over the places where a
// line may break (2), set on the text if there is one. Null when the library fails.
UBreakIterator* GetCachedBreakIterator1(UText* text = nullptr);
UBreakIterator* GetCachedBreakIterator2(UText* text = nullptr);
