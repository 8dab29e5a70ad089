#include "system/file_limits.h"

#include "server/system.h"

const char* GetFileLimitKey(FileLimit limit) {
  return limit == FileLimit::kAttached ? "AttachedFileLimit" : "StandardFileLimit";
}

int64_t CabinetGetFileSizeLimit(FileLimit limit) {
  HObject* config = GetCurrentSystem().GetObject("Config");
  HObject* cabinet = config ? config->GetObject("Cabinet") : nullptr;
  return cabinet ? cabinet->GetProperty(GetFileLimitKey(limit)).GetLong() * int64_t{1024} : 0;
}
