// A library's colours, background and icon. An upload must be an image by its name (
// kErrorExtensionNotAllowed) and by its content (kErrorNotAnImage). It is put in place, or the old
// one removed, at the commit.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/string.h"

class HMultiPart;
class HProperties;
struct HFileItem;

// Fills "Design" of the root from the arguments of the same names, the upload "BackGroundImage" and
// the argument "BGDelete". kErrorBadValue for a "BackGroundColor" that is none.
void SetLibraryDesign(uint32_t library, const HProperties& arguments, const HMultiPart& uploads);

struct LibraryIcon {
  HString type = {};
  HString option = {};
  HFileItem* upload = nullptr;
  bool remove_file = false;  // unless there is an upload
};

// On the library's entry and on its root. HToolsException 3 when the thumbnail of the old file
// cannot be deleted.
void SetLibraryIcon(uint32_t library, const LibraryIcon& icon);

// Three or six hexadecimal digits.
bool IsHexColor(std::string_view text);
