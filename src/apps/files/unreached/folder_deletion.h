#pragma once

#include <cstdint>

// Emptying a folder or a tree for good. It asks no right and passes by the trash, so no page may
// reach it. The work is long, and can be resumed: after every 1,000 files it commits and closes all
// stores, whose objects die then.

struct CabinetFolderDeletion {
  // Whether the folders below are emptied too, and whether those that have a name are then deleted.
  // The folder at the top always stays.
  bool recursive = false;
  bool remove_folders = false;
};

enum class CabinetDeletionResult : int32_t {
  kDone = 0,
  kDoneAtDeadline = -1,
  kSomethingLeft = -2,
};

// Works until the time stamp `deadline`. `counter` counts the files since the last commit. Of the
// root folder only its own files go.
CabinetDeletionResult CabinetDeleteFolderContents(uint32_t folder_id, CabinetFolderDeletion what,
                                                  int64_t deadline, int32_t& counter);

// The same for a minute, with an entry in the operation log. True when something is left for a
// later request. kErrorCannotEmptyFolder for a hidden or unknown folder, and for the root folder's
// whole tree.
bool CabinetDeleteFolder(uint32_t folder_id, CabinetFolderDeletion what);
