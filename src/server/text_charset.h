#pragma once

#include <string>
#include <string_view>

// Finds out which charset a plain text is in, of the two that not every browser finds by itself. It
// takes the text in pieces of any size.
class TextCharset {
 public:
  // False when the rest of the text can change nothing any more.
  bool Read(std::string_view piece);
  // "UTF-8", "Shift_JIS", or null for every other. ASCII needs no name, and ISO-2022-JP looks like
  // it.
  const char* GetName() const;

 private:
  void ReadUtf8(std::string_view piece);
  void ReadShiftJis(std::string_view piece);

  bool is_utf8_ = true;
  bool is_beyond_ascii_ = false;
  std::string last_;  // the last character so far, perhaps in part

  bool is_shift_jis_ = true;
  bool has_kana_ = false;
  bool is_in_character_ = false;
};
