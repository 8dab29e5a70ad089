#pragma once

#include <string>
#include <string_view>
#include <vector>

// As names in HTML are compared: only ASCII letters change.
std::string ToLowerAscii(std::string_view text);

struct HtmlAttribute {
  std::string name;   // in lower case
  std::string value;  // with references decoded
};

// Takes the parts of a text in HTML, one after the other. Names are in lower case, and references
// are decoded. What a receiver does not care for passes by.
class HHtmlParseEventHandler {
 public:
  virtual ~HHtmlParseEventHandler() = default;

  virtual void OnStartTag(std::string_view, const std::vector<HtmlAttribute>&) {}
  virtual void OnEndTag(std::string_view) {}
  // A long text may come in several pieces. What stands in a script or a style sheet comes too.
  virtual void OnText(std::string_view) {}
};

// Reads HTML as browsers do: nothing is an error, and whatever cannot be a tag is text.
class HHtmlParser {
 public:
  explicit HHtmlParser(HHtmlParseEventHandler& handler) : handler_(handler) {}

  void Parse(std::string_view html);

 private:
  void ReadTag();
  void ReadAttribute(std::vector<HtmlAttribute>& attributes);
  void ReadRawText(std::string_view name);
  void ReadComment();
  // Takes everything up to the first of these characters.
  std::string_view TakeUntil(std::string_view characters);
  void SkipBlanks();

  HHtmlParseEventHandler& handler_;
  std::string_view rest_;
};
