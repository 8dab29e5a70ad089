#pragma once

// What the object stores use of SQLite: a connection, prepared statements, and the wait for files
// that other processes hold. Operations answer SQLite's result codes.

#include <sqlite3.h>

#include <cstdint>
#include <string>
#include <string_view>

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

  bool CheckIntegrity();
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

// While one lives, connections wait for files that others have locked, in steps of 10 milliseconds
// and for so many seconds altogether, counted from the first wait. At any other time a locked file
// is refused at once.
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
