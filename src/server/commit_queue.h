#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What a request collects while its page runs and carries out only once its stores have committed:
// files and alerts, read marks, log lines, system mail.
//
// Every queue has its turn, whatever becomes of the others. What fails is logged. The page tells of
// success, because the stores have changed and nothing takes that back. What others rely on has
// entries in the commit's journal as well: a later request carries them out when this one fails or
// dies. Only a GET or a job that changes a single store writes no journal, and ends with the error.
struct CommitQueue {
  // For the log, and for the journal's entries.
  const char* name = "";
  // Forgets all that waits for a commit: the work has failed, or its page starts again.
  void (*drop)() = nullptr;
  // The stores have committed, and may still be open.
  void (*committed)() = nullptr;
  // No store is open now, so what a commit has released may take its time.
  void (*stores_closed)() = nullptr;

  // What waits now, as entries of the journal.
  std::vector<std::string> (*list)() = nullptr;
  // Whether anything waits that others would take for a stored change; without it, `list` tells.
  bool (*is_waiting)() = nullptr;
  // Carries out an entry that another process has written at that time, and may have carried out
  // already. It leaves alone what has changed since. Where it fails, it may have changed the entry
  // to what is left of it, in as many bytes.
  void (*perform)(std::string& entry, int64_t time) = nullptr;
};

// An entry of several texts, of which only the last may hold a NUL; and its texts, `most` at most.
std::string JoinEntry(const std::vector<std::string>& texts);
std::vector<std::string> SplitEntry(std::string_view entry, size_t most = SIZE_MAX);

// Whether the journal holds what this commit must be followed by.
bool IsCommitJournaled();
