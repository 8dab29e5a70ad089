/*
 * Runs ICU regular expressions over UTF-8 text without converting it: the text is opened as a
 * UText, so positions are byte offsets. Compile comes first; Find attaches a text and starts a
 * search, and FindNext goes on from the state that the expression keeps. Match and ReplaceAll
 * build on these for NUL-terminated strings.
 */
#include "foundation/text/regex.h"

#include <unicode/uregex.h>
#include <unicode/utext.h>

#include <algorithm>
#include <cstring>

#include "foundation/text/string_search.h"

namespace {

// A text as the library reads it, closed at the end of its scope.
class Utf8Text {
 public:
  explicit Utf8Text(const char* text) {
    UErrorCode status = U_ZERO_ERROR;
    // The length -1 reads up to the NUL. If opening fails, Get gives null and Find reports no
    // match.
    utext_openUTF8(&text_, text, -1, &status);
    is_open_ = U_SUCCESS(status);
  }
  ~Utf8Text() { utext_close(&text_); }
  Utf8Text(const Utf8Text&) = delete;

  UText* Get() { return is_open_ ? &text_ : nullptr; }

 private:
  UText text_ = UTEXT_INITIALIZER;
  bool is_open_;
};

}  // namespace

void HRegex::Closer::operator()(URegularExpression* expression) const { uregex_close(expression); }

bool HRegex::Compile(const char* pattern, bool case_sensitive, bool multi_line, bool dot_all) {
  if (!pattern) return false;
  const std::u16string text = HString(pattern).ToUnicodeString();
  uint32_t flags = 0;
  if (!case_sensitive) flags |= UREGEX_CASE_INSENSITIVE;
  if (multi_line) flags |= UREGEX_MULTILINE;
  if (dot_all) flags |= UREGEX_DOTALL;
  UErrorCode status = U_ZERO_ERROR;
  // By its length the library would refuse the empty pattern.
  expression_.reset(uregex_open(text.c_str(), -1, flags, nullptr, &status));
  // After a bad pattern no expression is left, not even the one compiled before, so searches find
  // nothing.
  if (U_FAILURE(status)) Clear();
  return expression_ != nullptr;
}

bool HRegex::Find(UText* text, int start, int* match_start, int* match_end) {
  if (!expression_ || !text) return false;
  UErrorCode status = U_ZERO_ERROR;
  // The expression refers to the text rather than copying its bytes, so they must stay in place
  // while FindNext is in use.
  uregex_setUText(expression_.get(), text, &status);
  return uregex_find64(expression_.get(), start, &status) && U_SUCCESS(status) &&
         GetMatch(match_start, match_end);
}

bool HRegex::FindNext(int* match_start, int* match_end) {
  UErrorCode status = U_ZERO_ERROR;
  return expression_ && uregex_findNext(expression_.get(), &status) && U_SUCCESS(status) &&
         GetMatch(match_start, match_end);
}

bool HRegex::GetMatch(int* match_start, int* match_end) const {
  if (!expression_) return false;
  UErrorCode status = U_ZERO_ERROR;
  // Group 0 is the whole match.
  const int64_t start = uregex_start64(expression_.get(), 0, &status);
  const int64_t end = uregex_end64(expression_.get(), 0, &status);
  if (U_FAILURE(status)) return false;
  if (match_start) *match_start = static_cast<int>(start);
  if (match_end) *match_end = static_cast<int>(end);
  return true;
}

bool HRegex::Match(const char* text, const char* from, const char** match_start,
                   const char** match_end) {
  if (!expression_ || !text || !*text) return false;
  // A start inside a character moves on to the next one: byte 1 of "か", which takes three, becomes
  // byte 3.
  if (!from) from = text;
  while (from > text && Utf8IsTrail(*from)) ++from;
  Utf8Text handle(text);
  int start, end;
  if (!Find(handle.Get(), static_cast<int>(from - text), &start, &end)) return false;
  if (match_start) *match_start = text + start;
  if (match_end) *match_end = text + end;
  return true;
}

int HRegex::ReplaceAll(const char* text, const char* replacement, HString& out) {
  // Built apart and moved at the end, so `text` and `replacement` may point into `out`.
  HString result;
  int count = 0;
  if (text && *text) {
    const std::string_view source = text;
    const auto length = static_cast<int>(source.size());
    Utf8Text handle(text);
    int position = 0, start, end;
    // An empty match at the very end is not replaced: "x*" with the replacement "-" turns "abc"
    // into "-a-b-c" and counts 3.
    for (bool found = Find(handle.Get(), 0, &start, &end); found && start < length;
         found = FindNext(&start, &end)) {
      result.Append(source.substr(position, start - position));
      result.Append(replacement);
      if (start == end && start == position) {
        // An empty match takes the next character along, or the search never got on.
        end = std::min(position + Utf8Length(text[position]), length);
        result.Append(source.substr(position, end - position));
      }
      position = end;
      ++count;
    }
    result.Append(source.substr(position));
  }
  out = std::move(result);
  return count;
}
