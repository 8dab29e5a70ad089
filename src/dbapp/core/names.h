// The names of folders, of libraries and of what libraries are made of. A name that is taken is
// reported by throwing the caller's code as a plain int32_t. Names are compared byte by byte.
#pragma once

#include <cstdint>
#include <functional>

#include "foundation/text/string.h"

class HObject;
class HTarget;

// Throws the code when another member of the list than the one to skip has that text.
void CheckUniqueName(HObject& list, const char* key, const HString& text, int32_t code,
                     uint32_t id_to_skip = 0);
// The same among the sub-folders and the libraries of a folder; deleted ones do not count. With the
// code 0 it answers whether the name is taken.
bool CheckNameInFolder(HTarget& folder, const HString& name, int32_t code, uint32_t id_to_skip = 0);

// A name for a copy of the item that no member of the list has: "Sales - 1" for "Sales", and also
// for "Sales - 2".
HString MakeUniqueName(HObject& item, HObject& list, const char* key = "Name");

// Removes every "%" and "F", which leaves the id of a placeholder such as "%12F".
void StripFieldMarks(HString& text);

// kErrorExtensionNotAllowed for a name without the extension of an image, kErrorNotAnImage for a
// file that is none.
void RequireDBImageFileName(const HString& name);
void RequireDBImageFile(const HString& path);

namespace dbapp {

// The name itself when it is free, else the first of "name - 1", "name - 2"… that is.
HString FindFreeName(const HString& name, const std::function<bool(const HString&)>& is_taken);

}  // namespace dbapp
