#include "apps/address/card_keys.h"

#include "apps/address/errors.h"
#include "apps/address/members.h"
#include "foundation/exception.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/properties.h"

namespace {

constexpr char kLegalForm[] = "PrefixSuffix";
// From a full-width letter or digit to its ASCII form.
constexpr int kFullWidthOffset = U'Ａ' - 'A';

HString Fold(const HString& name) {
  HString folded;
  for (int at = 0; at < name.GetLength(); at += Utf8Length(name[at])) {
    int character = name.GetCodePointAt(at);
    const int narrow = character - kFullWidthOffset;
    if (narrow > 0 && narrow < 0x80 && IsAsciiLetterOrDigit(static_cast<char>(narrow))) {
      character = narrow;
    }
    folded.AppendChar(character == U'\u3000' ? ' ' : character);
  }
  folded.MakeLower();
  return folded;
}

HString CutPrefix(const HString& name, const HString& word) {
  HString rest = name.MidFrom(word.GetLength());
  rest.TrimLeft();
  return rest;
}

HString CutSuffix(const HString& name, const HString& word) {
  HString rest = name.Left(name.GetLength() - word.GetLength());
  rest.TrimRight();
  return rest;
}

HString CutLegalForm(const HString& name, const HProperties& words) {
  for (const HValue& value : address::ListArguments(words, kLegalForm)) {
    const HString word = value.GetString();
    const bool begins = name.View().starts_with(word.View());
    if (!begins && !name.View().ends_with(word.View())) continue;
    const HString rest = begins ? CutPrefix(name, word) : CutSuffix(name, word);
    return rest.IsEmpty() ? name : rest;
  }
  return name;
}

HString CutLeadingWord(const HString& name, const HProperties& words) {
  for (const HValue& value : address::ListArguments(words, "Prefix")) {
    const HString word = value.GetString();
    if (!name.View().starts_with(word.View())) continue;
    if (const HString rest = CutPrefix(name, word); !rest.IsEmpty()) return rest;
  }
  return name;
}

}  // namespace

bool AddressLogic::MakeNameKey(const HString& name, const HProperties& words, bool fold,
                               HString& key) {
  key = CutLeadingWord(CutLegalForm(fold ? Fold(name) : name, words), words);
  return !key.IsEmpty();
}

void AddressLogic::AddLegalForms(HProperties& words) {
  for (const char* form : {"株式会社", "有限会社", "合同会社", "㈱", "（株）", "(株)", "㈲", "（有）",
                           "(有)", "（同）", "(同)"}) {
    words.Add(kLegalForm)->value = form;
  }
}

bool AddressLogic::MakeReadingKey(const HString& reading, HString& key) {
  key = MakeReadingSortKey(reading);
  return !key.IsEmpty();
}

HString AddressLogic::NormalizeDigitCode(const HString& code) {
  HString digits = IsDigits(code) ? code : HString();
  digits.TrimLeftChar('0');
  return digits;
}

HString address::RequireNameKey(const HString& name, const HProperties& words) {
  HString key;
  if (!AddressLogic::MakeNameKey(name, words, true, key)) throw HServerException(kErrorBadValue);
  return key;
}
