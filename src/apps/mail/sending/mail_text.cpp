#include "apps/mail/sending/mail_text.h"

#include <unicode/ubrk.h>
#include <unicode/utext.h>

#include <algorithm>
#include <vector>

#include "apps/mail/layout.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_functions.h"
#include "foundation/text/text_width.h"
#include "foundation/values/arrays.h"
#include "mailnet/mail_date.h"
#include "server/html/html_sanitizer.h"
#include "server/html/html_text.h"
#include "system/login_user.h"

using namespace mail;

namespace {

constexpr int32_t kStandardWidth = 70;

// Where the characters or the words of a line end, in bytes.
std::vector<size_t> ListBoundaries(std::string_view line, UBreakIterator* (*get_iterator)(UText*)) {
  UErrorCode status = U_ZERO_ERROR;
  const icu::LocalUTextPointer text(
      utext_openUTF8(nullptr, line.data(), std::ssize(line), &status));
  UBreakIterator* iterator = U_SUCCESS(status) ? get_iterator(text.getAlias()) : nullptr;
  if (!iterator) return {line.size()};
  std::vector<size_t> ends;
  ubrk_first(iterator);
  for (int32_t end; (end = ubrk_next(iterator)) != UBRK_DONE;) ends.push_back(end);
  return ends;
}

// Where a line must be cut to fit.
std::vector<size_t> ListCuts(std::string_view line, int32_t width) {
  std::vector<size_t> cuts;
  if (StrDisplayWidth(line) <= width) return cuts;
  const std::vector<size_t> word_ends = ListBoundaries(line, GetCachedBreakIterator2);
  // The piece that is being filled, and its columns.
  size_t start = 0;
  size_t end = 0;
  int32_t used = 0;
  for (const size_t next : ListBoundaries(line, GetCachedBreakIterator1)) {
    const int32_t columns = StrDisplayWidth(line.substr(end, next - end));
    if (columns > width) break;
    while (used + columns > width) {
      const auto later = std::ranges::upper_bound(word_ends, end);
      const bool has_whole_word = later != word_ends.begin() && later[-1] > start;
      start = cuts.emplace_back(has_whole_word ? later[-1] : end);
      used = StrDisplayWidth(line.substr(start, end - start));
    }
    used += columns;
    end = next;
  }
  return cuts;
}

HString JoinLines(const HString& first, const HString& second) {
  return first.IsEmpty() || second.IsEmpty() ? first + second : first + "\n" + second;
}

HString GetDateText(HObject& mail) {
  constexpr int32_t kJapan = 9 * 3600;
  HString date = GetText(mail, "Date");
  if (!date.IsEmpty()) return date;
  date = FormatRfc822Date(mail.GetProperty(kTimeStamp).GetLong(), kJapan);
  date.Replace("+0900", "+09:00");
  return date;
}

}  // namespace

namespace HMailLogic {

HString ApplyAutoNewLine(HObject& settings, const HString& text) {
  if (settings.GetProperty(mailer::kAutoNewLine).GetLong() != 1) return text;
  const int32_t width = settings.GetProperty(mailer::kMaxRows).GetLong();
  return WrapText(text, width != 0 ? width : kStandardWidth);
}

HString ApplyPersonalAutoNewLine(const HString& text) {
  return ApplyAutoNewLine(GetPersonalMail(), text);
}

HString WrapText(std::string_view text, int32_t width) {
  HString wrapped;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
    WrapLine(wrapped, line, width);
    wrapped += text.substr(line.size(), 1);
    text.remove_prefix(std::min(line.size() + 1, text.size()));
  }
  return wrapped;
}

void WrapLine(HString& out, std::string_view line, int32_t width) {
  size_t start = 0;
  for (const size_t cut : ListCuts(line, width)) {
    out += line.substr(start, cut - start);
    out += "\n";
    start = cut;
  }
  out += line.substr(start);
}

int32_t FindSignaturePosition(HObject& settings, const MailText& body, const HString& quote) {
  if (settings.GetProperty(mailer::kSignatureAboveQuote).GetLong() <= 0) return -1;
  if (quote.IsEmpty() || quote == kNoQuote) return -1;
  const int32_t position = body.text.ReverseFind(quote);
  if (position < 0 || (position > 0 && body.text[position - 1] != '\n')) return -1;
  const HString rest = body.text.MidFrom(position + quote.GetLength());
  return IsBlankText(body.is_html ? HtmlToPlainText(rest) : rest) ? position : -1;
}

HString AppendSignature(const MailText& body, const HString& signature, int32_t position) {
  if (signature.IsEmpty()) return body.text;
  const HString lines =
      body.is_html ? HString::Formatted("<div>%s</div>", PlainTextToHtml(signature)) : signature;
  if (position < 0 || position > body.text.GetLength()) return JoinLines(body.text, lines);
  HString head = body.text.Left(position);
  if (head.GetLastChar() == '\n') head.RemoveLast();
  return JoinLines(JoinLines(head, lines), body.text.MidFrom(position));
}

MailText BuildQuote(HObject& mail) {
  HString header = HString::Formatted(
      "----- Original Message -----\r\nSubject: %s\r\nDate: %s\r\nFrom: %s\r\nTo: %s\r\n",
      GetText(mail, kSubject), GetDateText(mail), GetText(mail, kFrom), GetText(mail, kTo));
  if (const HString copies = GetText(mail, kCc); !copies.IsEmpty()) {
    header.AppendFormat("CC: %s\r\n", copies);
  }
  HHtmlSanitizer sanitizer;
  const HString html = GetText(mail, kHtmlData);
  if (html.IsEmpty() || !sanitizer.Sanitize(html)) return {header + GetText(mail, kData)};
  header = EscapeHtmlText(header);
  header.Replace("\r\n", "<br>\r\n");
  return {header + sanitizer.GetResult(), true};
}

HString FormatAddressListHtml(std::string_view list) {
  RequireLoginId();
  HStringArray entries;
  entries.AddSplit(TrimmedView(list), ',');
  HString html;
  for (const HString& entry : entries) {
    if (!html.IsEmpty()) html += ",<br>";
    HString text = TrimmedView(entry);
    text.Replace("<", "&lt;");
    text.Replace(">", "&gt;");
    html += text;
  }
  return html;
}

}  // namespace HMailLogic
