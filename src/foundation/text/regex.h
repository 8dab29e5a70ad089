// A regular expression over UTF-8 text: compiled once, then matched as often as needed. The syntax
// is that of the ICU library. All positions are bytes. Nothing throws: a pattern that does not
// compile matches nothing.
#pragma once

#include <memory>

#include "foundation/text/string.h"

struct URegularExpression;
struct UText;

class HRegex {
 public:
  HRegex() = default;
  explicit HRegex(const char* pattern, bool case_sensitive = false, bool multi_line = false,
                  bool dot_all = false) {
    Compile(pattern, case_sensitive, multi_line, dot_all);
  }

  void Clear() { expression_.reset(); }
  // With `multi_line`, "^" and "$" also match at line ends; with `dot_all`, "." also matches those.
  bool Compile(const char* pattern, bool case_sensitive = false, bool multi_line = false,
               bool dot_all = false);

  // The first match in `text` at or after `from`, which points into it (null: its beginning). False
  // for an empty text.
  bool Match(const char* text, const char* from = nullptr, const char** match_start = nullptr,
             const char** match_end = nullptr);

  // Assigns the text with every match replaced by `replacement`, taken literally, and returns how
  // many there were.
  int ReplaceAll(const char* text, const char* replacement, HString& out);

  // Match by match. The text handle must stay open as long as matches are asked for.
  bool Find(UText* text, int start = 0, int* match_start = nullptr, int* match_end = nullptr);
  bool FindNext(int* match_start = nullptr, int* match_end = nullptr);
  bool GetMatch(int* match_start, int* match_end) const;

 private:
  struct Closer {
    void operator()(URegularExpression* expression) const;
  };
  std::unique_ptr<URegularExpression, Closer> expression_;
};
