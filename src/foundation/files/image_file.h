#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/string.h"

// Which files are pictures or scripts, by their names and by their first bytes. What a user uploads
// as a picture must pass both.

// The text after the last "."; false when there is none.
bool GetFileExtension(const HString& name, HString& extension);

// gif, png, jpg, jpeg, jpe and pjpeg, in any case. The second throws kErrorNotAnImage instead.
bool IsImageFileName(const HString& name);
void RequireImageFileName(const HString& name);

// js, in any case. The second throws kErrorNotAScript instead.
bool IsScriptFileName(const HString& name);
void RequireScriptFileName(const HString& name);

bool IsGifSignature(std::string_view bytes);

// Whether the file begins like a JPEG, PNG or GIF image; false also when it cannot be read. The
// second throws kErrorNotAnImage instead.
bool GetImageFileType(const HString& path);
void RequireImageFile(const HString& path);

// How a photograph must be turned to stand upright, 1 to 8 as its camera noted it; 0 when the file
// or its bytes are no JPEG or don't say.
int32_t GetJpegExifOrientation(const HString& path);
int32_t GetExifOrientation(std::string_view jpeg);
