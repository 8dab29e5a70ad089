#include "objectdb/stores/sqlite_database.h"

#include <algorithm>
#include <csignal>
#include <tuple>
#include <utility>

#include "foundation/page_restart.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/commit_journal.h"
#include "objectdb/stores/store_file.h"
#include "platform/cache_file.h"
#include "platform/clock.h"
#include "platform/file_system.h"
#include "platform/turnstile.h"

namespace {

// The operations as reports name them.
constexpr char kOpen[] = "Database open";
constexpr char kCreate[] = "Database create";
constexpr char kClose[] = "Database close";
constexpr char kCommit[] = "Database commit";

constexpr uint32_t kRootOID = 1;
constexpr int kPatience = 10;  // seconds that a store waits of its own accord

// Most requests read a few hundred objects, each once, and then hold them themselves. Memory that a
// process touches for the first time costs more than reading a page again, so SQLite begins with
// room for little more than the way down its tree. Writing and long walks get its usual 2 MB.
constexpr char kSmallCache[] = "8";
constexpr char kUsualCache[] = "-2000";
constexpr int32_t kReadsWithSmallCache = 2000;

// What a store does with its table; "%s" is the name of its file on a shared connection.
constexpr const char* kStatements[] = {
    "SELECT object_data FROM %sxn_main WHERE oid=?1",
    "SELECT COUNT(oid) FROM %sxn_main WHERE oid=?1",
    "SELECT oid FROM %sxn_main WHERE oid>=?1 ORDER BY oid LIMIT ?2",
    "SELECT seq FROM %sSQLITE_SEQUENCE WHERE name='xn_main'",
    "INSERT INTO %sxn_main( oid, object_data ) VALUES( ?1, ?2 )",
    "UPDATE %sxn_main SET object_data=?2 WHERE oid=?1",
    "DELETE FROM %sxn_main WHERE oid=?1",
};

// Never destroyed: a store may be a static object.
std::vector<HSQLiteDatabase*>& OpenStores() {
  static auto& stores = *new std::vector<HSQLiteDatabase*>;
  return stores;
}

// Leaves a statement ready for its next use, and without a hold on the bytes that it was given.
struct Use {
  HSQLiteStatement& statement;
  ~Use() { statement.Reset(); }
};

// Whether another attempt may succeed where this one failed: somebody may be replacing the file.
bool MayPass(const HException& exception) {
  const auto* failure = dynamic_cast<const HSQLiteFailure*>(&exception);
  return failure &&
         (failure->GetCode() == SQLITE_CANTOPEN || failure->GetCode() == SQLITE_READONLY);
}

// SQLite keeps no queue: whoever asks first after a lock is free gets it, and on a busy store some
// never do. So a writer holds up all who come after him until he has the store. The journal serves
// as the turnstile, since it stays between transactions and SQLite sets no lock on it.
platform::Turnstile WaitForTurn(const HString& path, int32_t access_mode, int32_t seconds) {
  using Mode = platform::Turnstile::Mode;
  return {(path + "-journal").GetText(),
          access_mode == HDatabase::kReadOnly ? Mode::kTogether : Mode::kAlone, seconds * 1000LL};
}

int32_t CountSecondsSince(int64_t nanoseconds) {
  return static_cast<int32_t>((platform::MonotonicNanoseconds() - nanoseconds) / 1'000'000'000);
}

}  // namespace

bool HSQLiteDatabase::final_commit_phase_ = false;
HSQLiteDatabase::ChangeObserver HSQLiteDatabase::observe_change_ = nullptr;

HSQLiteDatabase::~HSQLiteDatabase() { Close(); }

bool HSQLiteDatabase::Exists(const HString& path) { return platform::IsFile(path.GetText()); }

bool HSQLiteDatabase::Create(const HString& path, int32_t access_mode, HDatabaseException* error) {
  if (access_mode == kClosed || access_mode == kReadOnly) {
    const HString reason = HString::Formatted("Invalid access mode (%d)", access_mode);
    return Report(kCreate, HSQLiteFailure(SQLITE_MISUSE, reason), error);
  }
  return MakeFile(path, nullptr, error) && Open(path, access_mode, error, kPatience);
}

bool HSQLiteDatabase::MakeFile(const HString& path, const char* root_name,
                               HDatabaseException* error, uint32_t last_id) {
  const auto refuse = [&](const char* reason) {
    return Report(kCreate, HSQLiteFailure(SQLITE_MISUSE, reason), error);
  };
  if (IsOpen()) return refuse("Database is already open");
  if (Exists(path)) return refuse("Database already exists");
  std::signal(SIGTERM, SIG_IGN);

  try {
    HNewStore store(path);
    const std::vector<std::string> records = MakeFirstRecords(root_name);
    uint32_t oid = 0;
    for (const std::string& record : records) store.Write(++oid, record);
    store.Finish(std::max(oid, last_id));
    return store.Place(false) || refuse("Database already exists");
  } catch (const HException& exception) {
    return Report(kCreate, exception, error);
  }
}

std::vector<std::string> HSQLiteDatabase::MakeFirstRecords(const char* root_name) {
  access_mode_ = kReadWrite;  // only an open store hands out ids
  CreateRoot();
  if (root_name) SetNamedObject(NewObject<HTarget>(), root_name);
  access_mode_ = kClosed;

  std::vector<std::string> records;
  HDatabaseBuffer record;
  for (uint32_t oid = kRootOID; oid <= last_oid_; ++oid) {
    WriteObject(oid, *FindLoaded(oid), record);
    records.emplace_back(record.GetWritten());
  }
  ResetState();
  return records;
}

bool HSQLiteDatabase::Open(const HString& path, int32_t access_mode, HDatabaseException* error,
                           int32_t busy_seconds, HSQLiteDatabase* shared) {
  const auto refuse = [&](const char* reason) {
    return Report(kOpen, HSQLiteFailure(SQLITE_MISUSE, reason), error);
  };
  if (IsOpen()) return refuse("Database is already open");
  if (access_mode == kClosed) return refuse("Invalid access mode (0)");
  if (!Exists(path)) return refuse("Database file is not found");

  // Those who wait for a store may be waiting for this very process, which must not queue behind.
  const bool is_held = std::ranges::any_of(
      OpenStores(), [&](const HSQLiteDatabase* store) { return store->path_ == path.View(); });
  const int64_t start = platform::MonotonicNanoseconds();
  const platform::Turnstile turn = WaitForTurn(path, access_mode, is_held ? 0 : busy_seconds);
  const HBusyWait wait(std::max(busy_seconds - CountSecondsSince(start), 0));
  for (;;) {
    path_ = path.GetText();
    shared_ = access_mode == kReadOnly ? nullptr : shared;
    try {
      Connect(access_mode);
      OpenStores().push_back(this);
      return true;
    } catch (const HException& exception) {
      const bool again = MayPass(exception) && HBusyWait::Step();
      if (!again) Report(kOpen, exception, error);
      Disconnect(nullptr);
      if (!again) return false;
    }
  }
}

void HSQLiteDatabase::Connect(int32_t access_mode) {
  const bool reads = access_mode == kReadOnly;
  if (shared_) {
    Join();
  } else {
    connection_ = &own_;
    own_.stores = {this};
    // Also for reading: SQLite must be able to mend what a killed process has left.
    if (!own_.IsOpen()) {  // or it holds a copy in memory
      Check(own_.Open(path_, SQLITE_OPEN_READWRITE),
            reads ? "Failed to open database, access mode is readonly"
                  : "Failed to open database, access mode is readwrite");
    }
  }
  if (reads) {
    Check(own_.Execute("BEGIN DEFERRED TRANSACTION"),
          "Failed to begin deffered transaction, access mode is readonly");
  } else {
    ReserveFile();
    BeginChange();
  }
  access_mode_ = access_mode;
  root_ = LoadRoot();
  if (!root_) throw HSQLiteFailure(SQLITE_ERROR, "Failed to load root object");
  connection_->SetPragma(schema_ + "cache_size", kSmallCache);
  small_cache_reads_ = kReadsWithSmallCache;
}

bool HSQLiteDatabase::IsFileProtected() const {
  const std::string name = shared_ ? path_ : "main";
  return connection_ && sqlite3_db_readonly(connection_->Handle(), name.c_str()) == 1;
}

void HSQLiteDatabase::WidenCache() {
  if (std::exchange(small_cache_reads_, 0) == 0) return;
  connection_->SetPragma(schema_ + "cache_size", kUsualCache);
}

// A file is attached between two transactions only: BEGIN locks it together with the others.
void HSQLiteDatabase::Join() {
  connection_ = &shared_->own_;
  if (!connection_->IsOpen()) {
    Check(connection_->journal->Open(*connection_), "Failed to open database, create dummy");
  }
  const bool commit = connection_->HasWritten() && !connection_->HasLost();
  Check(connection_->End(commit), commit ? "Failed to exec COMMIT" : "Failed to exec ROLLBACK");
  Check(connection_->Attach(path_), "Failed to exec ATTACH");
  connection_->stores.push_back(this);
  schema_ = QuoteSQLiteName(path_) + '.';
}

// Takes the file for this process until the last commit. The order matters: in exclusive mode
// reading leaves a lock behind, and two processes that both had one would wait for each other.
void HSQLiteDatabase::ReserveFile() {
  Check(connection_->SetPragma(schema_ + "journal_mode", "PERSIST"),
        "Failed to do pragma journal_mode=PERSIST, after ATTACH");
  Check(connection_->SetPragma(schema_ + "journal_size_limit", "262144"),
        "Failed to do pragma journal_size_limit, after ATTACH");
  Check(connection_->BeginExclusive(), "Failed to begin exclusive transaction");
  Check(connection_->SetPragma(schema_ + "locking_mode", "EXCLUSIVE"),
        "Failed to do pragma locking_mode=EXCLUSIVE, after ATTACH");
}

HTarget* HSQLiteDatabase::LoadRoot() {
  if (committed_version_) committed_version_ = GetDataVersion();
  const Use sequence{GetStatement(kSequence)};
  const int code = sequence.statement.Step();
  Check(code, "Failed to read last OID");
  last_oid_ = code == SQLITE_ROW ? static_cast<uint32_t>(sequence.statement.GetNumber(0)) : 0;
  return last_oid_ > 0 ? AsTarget(GetObject(kRootOID)) : nullptr;
}

bool HSQLiteDatabase::TakeOver(HSQLiteDatabase& other) {
  if (IsOpen() || !other.IsOpen()) return false;
  for (HSQLiteStatement& statement : other.statements_) statement.Finalize();
  if (!other.shared_) {
    own_.TakeOver(other.own_);
    own_.stores = std::exchange(other.own_.stores, {});
  }
  path_ = other.path_;
  shared_ = other.shared_;
  connection_ = shared_ ? other.connection_ : &own_;
  schema_ = other.schema_;
  access_mode_ = other.access_mode_;
  change_ = std::exchange(other.change_, {});
  commits_before_ = other.commits_before_;
  small_cache_reads_ = other.small_cache_reads_;
  std::ranges::replace(connection_->stores, &other, this);
  other.Forget();
  OpenStores().push_back(this);
  root_ = LoadRoot();
  return true;
}

std::span<HSQLiteDatabase* const> HSQLiteDatabase::GetOpenStores() { return OpenStores(); }

void HSQLiteDatabase::Lend(HCommitJournal& journal) { own_.journal = &journal; }

void HSQLiteDatabase::EndLending() {
  if (!own_.IsOpen()) return;
  if (!own_.stores.empty()) own_.stores.front()->DropWritten();
  while (!own_.stores.empty()) own_.stores.back()->Close();
  own_.End(false);
  own_.Close();
}

bool HSQLiteDatabase::Close(HDatabaseException* error) { return !IsOpen() || Disconnect(error); }

// Undoes what Connect has done, however far that came.
bool HSQLiteDatabase::Disconnect(HDatabaseException* error) {
  bool done = true;
  const auto attempt = [&](int code, const char* step) {
    if (code == SQLITE_OK) return;
    done = Report(kClose, HSQLiteFailure(code, step, connection_->GetMessage()), error);
  };
  for (HSQLiteStatement& statement : statements_) statement.Finalize();

  const bool commit =
      connection_->HasWritten() && !connection_->HasLost() && !connection_->provisional;
  attempt(connection_->End(commit),
          commit ? "Failed to exec COMMIT (attached)" : "Failed to exec ROLLBACK (attached)");
  // A COMMIT that fails can leave its transaction open.
  if (connection_->IsInTransaction()) connection_->End(false);

  const bool was_on = std::erase(connection_->stores, this) > 0;
  if (shared_) {
    if (was_on) attempt(connection_->Detach(path_), "Failed to exec DETACH");
    attempt(connection_->Resume(), "Failed to begin exclusive transaction");
  } else {
    attempt(own_.Close(), "Failed to close database");
  }
  Forget();
  return done;
}

void HSQLiteDatabase::Forget() {
  std::erase(OpenStores(), this);
  access_mode_ = kClosed;
  connection_ = nullptr;
  shared_ = nullptr;
  schema_.clear();
  written_ = lost_ = false;
  witness_ = {};
  change_ = {};
  small_cache_reads_ = 0;
  committed_version_.reset();
  ResetState();
}

void HSQLiteDatabase::Reopen() {
  if (!IsOpen()) return;
  const HString path = path_;
  const int32_t access_mode = access_mode_;
  HSQLiteDatabase* const shared = shared_;
  DropWritten();
  Close();
  Open(path, access_mode, nullptr, kPatience, shared);
}

bool HSQLiteDatabase::Commit(bool) {
  if (!IsWritable()) return false;
  try {
    if (connection_->HasLost())
      throw HSQLiteFailure(SQLITE_ABORT, "Earlier changes were rolled back");
    WriteModified();
    connection_->provisional = false;
    if (final_commit_phase_ && connection_->HasWritten()) CommitTransaction();
    return true;
  } catch (const HException& exception) {
    Report(kCommit, exception);
    DropWritten();
    Close();
    return false;
  }
}

void HSQLiteDatabase::CommitTransaction() {
  for (HSQLiteDatabase* store : connection_->stores) {
    failed_path_ = store->path_;
    store->WriteModified();
  }
  failed_path_.clear();
  for (HSQLiteDatabase* store : connection_->stores)
    store->committed_version_ = store->GetDataVersion();
  Check(connection_->SetPragma("locking_mode", "NORMAL"),
        "Failed to exec pragma locking_mode=NORMAL");
  HCommitJournal* const journal = connection_->journal;
  if (journal) Check(journal->WriteNext(*connection_), "Failed to write the journal");
  const int result = connection_->End(true);
  failed_path_ = result == SQLITE_OK ? std::string() : connection_->FindFailedPath();
  Check(result, "Failed to exec COMMIT");
  if (journal) journal->NoteCommit();
  for (HSQLiteDatabase* store : connection_->stores) store->EndChange();
}

void HSQLiteDatabase::CommitAndContinue() {
  if (CommitAndReload(true)) connection_->provisional = true;
}

void HSQLiteDatabase::DropWritten() {
  if (!connection_) return;
  for (HSQLiteDatabase* store : connection_->stores) {
    store->lost_ |= store->written_;
    store->written_ = false;
  }
  connection_->provisional = false;
}

void HSQLiteDatabase::WriteModified() {
  if (!IsWritable() || !IsModified()) return;
  RequireTransaction();
  WidenCache();
  written_ = true;
  HDatabase::WriteModified();
}

// After the final commit there is no transaction, and others may have changed the file since: what
// this request has in memory must not be written over that.
void HSQLiteDatabase::RequireTransaction() {
  if (!connection_->IsInTransaction()) {
    // SQLite ends a transaction by itself when the disk is full.
    if (connection_->HasWritten())
      throw HSQLiteFailure(SQLITE_ABORT, "Earlier changes were rolled back");
    const HBusyWait wait(kPatience);
    Check(connection_->BeginExclusive(), "Failed to begin exclusive transaction");
    for (HSQLiteDatabase* store : connection_->stores) store->BeginChange();
  }
  if (committed_version_ && *committed_version_ != GetDataVersion())
    throw HSQLiteFailure(SQLITE_BUSY, "Another process has changed the database");
}

// SQLite counts the commits in the file. Since a restored backup counts from an earlier number
// again, the file's own revision belongs to it, and that alone may miss a commit in the same
// instant.
std::string HSQLiteDatabase::GetRevision() const {
  return access_mode_ == kReadOnly ? ReadRevision().first : std::string();
}

std::pair<std::string, uint32_t> HSQLiteDatabase::ReadRevision() const {
  constexpr int kPlaceOfCounter = 24;
  unsigned char counter[4];
  sqlite3_file* file = nullptr;
  int has_moved = 0;
  const auto ask = [this](int question, void* answer) {
    return sqlite3_file_control(connection_->Handle(), shared_ ? path_.c_str() : "main", question,
                                answer) == SQLITE_OK;
  };
  if (!ask(SQLITE_FCNTL_FILE_POINTER, &file) || !file->pMethods ||
      file->pMethods->xRead(file, counter, sizeof counter, kPlaceOfCounter) != SQLITE_OK) {
    return {};
  }
  const std::string revision = platform::GetRevision(path_);
  // Another file may have taken its place since it was opened.
  if (revision.empty() || !ask(SQLITE_FCNTL_HAS_MOVED, &has_moved) || has_moved) return {};
  const uint32_t commits = counter[0] << 24 | counter[1] << 16 | counter[2] << 8 | counter[3];
  return {revision + '.' + std::to_string(commits), commits};
}

// While the file is locked.
void HSQLiteDatabase::BeginChange() {
  change_ = {};
  std::tie(change_.before, commits_before_) = ReadRevision();
}

// The file is free by now. Whoever else has committed since has been counted.
void HSQLiteDatabase::EndChange() {
  if (change_.oids.empty() || !observe_change_) return;
  const auto [revision, commits] = ReadRevision();
  if (change_.before.empty() || commits != commits_before_ + 1) return;
  change_.after = revision;
  try {
    observe_change_(*this, change_);
  } catch (...) {
    // The data is stored. What was kept of it is found again.
  }
}

int64_t HSQLiteDatabase::GetDataVersion() const {
  HSQLiteStatement version;
  Check(version.Prepare(*connection_, "PRAGMA " + schema_ + "data_version"),
        "Failed to read version");
  Check(version.Step(), "Failed to read version");
  return version.GetNumber(0);
}

HPersist* HSQLiteDatabase::ReadObject(uint32_t oid) {
  if (small_cache_reads_ > 1) {
    --small_cache_reads_;
  } else {
    WidenCache();
  }
  const Use select{GetStatement(kSelect)};
  select.statement.Bind(1, oid);
  const int code = select.statement.Step();
  Check(code, "Failed to read object");
  if (code != SQLITE_ROW) return nullptr;
  int size;
  const void* bytes = select.statement.GetBytes(0, size);
  HDatabaseBuffer record;
  record.Attach(bytes, size);
  return RestoreObject(oid, record, 0);
}

bool HSQLiteDatabase::HasRecord(uint32_t oid) {
  const Use count{GetStatement(kCount)};
  count.statement.Bind(1, oid);
  Check(count.statement.Step(), "Failed to find object");
  return count.statement.GetNumber(0) == 1;
}

std::vector<uint32_t> HSQLiteDatabase::ListRecords(uint32_t first, int32_t count) {
  const Use range{GetStatement(kRange)};
  range.statement.Bind(1, first);
  range.statement.Bind(2, count);
  std::vector<uint32_t> oids;
  int code;
  while ((code = range.statement.Step()) == SQLITE_ROW)
    oids.push_back(static_cast<uint32_t>(range.statement.GetNumber(0)));
  Check(code, "Failed to list objects");
  return oids;
}

int32_t HSQLiteDatabase::WriteRecord(const HPersist& object, HDatabaseBuffer& record) {
  const bool is_new = object.GetStoragePosition() < 0;
  const std::string_view bytes = record.GetWritten();
  NoteWitness(object.GetOID(), is_new, bytes);
  change_.oids.push_back(object.GetOID());
  const Use write{GetStatement(is_new ? kInsert : kUpdate)};
  write.statement.Bind(1, object.GetOID());
  write.statement.Bind(2, bytes.data(), static_cast<int>(bytes.size()));
  Check(write.statement.Step(), "Failed to write modified objects to database");
  return 0;
}

// The statement does not stay: the store may be about to leave its connection.
std::optional<std::string> HSQLiteDatabase::ReadRecord(uint32_t oid) const {
  HSQLiteStatement select;
  const HString text = HString::Formatted(kStatements[kSelect], schema_);
  if (select.Prepare(*connection_, text.View()) != SQLITE_OK) return std::nullopt;
  select.Bind(1, oid);
  if (select.Step() != SQLITE_ROW) return std::nullopt;
  int size;
  const void* bytes = select.GetBytes(0, size);
  return std::string(static_cast<const char*>(bytes), static_cast<size_t>(size));
}

// A new record is the best: others, who may have the file by then, change it less. Otherwise it is
// the first that changes, written once: after that nobody knows any more how it was, and one that
// is as it was proves nothing. An empty record stands for no proof.
void HSQLiteDatabase::NoteWitness(uint32_t oid, bool is_new, std::string_view record) {
  if (witness_.oid == oid) {
    witness_.record = witness_.is_new ? record : std::string_view();
  } else if (is_new ? !witness_.is_new : witness_.oid == 0 && ReadRecord(oid) != record) {
    witness_ = {oid, is_new, std::string(record)};
  }
}

void HSQLiteDatabase::DeleteRecord(uint32_t oid) {
  if (witness_.oid == oid) witness_ = {oid, false, {}};
  change_.oids.push_back(oid);
  const Use remove{GetStatement(kDelete)};
  remove.statement.Bind(1, oid);
  Check(remove.statement.Step(), "Failed to write remove objects to database");
}

HSQLiteStatement& HSQLiteDatabase::GetStatement(StatementKind kind) {
  HSQLiteStatement& statement = statements_[kind];
  if (!statement.IsPrepared()) {
    Check(statement.Prepare(*connection_, HString::Formatted(kStatements[kind], schema_)),
          "Failed to parepare statements");
  }
  return statement;
}

bool HSQLiteDatabase::ModifyObject(uint32_t oid, const ObjectCallback& callback) {
  HPersist* object = GetObject(oid);
  if (!object) return false;
  if (callback) callback(*object);
  // The callback may have removed it.
  if (HPersist* left = FindLoaded(oid)) left->SetModified();
  return true;
}

bool HSQLiteDatabase::ModifyAllObjects(const ObjectCallback& callback) {
  constexpr int32_t kBatch = 1000;
  bool found_all = true;
  const uint32_t last = GetLastOID();  // what the callback creates is not its own prey
  for (uint32_t next = 0; next <= last;) {
    const std::vector<uint32_t> oids = ListOIDs(next, kBatch);
    if (oids.empty()) break;
    for (const uint32_t oid : oids) {
      found_all &= oid > last || ModifyObject(oid, callback) || !ContainsOID(oid);
    }
    next = oids.back() + 1;
    WriteModified();
    ClearLoaded();
  }
  if (IsOpen()) root_ = LoadRoot();
  return found_all;
}

bool HSQLiteDatabase::OpenInMemory() {
  if (!IsOpen()) return false;
  const HString path = path_;
  HSQLiteConnection copy;
  try {
    HNewStore store;
    CopyRecordsTo(store);
    copy.TakeOver(store.GetConnection());
  } catch (const HException& exception) {
    return Report(kOpen, exception);
  }
  if (!Close()) return false;
  own_.TakeOver(copy);
  const bool is_open = Open(path, kReadOnly);
  std::erase(OpenStores(), this);
  return is_open;
}

bool HSQLiteDatabase::Reorganize(const HString& path, HDatabaseException* error) {
  const HBusyWait wait(kPatience);
  HSQLiteConnection file;
  try {
    if (IsOpen()) throw HSQLiteFailure(SQLITE_MISUSE, "Database is already open");
    if (!Exists(path)) throw HSQLiteFailure(SQLITE_MISUSE, "Database file is not found");
    file.Check(file.Open(path.GetText(), SQLITE_OPEN_READWRITE), "Failed to open database");
    if (!file.IntegrityCheck()) throw HSQLiteFailure(SQLITE_CORRUPT, "Integrity check failed");
    file.Check(file.Execute("VACUUM"), "Failed to compact database");
    return true;
  } catch (const HException& exception) {
    return Report(kOpen, exception, error);
  }
}

bool HSQLiteDatabase::Report(const char* operation, const HException& exception,
                             HDatabaseException* error) {
  const auto* failure = dynamic_cast<const HSQLiteFailure*>(&exception);
  const int32_t code = failure ? failure->GetCode() : SQLITE_ERROR;
  if (!error_text_.IsEmpty()) error_text_ += '\n';
  error_text_.AppendFormat("%s: %s (%ld)", operation, exception.GetMessage(), code);
  if (failure && !failure->GetDetail().empty())
    error_text_.AppendFormat("\nInternal: %s", failure->GetDetail());
  if (first_error_ == 0) first_error_ = code;
  if (error && error->GetCause() == kFileErrorNone)
    error->SetCause(failure ? failure->GetCause() : int32_t{kFileErrorGeneric});
  return false;
}

void HSQLiteDatabase::ForgetErrors() {
  first_error_ = 0;
  error_text_.Release();
}

bool HSQLiteDatabase::Connection::HasWritten() const {
  return std::ranges::any_of(stores, &HSQLiteDatabase::written_);
}

bool HSQLiteDatabase::Connection::HasLost() const {
  return std::ranges::any_of(stores, &HSQLiteDatabase::lost_);
}

std::string HSQLiteDatabase::Connection::FindFailedPath() const {
  for (const HSQLiteDatabase* store : stores) {
    const char* const name = store->shared_ ? store->path_.c_str() : "main";
    for (const int which : {SQLITE_FCNTL_FILE_POINTER, SQLITE_FCNTL_JOURNAL_POINTER}) {
      sqlite3_file* file = nullptr;
      int error = 0;
      sqlite3_file_control(Handle(), name, which, &file);
      if (file && file->pMethods) {
        file->pMethods->xFileControl(file, SQLITE_FCNTL_LAST_ERRNO, &error);
      }
      if (error != 0) return store->path_;
    }
  }
  return {};
}

bool HSQLiteDatabase::Connection::HasKeptWritten() const {
  return std::ranges::any_of(stores, [](HSQLiteDatabase* store) {
    const Witness& witness = store->witness_;
    return store->written_ && !witness.record.empty() &&
           store->ReadRecord(witness.oid) == witness.record;
  });
}

int HSQLiteDatabase::Connection::End(bool commit) {
  int code = SQLITE_OK;
  if (IsInTransaction()) {
    code = Execute(commit ? "COMMIT" : "ROLLBACK");
  } else if (commit) {
    code = SQLITE_ABORT;  // SQLite itself has rolled back
  }
  // A failure may concern only what follows the commit: the sync of a folder, or of a journal that
  // is no longer needed.
  if (commit && code != SQLITE_OK && !IsInTransaction() && HasKeptWritten()) code = SQLITE_OK;
  const bool kept = commit && code == SQLITE_OK;
  if (kept) ForbidRestart();
  for (HSQLiteDatabase* store : stores) {
    store->lost_ |= store->written_ && !kept;
    store->written_ = false;
    store->witness_ = {};
  }
  provisional = false;
  return code;
}

int HSQLiteDatabase::Connection::Resume() {
  return stores.empty() || final_commit_phase_ ? SQLITE_OK : BeginExclusive();
}
