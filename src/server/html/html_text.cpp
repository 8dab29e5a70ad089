#include "server/html/html_text.h"

#include "server/html/html_parser.h"
#include "server/html/html_writer.h"

namespace {

constexpr std::string_view kNoBreakSpace = "\u00A0";

class TextCollector : public HHtmlParseEventHandler {
 public:
  void OnStartTag(std::string_view name, const std::vector<HtmlAttribute>&) override {
    hidden_ = name == "script" || name == "style";
    after_break_ = name == "br" || name == "hr";
    if (after_break_) text_ += '\n';
  }
  void OnEndTag(std::string_view) override { hidden_ = false; }
  void OnText(std::string_view text) override {
    if (hidden_) return;
    // Writers of HTML often end their own line after a <br>.
    if (after_break_ && text.starts_with('\r')) text.remove_prefix(1);
    if (after_break_ && text.starts_with('\n')) text.remove_prefix(1);
    after_break_ = false;
    text_ += text;
  }

  HString GetText() {
    HString text = text_;
    text.Replace(kNoBreakSpace.data(), " ");
    return text;
  }

 private:
  std::string text_;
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
