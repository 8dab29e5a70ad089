#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "objectdb/stores/sqlite_connection.h"
#include "platform/file_system.h"

// What must follow a commit is kept in that very commit: the file on which the shared connection of
// a request's stores stands has a table of entries. They exist exactly when the stores have
// changed. Whoever wrote them carries them out and then removes the file; if he is killed before
// that, another process does it.

struct HJournalEntry {
  std::string kind;  // tells who carries it out
  std::string bytes;
  // When it was written, as files tell their last change (platform::FileStatus::changed).
  int64_t time = 0;
};

// The journal of one process.
class HCommitJournal {
 public:
  // Makes nothing yet. A file that lies there already goes: nobody needs it any more.
  explicit HCommitJournal(std::string path);
  HCommitJournal(const HCommitJournal&) = delete;
  HCommitJournal& operator=(const HCommitJournal&) = delete;

  const std::string& GetPath() const { return path_; }

  // What the next commit is to be followed by. A commit without entries costs nothing more.
  void SetNext(std::vector<HJournalEntry> entries);
  // That commit has failed, or does not come.
  void DropNext() { next_.clear(); }
  // Whether the commit that they were set for has stored them.
  bool HoldsEntries() const { return last_id_ > last_id_before_; }
  // What was last set of that kind was carried out. All else stays for another process, also what
  // has failed after an earlier commit.
  void SetDone(std::string_view kind);
  // This is left of what was last set of that kind: as many entries in the same order, each as long
  // as it was. So it needs no room on a full disk.
  void SetLeft(std::string_view kind, std::vector<std::string> entries);

  // SQLite has closed the file: brings to the disk what was done, then removes the file, or marks
  // that as done, which needs no room. It stays as it is when the disk refuses.
  void Finish();

  // For the connection. It stands on the file that this opens, has the entries written in the
  // transaction that it is about to commit, and tells whether it did. The first two answer SQLite's
  // result codes.
  int Open(HSQLiteConnection& connection);
  int WriteNext(HSQLiteConnection& connection);
  void NoteCommit();

 private:
  struct Stored {
    int64_t id;
    std::string kind;
    bool is_done = false;
    std::string left = {};  // empty: all of it
  };

  int Make(HSQLiteConnection& connection);
  int RemoveDone(HSQLiteConnection& connection);

  std::string path_;
  // Open as long as SQLite has the file open. So others can tell it from a leftover: the number of
  // a process does not, since after a restart another one has it.
  platform::File mark_;
  std::vector<HJournalEntry> next_;
  std::vector<Stored> stored_;
  int64_t last_id_ = 0;
  int64_t last_id_before_ = 0;  // the entries that were last set
};

enum class LeftJournals {
  kNew,
  kAll,  // also those of which something has failed before
};

// Carries out what processes that are gone have left in that directory, the latest first. `perform`
// answers whether an entry is done, and may leave less of it in as many bytes. A journal of which
// something fails is set aside, and counts as new for the sweep.
void FinishLeftJournals(const std::string& directory, LeftJournals which,
                        const std::function<bool(HJournalEntry&)>& perform);
