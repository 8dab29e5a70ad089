#pragma once

#include <string_view>
#include <vector>

#include "foundation/text/string.h"

class CMIMEEntity;
class HMailCore;

namespace mail {

// What a mail says to its reader, told apart from the files that it brings.
//
// The letter is every plain and every HTML text, in the order in which they stand, and of an
// alternative one of each; its other texts only say the same again. A text that is marked as an
// attachment is a file, and so is one with the name of a file, unless the mail begins with it. A
// mail that has nothing else shows the first of these all the same, which stays among the files
// too.
struct ReceivedLetter {
  // As plain text. HTML is read for it where there is no plain text, or one that says nothing or
  // far less, such as that this is an HTML mail.
  HString text;
  // Empty unless it is the whole letter.
  HString html;
  // Where the first text of each kind lies.
  HString text_path;
  HString html_path;
  // Of all parts that make it up: the others are files.
  std::vector<HString> paths;
};

// A charset, if given, counts instead of the declared ones. The mail takes over what decoding finds
// out about them.
ReceivedLetter ReadLetter(HMailCore& mail, std::string_view charset = {});

// Whether a mail with this source brings any file beside its letter.
bool BringsFiles(CMIMEEntity source);

}  // namespace mail
