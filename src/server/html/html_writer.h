#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/string.h"
#include "foundation/values/date_time.h"

// Writes markup into the page, with everything escaped that comes from outside: "<", ">" and double
// quotes always, and where nothing else is said "&" too, but no apostrophes.

// Texts. An ampersand that is not escaped lets references in the text live.
void WriteHtmlEscaped(std::string_view text, bool ampersand = true, bool apostrophe = false);
// One line as it was typed: tabs, leading and repeated blanks keep their room, and addresses become
// links. `column` is where on its line the text begins. Line ends are left out.
void WriteHtmlText(std::string_view text, int32_t column = 0, bool ampersand = true,
                   bool apostrophe = false);
// Every line in this way, with "<br>" and a line feed behind each; an empty text is one line.
void WriteTextAsHtml(std::string_view text);
// A text escaped as above, on request with links for its addresses, for those who write it later.
std::string MakeEscapedHtml(std::string_view text, bool links = false);

// Tags: "<name", its attributes, ">" and at last "</name>".
void WriteHtmlTagStart(std::string_view name);
void WriteHtmlTagEnd();
void WriteHtmlEndTag(std::string_view name);
void WriteHtmlAttribute(std::string_view name, std::string_view text);
void WriteHtmlValueAttribute(std::string_view text);
// Nothing for 0 or less.
void WriteHtmlNumberAttribute(std::string_view name, int64_t number);
void WriteHtmlChecked(bool checked);

// Forms
enum class HtmlInput { kText, kCheckbox, kRadio, kImage, kFile, kButton };
// "<input type=text"
void WriteHtmlInputTypeStart(HtmlInput kind);
// The same with a number attribute, as fields have that are named by an id.
void WriteHtmlInputWithName(HtmlInput kind, std::string_view name, int64_t number);
// An entry of a list. Without a label the value is shown, and the browser sends what it shows.
void WriteHtmlOption(std::string_view value, const char* label = nullptr, bool selected = false);

// Lists to choose a date or a time from, named "name.Year", "name.Month" and "name.Day", or
// "name.Hour", "name.Minute" and "name.Second". The parts of the value are selected, and offered
// even when they lie outside the lists. The years count down where the first one is the greater.
// Each list is titled by its unit. An empty entry, "--", stands for no value. `attributes` is markup
// for every list.
void WriteYearSelect(std::string_view name, const HDate& date, bool empty_entry, int32_t first_year,
                     int32_t last_year, std::string_view attributes = {});
// `hour_option` other than 0 offers 24 o'clock too; `minute_option` is the step between the
// minutes, 0 for every one.
void WriteHourMinuteSelects(std::string_view name, const HTime& time, bool empty_entry,
                            int32_t hour_option = 0, int32_t minute_option = 0,
                            std::string_view attributes = {}, bool seconds = false);
