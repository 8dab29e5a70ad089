#pragma once

#include "foundation/files/file_transaction.h"
#include "server/commit_queue.h"

// The changes to files that are committed or dropped together with the request's stores.
HFileTransaction& GetFileSteps();

CommitQueue GetFileStepQueue();

// Files, folders and stores that go with the outcome of the request.
struct HRemovals {
  std::vector<HString> after_commit;
  std::vector<HString> on_failure;  // made for objects that are not stored yet
};
HRemovals& GetRemovals();
CommitQueue GetRemovalQueue();

// Before the commit: brings to the disk the new files that stored objects will rely on, also those
// that the queued steps only put into place later. kErrorCannotCreateFile when the disk refuses.
void SyncNewFiles();
