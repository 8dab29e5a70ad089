/*
 * Turns integer codes into ICU collators and normalisers and applies them to UTF-8 text. Codes are
 * looked up in constant tables; for an unknown one, comparison falls back to byte order and
 * normalisation leaves the text alone. GetCollator keeps what it makes in a static array, while
 * normalisers belong to ICU and are not closed here. Text to be normalised or composed passes
 * through UTF-16 and is written back only at the end.
 */
#include "foundation/text/collation.h"

#include <unicode/ucol.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <cstdint>

namespace {

struct CollationRow {
  UCollationStrength strength;
  bool numeric;
};
// The code of the first row. A row's place is its code less this, so rows may not be moved: code 6
// is row 3, primary strength with numbers by value.
constexpr int kFirstCollation = 3;
constexpr CollationRow kCollations[] = {
    {UCOL_QUATERNARY, false}, {UCOL_QUATERNARY, true}, {UCOL_PRIMARY, false},
    {UCOL_PRIMARY, true},     {UCOL_SECONDARY, false}, {UCOL_SECONDARY, true},
};

struct NormalizationRow {
  const char* name;
  UNormalization2Mode mode;
};
constexpr int kFirstNormalization = 2;
constexpr NormalizationRow kNormalizations[] = {
    {"nfc", UNORM2_DECOMPOSE},   {"nfkc", UNORM2_DECOMPOSE}, {"nfc", UNORM2_COMPOSE},
    {"nfkc", UNORM2_COMPOSE},    {"nfc", UNORM2_FCD},        {"nfkc_cf", UNORM2_DECOMPOSE},
    {"nfkc_cf", UNORM2_COMPOSE},
};

// A code for GetNormalizer, not a row: 4 - 2 = 2, the row of "nfc" with UNORM2_COMPOSE.
constexpr int kNfc = 4;

const CollationRow* FindCollation(int code) {
  const int row = code - kFirstCollation;
  return row >= 0 && row < static_cast<int>(std::size(kCollations)) ? &kCollations[row] : nullptr;
}

}  // namespace

HCollator CreateCollator(int code) {
  const CollationRow* const row = FindCollation(code);
  UErrorCode status = U_ZERO_ERROR;
  HCollator collator(row ? ucol_open("ja", &status) : nullptr, ucol_close);
  if (!collator || U_FAILURE(status)) return {nullptr, ucol_close};
  ucol_setStrength(collator.get(), row->strength);
  // Lets a letter with a separate mark compare equal to its composed form. ICU calls do nothing
  // once the status holds a failure, so the one check below covers both settings.
  ucol_setAttribute(collator.get(), UCOL_NORMALIZATION_MODE, UCOL_ON, &status);
  ucol_setAttribute(collator.get(), UCOL_NUMERIC_COLLATION, row->numeric ? UCOL_ON : UCOL_OFF,
                    &status);
  if (U_FAILURE(status)) collator.reset();
  return collator;
}

UCollator* GetCollator(int code) {
  const CollationRow* const row = FindCollation(code);
  if (!row) return nullptr;
  static UCollator* collators[std::size(kCollations)];
  UCollator*& collator = collators[row - kCollations];
  // A failed creation leaves null here, so the next call tries again.
  if (!collator) collator = CreateCollator(code).release();
  return collator;
}

int CompareCollated(const HString& string, std::string_view text, int code) {
  const std::string_view own = string;
  if (own == text) return 0;
  UCollator* collator = GetCollator(code);
  if (!collator) return own < text ? -1 : 1;
  UErrorCode status = U_ZERO_ERROR;
  // Texts of different bytes may still give 0, as "a" and "A" do at code 5.
  const UCollationResult order =
      ucol_strcollUTF8(collator, own.data(), static_cast<int32_t>(own.size()), text.data(),
                       static_cast<int32_t>(text.size()), &status);
  return U_SUCCESS(status) ? order : INT32_MIN;
}

const UNormalizer2* GetNormalizer(int code) {
  const int row = code - kFirstNormalization;
  if (row < 0 || row >= static_cast<int>(std::size(kNormalizations))) return nullptr;
  UErrorCode status = U_ZERO_ERROR;
  const UNormalizer2* normalizer =
      unorm2_getInstance(nullptr, kNormalizations[row].name, kNormalizations[row].mode, &status);
  return U_SUCCESS(status) ? normalizer : nullptr;
}

void NormalizeUtf8(HString& text, int code) {
  if (text.IsEmpty()) return;
  const UNormalizer2* normalizer = GetNormalizer(code);
  if (!normalizer) return;
  const std::u16string source = text.ToUnicodeString();
  const auto length = static_cast<int32_t>(source.size());
  UErrorCode status = U_ZERO_ERROR;
  if (unorm2_isNormalized(normalizer, source.data(), length, &status) || U_FAILURE(status)) return;
  // A first guess: 10 units get room for 36. When that is too small, ICU reports the size needed
  // and the second attempt runs with exactly that.
  std::u16string result(source.size() * 2 + 16, u'\0');
  for (int attempt = 0; attempt < 2; ++attempt) {
    status = U_ZERO_ERROR;
    const int32_t size = unorm2_normalize(normalizer, source.data(), length, result.data(),
                                          static_cast<int32_t>(result.size()), &status);
    if (status != U_BUFFER_OVERFLOW_ERROR) {
      if (U_SUCCESS(status))
        text.AssignUnicode(std::u16string_view(result).substr(0, static_cast<size_t>(size)));
      return;
    }
    result.resize(static_cast<size_t>(size));
  }
}

void ComposeMarks(HString& text) {
  constexpr std::string_view kVoiced = "\u3099", kHalfVoiced = "\u309A", kLatinLeads = "\xCC\xCD";
  const auto is_mark = [](char16_t unit) {
    return (unit >= 0x300 && unit < 0x370) || unit == 0x3099 || unit == 0x309A;
  };
  const std::string_view bytes = text;
  const UNormalizer2* normalizer = GetNormalizer(kNfc);
  // A cheap test on the bytes before any conversion: U+0300 to U+036F begin with CC or CD in
  // UTF-8. Some other characters do too, which costs only a needless pass.
  const bool may_have_marks = bytes.find(kVoiced) != bytes.npos ||
                              bytes.find(kHalfVoiced) != bytes.npos ||
                              bytes.find_first_of(kLatinLeads) != bytes.npos;
  if (!may_have_marks || !normalizer) return;
  std::u16string composed;
  for (const char16_t unit : text.ToUnicodeString()) {
    // A mark is joined to the last unit written, which may itself be a joined one: "e", U+0302,
    // U+0301 becomes "ê" and then "ế". A mark that finds no partner is kept as it stands.
    const UChar32 pair = is_mark(unit) && !composed.empty()
                             ? unorm2_composePair(normalizer, composed.back(), unit)
                             : U_SENTINEL;
    if (pair == U_SENTINEL) {
      composed += unit;
    } else {
      composed.back() = static_cast<char16_t>(pair);
    }
  }
  text.AssignUnicode(composed);
}
