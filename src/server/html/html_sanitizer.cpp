#include "server/html/html_sanitizer.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "foundation/text/charset.h"
#include "foundation/text/scanning.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "server/html/html_writer.h"

namespace {

// Of the elements that are shown, and of those within a hidden one.
constexpr size_t kMaxDepth = 100;

// The lists below are words with a blank between them.

constexpr std::string_view kElements =
    "a abbr acronym address b bdo big blockquote br caption center cite code col colgroup dd del "
    "dfn div dl dt em font h1 h2 h3 h4 h5 h6 hr i img ins kbd li ol p pre q s samp small span "
    "strike strong sub sup table tbody td tfoot th thead tr tt u ul var wbr";

// They hold nothing and have no end tag.
constexpr std::string_view kEmptyElements = "br col hr img wbr";

// These go with all they hold. Of other elements only the tags go.
constexpr std::string_view kHiddenElements =
    "applet audio button canvas datalist form frameset iframe math noembed noframes noscript "
    "object script select style svg template textarea title video xmp";

constexpr std::string_view kAttributes =
    "align alt bgcolor border cellpadding cellspacing clear color colspan dir face height hspace "
    "lang noshade nowrap rowspan size start title type valign value vspace width";

constexpr std::string_view kStyles =
    "background-color color font-family font-size font-style font-weight height line-height "
    "text-align text-decoration vertical-align width";

constexpr std::string_view kLinkSchemes = "http https ftp file mailto";
constexpr std::string_view kImageSchemes = "http https";

// Start tags that end an open element whose own end tag was left out, unless it stands outside of
// the element that holds them.
constexpr struct {
  std::string_view starting;
  std::string_view ended;
  std::string_view holders;
} kImpliedEnds[] = {
    {"li", "li", "ul ol table td th"},
    {"dd dt", "dd dt", "dl table td th"},
    {"td th", "td th", "table"},
    {"tr", "tr", "table"},
    {"tbody tfoot thead", "tbody tfoot thead", "table"},
    {"address blockquote center div dl form h1 h2 h3 h4 h5 h6 hr ol p pre table ul", "p",
     "table td th"},
};
// A tag ends nothing outside of these, unless it belongs to the table around them.
constexpr std::string_view kWalls = "applet caption object select td template th";
constexpr std::string_view kTableParts = "caption table tbody td tfoot th thead tr";
constexpr std::string_view kCellHolders = "table tbody tfoot thead tr";
// An end tag reaches out of the first only when it is one of the second.
constexpr std::string_view kForms = "button form";
constexpr std::string_view kBlocks =
    "address blockquote center dd div dl dt h1 h2 h3 h4 h5 h6 li ol p pre ul";

// Drawings and formulas, the HTML that ends one whose end tag was left out, and the elements in
// which it may stand there.
constexpr std::string_view kForeignElements = "math svg";
constexpr std::string_view kForeignEnds =
    "b big blockquote br center code dd div dl dt em h1 h2 h3 h4 h5 h6 hr i img li ol p pre s "
    "small span strike strong sub sup table tt u ul var";
constexpr std::string_view kForeignHolders =
    "annotation-xml desc foreignobject mi mn mo ms mtext title";

bool IsOneOf(std::string_view words, std::string_view word) {
  if (word.find(' ') != word.npos) return false;
  for (size_t at = 0; (at = words.find(word, at)) != words.npos; ++at) {
    const size_t end = at + word.size();
    if ((at == 0 || words[at - 1] == ' ') && (end == words.size() || words[end] == ' ')) {
      return !word.empty();
    }
  }
  return false;
}

// The address as it may be written again; nothing for a scheme that could do more than show
// something. Browsers overlook control characters within an address, so they go first.
std::optional<std::string> FilterAddress(std::string_view address, std::string_view schemes) {
  std::string clean(address);
  std::erase_if(clean, IsAsciiControl);
  std::string tested = ToLowerAscii(clean);
  std::erase(tested, ' ');
  const size_t end = tested.find_first_of(":/?#");
  const bool has_scheme = end != tested.npos && tested[end] == ':';
  if (has_scheme && !IsOneOf(schemes, tested.substr(0, end))) return std::nullopt;
  return std::string(TrimmedView(clean));
}

// "rgb(255, 0, 0)", as editors in browsers write a colour, as "#ff0000"; anything else unchanged.
std::string SimplifyColour(std::string_view value) {
  constexpr std::string_view kBegin = "rgb(";
  if (!value.starts_with(kBegin) || !value.ends_with(')')) return std::string(value);
  std::string colour = "#";
  const char* at = value.data() + kBegin.size();
  const char* const end = value.data() + value.size() - 1;
  for (int part = 0; part < 3; ++part) {
    while (at != end && (*at == ' ' || *at == ',')) ++at;
    uint8_t level = 0;
    const auto [next, error] = std::from_chars(at, end, level);
    if (error != std::errc()) return std::string(value);
    colour += HString::Formatted("%02x", static_cast<int>(level)).View();
    at = next;
  }
  return at == end ? colour : std::string(value);
}

// The declarations that change only how text looks, without addresses and functions.
std::string FilterStyle(std::string_view style) {
  std::string filtered;
  while (!style.empty()) {
    const std::string_view declaration = TakeUntil(style, ';');
    const size_t colon = std::min(declaration.find(':'), declaration.size());
    const std::string name = ToLowerAscii(TrimmedView(declaration.substr(0, colon)));
    const std::string value =
        SimplifyColour(TrimmedView(declaration.substr(std::min(colon + 1, declaration.size()))));
    const bool is_plain = value.find_first_of("()\\<>{}@:/*") == value.npos &&
                          std::none_of(value.begin(), value.end(), IsAsciiControl);
    if (!value.empty() && is_plain && IsOneOf(kStyles, name)) {
      filtered += name + ": " + value + "; ";
    }
  }
  return std::string(TrimmedView(filtered));
}

// The value that the attribute is written with, if it is.
std::optional<std::string> FilterAttribute(const HtmlAttribute& attribute) {
  if (attribute.name == "href") return FilterAddress(attribute.value, kLinkSchemes);
  if (attribute.name == "src") return FilterAddress(attribute.value, kImageSchemes);
  if (attribute.name == "style") {
    std::string style = FilterStyle(attribute.value);
    return style.empty() ? std::nullopt : std::optional(std::move(style));
  }
  return IsOneOf(kAttributes, attribute.name) ? std::optional(attribute.value) : std::nullopt;
}

}  // namespace

bool HHtmlSanitizer::Sanitize(std::string_view html) {
  HString text = html;
  EnsureUtf8(text);
  result_.clear();
  open_.clear();
  first_hidden_ = kNone;
  HHtmlParser(*this).Parse(text.View());
  CloseDownTo(0);
  return !result_.empty();
}

void HHtmlSanitizer::OnStartTag(std::string_view name,
                                const std::vector<HtmlAttribute>& attributes) {
  if (EndsForeign(name)) CloseDownTo(first_hidden_);
  CloseImplied(name);
  const bool is_empty = IsOneOf(kEmptyElements, name);
  if (IsHidden()) {
    // Forms do not nest.
    const bool is_ignored = is_empty || (IsOneOf(kForms, name) && IsInside(name));
    if (!is_ignored && open_.size() < first_hidden_ + kMaxDepth) open_.emplace_back(name);
    return;
  }
  // Between the cells of a table a form holds nothing.
  if (name == "form" && !open_.empty() && IsOneOf(kCellHolders, open_.back())) return;
  if (IsOneOf(kHiddenElements, name)) {
    first_hidden_ = open_.size();
    open_.emplace_back(name);
    return;
  }
  if (!IsOneOf(kElements, name)) return;
  if (!is_empty && open_.size() == kMaxDepth) return;
  result_ += "<" + std::string(name);
  for (const HtmlAttribute& attribute : attributes) {
    if (const auto value = FilterAttribute(attribute)) {
      result_ += " " + attribute.name + "=\"" + MakeEscapedHtml(*value) + "\"";
    }
  }
  result_ += ">";
  if (!is_empty) open_.emplace_back(name);
}

void HHtmlSanitizer::OnEndTag(std::string_view name) {
  const bool is_table_part = IsOneOf(kTableParts, name);
  const bool leaves_forms = is_table_part || IsOneOf(kBlocks, name);
  for (size_t place = open_.size(); place-- > 0;) {
    if (open_[place] == name) return CloseDownTo(place);
    if (IsOneOf(kWalls, open_[place]) && !is_table_part) return;
    if (IsOneOf(kForms, open_[place]) && !leaves_forms) return;
  }
}

void HHtmlSanitizer::OnText(std::string_view text) {
  if (IsHidden()) return;
  std::string clean(text);
  std::erase_if(clean, [](char c) { return IsAsciiControl(c) && !StrIsSpace(c); });
  result_ += MakeText(clean);
}

std::string HHtmlSanitizer::MakeText(std::string_view text) const { return MakeEscapedHtml(text); }

bool HHtmlSanitizer::IsInside(std::string_view element) const {
  return std::find(open_.begin(), open_.end(), element) != open_.end();
}

bool HHtmlSanitizer::EndsForeign(std::string_view name) const {
  return IsHidden() && IsOneOf(kForeignElements, open_[first_hidden_]) &&
         IsOneOf(kForeignEnds, name) &&
         std::none_of(open_.begin() + static_cast<ptrdiff_t>(first_hidden_), open_.end(),
                      [](const std::string& each) { return IsOneOf(kForeignHolders, each); });
}

void HHtmlSanitizer::CloseImplied(std::string_view name) {
  const bool is_table_part = IsOneOf(kTableParts, name);
  for (const auto& implied : kImpliedEnds) {
    if (!IsOneOf(implied.starting, name)) continue;
    for (size_t place = open_.size(); place-- > 0;) {
      if (IsOneOf(implied.ended, open_[place])) {
        CloseDownTo(place);
        break;
      }
      if (IsOneOf(implied.holders, open_[place])) break;
      const bool is_wall = IsOneOf(kWalls, open_[place]) || IsOneOf(kForms, open_[place]);
      if (is_wall && !is_table_part) break;
    }
  }
}

void HHtmlSanitizer::CloseDownTo(size_t place) {
  while (open_.size() > place) {
    if (!IsHidden()) result_ += "</" + open_.back() + ">";
    open_.pop_back();
    if (open_.size() == first_hidden_) first_hidden_ = kNone;
  }
}
