/*
 * Runs SQLite through handles that are null while nothing is open or prepared, and hands its
 * result codes back; Check turns failures into exceptions. Each connection installs OnBusy, so a
 * locked file leads to HBusyWait::Step, which decides between another attempt and giving up. The
 * waits form a stack through one variable shared by all connections, and the innermost alone
 * counts.
 */
#include "objectdb/stores/sqlite_connection.h"

#include <utility>

#include "platform/clock.h"
#include "platform/random.h"

namespace {

// The remainder is 0 to 3, so with one added a step lasts 1 to 4.
constexpr std::uint64_t kLongestStep = 4;  // milliseconds

HBusyWait* current_wait = nullptr;

// A nonzero answer makes SQLite try the lock again; zero lets the operation fail with SQLITE_BUSY.
int OnBusy(void*, int) { return HBusyWait::Step(); }

int32_t CauseOf(int code) {
  switch (code) {
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
      return kFileErrorLockViolation;
    case SQLITE_FULL:
      return kFileErrorDiskFull;
    default:
      return kFileErrorGeneric;
  }
}

}  // namespace

HSQLiteFailure::HSQLiteFailure(int code, const HString& step, const std::string& detail)
    : HDatabaseException(CauseOf(code)), code_(code), step_(step), detail_(detail) {}

std::string QuoteSQLiteName(std::string_view name) {
  std::string quoted = "`";
  for (char c : name) {
    // The name a`b becomes `a``b`.
    if (c == '`') quoted += c;
    quoted += c;
  }
  return quoted += '`';
}

int HSQLiteConnection::Open(const std::string& path, int flags) {
  int result = sqlite3_open_v2(path.c_str(), &handle_, flags, nullptr);
  if (result == SQLITE_OK) result = sqlite3_busy_handler(handle_, OnBusy, nullptr);
  // SQLite usually hands out a handle even when opening fails, and it must be closed too.
  if (result != SQLITE_OK) Close();
  return result;
}

int HSQLiteConnection::Close() {
  int result = sqlite3_close(handle_);
  // With statements left SQLite refuses to close, and the handle stays for another attempt.
  if (result == SQLITE_OK) handle_ = nullptr;
  return result;
}

void HSQLiteConnection::TakeOver(HSQLiteConnection& other) {
  Close();
  std::swap(handle_, other.handle_);
}

int HSQLiteConnection::Execute(const std::string& statement) {
  return sqlite3_exec(handle_, statement.c_str(), nullptr, nullptr, nullptr);
}

int HSQLiteConnection::SetPragma(const std::string& name, std::string_view value) {
  return Execute("PRAGMA " + name + " = " + std::string(value));
}

int HSQLiteConnection::Attach(const std::string& path) {
  HSQLiteStatement attach;
  // One parameter serves as file name and schema name, so Detach finds the file by the same path.
  // Binding spares the path any quoting.
  if (int result = attach.Prepare(*this, "ATTACH ?1 AS ?1")) return result;
  attach.Bind(1, path);
  int result = attach.Step();
  return result == SQLITE_DONE ? SQLITE_OK : result;
}

int HSQLiteConnection::Detach(const std::string& path) {
  HSQLiteStatement detach;
  if (int result = detach.Prepare(*this, "DETACH ?1")) return result;
  detach.Bind(1, path);
  int result = detach.Step();
  return result == SQLITE_DONE ? SQLITE_OK : result;
}

int HSQLiteConnection::EndTransaction(const char* word) {
  return IsInTransaction() ? Execute(word) : SQLITE_OK;
}

bool HSQLiteConnection::IntegrityCheck() {
  HSQLiteStatement check;
  if (check.Prepare(*this, "PRAGMA integrity_check(1)") != SQLITE_OK) return false;
  // A sound file yields the single row "ok"; otherwise the row describes the first problem.
  return check.Step() == SQLITE_ROW && check.GetText(0) == "ok";
}

void HSQLiteConnection::Check(int code, const char* step) const {
  if (code != SQLITE_OK && code != SQLITE_ROW && code != SQLITE_DONE)
    throw HSQLiteFailure(code, step, GetMessage());
}

std::string HSQLiteConnection::GetMessage() const { return handle_ ? sqlite3_errmsg(handle_) : ""; }

int HSQLiteStatement::Prepare(const HSQLiteConnection& connection, std::string_view text) {
  Finalize();
  return sqlite3_prepare_v2(connection.Handle(), text.data(), static_cast<int>(text.size()),
                            &handle_, nullptr);
}

// The handle is cleared first, and SQLite ignores null, so finalizing twice does no harm.
int HSQLiteStatement::Finalize() { return sqlite3_finalize(std::exchange(handle_, nullptr)); }

HBusyWait::HBusyWait(int seconds) : limit_(seconds * 1'000'000'000LL), outer_(current_wait) {
  current_wait = this;
}

// Waits must end in the reverse order of their creation, or the variable would point to one that
// is gone.
HBusyWait::~HBusyWait() { current_wait = outer_; }

bool HBusyWait::Step() {
  // An inner wait of 0 seconds refuses at once, even if an outer one has time left.
  if (!current_wait || current_wait->limit_ == 0) return false;
  const std::int64_t now = platform::MonotonicNanoseconds();
  if (current_wait->first_ == 0) current_wait->first_ = now;
  if (now - current_wait->first_ > current_wait->limit_) return false;
  // Short waits leave a free lock idle for less time, and random ones keep those who wait from
  // asking in step.
  platform::Sleep(1 + static_cast<std::int64_t>(platform::RandomNumber() % kLongestStep));
  return true;
}
