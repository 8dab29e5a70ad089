#include "server/commit_queues.h"

#include <algorithm>
#include <exception>

#include "foundation/text/string.h"
#include "objectdb/stores/transaction_connection.h"
#include "server/file_steps.h"
#include "server/request.h"
#include "server/thrown.h"

namespace {

void LogFailure(const char* when, const char* name, std::exception_ptr failure) {
  const HThrown thrown(failure);
  GetCurrentRequest().LogError(
      HString::Formatted("%s: %s: error %ld: %s", when, name, thrown.code, thrown.message));
}

void NoteDone(const CommitQueue& queue) {
  HCommitJournal* journal = GetCommitJournal();
  if (journal && queue.list) journal->SetDone(queue.name);
}

}  // namespace

std::vector<CommitQueue>& GetCommitQueues() {
  static std::vector<CommitQueue> queues = {GetFileStepQueue(), GetRemovalQueue()};
  return queues;
}

bool IsAnythingToFollow() {
  return std::ranges::any_of(GetCommitQueues(), [](const CommitQueue& queue) {
    return queue.is_waiting ? queue.is_waiting() : queue.list && !queue.list().empty();
  });
}

void DropCommitQueues() {
  for (const CommitQueue& queue : GetCommitQueues()) {
    if (queue.drop) queue.drop();
  }
  if (HCommitJournal* journal = GetCommitJournal()) journal->DropNext();
}

void JournalCommitQueues() {
  std::vector<HJournalEntry> entries;
  for (const CommitQueue& queue : GetCommitQueues()) {
    if (!queue.list) continue;
    for (std::string& entry : queue.list()) entries.push_back({queue.name, std::move(entry)});
  }
  if (HCommitJournal* journal = GetCommitJournal()) journal->SetNext(std::move(entries));
}

void CarryOutCommitQueues() {
  std::exception_ptr lost;
  for (const CommitQueue& queue : GetCommitQueues()) {
    if (!queue.committed) continue;
    try {
      queue.committed();
      if (!queue.stores_closed) NoteDone(queue);
    } catch (...) {
      LogFailure("after the commit", queue.name, std::current_exception());
      if (queue.list && !IsCommitJournaled()) lost = std::current_exception();
    }
  }
  if (lost) std::rethrow_exception(lost);
}

void CloseCommitQueues() {
  for (const CommitQueue& queue : GetCommitQueues()) {
    if (!queue.stores_closed) continue;
    try {
      queue.stores_closed();
      NoteDone(queue);
    } catch (...) {
      LogFailure("after the commit", queue.name, std::current_exception());
    }
  }
}

bool PerformJournalEntry(HJournalEntry& entry) {
  for (const CommitQueue& queue : GetCommitQueues()) {
    if (!queue.perform || entry.kind != queue.name) continue;
    try {
      queue.perform(entry.bytes, entry.time);
      return true;
    } catch (...) {
      LogFailure("left by a killed request", queue.name, std::current_exception());
      return false;
    }
  }
  return false;
}
