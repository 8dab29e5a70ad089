// The files in which searches wait for the next request: UTF-8, one value a line.
#pragma once

#include <vector>

#include "foundation/text/string.h"

namespace dbapp {

using DraftLines = std::vector<HString>;

// None for a file that is missing or cannot be read.
DraftLines ReadDraftFile(const HString& path);
// The same for the file of a temporary key (HDBTempFileKey); none for a key that names no file.
DraftLines ReadDraftFileOfKey(const HString& key);

// Replaces the file of the key. A line break within a value becomes a blank. kErrorInternal when
// its folder cannot be made; any other failure is silent, and leaves no file that is cut short.
void WriteDraftFileOfKey(const HString& key, const DraftLines& lines);

}  // namespace dbapp
