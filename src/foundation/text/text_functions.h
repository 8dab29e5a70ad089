// What happens to texts between people, pages and files: escaping, cutting, lines. All texts are
// UTF-8.
#pragma once

#include <string_view>

#include "foundation/text/string.h"

struct HTime;
class HValue;
class HVector;

// Escaping
// & < > " ' as entities: the text is safe between tags and in quoted attributes.
HString EscapeHtmlText(std::string_view text);
// For an XML attribute: & < > " as entities, tab, line ends and blanks as references.
HString XmlEscapeAttribute(std::string_view text);
// For a string literal of a script within a page: the value stays the same, and nothing in it can
// end the literal or open a tag. CR is dropped.
void EscapeJavaScriptText(HString& text);

// Form encoding: ASCII letters and digits stay, blanks become "+", all other bytes "%XX".
HString UrlEncodeForm(std::string_view bytes);
// Decodes "+" and "%XX"; a "%" that no two hex digits follow stays. The bytes are as they were
// sent: in any charset.
void UrlDecodeInPlace(HString& text);
// The same, then repaired where it is not UTF-8.
void UrlDecodeText(HString& text);
// A file name as the last part of an address. With `encode`, everything but letters, digits and "."
// becomes "%XX"; without, only what would end the address or the attribute that holds it.
HString MakeUrlFileName(std::string_view name, bool encode);

// The text without a byte-order mark and without what XML does not allow; below U+0020 only tab and
// LF stay. False when it is not valid UTF-8.
bool FilterXmlText(std::string_view text, HString& out);

int CountCharacters(std::string_view text);
// Cutting. `count` and `start` are characters. Behind a text that was cut stands, for mark 3, the
// suffix, else as many full stops as the mark says, up to 5.
HString ShortenText(std::string_view text, int count, int mark = 3, const char* suffix = "...");
// The same from character `start` on. Returns how many characters were taken.
int ShortenTextPiece(std::string_view text, int start, int count, HString& out, int mark = 3,
                     const char* suffix = "...");

// Runs of blanks as one; those that end the text go.
HString CollapseSpaces(std::string_view text);

// Lines and lists
// "> " before every line.
HString QuoteReplyText(std::string_view text);
// Adds the parts between the separators, empty ones too; an empty text has none.
void SplitText(std::string_view text, std::string_view separator, HVector& list);
// The list becomes the lines that are not empty, without CR and LF.
void SetListFromLines(HVector& list, std::string_view text);
void SetListFromLinesValue(HVector& list, const HValue& text);

// Adds the afternoon's text from 12:00 to 23:59, else the morning's.
void AppendAmPm(HString& out, const HTime& time, std::string_view morning,
                std::string_view afternoon);

// Whether the bytes of a file begin as such an image does.
bool IsJpegSignature(std::string_view bytes);
bool IsPngSignature(std::string_view bytes);
