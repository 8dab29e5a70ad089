#pragma once

#include <span>

#include "foundation/text/string.h"

// The path of a stored file: the folder of stored files and the parts, the last one being the file.
// With `create`, every folder on the way is made. False when one cannot be made, without parts, and
// for a part that could lead elsewhere.
bool MakeFilePath(std::span<const HString> parts, HString& path, bool create);
// The same for the folder that the file is in.
bool MakeFileDirectoryPath(std::span<const HString> parts, HString& path, bool create);
