#include "server/html/html_parser.h"

#include <libxml/HTMLparser.h>

#include <algorithm>

#include "foundation/text/character_references.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/named_table.h"

namespace {

constexpr std::string_view kBlanks = " \t\r\n\f";
constexpr std::string_view kTagNameEnds = " \t\r\n\f/>";
constexpr size_t kMaxReferenceName = 8;

// Elements whose content is text, whatever it looks like.
constexpr std::string_view kRawTextElements[] = {"script",  "style",    "xmp",      "iframe",
                                                 "noembed", "noframes", "textarea", "title"};

// What no honest tag reaches. The others would cost many times the memory of the text.
constexpr size_t kMostAttributes = 1000;

// The length of the reference that the text begins with, and its character; 0 when it is none.
size_t ReadReference(std::string_view text, HString& character) {
  if (text.substr(0, 2) == "&#") return static_cast<size_t>(ParseNcrAt(text, character));
  const size_t end = text.substr(0, kMaxReferenceName + 2).find(';');
  if (end == text.npos) return 0;
  const std::string name(text.substr(1, end - 1));
  const htmlEntityDesc* entity = htmlEntityLookup(reinterpret_cast<const xmlChar*>(name.c_str()));
  if (!entity) return 0;
  character.AssignChar(static_cast<int>(entity->value));
  return end + 1;
}

std::string DecodeReferences(std::string_view text) {
  std::string decoded;
  HString character;
  for (size_t amp; (amp = text.find('&')) != text.npos;) {
    decoded += text.substr(0, amp);
    text.remove_prefix(amp);
    const size_t length = ReadReference(text, character);
    decoded += length ? character.View() : text.substr(0, 1);
    text.remove_prefix(std::max<size_t>(length, 1));
  }
  decoded += text;
  return decoded;
}

// Whether the next ">" does.
bool EndsComment(std::string_view text) { return text.ends_with("--") || text.ends_with("--!"); }

}  // namespace

std::string ToLowerAscii(std::string_view text) {
  std::string lower(text);
  std::ranges::transform(lower, lower.begin(), StrToLower);
  return lower;
}

void HHtmlParser::Parse(std::string_view html) {
  rest_ = html;
  while (!rest_.empty()) {
    const char next = rest_.size() > 1 ? rest_[1] : '\0';
    if (rest_[0] != '<') {
      handler_.OnText(DecodeReferences(TakeUntil("<")));
    } else if (IsAsciiLetter(next) ||
               (next == '/' && rest_.size() > 2 && IsAsciiLetter(rest_[2]))) {
      ReadTag();
    } else if (next == '!' || next == '?' || next == '/') {
      ReadComment();
    } else {
      handler_.OnText("<");
      rest_.remove_prefix(1);
    }
  }
}

void HHtmlParser::ReadTag() {
  const bool is_end = rest_[1] == '/';
  rest_.remove_prefix(is_end ? 2 : 1);
  const std::string name = ToLowerAscii(TakeUntil(kTagNameEnds));
  std::vector<HtmlAttribute> attributes;
  bool is_whole = false;
  for (SkipBlanks(); !rest_.empty() && rest_[0] != '>'; SkipBlanks()) {
    is_whole = rest_.starts_with("/>");
    ReadAttribute(attributes);
  }
  // A tag that the text ends in is none.
  if (rest_.empty()) return;
  rest_.remove_prefix(1);
  if (is_end) return handler_.OnEndTag(name);
  handler_.OnStartTag(name, attributes);
  // Elsewhere in HTML the slash means nothing.
  if (is_whole && (name == "svg" || name == "math")) return handler_.OnEndTag(name);
  if (std::ranges::find(kRawTextElements, name) != std::end(kRawTextElements)) ReadRawText(name);
}

void HHtmlParser::ReadAttribute(std::vector<HtmlAttribute>& attributes) {
  if (rest_[0] == '/') return rest_.remove_prefix(1);
  // An equals sign in the first place belongs to the name.
  std::string name(rest_.substr(0, 1));
  rest_.remove_prefix(1);
  name = ToLowerAscii(name + std::string(TakeUntil(" \t\r\n\f/>=")));
  SkipBlanks();
  std::string_view value;
  if (!rest_.empty() && rest_[0] == '=') {
    rest_.remove_prefix(1);
    SkipBlanks();
    const std::string_view quote = rest_.substr(0, 1);
    if (quote == "\"" || quote == "'") {
      rest_.remove_prefix(1);
      value = TakeUntil(quote);
      rest_.remove_prefix(std::min<size_t>(rest_.size(), 1));
    } else {
      value = TakeUntil(" \t\r\n\f>");
    }
  }
  if (attributes.size() == kMostAttributes) return;
  attributes.push_back({std::move(name), DecodeReferences(value)});
}

void HHtmlParser::ReadRawText(std::string_view name) {
  size_t end = 0;
  for (; (end = rest_.find("</", end)) != rest_.npos; end += 2) {
    const std::string_view tag = rest_.substr(end + 2, name.size() + 1);
    if (tag.size() > name.size() && kTagNameEnds.find(tag.back()) != tag.npos &&
        IsSameName(tag.substr(0, name.size()), name)) {
      break;
    }
  }
  end = std::min(end, rest_.size());
  if (end > 0) handler_.OnText(rest_.substr(0, end));
  rest_.remove_prefix(end);
}

void HHtmlParser::ReadComment() {
  const bool is_comment = rest_.starts_with("<!--");
  rest_.remove_prefix(is_comment ? 4 : 2);
  // These are whole comments together with what was read.
  for (const std::string_view end : {">", "->"}) {
    if (is_comment && rest_.starts_with(end)) return rest_.remove_prefix(end.size());
  }
  // What is no comment ends at the first ">".
  size_t end = rest_.find('>');
  while (is_comment && end != rest_.npos && !EndsComment(rest_.substr(0, end))) {
    end = rest_.find('>', end + 1);
  }
  rest_.remove_prefix(end == rest_.npos ? rest_.size() : end + 1);
}

std::string_view HHtmlParser::TakeUntil(std::string_view characters) {
  const std::string_view taken = rest_.substr(0, rest_.find_first_of(characters));
  rest_.remove_prefix(taken.size());
  return taken;
}

void HHtmlParser::SkipBlanks() {
  rest_.remove_prefix(std::min(rest_.size(), rest_.find_first_not_of(kBlanks)));
}
