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

  bool IsHidden() const { return first_hidden_ != kNone; }
  // Whether such a start tag ends the hidden drawing or formula that it stands in.
  bool EndsForeign(std::string_view name) const;
  void CloseImplied(std::string_view name);
  void CloseDownTo(size_t place);

  static constexpr size_t kNone = static_cast<size_t>(-1);

  std::string result_;
  std::vector<std::string> open_;  // elements, from the outermost on
  size_t first_hidden_ = kNone;    // the place of the one that is left out with all it holds
};
