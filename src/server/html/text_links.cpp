#include "server/html/text_links.h"

#include <algorithm>

#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"

namespace {

constexpr std::string_view kWebSigns = "-._~:/?#[]@!$&'()*+,;=%";
constexpr std::string_view kSentenceEnds = ".,:;!?'";
constexpr std::string_view kMailboxSigns = "._+-/%=~";
constexpr std::string_view kDomainSigns = ".-";

// The end of the run of letters, digits and the given signs that begins at `start`.
size_t FindRunEnd(std::string_view text, size_t start, std::string_view signs) {
  while (start < text.size() &&
         (IsAsciiLetterOrDigit(text[start]) || signs.find(text[start]) != signs.npos)) {
    ++start;
  }
  return start;
}

// The length of the scheme that the text begins with, or 0.
size_t GetSchemeLength(std::string_view text) {
  for (const std::string_view scheme : {"http://", "https://"}) {
    if (text.size() > scheme.size() &&
        StrCompareNoCaseN(text.data(), scheme.data(), static_cast<int>(scheme.size())) == 0) {
      return scheme.size();
    }
  }
  return 0;
}

// Where the address ends that begins at `begin`; the same place when there is none.
size_t FindWebAddressEnd(std::string_view text, size_t begin) {
  const size_t scheme = GetSchemeLength(text.substr(begin));
  if (scheme == 0) return begin;
  size_t end = FindRunEnd(text, begin + scheme, kWebSigns);
  const std::string_view address = text.substr(begin, end - begin);
  auto open_brackets = std::count(address.begin(), address.end(), '(') -
                       std::count(address.begin(), address.end(), ')');
  while (end > begin + scheme) {
    const char last = text[end - 1];
    if (last == ')' ? open_brackets++ >= 0 : kSentenceEnds.find(last) == text.npos) break;
    --end;
  }
  return end > begin + scheme ? end : begin;
}

// Whether the last byte of the text can be part of a mailbox. An apostrophe after a letter belongs
// to a name, as in "o'neil"; any other opens a quotation.
bool EndsInMailbox(std::string_view text) {
  if (text.ends_with('\'')) return text.size() > 1 && IsAsciiLetterOrDigit(text[text.size() - 2]);
  return IsAsciiLetterOrDigit(text.back()) || kMailboxSigns.find(text.back()) != text.npos;
}

// The mail address around an "@".
std::optional<TextLink> FindMailAddress(std::string_view text, size_t start, size_t at) {
  size_t begin = at;
  while (begin > start && EndsInMailbox(text.substr(start, begin - start))) --begin;
  size_t end = FindRunEnd(text, at + 1, kDomainSigns);
  while (end > at + 1 && !IsAsciiLetterOrDigit(text[end - 1])) --end;
  const std::string_view domain = text.substr(at + 1, end - at - 1);
  const size_t dot = domain.find('.');
  if (begin == at || dot == 0 || dot == domain.npos) return std::nullopt;
  return TextLink{begin, end, true};
}

}  // namespace

std::optional<TextLink> FindTextLink(std::string_view text, size_t start) {
  for (size_t at = start; (at = text.find_first_of("hH@", at)) != text.npos; ++at) {
    if (text[at] == '@') {
      if (auto mail = FindMailAddress(text, start, at)) return mail;
    } else if (at == 0 || !IsAsciiLetterOrDigit(text[at - 1])) {
      const size_t end = FindWebAddressEnd(text, at);
      if (end > at) return TextLink{at, end, false};
    }
  }
  return std::nullopt;
}
