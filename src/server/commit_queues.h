#pragma once

#include <vector>

#include "server/commit_queue.h"

struct HJournalEntry;

// In the order in which they are told. Whoever owns a queue adds it at start-up.
std::vector<CommitQueue>& GetCommitQueues();

// Whether anything waits that only a stored change may be followed by.
bool IsAnythingToFollow();

// The moments of a request.
void DropCommitQueues();
void JournalCommitQueues();  // the next commit has the entries of what waits now
void CarryOutCommitQueues();
void CloseCommitQueues();

// For the journals of killed processes: false when it fails, which the log tells.
bool PerformJournalEntry(HJournalEntry& entry);
