#include "server/html/html_text.h"

#include <algorithm>
#include <iterator>

#include "server/html/html_parser.h"
#include "server/html/html_writer.h"

namespace {

constexpr std::string_view kNoBreakSpace = "\u00A0";
constexpr std::string_view kWhiteSpace = " \t\r\n";

// What a browser shows at the edge of an element: '\n' for a new line, ' ' for the next cell,
// '\0' for nothing.
char GetEdge(std::string_view name) {
  static constexpr std::string_view kBlocks[] = {
      "address", "blockquote", "center", "dd", "div", "dl", "dt",  "h1",    "h2", "h3",
      "h4",      "h5",         "h6",     "li", "ol",  "p",  "pre", "table", "tr", "ul"};
  if (std::ranges::find(kBlocks, name) != std::end(kBlocks)) return '\n';
  return name == "td" || name == "th" ? ' ' : '\0';
}

class TextCollector : public HHtmlParseEventHandler {
 public:
  void OnStartTag(std::string_view name, const std::vector<HtmlAttribute>&) override {
    hidden_ = name == "script" || name == "style";
    after_break_ = name == "br" || name == "hr";
    if (after_break_) text_ += '\n';
    NoteEdge(name);
  }
  void OnEndTag(std::string_view name) override {
    hidden_ = false;
    NoteEdge(name);
  }
  void OnText(std::string_view text) override {
    if (hidden_) return;
    // Writers of HTML often end their own line after a <br>.
    if (after_break_ && text.starts_with('\r')) text.remove_prefix(1);
    if (after_break_ && text.starts_with('\n')) text.remove_prefix(1);
    after_break_ = false;
    if (text.empty()) return;
    // Words of neighbouring lines and cells must not run together.
    if (edge_ != '\0' && !text_.empty() && !IsWhiteSpace(text_.back()) &&
        !IsWhiteSpace(text.front())) {
      text_ += edge_;
    }
    edge_ = '\0';
    text_ += text;
  }

  HString GetText() {
    HString text = text_;
    text.Replace(kNoBreakSpace.data(), " ");
    return text;
  }

 private:
  static bool IsWhiteSpace(char c) { return kWhiteSpace.find(c) != std::string_view::npos; }
  void NoteEdge(std::string_view name) {
    const char edge = GetEdge(name);
    if (edge != '\0' && edge_ != '\n') edge_ = edge;
  }

  std::string text_;
  char edge_ = '\0';
  bool hidden_ = false;
  bool after_break_ = false;
};

}  // namespace

HString HtmlToPlainText(std::string_view html) {
  TextCollector collector;
  HHtmlParser(collector).Parse(html);
  return collector.GetText();
}

HString PlainTextToHtml(std::string_view text) {
  HString html = MakeEscapedHtml(text);
  html.Replace(" ", "&nbsp;");
  html.Replace("\r", "\n");  // only those that end a line by themselves are left
  html.Replace("\n", "<BR>\n");
  return html;
}
