#include "system/data_system.h"

#include <algorithm>
#include <array>
#include <csignal>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/page_restart.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database_manager.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/stores/store_file.h"
#include "objectdb/stores/transaction_connection.h"
#include "platform/environment.h"
#include "server/absent_stores.h"
#include "server/commit_queues.h"
#include "server/file_steps.h"
#include "server/paths.h"
#include "server/server.h"
#include "server/store_locks.h"
#include "system/presence.h"
#include "system/revoked_tokens.h"
#include "system/system_hooks.h"

namespace {

constexpr const char* kMain = "Plexon";
constexpr const char* kPersonal = "Personal";
constexpr const char* kMessage = "Message";
// Stands for all libraries where stores are named.
constexpr const char* kLibraries = "library";

// Every store of its own file. The object that holds its content has the store's name.
constexpr const char* kStores[] = {
    kMain,     kPersonal,  "Calendar", kMessage, "Forum", "Cabinet",
    "Address", "WorkFlow", "Project",  "Report", "DB",
};

// Opens the stores of messages as the system object opens its own.
class MessageStoreOpener : public HDatabaseOpener {
 public:
  explicit MessageStoreOpener(HSystem& system) : system_(system) {}

  bool OpenDatabase(HDatabaseEntry& entry, int32_t busy_seconds) override {
    return system_.OpenDatabase(entry, busy_seconds, true);
  }
  void CreateDatabase(HDatabaseEntry& entry, const HString& root_name) override {
    system_.MakeDatabaseFile(entry.name, root_name, 0, "odbx", entry.last_id);
  }
  void MarkOpenDatabases(std::span<HSQLiteDatabase* const> stores) override {
    system_.MarkOpenStores(stores);
  }
  HString GetDatabasePath(const HDatabaseEntry& entry) override {
    return system_.MakeDatabasePath(entry.name);
  }
  void ReportDatabaseError(HDatabaseEntry& entry) override {
    system_.ReportDatabaseError(entry.store, entry.name);
  }

 private:
  HSystem& system_;
};

// Raises the final commit phase in mid-request, so that a commit reaches the disk.
class DurableCommit {
 public:
  DurableCommit() { HSQLiteDatabase::SetFinalCommitPhase(true); }
  ~DurableCommit() { HSQLiteDatabase::SetFinalCommitPhase(was_final_); }
  DurableCommit(const DurableCommit&) = delete;
  DurableCommit& operator=(const DurableCommit&) = delete;

 private:
  const bool was_final_ = HSQLiteDatabase::IsFinalCommitPhase();
};

bool IsWritten(const HDatabase& store) { return store.GetAccessMode() > HDatabase::kReadOnly; }

bool IsRead(const HDatabase& store) { return store.GetAccessMode() == HDatabase::kReadOnly; }

template <class Markers>
CommitQueue GetMarkerQueue(const char* name) {
  return {.name = name,
          .drop = [] { Markers::GetInstance().DropQueued(); },
          .committed = [] { Markers::GetInstance().Commit(); }};
}

void AddOwnQueues() {
  static bool is_done = false;
  if (std::exchange(is_done, true)) return;
  for (const CommitQueue& queue :
       {GetMarkerQueue<HTimeCardStatusFileManager>("time cards"),
        GetMarkerQueue<HWhereStatusFileManager>("presence"), GetRevokedTokensQueue()}) {
    GetCommitQueues().push_back(queue);
  }
}

}  // namespace

struct HQXDataSystem::Store : HDatabaseEntry {
  std::string_view root;  // ends in NUL
  // Of the personal store: whose it is.
  uint32_t owner = 0;
  // Whether an empty store is open in its place.
  bool is_stand_in = false;

  bool IsMain() const { return root == kMain; }
  bool IsPersonal() const { return root == kPersonal; }
  bool IsMessage() const { return root == kMessage; }
};

struct HQXDataSystem::Library {
  uint32_t id;
  HSQLiteDatabase store;
};

HQXDataSystem::HQXDataSystem() {
  AddOwnQueues();
  for (const char* name : kStores) {
    auto store = std::make_unique<Store>();
    store->name = name;
    store->root = name;
    stores_.push_back(std::move(store));
  }
  message_opener_ = std::make_unique<MessageStoreOpener>(*this);
  CreateMessageDatabases();
}

void HQXDataSystem::CreateMessageDatabases() {
  if (const auto create = GetSystemHooks().create_message_databases) create(*message_opener_);
}

HSystem::StateRestorer HQXDataSystem::SaveState() {
  std::vector<int32_t> modes;
  for (const auto& store : stores_) modes.push_back(store->access_request);
  return [this, restore_base = HGeneralSystem::SaveState(), modes, message_mode = message_mode_,
          library_mode = library_mode_] {
    restore_base();
    for (size_t i = 0; i < modes.size(); ++i) stores_[i]->access_request = modes[i];
    library_mode_ = library_mode;
    message_mode_ = message_mode;
    may_lack_personal_ = false;
    CreateMessageDatabases();
    SetMessageManagerAccess(0, message_mode);
  };
}

HQXDataSystem::~HQXDataSystem() { SetMessageDatabaseManager(nullptr); }

HQXDataSystem& HQXDataSystem::GetInstance() {
  auto* system = dynamic_cast<HQXDataSystem*>(&GetCurrentSystem());
  if (!system) throw HServerException(kErrorInternal);
  return *system;
}

HQXDataSystem& GetDBDataSystem() { return HQXDataSystem::GetInstance(); }

HQXDataSystem::Store* HQXDataSystem::FindStore(const char* name) const {
  if (!name) return nullptr;
  const std::string_view wanted = name;  // pages ask hundreds of times
  for (const auto& store : stores_) {
    if (IsSameName(store->root, wanted)) return store.get();
  }
  return nullptr;
}

HDatabase* HQXDataSystem::GetDatabase(const char* name) {
  Store* store = FindStore(name);
  return store ? &store->store : nullptr;
}

HDatabase& HQXDataSystem::OpenMainStore() {
  Store& main = *stores_.front();
  if (!main.store.IsOpen() && !OpenDatabase(main, kStoreBusySeconds, true)) {
    throw HServerException(kErrorCannotOpenStore);  // only the set-up makes it
  }
  return main.store;
}

HObject* HQXDataSystem::GetObject(const char* name) {
  Store* store = FindStore(name);
  if (store && !store->IsMain()) return OpenStore(*store);
  if (name && IsSameName(name, "MessageMgr")) {
    if (HObject* manager = GetMessageDatabaseManager()) return manager;
    throw HServerException(kErrorCannotOpenStore);
  }
  if (const auto* get_child = FindNamed(GetSystemHooks().get_child, name)) return (*get_child)();
  return HGeneralSystem::GetObject(name);
}

bool HQXDataSystem::ChoosePersonalStore(Store& store) {
  // A main store that was closed in mid-request, to be free for others, is not asked again.
  if (store.store.IsOpen() && store.owner == GetLoginUserId()) return true;
  HTarget* user = GetLoginUser();
  const uint32_t owner = user ? user->GetOID() : 0;
  if (store.owner != owner) {
    // Nobody is ever answered from another user's store.
    store.store.Close();
    store.owner = owner;
    store.name = HString::Formatted("%s/%lu", kPersonal, owner);
  }
  return owner != 0;
}

void HQXDataSystem::OpenOrMake(Store& store) {
  if (store.store.IsOpen() || OpenDatabase(store, kStoreBusySeconds, true)) return;
  MakeDatabaseFile(store.name, store.root.data());
  if (!OpenDatabase(store, kStoreBusySeconds, true)) throw HServerException(kErrorCannotOpenStore);
}

// Nobody else ever finds the file, which is gone with the store.
void HQXDataSystem::OpenStandIn(Store& store) {
  const HString path =
      HString::Formatted("%s/stand-in-%d", GetTempDirectory(), platform::ProcessId());
  RemoveDatabaseFiles(path);
  store.is_stand_in = HSQLiteDatabase().MakeFile(path, kPersonal) &&
                      store.store.Open(path, HDatabase::kReadWrite, nullptr, 0);
  RemoveDatabaseFiles(path);
  if (!store.is_stand_in) throw HServerException(kErrorCannotOpenStore);
}

bool HQXDataSystem::LacksPersonalStore() const {
  const Store& personal = *FindStore(kPersonal);
  return personal.is_stand_in && personal.store.IsOpen();
}

HObject* HQXDataSystem::OpenStore(Store& store) {
  if (store.IsPersonal() && !ChoosePersonalStore(store)) return nullptr;
  // A page that started again may find the store that it lacked before.
  if (!store.store.IsOpen()) store.is_stand_in = false;
  if (!store.IsPersonal() || !may_lack_personal_) {
    OpenOrMake(store);
  } else if (!ReadIfThere("the user's marks and settings", [&] { OpenOrMake(store); })) {
    OpenStandIn(store);
  }
  HObject* root = store.store.GetNamedObject(store.root.data());
  if (!root) {
    const HMissingObjects missing(&store.store);
    root = store.store.CreateObject(HTarget::kClassName);
    if (!store.store.SetNamedObject(root, store.root.data()))
      throw HServerException(kErrorCannotOpenStore);
  }
  return root;
}

std::unique_ptr<HQXDataSystem::Store>& HQXDataSystem::GetPersonalStore() {
  return *std::ranges::find_if(stores_, [](const auto& store) { return store->IsPersonal(); });
}

void HQXDataSystem::ContinueAs(uint32_t user_id) {
  std::unique_ptr<Store>& personal = GetPersonalStore();
  // Closing a store ends the transaction that it shares with the others.
  const bool is_idle =
      !personal->store.IsModified() && !GetTransactionDatabase()->HasUncommittedRecords();
  if (personal->owner != user_id && is_idle) {
    personal->store.Close();
  } else if (personal->owner != user_id && IsWritten(personal->store)) {
    auto next = std::make_unique<Store>();
    next->name = next->root = personal->root;
    next->access_request = personal->access_request;
    left_personal_stores_.push_back(std::exchange(personal, std::move(next)));
  }
  const auto left = std::ranges::find(left_personal_stores_, user_id,
                                      [](const auto& store) { return store->owner; });
  if (left != left_personal_stores_.end()) {
    personal = std::move(*left);
    left_personal_stores_.erase(left);
  }
  SetActingUser(user_id);
}

void HQXDataSystem::CreatePersonalStore(uint32_t user_id) {
  Store& store = *FindStore(kPersonal);
  store.store.Close();
  store.owner = user_id;
  store.name = HString::Formatted("%s/%lu", kPersonal, user_id);
  MakeDatabaseFile(store.name, store.root.data());
  if (!OpenDatabaseFile(store.store, store.name,
                        {.mode = HDatabaseEntry::kWrite,
                         .busy_seconds = kStoreBusySeconds,
                         .allow_shared = true})) {
    throw HServerException(kErrorCannotCreateStore);
  }
}

HPersist* HQXDataSystem::CreateObjectInDatabase(const char* class_name, const char* name) {
  Store* store = FindStore(name);
  if (!store) throw HServerException(kErrorCannotOpenStore);
  if (store->IsMain()) {
    OpenMainStore();
  } else if (!OpenStore(*store)) {
    throw HServerException(kErrorCannotOpenStore);
  }
  return store->store.CreateObject(class_name);
}

HValue HQXDataSystem::CallMethod(const char* name, const HArgs& arguments) {
  const HString store = arguments[0].GetString();
  if (name && IsSameName(name, "ReleaseStore")) return ReleaseStore(store), HValue();
  if (name && IsSameName(name, "SparePersonal")) return SparePersonalStore(), HValue();
  if (name && IsSameName(name, "LacksPersonal")) return TrueOrEmpty(LacksPersonalStore());
  if (!name || !IsSameName(name, "ChangeDatabaseMode")) {
    return HGeneralSystem::CallMethod(name, arguments);
  }
  static constexpr Named<int32_t> kModes[] = {{"rw", HDatabaseEntry::kWrite},
                                              {"r", HDatabaseEntry::kRead}};
  const int32_t* mode = FindNamed(kModes, arguments[1].GetString().View());
  if (!mode) return HValue();
  if (IsSameName(store.View(), kLibraries)) {
    SetLibraryMode(*mode);
  } else {
    SetStoreMode(store, *mode);
  }
  return HValue();
}

void HQXDataSystem::ReleaseStore(const char* name) {
  Store* store = FindStore(name);
  if (store && !store->IsMain() && IsRead(store->store)) store->store.Close();
}

void HQXDataSystem::SetStoreMode(const char* name, int32_t mode) {
  Store* store = FindStore(name);
  if (!store) return;
  if (mode == HDatabaseEntry::kWrite) {
    MarkOpenStores(FindReadFiles(*store));
  } else if (store->store.IsOpen()) {
    return;
  }
  store->access_request = mode;
  if (store->IsMessage()) {
    message_mode_ = mode;
    SetMessageManagerAccess(0, mode);
  }
}

std::vector<HSQLiteDatabase*> HQXDataSystem::FindReadFiles(Store& store) const {
  const HDistDatabaseManager* messages = store.IsMessage() ? GetMessageDatabaseManager() : nullptr;
  std::vector<HSQLiteDatabase*> files;
  if (messages) files = messages->GetReadMembers(0);
  // The personal store of another user closes at its next use.
  const bool is_stale = store.IsPersonal() && store.owner != GetLoginUserId();
  if (IsRead(store.store) && !is_stale) files.push_back(&store.store);
  return files;
}

void HQXDataSystem::SetLibraryMode(int32_t mode) {
  if (mode == HDatabaseEntry::kWrite) {
    std::vector<HSQLiteDatabase*> files;
    for (const auto& library : libraries_) {
      if (IsRead(library->store)) files.push_back(&library->store);
    }
    MarkOpenStores(files);
  }
  library_mode_ = mode;
}

bool HQXDataSystem::TryToWriteStore(const char* name) {
  Store* store = FindStore(name);
  if (!store || !TryToMarkOpenStores(FindReadFiles(*store))) return false;
  SetStoreMode(name, HDatabaseEntry::kWrite);
  return true;
}

void HQXDataSystem::SetAllStoresReadMode() { SetAllStoresMode(HDatabaseEntry::kRead); }

void HQXDataSystem::SetAllStoresMode(int32_t mode) {
  for (const auto& store : stores_) {
    if (!store->IsMain() && !store->IsPersonal()) SetStoreMode(store->root.data(), mode);
  }
  SetLibraryMode(mode);
}

// Stores that change together share a connection. Libraries and messages count twice, because each
// stands for several files.
HSQLiteDatabase* HQXDataSystem::GetSharedTransactionDatabase(HSQLiteDatabase&) {
  auto marked = std::count_if(stores_.begin(), stores_.end(), [](const auto& store) {
    return store->access_request == HDatabaseEntry::kWrite;
  });
  if (message_mode_ == HDatabaseEntry::kWrite) marked += 2;
  if (library_mode_ == HDatabaseEntry::kWrite) marked += 2;
  return GetCurrentServer().IsPost() || marked >= 2 ? GetTransactionDatabase() : nullptr;
}

HObject* HQXDataSystem::OpenLibraryDatabase(uint32_t id, int32_t mode) {
  constexpr const char* kRoot = "Database";
  if (id == 0) return nullptr;
  if (mode == -1) mode = library_mode_;
  if (Library* library = FindLibrary(id)) {
    if (OpensForWriting(mode) && IsRead(library->store))
      MarkOpenStores(std::array{&library->store});
    return library->store.GetNamedObject(kRoot);
  }
  auto library = std::make_unique<Library>();
  library->id = id;
  const bool is_open = OpenDatabaseFile(library->store, "DB",
                                        {.mode = mode,
                                         .id = id,
                                         .extension = "lmbx",
                                         .busy_seconds = kStoreBusySeconds,
                                         .allow_shared = true});
  HObject* root = is_open ? library->store.GetNamedObject(kRoot) : nullptr;
  if (!root) {
    ReportDatabaseError(library->store,
                        is_open ? HString::Formatted("DB/%lu", id) : GetErrorInfo());
    return nullptr;
  }
  libraries_.push_back(std::move(library));
  return root;
}

HQXDataSystem::Library* HQXDataSystem::FindLibrary(uint32_t id) const {
  const auto found = std::ranges::find(libraries_, id, [](const auto& each) { return each->id; });
  return found == libraries_.end() ? nullptr : found->get();
}

bool HQXDataSystem::CloseDatabaseById(uint32_t id) {
  return std::erase_if(libraries_, [id](const auto& library) { return library->id == id; }) > 0;
}

HDatabase* HQXDataSystem::FindLibraryStore(uint32_t id) const {
  Library* library = FindLibrary(id);
  return library ? &library->store : nullptr;
}

uint32_t HQXDataSystem::GetDatabaseIdOfObject(HObject* object) const {
  const HPersist* persist = AsPersist(object);
  for (const auto& library : libraries_) {
    if (persist && persist->GetDatabase() == &library->store) return library->id;
  }
  return 0;
}

void HQXDataSystem::Commit() {
  GetCurrentServer().PassFaultPoint("Commit");
  CommitStores();
  HGeneralSystem::Commit();
}

void HQXDataSystem::CommitStore(HSQLiteDatabase& store, const HString& name) {
  if (!IsWritten(store) || store.Commit()) return;
  const std::string& failed = store.GetFailedPath();
  ReportDatabaseError(store, failed.empty() ? name : HString(failed));
  throw HServerException(kErrorCannotCommit);
}

void HQXDataSystem::CommitStores() {
  // Nothing may follow from marks that nobody keeps: a notice that was taken in would be lost.
  if (LacksPersonalStore()) return CloseStores();
  MarkChangedStores();
  SyncNewFiles();
  JournalCommitQueues();
  for (const auto* stores : {&stores_, &left_personal_stores_}) {
    for (const auto& store : *stores) CommitStore(store->store, store->name);
  }
  for (const auto& library : libraries_) {
    CommitStore(library->store, HString::Formatted("DB/%lu", library->id));
  }
  if (HDistDatabaseManager* messages = GetMessageDatabaseManager()) messages->CommitAll();
  // What belongs to the data stays from now on.
  GetRemovals().on_failure.clear();
}

void HQXDataSystem::CloseStores() {
  CloseWithoutCommit();
  DropCommitQueues();
}

void HQXDataSystem::Close() {
  HGeneralSystem::Close();
  CloseCommitQueues();
}

void HQXDataSystem::CloseWithoutCommit() {
  HDistDatabaseManager* messages = GetMessageDatabaseManager();
  for (const auto& store : stores_) store->store.DropWritten();
  for (const auto& store : left_personal_stores_) store->store.DropWritten();
  for (const auto& library : libraries_) library->store.DropWritten();
  if (messages) messages->DropWritten();

  if (messages) messages->CloseAll();
  libraries_.clear();
  left_personal_stores_.clear();
  for (const auto& store : stores_) store->store.Close();
  ReleaseReservedStores();
}

void HQXDataSystem::CloseDatabase() { stores_.front()->store.Close(); }

void HQXDataSystem::SaveStore(HSQLiteDatabase& store, const HString& name) {
  if (!IsWritten(store)) return;
  store.CommitAndContinue();
  if (store.IsOpen()) return;
  ReportDatabaseError(store, name);
  throw HServerException(kErrorCannotCommit);
}

void HQXDataSystem::SaveAndContinue(std::initializer_list<const char*> names) {
  for (const char* name : names) {
    if (Store* store = FindStore(name)) {
      SaveStore(store->store, store->name);
    } else if (IsSameName(name, kLibraries)) {
      for (const auto& library : libraries_) SaveLibraryAndContinue(library->id);
    }
  }
}

void HQXDataSystem::SaveLibraryAndContinue(uint32_t id) {
  Library* library = FindLibrary(id);
  if (library) SaveStore(library->store, HString::Formatted("DB/%lu", id));
}

void HQXDataSystem::CommitAndClose() {
  MarkChangedStores();  // as long as the page can start again
  ForbidRestart();
  std::signal(SIGTERM, SIG_IGN);
  {
    const DurableCommit phase;
    CommitStores();
    CloseWithoutCommit();
  }
  HGeneralSystem::Commit();
  CloseCommitQueues();
}
