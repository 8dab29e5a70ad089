#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "objectdb/database.h"
#include "objectdb/sqlite_connection.h"

// The store that holds the data of every application: an SQLite file with one table, "xn_main", of
// ids and records.
//
// A store opened for writing keeps its file to itself until the request's last commit or Close, and
// nothing that it writes is on the disk before. It stands on a connection of its own, or shares one
// with others: whatever ends the transaction of a shared connection ends it for all stores on it, so
// that they change together or not at all.
//
// Failures are answers, with their words in GetErrorText and their cause in the error record: 12 for
// a file that stayed locked, 13 for a full disk, 1 for all else.
class HSQLiteDatabase final : public HDatabase {
 public:
  HSQLiteDatabase() = default;
  ~HSQLiteDatabase() override;

  static bool Exists(const HString& path);

  // Makes a new store with an empty root and opens it for writing. The file appears whole or not at
  // all; one that is there already stays as it is.
  bool Create(const HString& path, int32_t access_mode, HDatabaseException* error = nullptr) override;

  bool Open(const HString& path, int32_t access_mode, HDatabaseException* error = nullptr) override {
    return Open(path, access_mode, error, 0);
  }
  // Waits up to so many seconds for a locked file. A store opened for writing joins the connection
  // of `shared` when one is given; what the stores there have written so far is committed by that.
  bool Open(const HString& path, int32_t access_mode, HDatabaseException* error,
            int32_t busy_seconds, HSQLiteDatabase* shared = nullptr);

  // Ends the transaction: what was written is committed, unless it was provisional. Changes that no
  // commit has written are lost.
  bool Close(HDatabaseException* error = nullptr) override;
  void Reopen() override;

  // Writes all changes into the open transaction. In the final commit phase the transaction of all
  // stores on the connection is committed as well, and their files are free for others.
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
  bool CheckIntegrity() { return connection_ && connection_->CheckIntegrity(); }

  // Copies the open store, as this request sees it, into a new file. The only way to copy a store
  // that this process has open: opening and closing its file otherwise would release its locks.
  bool CopyTo(const HString& path);
  // Goes on reading from a copy in memory; the file is free for others. For stores open for reading.
  bool OpenInMemory();

  using ObjectCallback = std::function<void(HPersist& object)>;
  // Lets the callback change one object, or every object of the store; the changes are written. All
  // objects in memory are replaced by the latter, the root too. False when one could not be loaded.
  bool ModifyObject(uint32_t oid, const ObjectCallback& callback);
  bool ModifyAllObjects(const ObjectCallback& callback);

  // Make a new store out of a single-file store, or out of another SQLite store, object by object
  // with all ids. The callback may change each object on its way. An existing target is replaced; a
  // failure leaves none, and says in GetErrorText why. Called on a closed store, which stays closed.
  bool ConvertFromOdb(const HString& source, const HString& target,
                      const ObjectCallback& callback = nullptr);
  bool RebuildStore(const HString& source, const HString& target,
                    const ObjectCallback& callback = nullptr);

  // The SQLite result code of the first failure, and all failures line by line.
  int32_t GetErrorCode() const override { return first_error_; }
  HString GetErrorText() const override { return error_text_; }

  void WriteModified() override;

 protected:
  HPersist* ReadObject(uint32_t oid) override;
  bool HasRecord(uint32_t oid) override;
  std::vector<uint32_t> ListRecords(uint32_t first, int32_t count) override;
  int32_t WriteRecord(const HPersist& object, HDatabaseBuffer& record) override;
  void DeleteRecord(uint32_t oid) override;
  HTarget* LoadRoot() override;

 private:
  friend class HTransactionConnection;

  // What all stores on one connection have in common.
  struct Connection : HSQLiteConnection {
    bool written = false;      // the open transaction holds changes
    bool provisional = false;  // which only a further commit makes valid
    bool lost = false;         // changes that a store took for written were rolled back
    std::vector<HSQLiteDatabase*> attached;

    void ClearFlags() { written = provisional = false; }
  };

  enum StatementKind { kSelect, kCount, kRange, kSequence, kInsert, kUpdate, kDelete, kStatementKinds };

  // A step of an operation that did not succeed; the operation reports it and undoes the rest.
  struct Failure {
    std::string message;
  };

  void Check(int result, const char* message);
  void OpenConnection(HSQLiteDatabase* shared);
  void Join(Connection& shared, const std::string& transaction_file);
  void LeaveAfterFailure();
  void ReserveFile();
  void LoadOpened();
  void BuildNew(const std::string& path);
  bool CloseShared(HDatabaseException* error);
  bool CloseOwn(HDatabaseException* error);
  bool FinalizeStatements();
  void CommitTransaction();
  void RequireTransaction();

  HSQLiteStatement& GetStatement(StatementKind kind);
  bool Step(HSQLiteStatement& statement);
  uint32_t GetDataVersion() const;

  bool CopyObjects(HDatabase& source, const ObjectCallback& callback);

  bool Report(const char* operation, const std::string& message, HDatabaseException* error);

  static bool final_commit_phase_;

  std::string path_;
  Connection own_;
  Connection* connection_ = nullptr;  // own_ or the one of another store; null when closed
  std::string schema_;                // what precedes the table's name on a shared connection
  std::array<HSQLiteStatement, kStatementKinds> statements_;
  uint32_t committed_version_ = 0;  // of the file, when this request let others at it; 0 before

  int last_result_ = 0;
  int32_t first_error_ = 0;
  HString error_text_;
};

// Deletes a store file with the companions that SQLite may have left beside it. False when one of
// them stays.
bool RemoveDatabaseFiles(const HString& path);
