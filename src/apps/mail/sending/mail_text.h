#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/string.h"

class HObject;

// The text of a mail that is being written: its lines, its signature, and what it quotes.

namespace mail {

struct MailText {
  HString text = {};
  bool is_html = false;
};

// What a form sends as the quoted message of a mail that quotes none.
inline constexpr char kNoQuote[] = "0";

}  // namespace mail

namespace HMailLogic {

// Wraps the text at "MaxRows" columns, or 70, if the settings' "AutoNewLine" is 1.
HString ApplyAutoNewLine(HObject& settings, const HString& text);
HString ApplyPersonalAutoNewLine(const HString& text);
// Puts "\n" where a line may break, so that none is wider than so many columns; within a word only
// when that alone is wider. The line ends that are there stay.
HString WrapText(std::string_view text, int32_t width);
// Appends one line so. Where not even one character fits, the rest stays whole.
void WrapLine(HString& out, std::string_view line, int32_t width);

// Where the quoted message begins, if the body ends with it and the settings want the signature
// above it; else -1.
int32_t FindSignaturePosition(HObject& settings, const mail::MailText& body, const HString& quote);
// The body with the signature on lines of its own: at that position, or for -1 at the end.
HString AppendSignature(const mail::MailText& body, const HString& signature, int32_t position);

// A mail as a forward quotes it: "----- Original Message -----", its header and its text. That of
// an HTML mail is HTML, made harmless.
mail::MailText BuildQuote(HObject& mail);

// A list of addresses as HTML, one on each line. kErrorNobodyLoggedIn when nobody is logged in.
HString FormatAddressListHtml(std::string_view list);

}  // namespace HMailLogic
