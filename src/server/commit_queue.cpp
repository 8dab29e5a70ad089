#include "server/commit_queue.h"

#include "objectdb/stores/transaction_connection.h"

bool IsCommitJournaled() {
  const HCommitJournal* journal = GetCommitJournal();
  return journal && journal->HoldsEntries();
}

std::string JoinEntry(const std::vector<std::string>& texts) {
  std::string entry;
  for (const std::string& text : texts) entry.append(text).push_back('\0');
  entry.pop_back();
  return entry;
}

std::vector<std::string> SplitEntry(std::string_view entry, size_t most) {
  std::vector<std::string> texts;
  for (size_t end; texts.size() + 1 < most && (end = entry.find('\0')) != entry.npos;) {
    texts.emplace_back(entry.substr(0, end));
    entry.remove_prefix(end + 1);
  }
  texts.emplace_back(entry);
  return texts;
}
