#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/string.h"
#include "server/html/html_parser.h"

// Makes HTML from outside harmless. What it understands and knows to be harmless is written anew:
// text, layout, lists, tables, links and images. Nothing of the original is copied, so nothing that
// a browser might read in another way gets through.
class HHtmlSanitizer : public HHtmlParseEventHandler {
 public:
  // False when nothing is left.
  bool Sanitize(std::string_view html);
  HString GetResult() const { return result_; }

 protected:
  // The markup of a text that stands between tags.
  virtual std::string MakeText(std::string_view text) const;
  bool IsInside(std::string_view element) const;

 private:
  void OnStartTag(std::string_view name, const std::vector<HtmlAttribute>& attributes) override;
  void OnEndTag(std::string_view name) override;
  void OnText(std::string_view text) override;

  void CloseImplied(std::string_view name);
  void CloseDownTo(size_t place);

  std::string result_;
  std::vector<std::string> open_;  // elements, from the outermost on
  std::string hidden_;             // the element that is left out with all it holds
  int hidden_depth_ = 0;           // how many of that name are open
};
