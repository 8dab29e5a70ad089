#pragma once

#include <string_view>

#include "foundation/values/value.h"

struct PageToken {
  enum Kind : char { kEnd, kName, kLiteral, kSymbol };

  Kind kind = kEnd;
  // As it stands in the page.
  std::string_view text;
  // Of a literal: its text without quotes, or its number.
  HValue value;
};

// Reads one statement or expression of a page, token by token. Faults are PageErrors of 101.
class PageTokens {
 public:
  // Stands on the first token. The text ends where the line does.
  explicit PageTokens(std::string_view text) : rest_(text) { Next(); }

  const PageToken& Get() const { return token_; }
  void Next();

  bool IsSymbol(std::string_view symbol) const {
    return token_.kind == PageToken::kSymbol && token_.text == symbol;
  }
  // A word of the language; letters in any case.
  bool IsWord(std::string_view word) const;
  // These go on to the next token when it is the one asked for.
  bool TakeSymbol(std::string_view symbol);
  bool TakeWord(std::string_view word);
  void ExpectSymbol(std::string_view symbol);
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
  void ReadText();
  void ReadNumberLiteral(std::string_view text);
  void SetToken(PageToken::Kind kind, size_t length);

  std::string_view rest_;
  PageToken token_;
  const char* last_end_ = nullptr;
};
