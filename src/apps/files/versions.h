#pragma once

#include <cstdint>

#include "foundation/text/string.h"

struct HFileItem;

// Replacing a file's content, and going back to an older one. The versions are the entries of the
// file's own log; an older content that is kept lies under its entry's id.
//
// Both operations need a user with full access to a live file, as all changes do, and a display
// name that stays free (kErrorNameTaken). They release the file's lock and tell the subscribers.

// While the store keeps versions, the replaced content is kept and the oldest go, so that at most
// the file's "Backs" remain. Where locks count he must hold the lock: kErrorNotLocked when nobody
// does, kErrorLocked when another does. kErrorFileTooLarge or kErrorAttachmentTooLarge above the
// folder's limit. The upload must live until the commit.
void CabinetUpdateFile(uint32_t file_id, const HString& group, const HString& comment,
                       HFileItem& upload);

// Makes a kept version the present content, which is kept in turn whatever "Backs" says.
// kErrorObjectMissing for an unknown entry; kErrorVersionNotKept for one whose content is not kept,
// kErrorLocked when another user holds a lock that counts.
void CabinetRollbackFile(uint32_t file_id, uint32_t entry_id, const HString& group);
