#pragma once

#include <cstdint>
#include <span>

#include "apps/files/shared_folder.h"
#include "system/file_limits.h"

class HProperties;

// The limits on the size of one file: the standard one in visible folders, that for attached files
// in hidden ones. A file of exactly the limit passes.

// In bytes; 0 for no limit.
int64_t CabinetGetFolderSizeLimit(uint32_t folder_id);
// kErrorFileTooLarge for a visible folder, kErrorAttachmentTooLarge for a hidden one.
void CabinetCheckFileSizeLimit(HSharedFolder& folder, int64_t size);

// Whether any one of the user's draft files is larger than the limit, which 0 or less is not. One
// whose bytes are gone is passed over; an unknown id is kErrorObjectMissing.
bool DraftFilesExceedLimit(std::span<const uint32_t> draft_ids, int64_t limit);

// Store a form's "StandardFileLimit" or "AttachedFileLimit", 0 to 102400 kilobytes. While there is
// a standard limit, attached files must have one that is not larger. kErrorBadValue.
void CabinetSetStandardFileLimit(const HProperties& form);
void CabinetSetAttachedFileLimit(const HProperties& form);
