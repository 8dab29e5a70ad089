#pragma once

#include "foundation/values/vector.h"
#include "objectdb/model/object.h"

// "String" on pages: what they do with texts. Counts and places are in characters. An unknown
// method or a missing first argument gives no value.
//
//   StrLen(text)                       the number of characters
//   StrHead(text, count, mark)         the first characters; for the mark see ShortenText
//   StrMid(text, start, count, mark)   those from a place on, 0 being the first
//   StrTail(text, count)               the last characters
//   StrFind(text, part, ignore_case)   1 for the first place; 0 when the part does not occur
//   StrReplace(text, part, new)        every occurrence replaced
//   StrMidLong(text, start, count)     the piece of StrMid as a number
//   StrCat(a, b, ...)                  all of them joined
//   CollapseSpaces(text)               runs of blanks as one
//   Encode(text)                       for the query of an address
//   JSEnc(text)                        for a string literal of a script
//   Rand(count)                        a number below the count; never for keys or passwords
class HStringCommand : public HObject {
 public:
  HValue CallMethod(const char* name, const HArgs& arguments) override;
};
