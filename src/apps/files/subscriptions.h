#pragma once

#include <cstdint>
#include <span>

#include "apps/files/shared_folder.h"

class HCGIArgs;
class HUniqueDWordArray;

// Who wants to learn of new and changed files. A folder's "Subscribes" holds the users who have
// subscribed to it themselves. The "AdminSubscribes" of a top-level folder count for its whole
// tree, and hold users, groups, or 0 for everybody. Subscribing gives no right to read.

// A missing folder, and a file that is missing or in the trash, have no subscribers.
bool CabinetIsAdminSubscriber(HSharedFolder* folder, uint32_t user_id);
bool CabinetIsFolderSubscriber(HSharedFolder* folder, uint32_t user_id);
bool CabinetIsFileSubscriber(uint32_t file_id, uint32_t user_id);
// Adds the users of both kinds.
void CabinetCollectSubscribers(HSharedFolder& folder, HUniqueDWordArray& users);

struct CabinetSubscription {
  // Who unsubscribes also loses his notices of the folder's files.
  bool subscribe = true;
  // Also the folders below, down to a depth of 51.
  bool recursive = false;
};
// For the acting user; kErrorNobodyLoggedIn without one.
void CabinetSubscribeFolder(HSharedFolder& folder, CabinetSubscription change, int32_t depth = 0);
void CabinetSubscribeFolderById(uint32_t folder_id, CabinetSubscription change);

// Replaces the administrator's list; a 0 is put first.
void CabinetSetAdminSubscribes(HSharedFolder& folder, std::span<const uint32_t> ids);
// The same with every "UID" of a form. Nothing happens unless an administrator is logged in.
void CabinetSetFolderAdminSubscribes(uint32_t group_id, uint32_t folder_id, HCGIArgs& form);

namespace cabinet {

// Whether the user has subscribed to this very folder himself.
bool IsOwnSubscriber(HObject& folder, uint32_t user_id);
// Gives a new folder those of its parent's own subscribers who still exist.
void InheritSubscribers(HSharedFolder& folder, HSharedFolder& parent);

}  // namespace cabinet
