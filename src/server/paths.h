#pragma once

#include <cstdint>
#include <span>

#include "foundation/files/directory.h"
#include "foundation/files/file_transaction.h"
#include "foundation/text/string.h"

// The user directory: all that an installation keeps, ending with "/". The server sets it before it
// serves; it is empty until then.
void SetUserDirectory(const HString& path);
const HString& GetUserDirectory();

// Folders below the user directory, without "/" at the end. GetFileDirectory, the folder of stored
// files, stands with the file steps.
HString GetDataDirectory();
HString GetSessionDirectory();
HString GetTransactionDirectory();
HString GetTempDirectory();
HString GetThumbnailDirectory();

// Makes sure of the folders that a path below the data directory names: all of them, or all but the
// last component, which may be a file. False for an unsafe path and when one cannot be made.
bool CreateDataSubdirectories(const HString& path, bool skip_last);

// Makes sure of a folder that only the server's own user can look into.
void MakePrivateDirectory(const HString& path);

// The path of a stored file: the folder of stored files and the parts, up to the first empty one.
// False, and nothing set, for an unsafe part.
bool MakeAttachedFilePath(HString& path, std::span<const HString> parts);
// The size of a stored file; ids of 0 are left out; 0 when it is missing.
int64_t GetAttachedFileSizeByIds(const char* area, uint32_t id, uint32_t second_id);
// How the photograph in such a file must be turned, 1 to 8; 0 when it is none or doesn't say.
int32_t GetStoredImageOrientation(const char* area, uint32_t id, uint32_t second_id);
