#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "objectdb/stores/database.h"
#include "objectdb/stores/sqlite_connection.h"

class HCommitJournal;
class HNewStore;

// The store that holds the data of every application: an SQLite file with one table, "xn_main", of
// ids and records.
//
// A store opened for writing keeps its file to itself until the request's last commit or Close, and
// nothing that it writes is on the disk before. It stands on a connection of its own, or shares one
// with others: whatever ends the transaction of a shared connection ends it for all stores on it,
// so that they change together or not at all. A store whose written changes were rolled back in
// that way refuses every further commit.
//
// Failures are answers, with their words in GetErrorText and their cause in the error record: 12
// for a file that stayed locked, 13 for a full disk, 1 for all else.
class HSQLiteDatabase final : public HDatabase {
 public:
  HSQLiteDatabase() = default;
  ~HSQLiteDatabase() override;

  static bool Exists(const HString& path);

  // Makes a new store with an empty root and opens it for writing. The file appears whole or not at
  // all; one that is there already stays as it is. SIGTERM is ignored from then on.
  bool Create(const HString& path, int32_t access_mode,
              HDatabaseException* error = nullptr) override;
  // The same without opening it. Unless `root_name` is null, the store has an empty named object of
  // that name from its first moment on. Later objects get greater ids than `last_id`.
  bool MakeFile(const HString& path, const char* root_name, HDatabaseException* error = nullptr,
                uint32_t last_id = 0);

  bool Open(const HString& path, int32_t access_mode,
            HDatabaseException* error = nullptr) override {
    return Open(path, access_mode, error, 0);
  }
  // Waits up to so many seconds for a locked file. A store opened for writing joins the connection
  // that `shared` lends, when one is given; what the stores there have written so far is committed
  // by that.
  bool Open(const HString& path, int32_t access_mode, HDatabaseException* error,
            int32_t busy_seconds, HSQLiteDatabase* shared = nullptr);

  // Takes the place of another store, with its file and its locks; that one is closed then. For a
  // store in which nothing has been changed.
  bool TakeOver(HSQLiteDatabase& other);

  // The stores of this process that hold a file now.
  static std::span<HSQLiteDatabase* const> GetOpenStores();
  const std::string& GetPath() const { return path_; }
  bool IsWritable() const { return access_mode_ != kClosed && access_mode_ != kReadOnly; }
  // Whether the system lets this process only read the file, so that no commit can change it.
  bool IsFileProtected() const;
  // Of a store that is open for reading: a text that stands for what its file holds, and for
  // nothing that the file has held before or will hold, restored backups included. Empty for other
  // stores.
  std::string GetRevision() const;

  // For those who keep what they have found in a store: the ids of all records that a commit has
  // written or deleted, and the file's revisions before and after it. They are told right after the
  // commit, unless another process may have changed the file too.
  struct Change {
    std::string before;
    std::string after;
    std::vector<uint32_t> oids;
  };
  using ChangeObserver = void (*)(const HSQLiteDatabase& store, const Change& change);
  static void SetChangeObserver(ChangeObserver observe) { observe_change_ = observe; }
  // Whether it stands on the connection of another one.
  bool HasJoined() const { return shared_ != nullptr; }

  // Lets other stores join the connection of this one, which is never opened itself: it stands on
  // the journal's file, which the first to join makes.
  void Lend(HCommitJournal& journal);
  // Whether those that have joined have written what the next one to join would commit.
  bool HasUncommittedRecords() const { return own_.HasWritten() && !own_.HasLost(); }
  // Closes whoever has joined, without commit, and the connection.
  void EndLending();

  // Ends the transaction: what was written is committed, unless it was provisional. Changes that no
  // commit has written are lost.
  bool Close(HDatabaseException* error = nullptr) override;
  void Reopen() override;

  // Writes all changes into the open transaction. In the final commit phase the transaction of all
  // stores on the connection is committed as well, and their files are free for others. What is
  // written after that is a transaction of its own, refused when another process came first.
  bool Commit(bool journaled = false) override;
  void CommitAndContinue() override;
  // Lets the next Close drop what was written since the last real commit, here and in the stores on
  // the same connection.
  void DropWritten();

  // Raised once in a request, when its page has run. Before it no commit reaches the disk.
  static void SetFinalCommitPhase(bool final) { final_commit_phase_ = final; }
  static bool IsFinalCommitPhase() { return final_commit_phase_; }

  // Checks a closed store's file and gives the room of removed objects back to the disk.
  bool Reorganize(const HString& path, HDatabaseException* error = nullptr) override;
  // Whether SQLite finds the open store's file in order.
  bool IntegrityCheck() { return connection_ && connection_->IntegrityCheck(); }

  // Copies the open store, as this request sees it, over the file at `path`. The only way to copy a
  // store that this process has open: opening and closing its file otherwise would release its
  // locks.
  bool CopyTo(const HString& path);
  // Goes on reading from a copy in memory; the file is free for others.
  bool OpenInMemory();

  using ObjectCallback = std::function<void(HPersist& object)>;
  // Lets the callback change one object, which is then marked modified; false without that object.
  bool ModifyObject(uint32_t oid, const ObjectCallback& callback);
  // The same for every object of the store, and writes them. All objects in memory are replaced by
  // that, the root too. False when one could not be loaded.
  bool ModifyAllObjects(const ObjectCallback& callback);

  // Make a new store out of a single-file store, or out of another SQLite store, object by object
  // with all ids. The callback may change each object on its way. Only a whole copy replaces what
  // is at the target; GetErrorText says what went wrong. Called on a closed store, which stays
  // closed.
  bool ConvertFromOdb(const HString& source, const HString& target,
                      const ObjectCallback& callback = nullptr);
  bool RebuildStore(const HString& source, const HString& target,
                    const ObjectCallback& callback = nullptr);

  // The SQLite result code of the first failure, and all failures line by line.
  int32_t GetErrorCode() const override { return first_error_; }
  HString GetErrorText() const override { return error_text_; }
  void ForgetErrors();
  // After a failed commit: the store that could not be written, which may be any on the connection.
  // Empty when that is unknown.
  const std::string& GetFailedPath() const { return failed_path_; }

  void WriteModified() override;

 protected:
  HPersist* ReadObject(uint32_t oid) override;
  bool HasRecord(uint32_t oid) override;
  std::vector<uint32_t> ListRecords(uint32_t first, int32_t count) override;
  int32_t WriteRecord(const HPersist& object, HDatabaseBuffer& record) override;
  void DeleteRecord(uint32_t oid) override;
  HTarget* LoadRoot() override;

 private:
  // A connection with the stores on it.
  struct Connection : HSQLiteConnection {
    std::vector<HSQLiteDatabase*> stores;
    HCommitJournal* journal = nullptr;  // of a connection that is lent
    bool provisional = false;           // what is written needs a further commit to be valid

    bool HasWritten() const;
    bool HasLost() const;
    // Ends the transaction and tells every store how it went.
    int End(bool commit);
    // The store whose file or journal the system has refused to write; empty without one.
    std::string FindFailedPath() const;
    // Whether what the ended transaction wrote is there.
    bool HasKeptWritten() const;
    // Locks the files of the stores on it again, unless the request is in its final commit phase.
    int Resume();
  };

  enum StatementKind { kSelect, kCount, kRange, kSequence, kInsert, kUpdate, kDelete, kKinds };

  // The records of a new store, from id 1 on.
  std::vector<std::string> MakeFirstRecords(const char* root_name);
  void Connect(int32_t access_mode);
  void Join();
  void ReserveFile();
  void WidenCache();
  bool Disconnect(HDatabaseException* error);
  // Becomes a closed store, whatever has become of the connection.
  void Forget();
  // The revision, and the number of commits that it counts; nothing when another file has taken its
  // place.
  std::pair<std::string, uint32_t> ReadRevision() const;
  void BeginChange();
  void EndChange();
  void NoteWitness(uint32_t oid, bool is_new, std::string_view record);
  std::optional<std::string> ReadRecord(uint32_t oid) const;
  void RequireTransaction();
  void CommitTransaction();
  int64_t GetDataVersion() const;

  HSQLiteStatement& GetStatement(StatementKind kind);
  void CopyRecordsTo(HNewStore& target);
  bool Convert(HDatabase& source, const HString& source_path, const HString& target,
               const ObjectCallback& callback);

  void Check(int code, const char* step) const { connection_->Check(code, step); }
  // Notes why an operation failed, and answers false.
  bool Report(const char* operation, const HException& failure,
              HDatabaseException* error = nullptr);

  static bool final_commit_phase_;
  static ChangeObserver observe_change_;

  std::string path_;
  Connection own_;
  HSQLiteDatabase* shared_ = nullptr;  // the store whose connection this one has joined
  Connection* connection_ = nullptr;   // own_, or that of shared_; null when closed
  std::string schema_;                 // what precedes the names of tables there
  std::array<HSQLiteStatement, kKinds> statements_;
  int32_t small_cache_reads_ = 0;  // that are left; 0 once the cache has its usual size

  bool written_ = false;  // the open transaction holds records of this store
  bool lost_ = false;     // such records were rolled back
  // One record that the open transaction has changed. If a commit fails at its very end, only the
  // file can tell whether it holds.
  struct Witness {
    uint32_t oid = 0;
    bool is_new = false;
    std::string record;
  };
  Witness witness_;
  Change change_;
  uint32_t commits_before_ = 0;  // that the file counted when it was locked
  // Of the file, when this request committed it and let others at it.
  std::optional<int64_t> committed_version_;

  int32_t first_error_ = 0;
  HString error_text_;
  std::string failed_path_;
};
