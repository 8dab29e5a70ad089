#pragma once

#include <functional>
#include <string>

// Parts of a test that run in processes of their own. They begin between two requests, and tell
// their results through the installation or by GoogleTest's expectations.

// Runs `work(0)` to `work(count - 1)` all at once. False when one has failed an expectation, has
// thrown or has crashed.
bool RunInParallel(int count, const std::function<void(int index)>& work);

// Where a request can be cut off while it writes and commits.
enum class KillPoint {
  kWhileWriting,     // a row is written, and what is not committed yet has reached the files
  kBeforeCommit,     // SQLite is about to commit a change
  kBeforeFileSteps,  // the stores have committed; no alert is written and no file is moved yet
  kAfterFileSteps,
  kFileChange,  // any file or folder is about to be changed, from the beginning of the commit on
};

// Runs requests, and kills their process when it comes to the point for the nth time, counted from
// 1. False when they ended before that; so a loop over `nth` meets every such moment:
//
//   for (int nth = 1; RunAndKill(KillPoint::kBeforeCommit, nth, purge); ++nth) CheckSoundness();
bool RunAndKill(KillPoint point, int nth, const std::function<void()>& requests);

// Runs the work in a process of its own, for which the directory is an empty disk with room for so
// many bytes. False where nothing can be mounted.
bool RunOnSmallDisk(const std::string& directory, size_t bytes, const std::function<void()>& work);
// Leaves no room on the disk that the directory lies on; the file that is answered takes all of it.
std::string FillDisk(const std::string& directory);
