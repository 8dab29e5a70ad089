#include "foundation/text/charset.h"

#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>
#include <unicode/ucsdet.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>

#include "foundation/text/character_references.h"
#include "foundation/values/named_table.h"

namespace {

constexpr char kIso2022Jp[] = "ISO_2022,locale=ja,version=4";

// What writers mean by these names, which is often more than the standard has under them.
constexpr Named<const char*> kConverterNames[] = {
    {"ISO-2022-JP", kIso2022Jp}, {"ISO-2022-JP-MS", kIso2022Jp},     {"cp50220", kIso2022Jp},
    {"cp50221", kIso2022Jp},     {"Shift_JIS", "ibm-943_P15A-2003"}, {"eucJP-ms", "EUC-JP"},
    {"cp51932", "EUC-JP"},       {"ISO-8859-1", "windows-1252"},     {"GB2312", "gb18030"},
    {"GBK", "gb18030"},
};

// What a conversion wants done with characters that don't fit, and what it learns about them.
struct Misfits {
  bool references = false;
  bool valid_source = true;
  bool unmappable = false;
  bool ill_formed = false;

  bool Record(UConverterCallbackReason reason) {
    if (reason > UCNV_IRREGULAR) return false;
    (reason == UCNV_UNASSIGNED ? unmappable : ill_formed) = true;
    return true;
  }
};

void SubstituteWhenDecoding(const void* context, UConverterToUnicodeArgs* arguments, const char*,
                            int32_t, UConverterCallbackReason reason, UErrorCode* status) {
  auto* misfits = static_cast<Misfits*>(const_cast<void*>(context));
  if (!misfits->Record(reason)) return;
  *status = U_ZERO_ERROR;
  ucnv_cbToUWriteSub(arguments, 0, status);
}

void SubstituteWhenEncoding(const void* context, UConverterFromUnicodeArgs* arguments, const UChar*,
                            int32_t, UChar32 code_point, UConverterCallbackReason reason,
                            UErrorCode* status) {
  auto* misfits = static_cast<Misfits*>(const_cast<void*>(context));
  // Ill-formed UTF-8 arrives here as U+FFFD; a reference to that character would be wrong.
  const bool was_ill_formed = code_point == 0xFFFD && !misfits->valid_source;
  if (!misfits->Record(was_ill_formed ? UCNV_ILLEGAL : reason)) return;
  *status = U_ZERO_ERROR;
  if (!misfits->references || was_ill_formed || reason != UCNV_UNASSIGNED)
    return ucnv_cbFromUWriteSub(arguments, 0, status);
  UChar reference[16];
  char digits[16];
  const int length = std::snprintf(digits, sizeof digits, "&#%d;", code_point);
  std::copy_n(digits, length, reference);
  const UChar* source = reference;
  ucnv_cbFromUWriteUChars(arguments, &source, reference + length, 0, status);
}

// Runs `convert` (target, capacity, status) → size, a second time when the result turns out longer
// than guessed. False, and an empty result, when it fails.
template <class String, class Convert>
bool ConvertInto(String& result, int64_t guess, Convert convert) {
  for (int attempt = 0; attempt < 2; ++attempt) {
    result = String();
    const int capacity = static_cast<int>(std::min<int64_t>(guess, INT32_MAX - 1024));
    char* const target = result.GetBuffer(capacity);
    UErrorCode status = U_ZERO_ERROR;
    const int32_t size = convert(target, capacity, &status);
    if (U_SUCCESS(status)) return result.ReleaseBuffer(size), true;
    if (status != U_BUFFER_OVERFLOW_ERROR) break;
    guess = size;
  }
  result.Release();
  return false;
}

bool IsPlainAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char byte) {
    return (byte >= ' ' && byte < 0x7F) || byte == '\t' || byte == '\r' || byte == '\n';
  });
}

}  // namespace

const char* CharsetToConverterName(const char* charset) {
  if (!charset) return "UTF-8";
  const auto* name = FindNamed(kConverterNames, charset);
  return name ? *name : charset;
}

HConverter OpenConverter(const char* charset) {
  UErrorCode status = U_ZERO_ERROR;
  UConverter* converter = ucnv_open(CharsetToConverterName(charset), &status);
  return HConverter(U_SUCCESS(status) ? converter : nullptr, ucnv_close);
}

UConverter* GetShiftJisConverter() {
  static UConverter* const converter = OpenConverter("Shift_JIS").release();
  return converter;
}

UConverter* GetUtf8Converter() {
  static UConverter* const converter = OpenConverter(nullptr).release();
  return converter;
}

bool AssignFromCharset(HString& text, UConverter* converter, std::string_view bytes) {
  if (!converter) return false;
  // The library takes a null pointer, which an empty view may hold, for an error.
  if (bytes.empty()) return text = HString(), true;
  Misfits misfits;
  UErrorCode status = U_ZERO_ERROR;
  UConverterToUCallback old_callback;
  const void* old_context;
  ucnv_setToUCallBack(converter, SubstituteWhenDecoding, &misfits, &old_callback, &old_context,
                      &status);
  if (U_FAILURE(status)) return false;
  HString result;  // the bytes may be the text's own
  const auto length = static_cast<int32_t>(bytes.size());
  const bool converted =
      ConvertInto(result, bytes.size() + bytes.size() / 2 + 8,
                  [&](char* target, int32_t capacity, UErrorCode* error) {
                    ucnv_reset(converter);
                    return ucnv_toAlgorithmic(UCNV_UTF8, converter, target, capacity, bytes.data(),
                                              length, error);
                  });
  text = std::move(result);
  ucnv_setToUCallBack(converter, old_callback, old_context, nullptr, nullptr, &status);
  return converted && !misfits.ill_formed;
}

bool ConvertToCharset(const HString& text, UConverter* converter, HByteString& bytes,
                      bool references, bool* unmappable) {
  if (!converter) return false;
  Misfits misfits;
  misfits.references = references;
  misfits.valid_source = IsValidUtf8(text);
  UErrorCode status = U_ZERO_ERROR;
  UConverterFromUCallback old_callback;
  const void* old_context;
  ucnv_setFromUCallBack(converter, SubstituteWhenEncoding, &misfits, &old_callback, &old_context,
                        &status);
  if (U_FAILURE(status)) return false;
  const bool old_fallback = ucnv_usesFallback(converter);
  ucnv_setFallback(converter, !references);
  const bool converted = ConvertInto(
      bytes, text.GetLength() + 8, [&](char* target, int32_t capacity, UErrorCode* error) {
        ucnv_reset(converter);
        return ucnv_fromAlgorithmic(converter, UCNV_UTF8, target, capacity, text.GetText(),
                                    text.GetLength(), error);
      });
  ucnv_setFallback(converter, old_fallback);
  ucnv_setFromUCallBack(converter, old_callback, old_context, nullptr, nullptr, &status);
  if (unmappable) *unmappable = misfits.unmappable;
  return converted && misfits.valid_source && !misfits.ill_formed;
}

HString ShiftJisToUtf8(std::string_view bytes) {
  if (IsPlainAscii(bytes)) return bytes;
  HString text;
  AssignFromCharset(text, GetShiftJisConverter(), bytes);
  return text;
}

HByteString Utf8ToShiftJis(const HString& text) {
  if (IsPlainAscii(text)) return text.View();
  HByteString bytes;
  ConvertToCharset(text, GetShiftJisConverter(), bytes, true);
  return bytes;
}

const char* DetectCharset(std::string_view bytes) {
  // The detector weighs how often characters occur, which a few of them do not tell.
  const bool is_ascii = std::ranges::all_of(bytes, [](char byte) { return byte >= 0; });
  if (!is_ascii && IsValidUtf8(bytes)) return "UTF-8";
  static UCharsetDetector* const detector = [] {
    UErrorCode status = U_ZERO_ERROR;
    UCharsetDetector* opened = ucsdet_open(&status);
    if (opened) ucsdet_enableInputFilter(opened, true);
    return opened;
  }();
  if (!detector) return nullptr;
  UErrorCode status = U_ZERO_ERROR;
  ucsdet_setText(detector, bytes.data(), static_cast<int32_t>(bytes.size()), &status);
  const UCharsetMatch* match = ucsdet_detect(detector, &status);
  const char* name = match ? ucsdet_getName(match, &status) : nullptr;
  return U_SUCCESS(status) ? name : nullptr;
}

void AssignDetected(HString& text, std::string_view bytes) {
  const char* const charset = DetectCharset(bytes);
  if (!charset || std::strcmp(charset, "UTF-8") == 0 || std::strcmp(charset, "ASCII") == 0) {
    text.Assign(bytes);
    EnsureUtf8(text);
  } else if (std::strcmp(charset, "Shift_JIS") == 0) {
    AssignFromCharset(text, GetShiftJisConverter(), bytes);
  } else {
    AssignFromCharset(text, OpenConverter(charset).get(), bytes);
  }
}

bool IsValidUtf8(std::string_view text) {
  constexpr uint64_t kHighBits = 0x8080808080808080;
  const char* const bytes = text.data();
  const size_t length = text.size();
  for (size_t i = 0; i < length;) {
    // Runs of ASCII are passed eight bytes at a time; at the end these reach back.
    uint64_t next;
    if (length >= sizeof next) {
      const size_t start = std::min(i, length - sizeof next);
      std::memcpy(&next, bytes + start, sizeof next);
      next &= kHighBits;
      i = std::max(i, start + std::countr_zero(next) / 8);
      if (!next) continue;
    }
    UChar32 code_point;
    U8_NEXT(bytes, i, length, code_point);
    if (code_point < 0) return false;
  }
  return true;
}

void EnsureUtf8(HString& text) {
  if (IsValidUtf8(text)) return;
  const char* const bytes = text.GetText();
  const int length = text.GetLength();
  HString repaired(length + 8);
  for (int i = 0; i < length;) {
    const int start = i;
    UChar32 code_point;
    U8_NEXT(bytes, i, length, code_point);
    code_point < 0 ? repaired.AppendChar(0xFFFD)
                   : repaired.Append(std::string_view(bytes + start, i - start));
  }
  text = std::move(repaired);
}
