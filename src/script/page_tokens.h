#pragma once

#include <string_view>

#include "foundation/values/value.h"

struct PageToken {
  enum Kind : char { kEnd, kName, kLiteral, kSymbol };

  // A symbol of one character is its own sign. Letters, which no symbol is, stand for the others.
  static constexpr char kNoSign = 0;
  static constexpr char kAnd = 'a';
  static constexpr char kOr = 'o';
  static constexpr char kNot = 'n';
  static constexpr char kEqualTo = 'e';
  static constexpr char kUnequalTo = 'u';
  static constexpr char kAtMost = 'm';
  static constexpr char kAtLeast = 'l';
  static constexpr char kInsertEnd = 'i';

  Kind kind = kEnd;
  char sign = kNoSign;
  // As it stands in the page.
  std::string_view text;
  // Of a literal: its text without quotes, or its number.
  HValue value;
};

// The name with which the text begins, behind any blanks; empty when something else stands there.
std::string_view ReadName(std::string_view text);

// Reads one statement or expression of a page, token by token. Faults are PageErrors of
// kErrorInternal.
class PageTokens {
 public:
  // Stands on the first token. The text ends where the line does.
  explicit PageTokens(std::string_view text) : rest_(text) { Next(); }

  const PageToken& Get() const { return token_; }
  void Next();

  bool Is(char sign) const { return token_.sign == sign; }
  // Goes on to the next token when it is the one asked for.
  bool Take(char sign) {
    if (!Is(sign)) return false;
    Next();
    return true;
  }
  void Expect(char sign) {
    if (!Take(sign)) RefuseToken();
  }
  // A word that is a name elsewhere; letters in any case.
  void ExpectWord(std::string_view word);
  void ExpectEnd();
  // A name that may stand where a value does: any but "and", "or" and "not".
  std::string_view ExpectName();
  // A name behind a ".": any.
  std::string_view ExpectMember();

  // Where a value is expected, a "-" right before a digit belongs to the number.
  void JoinSign();

  // The end of the last token that was passed.
  const char* GetLastEnd() const { return last_end_; }

  // The present token stands where it cannot.
  [[noreturn]] void RefuseToken() const;

 private:
  void ReadWord();
  void ReadSymbol(char first);
  void ReadText();
  void ReadNumberLiteral(std::string_view text);
  void SetToken(PageToken::Kind kind, size_t length, char sign = PageToken::kNoSign);

  std::string_view rest_;
  PageToken token_;
  const char* last_end_ = nullptr;
};
