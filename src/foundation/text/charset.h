// Text from and for the world outside, where it is not always UTF-8: older files, phones and mail
// speak Shift_JIS, ISO-2022-JP, EUC-JP and more. Converters are opened when first needed.
//
// Nothing here throws for bad text. What a charset lacks and what is ill-formed is replaced by its
// substitution character, or on the way out by a numeric reference ("&#233;") where asked.
#pragma once

#include <memory>
#include <string_view>

#include "foundation/text/string.h"

struct UConverter;
using HConverter = std::unique_ptr<UConverter, void (*)(UConverter*)>;

// The converter library's name for a charset as mail headers and settings write it, letters in any
// case. Null means UTF-8; a name that is not known here is answered as it is.
const char* CharsetToConverterName(const char* charset);

// A converter of the caller's own; null when the library has none of that name.
HConverter OpenConverter(const char* charset);

// The process's own converters, shared by everybody and never closed.
UConverter* GetShiftJisConverter();
UConverter* GetUtf8Converter();

// Decodes bytes. True when all of them were well-formed; when not, `text` holds the rest with
// substitutions. Without a converter, false and `text` as it was.
bool AssignFromCharset(HString& text, UConverter* converter, std::string_view bytes);

// Encodes text. With `references`, characters that the charset lacks become decimal references.
// `unmappable` learns whether there were any. False when the text was not valid UTF-8, or without a
// converter. Without references a look-alike is taken where the charset has one, so "¥" may turn
// into a backslash; with them it never is.
bool ConvertToCharset(const HString& text, UConverter* converter, HByteString& bytes,
                      bool references, bool* unmappable = nullptr);

HString ShiftJisToUtf8(std::string_view bytes);
// Characters that Shift_JIS lacks become decimal references.
HByteString Utf8ToShiftJis(const HString& text);

// The name of the charset that the bytes are most likely written in, or null. Markup is ignored.
const char* DetectCharset(std::string_view bytes);
// Assigns bytes of an unknown charset.
void AssignDetected(HString& text, std::string_view bytes);

bool IsValidUtf8(std::string_view text);
// Replaces every ill-formed sequence by U+FFFD; leaves valid text alone.
void EnsureUtf8(HString& text);
