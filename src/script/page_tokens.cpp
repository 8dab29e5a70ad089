#include "script/page_tokens.h"

#include <algorithm>

#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/named_table.h"
#include "script/numbers.h"
#include "script/page_error.h"

namespace {

constexpr std::string_view kLongSymbols[] = {"==", "!=", "<=", ">=", "}}"};
constexpr std::string_view kOperatorWords[] = {"and", "or", "not"};

struct TextEscape {
  char letter;
  char byte;
};
constexpr TextEscape kTextEscapes[] = {
    {'"', '"'}, {'\\', '\\'}, {'n', '\n'}, {'r', '\r'}, {'t', '\t'},
};

bool IsNameStart(char byte) { return IsAsciiLetter(byte) || byte == '_'; }
bool IsNamePart(char byte) { return IsNameStart(byte) || IsAsciiDigit(byte); }

[[noreturn]] void Refuse(std::string_view what) {
  throw PageError(kPageIsWrong, HString::Formatted("unexpected %s", what));
}

}  // namespace

void PageTokens::Next() {
  last_end_ = token_.text.data() + token_.text.size();
  while (!rest_.empty() && StrIsSpace(rest_.front())) rest_.remove_prefix(1);
  if (rest_.empty()) return SetToken(PageToken::kEnd, 0);
  const char first = rest_.front();
  if (IsNameStart(first)) {
    const auto end = std::find_if_not(rest_.begin(), rest_.end(), IsNamePart);
    return SetToken(PageToken::kName, static_cast<size_t>(end - rest_.begin()));
  }
  if (first == '"') return ReadText();
  if (IsAsciiDigit(first)) return ReadNumberLiteral(rest_);
  const bool is_long =
      std::ranges::find(kLongSymbols, rest_.substr(0, 2)) != std::end(kLongSymbols);
  SetToken(PageToken::kSymbol,
           is_long ? 2 : std::min(rest_.size(), static_cast<size_t>(Utf8Length(first))));
}

void PageTokens::SetToken(PageToken::Kind kind, size_t length) {
  token_.kind = kind;
  token_.text = rest_.substr(0, length);
  rest_.remove_prefix(length);
}

void PageTokens::ReadText() {
  HString text;
  size_t copied = 1;
  for (size_t i = 1;; ++i) {
    i = rest_.find_first_of("\"\\", i);
    if (i == std::string_view::npos) Refuse("end of line");
    text += rest_.substr(copied, i - copied);
    if (rest_[i] == '"') {
      token_.value = HValue(std::move(text));
      return SetToken(PageToken::kLiteral, i + 1);
    }
    const std::string_view letter = rest_.substr(i + 1, 1);
    const auto escape = std::ranges::find_if(kTextEscapes, [letter](const TextEscape& e) {
      return letter == std::string_view(&e.letter, 1);
    });
    if (escape == std::end(kTextEscapes)) Refuse(rest_.substr(i, 2));
    text += escape->byte;
    copied = ++i + 1;
  }
}

void PageTokens::ReadNumberLiteral(std::string_view text) {
  size_t length = 0;
  const std::optional<HValue> number = ReadNumber(text, &length);
  const bool is_whole = text.substr(0, length).find('.') == std::string_view::npos;
  if (!number || (is_whole && number->GetType() != HValue::kLong)) {
    throw PageError(kPageIsWrong, "number too large");
  }
  token_.value = *number;
  rest_ = text;
  SetToken(PageToken::kLiteral, length);
}

void PageTokens::JoinSign() {
  if (!IsSymbol("-") || rest_.empty() || !IsAsciiDigit(rest_.front())) return;
  ReadNumberLiteral(std::string_view(token_.text.data(), rest_.size() + 1));
}

bool PageTokens::IsWord(std::string_view word) const {
  return token_.kind == PageToken::kName && IsSameName(token_.text, word);
}

bool PageTokens::TakeSymbol(std::string_view symbol) {
  if (!IsSymbol(symbol)) return false;
  Next();
  return true;
}

bool PageTokens::TakeWord(std::string_view word) {
  if (!IsWord(word)) return false;
  Next();
  return true;
}

void PageTokens::ExpectSymbol(std::string_view symbol) {
  if (!TakeSymbol(symbol)) RefuseToken();
}

void PageTokens::ExpectWord(std::string_view word) {
  if (!TakeWord(word)) RefuseToken();
}

void PageTokens::ExpectEnd() {
  if (token_.kind != PageToken::kEnd) RefuseToken();
}

std::string_view PageTokens::ExpectName() {
  if (std::ranges::any_of(kOperatorWords, [this](auto word) { return IsWord(word); }))
    RefuseToken();
  return ExpectMember();
}

std::string_view PageTokens::ExpectMember() {
  if (token_.kind != PageToken::kName) RefuseToken();
  const std::string_view name = token_.text;
  Next();
  return name;
}

void PageTokens::RefuseToken() const {
  Refuse(token_.kind == PageToken::kEnd ? "end of line" : token_.text);
}
