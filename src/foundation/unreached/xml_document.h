#pragma once

#include <memory>
#include <string_view>

#include "foundation/exception.h"
#include "foundation/text/string.h"

// An XML text that answers XPath queries. A text that is not quite well-formed is read as far as it
// goes. Nothing outside the text is ever read: neither files nor addresses that it names.
class HXmlDocument {
 public:
  HXmlDocument();
  ~HXmlDocument();
  HXmlDocument(const HXmlDocument&) = delete;
  HXmlDocument& operator=(const HXmlDocument&) = delete;

  // Replaces the document. False when the file cannot be read (the cause is in `error`), the text
  // is not UTF-8 or holds no element; no document is loaded then.
  bool LoadFromFile(const HString& path, HFileException* error = nullptr);
  bool LoadFromString(std::string_view text);

  // How many nodes the expression selects; 0 when it selects none or makes no sense.
  int CountNodes(const char* expression) const;

  // The text of the one node that the expression selects. False, with `text` unchanged, when it
  // selects none or several.
  bool GetXPathText(const char* expression, HString& text) const;

  // Makes a namespace known to expressions under a prefix.
  bool RegisterNamespace(const char* prefix, const char* uri);

 private:
  struct Data;

  std::unique_ptr<Data> data_;
};
