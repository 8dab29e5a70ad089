#include "server/text_charset.h"

#include <algorithm>
#include <utility>

#include "foundation/text/charset.h"
#include "foundation/text/string_search.h"

bool TextCharset::Read(std::string_view piece) {
  if (is_utf8_) ReadUtf8(piece);
  if (is_shift_jis_) ReadShiftJis(piece);
  return is_utf8_ || is_shift_jis_;
}

const char* TextCharset::GetName() const {
  if (is_utf8_ && IsValidUtf8(last_)) return is_beyond_ascii_ ? "UTF-8" : nullptr;
  return is_shift_jis_ && has_kana_ && !is_in_character_ ? "Shift_JIS" : nullptr;
}

void TextCharset::ReadUtf8(std::string_view piece) {
  const std::string text = std::exchange(last_, {}).append(piece);
  is_beyond_ascii_ |= std::ranges::any_of(text, [](char byte) { return (byte & 0x80) != 0; });
  // The last character may go on in the next piece.
  size_t end = text.size();
  while (end > 0 && text.size() - end < 4 && Utf8IsTrail(text[--end])) {
  }
  is_utf8_ = IsValidUtf8(std::string_view(text).substr(0, end));
  last_ = text.substr(end);
}

// EUC-JP passes for it too, but has none of the bytes with which hiragana and katakana begin here.
void TextCharset::ReadShiftJis(std::string_view piece) {
  for (const char byte : piece) {
    const auto code = static_cast<unsigned char>(byte);
    if (is_in_character_) {
      is_shift_jis_ &= code >= 0x40 && code != 0x7F && code <= 0xFC;
      is_in_character_ = false;
    } else if (code >= 0x80 && (code < 0xA1 || code > 0xDF)) {
      is_shift_jis_ &= code != 0x80 && code != 0xA0 && code <= 0xFC;
      has_kana_ |= code == 0x82 || code == 0x83;
      is_in_character_ = true;
    }
  }
}
