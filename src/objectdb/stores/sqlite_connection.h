#pragma once

// What the object stores use of SQLite: a connection, prepared statements, and the wait for files
// that other processes hold. Operations answer SQLite's result codes.

#include <sqlite3.h>

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/exception.h"
#include "foundation/text/string.h"

// A step that did not succeed: SQLite's code, what was to be done, and SQLite's own words. Its
// cause is 12 for a locked file, 13 for a full disk and 1 for all else.
class HSQLiteFailure : public HDatabaseException {
 public:
  HSQLiteFailure(int code, const HString& step, const std::string& detail = "");
  std::string GetMessage() const override { return step_.GetText(); }

  int GetCode() const { return code_; }
  const std::string& GetDetail() const { return detail_; }

 private:
  int code_;
  HString step_;
  std::string detail_;
};

// A name between backticks, as statements and pragmas take it; backticks inside are doubled.
std::string QuoteSQLiteName(std::string_view name);

class HSQLiteConnection {
 public:
  HSQLiteConnection() = default;
  HSQLiteConnection(const HSQLiteConnection&) = delete;
  HSQLiteConnection& operator=(const HSQLiteConnection&) = delete;
  ~HSQLiteConnection() { Close(); }

  // The flags are those of sqlite3_open_v2. A failed opening leaves nothing open.
  int Open(const std::string& path, int flags);
  // Rolls back what was not committed. Statements must be gone.
  int Close();
  bool IsOpen() const { return handle_ != nullptr; }
  sqlite3* Handle() const { return handle_; }

  // Takes the place of the other connection, which is closed then.
  void TakeOver(HSQLiteConnection& other);

  int Execute(const std::string& statement);
  int SetPragma(const std::string& name, std::string_view value);

  // Attached files are known by their plain paths.
  int Attach(const std::string& path);
  int Detach(const std::string& path);

  // Locks every attached file at once, or none.
  int BeginExclusive() { return Execute("BEGIN EXCLUSIVE TRANSACTION"); }
  bool IsInTransaction() const { return handle_ && !sqlite3_get_autocommit(handle_); }
  // Ends the open transaction with "COMMIT" or "ROLLBACK"; without one there is nothing to do.
  int EndTransaction(const char* word);

  bool IntegrityCheck();
  // Throws HSQLiteFailure for a code that tells of a failure.
  void Check(int code, const char* step) const;
  // SQLite's text for the last failure.
  std::string GetMessage() const;

 private:
  sqlite3* handle_ = nullptr;
};

class HSQLiteStatement {
 public:
  HSQLiteStatement() = default;
  HSQLiteStatement(const HSQLiteStatement&) = delete;
  HSQLiteStatement& operator=(const HSQLiteStatement&) = delete;
  ~HSQLiteStatement() { Finalize(); }

  int Prepare(const HSQLiteConnection& connection, std::string_view text);
  int Finalize();
  bool IsPrepared() const { return handle_ != nullptr; }

  void Bind(int parameter, std::int64_t value) { sqlite3_bind_int64(handle_, parameter, value); }
  // The bytes are not copied: they must stay until the statement is reset.
  void Bind(int parameter, const void* data, int size) {
    sqlite3_bind_blob(handle_, parameter, data, size, SQLITE_STATIC);
  }
  void Bind(int parameter, std::string_view text) {
    sqlite3_bind_text(handle_, parameter, text.data(), static_cast<int>(text.size()),
                      SQLITE_STATIC);
  }
  int Step() { return sqlite3_step(handle_); }
  int Reset() { return sqlite3_reset(handle_); }

  std::int64_t GetNumber(int column) const { return sqlite3_column_int64(handle_, column); }
  // These are valid until the next step or reset.
  std::string_view GetText(int column) const {
    const unsigned char* text = sqlite3_column_text(handle_, column);
    return text ? reinterpret_cast<const char*>(text) : std::string_view();
  }
  const void* GetBytes(int column, int& size) const {
    const void* bytes = sqlite3_column_blob(handle_, column);
    size = sqlite3_column_bytes(handle_, column);
    return bytes;
  }

 private:
  sqlite3_stmt* handle_ = nullptr;
};

// While one lives, connections wait for files that others have locked, in steps of a few
// milliseconds and for so many seconds altogether, counted from the first wait. At any other time a
// locked file is refused at once.
class HBusyWait {
 public:
  explicit HBusyWait(int seconds);
  ~HBusyWait();
  HBusyWait(const HBusyWait&) = delete;
  HBusyWait& operator=(const HBusyWait&) = delete;

  // Waits one step; false when the time is over, or nobody allowed any.
  static bool Step();

 private:
  std::int64_t limit_;
  std::int64_t first_ = 0;
  HBusyWait* outer_;
};
