// Making, moving and deleting the folders of libraries. A name must be UTF-8 ( kErrorBlankText) and
// free in its folder, or kErrorNameTakenInFolder is thrown. An unknown id is kErrorObjectMissing.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HDBAccess;
class HDBFolder;
class HProperties;

struct DBFolderTexts {
  HString name = {};
  HString memo = {};
  HString memo_html = {};
};

// Parent 0 is the root. The new folder gets its parent's access list.
HDBFolder& CreateDBFolder(uint32_t parent, const DBFolderTexts& texts);
// Folder 0 is the root, which keeps its name and place. The way to a folder that has moved is
// opened for the visitor.
void UpdateDBFolder(uint32_t folder, uint32_t parent, const DBFolderTexts& texts);
// The folder and all below it get the access list of the new parent, or lose theirs if that has
// none; kErrorTargetFolderDenied when the visitor may not fully use it. False, and nothing happens,
// for the root, for the present parent, and for a place within the folder itself.
bool MoveDBFolder(HDBFolder& folder, uint32_t parent);
// kErrorNoRight while it holds folders, or libraries that are not deleted.
void DeleteDBFolder(uint32_t folder);

// These hold for the folder and all below it.
void ApplyFolderAccess(HDBFolder& folder, HDBAccess& list);
// From rights under the names of their subjects, as in SetAccessFromValues.
void SetFolderAccess(HDBFolder& folder, const HProperties& values);
void RemoveFolderAccess(HDBFolder& folder);
