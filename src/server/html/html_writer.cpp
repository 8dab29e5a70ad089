#include "server/html/html_writer.h"

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "foundation/text/scanning.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_width.h"
#include "server/html/text_links.h"
#include "server/response.h"
#include "server/system.h"

namespace {

constexpr std::string_view kNoBreakSpace = "\u00A0";
constexpr int32_t kTabWidth = 8;
constexpr int32_t kLastYear = 9999;

// What is escaped beside "<", ">" and double quotes.
struct Escapes {
  bool ampersand = true;
  bool apostrophe = false;

  std::string_view Find(char byte) const {
    switch (byte) {
      case '<':
        return "&lt;";
      case '>':
        return "&gt;";
      case '"':
        return "&quot;";
      case '&':
        return ampersand ? "&amp;" : std::string_view();
      case '\'':
        return apostrophe ? "&#39;" : std::string_view();
      default:
        return {};
    }
  }
};

void AppendEscaped(std::string& html, std::string_view text, Escapes escapes) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (const std::string_view escape = escapes.Find(text[i]); !escape.empty()) {
      html += escape;
    } else if (text.substr(i, kNoBreakSpace.size()) == kNoBreakSpace) {
      html += "&nbsp;";
      ++i;
    } else if (text[i] != '\r' || text.substr(i + 1, 1) != "\n") {
      html += text[i];
    }
  }
}

void AppendLink(std::string& html, std::string_view address, bool is_mail, Escapes escapes) {
  HString mail_link;
  if (is_mail && GetCurrentSystem().FormatMailAddressLink(address, mail_link)) {
    html += mail_link.View();
  } else if (is_mail) {
    AppendEscaped(html, address, escapes);
  } else {
    html += "<a href=\"";
    AppendEscaped(html, address, escapes);
    html += "\">";
    AppendEscaped(html, address, escapes);
    html += "</a>";
  }
}

void AppendWithLinks(std::string& html, std::string_view text, Escapes escapes) {
  size_t written = 0;
  while (const auto link = FindTextLink(text, written)) {
    AppendEscaped(html, text.substr(written, link->begin - written), escapes);
    AppendLink(html, text.substr(link->begin, link->end - link->begin), link->is_mail, escapes);
    written = link->end;
  }
  AppendEscaped(html, text.substr(written), escapes);
}

// The line with no-break spaces for what browsers would close up, and without its end.
std::string KeepBlanks(std::string_view line, int32_t column) {
  std::string kept;
  size_t measured = 0;  // up to the last tab
  for (size_t i = 0; i < line.size(); ++i) {
    if (line[i] == '\t') {
      column += StrDisplayWidth(line.substr(measured, i - measured));
      const int32_t blanks = kTabWidth - column % kTabWidth;
      for (int32_t blank = 0; blank < blanks; ++blank) kept += kNoBreakSpace;
      column += blanks;
      measured = i + 1;
    } else if (line[i] == ' ' && (i == 0 || StrIsSpace(line[i - 1]))) {
      kept += kNoBreakSpace;
    } else if (line[i] != '\r' && line[i] != '\n') {
      kept += line[i];
    }
  }
  return kept;
}

void AppendLine(std::string& html, std::string_view line, int32_t column, Escapes escapes) {
  AppendWithLinks(html, KeepBlanks(line, column), escapes);
}

constexpr std::string_view kInputTypes[] = {"text", "checkbox", "radio", "image", "file", "button"};

// A list of numbers, of which -1 is none. It counts down where the first is the greater one.
struct NumberSelect {
  std::string name;
  int32_t first;
  int32_t last;
  int32_t step;
  const char* label;  // what printf makes of a number
  const char* unit;   // the list's name for those who do not see it
};

void WriteNumberSelect(const NumberSelect& select, int32_t selected, bool empty_entry,
                       std::string_view attributes) {
  WriteHtmlTagStart("select");
  WriteHtmlAttribute("name", select.name);
  WriteHtmlAttribute("title", select.unit);
  if (!attributes.empty()) WriteOutput(" " + std::string(attributes));
  WriteHtmlTagEnd();
  WriteOutput("\n");
  if (empty_entry) WriteHtmlOption("", "--");
  std::set<int32_t> numbers;
  const auto [least, greatest] = std::minmax({select.first, select.last});
  for (int32_t number = least; number <= greatest; number += select.step) numbers.insert(number);
  if (selected >= 0) numbers.insert(selected);
  std::vector<int32_t> listed(numbers.begin(), numbers.end());
  if (select.first > select.last) std::ranges::reverse(listed);
  for (const int32_t number : listed) {
    const HString label = HString::Formatted(select.label, number);
    WriteHtmlOption(std::to_string(number), label, number == selected);
  }
  WriteHtmlEndTag("select");
  WriteOutput("\n");
}

}  // namespace

void WriteHtmlEscaped(std::string_view text, bool ampersand, bool apostrophe) {
  std::string html;
  AppendEscaped(html, text, {ampersand, apostrophe});
  WriteOutput(html);
}

void WriteHtmlText(std::string_view text, int32_t column, bool ampersand, bool apostrophe) {
  std::string html;
  AppendLine(html, text, column, {ampersand, apostrophe});
  WriteOutput(html);
}

void WriteTextAsHtml(std::string_view text) {
  std::string html;
  do {
    const std::string_view line = TakeUntil(text, '\n');
    AppendLine(html, line, 0, {});
    html += "<br>\n";
  } while (!text.empty());
  WriteOutput(html);
}

std::string MakeEscapedHtml(std::string_view text, bool links) {
  std::string html;
  if (links) {
    AppendWithLinks(html, text, {});
  } else {
    AppendEscaped(html, text, {});
  }
  return html;
}

void WriteHtmlTagStart(std::string_view name) { WriteOutput("<" + std::string(name)); }

void WriteHtmlTagEnd() { WriteOutput(">"); }

void WriteHtmlEndTag(std::string_view name) { WriteOutput("</" + std::string(name) + ">"); }

void WriteHtmlAttribute(std::string_view name, std::string_view text) {
  WriteOutput(" " + std::string(name) + "=\"" + MakeEscapedHtml(text) + "\"");
}

void WriteHtmlValueAttribute(std::string_view text) { WriteHtmlAttribute("value", text); }

void WriteHtmlNumberAttribute(std::string_view name, int64_t number) {
  if (number > 0) WriteHtmlAttribute(name, std::to_string(number));
}

void WriteHtmlChecked(bool checked) {
  if (checked) WriteOutput(" checked");
}

void WriteHtmlInputTypeStart(HtmlInput kind) {
  WriteOutput("<input type=" + std::string(kInputTypes[static_cast<size_t>(kind)]));
}

void WriteHtmlInputWithName(HtmlInput kind, std::string_view name, int64_t number) {
  WriteHtmlInputTypeStart(kind);
  WriteHtmlNumberAttribute(name, number);
}

void WriteHtmlOption(std::string_view value, const char* label, bool selected) {
  std::string html = "<option";  // in one piece: the lists of a date have 60 of them
  if (label) {
    html += " value=\"";
    AppendEscaped(html, value, {});
    html += '"';
  }
  html += selected ? " selected>" : ">";
  AppendEscaped(html, label ? label : value, {});
  html += "</option>\n";
  WriteOutput(html);
}

void WriteYearSelect(std::string_view name, const HDate& date, bool empty_entry, int32_t first_year,
                     int32_t last_year, std::string_view attributes) {
  const std::string prefix(name);
  first_year = std::clamp(first_year, 0, kLastYear);
  last_year = std::clamp(last_year, 0, kLastYear);
  WriteNumberSelect({prefix + ".Year", first_year, last_year, 1, "%d年", "年"}, date.year,
                    empty_entry, attributes);
  WriteNumberSelect({prefix + ".Month", 1, 12, 1, "%d月", "月"}, date.month, empty_entry,
                    attributes);
  WriteNumberSelect({prefix + ".Day", 1, 31, 1, "%d日", "日"}, date.day, empty_entry, attributes);
}

void WriteHourMinuteSelects(std::string_view name, const HTime& time, bool empty_entry,
                            int32_t hour_option, int32_t minute_option, std::string_view attributes,
                            bool seconds) {
  const std::string prefix(name);
  WriteNumberSelect({prefix + ".Hour", 0, hour_option ? 24 : 23, 1, "%d時", "時"}, time.hour,
                    empty_entry, attributes);
  WriteNumberSelect({prefix + ".Minute", 0, 59, std::max(minute_option, 1), "%02d分", "分"},
                    time.minute, empty_entry, attributes);
  if (!seconds) return;
  WriteNumberSelect({prefix + ".Second", 0, 59, 1, "%02d秒", "秒"}, time.second, empty_entry,
                    attributes);
}
