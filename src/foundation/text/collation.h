// The order and the unity of texts as Japanese readers expect them. Maps store the codes of both
// with their keys, so the tables below never change.
#pragma once

#include <memory>
#include <string_view>

#include "foundation/text/string.h"

struct UCollator;
struct UNormalizer2;

// Collation codes:
//   3 quaternary strength: every difference counts     4 the same, numbers in texts by their value
//   5 primary: neither case, width, kana nor marks     6 the same, numbers by their value
//   7 secondary: marks count                           8 the same, numbers by their value
// All others order by bytes and have no collator. Collators live as long as the process.
UCollator* GetCollator(int code);
// A collator of the caller's own; null where there is none.
using HCollator = std::unique_ptr<UCollator, void (*)(UCollator*)>;
HCollator CreateCollator(int code);

// -1, 0 or 1; INT32_MIN when the library fails.
int CompareCollated(const HString& string, std::string_view text, int code);

// Normalisation codes: 2 NFD, 3 NFKD, 4 NFC, 5 NFKC, 6 FCD, 7 NFKC case-folded and decomposed, 8
// NFKC case-folded. Null for all others.
const UNormalizer2* GetNormalizer(int code);

// Brings the text into the form of the code; unchanged when the code has none.
void NormalizeUtf8(HString& text, int code);

// Joins letters with the marks behind them, which Apple's systems write apart: "か" and its mark
// give "が". Nothing else changes, while NFC also replaces old forms of kanji.
void ComposeMarks(HString& text);
