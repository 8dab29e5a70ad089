#pragma once

#include <cstdint>

// How large one file may be, as "Cabinet" of the main store's "Config" tells it in kilobytes: a
// shared file in a visible folder, or what is attached to something in any application.
enum class FileLimit { kStandard, kAttached };

// "StandardFileLimit" or "AttachedFileLimit".
const char* GetFileLimitKey(FileLimit limit);

// In bytes; 0 for no limit.
int64_t CabinetGetFileSizeLimit(FileLimit limit);
