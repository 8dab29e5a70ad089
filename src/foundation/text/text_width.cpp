#include "foundation/text/text_width.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>

#include "foundation/text/character_references.h"

namespace {

UBreakIterator* OpenBreakIterator(UBreakIteratorType type) {
  UErrorCode status = U_ZERO_ERROR;
  UBreakIterator* iterator = ubrk_open(type, "ja", nullptr, 0, &status);
  return U_SUCCESS(status) ? iterator : nullptr;
}

UBreakIterator* SetText(UBreakIterator* iterator, UText* text) {
  if (!iterator || !text) return iterator;
  UErrorCode status = U_ZERO_ERROR;
  ubrk_setUText(iterator, text, &status);
  return U_SUCCESS(status) ? iterator : nullptr;
}

}  // namespace

int StrCodePointWidth(int code_point) {
  if (u_getCombiningClass(code_point) != 0) return 0;
  switch (u_getIntPropertyValue(code_point, UCHAR_EAST_ASIAN_WIDTH)) {
    case U_EA_AMBIGUOUS:
    case U_EA_FULLWIDTH:
    case U_EA_WIDE:
      return 2;
    case U_EA_HALFWIDTH:
    case U_EA_NARROW:
      return 1;
    default:
      return 0;
  }
}

int StrDisplayWidth(std::string_view text) {
  int width = 0;
  while (!text.empty()) {
    int length;
    const int code_point = DecodeUtf8Char(text, &length);
    if (code_point >= 0) width += StrCodePointWidth(code_point);
    text.remove_prefix(length);
  }
  return width;
}

UBreakIterator* GetCachedBreakIterator1(UText* text) {
  static UBreakIterator* const characters = OpenBreakIterator(UBRK_CHARACTER);
  return SetText(characters, text);
}

UBreakIterator* GetCachedBreakIterator2(UText* text) {
  static UBreakIterator* const lines = OpenBreakIterator(UBRK_LINE);
  return SetText(lines, text);
}
