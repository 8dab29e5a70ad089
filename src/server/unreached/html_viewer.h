#pragma once

#include <string>
#include <string_view>

#include "server/html/html_sanitizer.h"

// Writes stored rich text into the page. It is sanitised again, because old entries were stored as
// they were sent. Addresses in its texts become links, and line ends within them stay.
class HHtmlViewer : public HHtmlSanitizer {
 public:
  // False when there is nothing to show.
  bool Show(std::string_view html);

 private:
  std::string MakeText(std::string_view text) const override;
};
