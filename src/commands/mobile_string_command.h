#pragma once

#include "commands/command.h"

// "MobileString" on pages: fits texts to the screens of phones. Counts and places are in
// characters, the first of which is 0.
//
//   StrHead(text, count, pad, mark)
//       the first characters; behind a text that was cut stands "…" for the mark 3, or as many full
//       stops as the mark says. With `pad`, ideographic spaces fill it up to `count` bytes instead.
//   StrMid(text, start, count, pad, mark, page)
//       the characters from a place on, or those so many pages further. The request's value "len"
//       becomes their number, and 0 on the last page.
//   GetStrLength(value)       the bytes of a text; -1 for anything else
//   StrFind(text, part, ignore_case)
//   Encode(text)              for the query of an address, in Shift_JIS
//   Normalize(text)           the key that sorts readings
//   AddressExtraction(text)   the mail address or the telephone number that the text begins with;
//                             the request's value "Prefix" becomes "mailto:" or "tel:"
class HMobileStringCommand : public HCommandBase {
 public:
  HMobileStringCommand();

  // These two take arguments as the methods do, but pages cannot call them.
  //
  // From host, port, path and perhaps a file: "http://host:8080/path/file"; port 80 is left out.
  static HValue MakeURL(const HArgs& arguments);
  // Sets the request's values "URLHOST", "URLPORT", "URLPATH" and "URLFILE" to the parts of such an
  // address. The path has its "/" at both ends.
  static HValue SplitURL(const HArgs& arguments);
};
