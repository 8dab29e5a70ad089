#include "system/data_system.h"

#include <algorithm>

#include "foundation/directory.h"
#include "foundation/exception.h"
#include "foundation/file.h"
#include "foundation/named_table.h"
#include "foundation/vector.h"
#include "objectdb/database_manager.h"
#include "objectdb/sqlite_database.h"
#include "objectdb/target.h"
#include "objectdb/transaction_connection.h"
#include "server/server.h"
#include "server/thrown.h"
#include "system/system_hooks.h"

namespace {

constexpr int32_t kCannotOpen = 401;
constexpr int32_t kCannotCreate = 402;
constexpr int32_t kCannotCommit = 403;
// How long a request waits for a store that another one holds.
constexpr int32_t kBusySeconds = 10;

constexpr const char* kMain = "Plexon";
constexpr const char* kPersonal = "Personal";

// Every store of its own file. The object that holds its content has the store's name.
constexpr const char* kStores[] = {
    kMain,     kPersonal,  "Calendar", "Message", "Forum", "Cabinet",
    "Address", "WorkFlow", "Project",  "Report",  "DB",
};

template <class... Arguments>
void Call(void (*hook)(Arguments...), Arguments... arguments) {
  if (hook) hook(arguments...);
}

}  // namespace

struct HQXDataSystem::Store : HDatabaseEntry {
  const char* root = nullptr;
  // Of the personal store: whose it is.
  uint32_t owner = 0;

  bool IsMain() const { return root == kMain; }
  bool IsPersonal() const { return root == kPersonal; }
  bool IsWritten() const { return store.GetAccessMode() > HDatabase::kReadOnly; }
};

HQXDataSystem::HQXDataSystem() {
  for (const char* name : kStores) {
    auto store = std::make_unique<Store>();
    store->name = name;
    store->root = name;
    stores_.push_back(std::move(store));
  }
  Call(GetSystemHooks().create_message_databases);
}

HQXDataSystem::~HQXDataSystem() = default;

HQXDataSystem& HQXDataSystem::GetInstance() {
  auto* system = dynamic_cast<HQXDataSystem*>(&GetCurrentSystem());
  if (!system) throw HServerException(101);
  return *system;
}

HQXDataSystem& GetDBDataSystem() { return HQXDataSystem::GetInstance(); }

HQXDataSystem::Store* HQXDataSystem::FindStore(const char* name) {
  for (const auto& store : stores_) {
    if (name && IsSameName(store->root, name)) return store.get();
  }
  return nullptr;
}

HDatabase* HQXDataSystem::GetDatabase(const char* name) {
  Store* store = FindStore(name);
  return store ? &store->store : nullptr;
}

HDatabase& HQXDataSystem::GetMainStore() { return stores_.front()->store; }

HObject* HQXDataSystem::GetMainObject(const char* name) {
  Store& main = *stores_.front();
  if (!main.store.IsOpen() && !OpenDatabase(main, kBusySeconds, true)) {
    throw HServerException(kCannotOpen);  // only the set-up makes it
  }
  return main.store.GetNamedObject(name);
}

HObject* HQXDataSystem::GetObject(const char* name) {
  Store* store = FindStore(name);
  if (store && !store->IsMain()) return OpenStore(*store);
  if (const auto get_child = GetSystemHooks().get_child) {
    if (HObject* child = get_child(name)) return child;
  }
  return HGeneralSystem::GetObject(name);
}

bool HQXDataSystem::ChoosePersonalStore(Store& store) {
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

HObject* HQXDataSystem::OpenStore(Store& store) {
  if (store.IsPersonal() && !ChoosePersonalStore(store)) return nullptr;
  if (!store.store.IsOpen() && !OpenDatabase(store, kBusySeconds, true)) {
    MakeEmptyStore(store);
    if (!OpenDatabase(store, kBusySeconds, true)) throw HServerException(kCannotOpen);
  }
  HObject* root = store.store.GetNamedObject(store.root);
  if (!root) {
    root = store.store.CreateObject(HTarget::kClassName);
    if (!store.store.SetNamedObject(root, store.root)) throw HServerException(kCannotOpen);
  }
  return root;
}

// A store that is missing is made with its empty root, whatever the request does with it then.
void HQXDataSystem::MakeEmptyStore(const Store& store) {
  HSQLiteDatabase made;
  CreateDatabaseFile(made, store.name);
  if (!made.GetNamedObject(store.root)) {
    made.SetNamedObject(made.CreateObject(HTarget::kClassName), store.root);
  }
  const bool done = made.Commit();
  if (!made.Close() || !done) throw HServerException(kCannotCreate);
}

void HQXDataSystem::CreatePersonalStore(uint32_t user_id) {
  Store& store = *FindStore(kPersonal);
  store.store.Close();
  store.owner = user_id;
  store.name = HString::Formatted("%s/%lu", kPersonal, user_id);
  MakeEmptyStore(store);
  if (!OpenDatabaseFile(
          store.store, store.name,
          {.mode = HDatabaseEntry::kWrite, .busy_seconds = kBusySeconds, .allow_shared = true})) {
    throw HServerException(kCannotCreate);
  }
}

HPersist* HQXDataSystem::CreateObjectInDatabase(const char* class_name, const char* name) {
  Store* store = FindStore(name);
  if (!store) throw HServerException(kCannotOpen);
  if (store->IsMain()) {
    GetMainRoot();
  } else if (!OpenStore(*store)) {
    throw HServerException(kCannotOpen);
  }
  return store->store.CreateObject(class_name);
}

HValue HQXDataSystem::CallMethod(const char* name, const HArgs& arguments) {
  if (!name || !IsSameName(name, "ChangeDatabaseMode")) {
    return HGeneralSystem::CallMethod(name, arguments);
  }
  static constexpr Named<int32_t> kModes[] = {{"rw", HDatabaseEntry::kWrite},
                                              {"r", HDatabaseEntry::kRead}};
  const HString store = arguments[0].GetString();
  const int32_t* mode = FindNamed(kModes, arguments[1].GetString().View());
  if (!mode) return HValue();
  if (IsSameName(store.View(), "library")) {
    SetLibraryMode(*mode);
  } else {
    SetStoreMode(store, *mode);
  }
  return HValue();
}

void HQXDataSystem::SetStoreMode(const char* name, int32_t mode) {
  Store* store = FindStore(name);
  if (!store || store->store.IsOpen()) return;
  store->access_request = mode;
  if (IsSameName(store->root, "Message")) {
    message_mode_ = mode;
    Call(GetSystemHooks().set_message_database_mode, mode);
  }
}

void HQXDataSystem::SetLibraryMode(int32_t mode) { library_mode_ = mode; }

void HQXDataSystem::SetAllStoresReadMode() {
  for (const auto& store : stores_) {
    if (!store->IsMain() && !store->IsPersonal()) SetStoreMode(store->root, HDatabaseEntry::kRead);
  }
  SetLibraryMode(HDatabaseEntry::kRead);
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

void HQXDataSystem::Commit() {
  GetCurrentServer().PassFaultPoint("Commit");
  CommitStores();
  committed_ = true;
  FinishCommit();
}

void HQXDataSystem::CommitStores() {
  for (const auto& store : stores_) {
    if (!store->IsWritten() || store->store.Commit()) continue;
    ReportDatabaseError(store->store, store->name);
    throw HServerException(kCannotCommit);
  }
  const auto commit_messages = GetSystemHooks().commit_message_databases;
  if (commit_messages && !commit_messages()) throw HServerException(kCannotCommit);
}

void HQXDataSystem::FinishCommit() {
  const SystemHooks& hooks = GetSystemHooks();
  std::exception_ptr failure;
  const auto attempt = [&failure](auto step, bool is_serious) {
    try {
      step();
    } catch (...) {
      GetCurrentServer().LogError(HThrown(std::current_exception()).message);
      if (is_serious && !failure) failure = std::current_exception();
    }
  };
  attempt([&] { Call(hooks.write_alert_files); }, false);
  attempt([this] { HSystem::Commit(); }, true);
  attempt([&] { Call(hooks.commit_read_status); }, false);
  attempt([&] { Call(hooks.commit_time_card_status); }, false);
  attempt([&] { Call(hooks.commit_presence_status); }, false);
  for (const HString& path : std::exchange(remove_after_commit_, {})) {
    if (IsDirectory(path)) {
      RemoveDirectory(path, true);
    } else {
      RemoveFile(path);
      RemoveFile(path + ".mrr");
    }
  }
  remove_on_failure_.clear();
  if (failure) std::rethrow_exception(failure);
}

void HQXDataSystem::Close() {
  HGeneralSystem::Close();
  if (!committed_) {
    for (const HString& path : remove_on_failure_) RemoveFile(path);
  }
  remove_on_failure_.clear();
}

void HQXDataSystem::CloseStores() {
  for (const auto& store : stores_) store->store.DropWritten();
  DropStores();
}

void HQXDataSystem::DropStores() {
  Call(GetSystemHooks().close_message_databases);
  // The others' connection goes last.
  for (auto store = stores_.rbegin(); store != stores_.rend(); ++store) (*store)->store.Close();
}

void HQXDataSystem::CloseDatabase() { stores_.front()->store.Close(); }

void HQXDataSystem::SaveAndContinue(std::initializer_list<const char*> names) {
  for (const char* name : names) {
    Store* store = FindStore(name);
    if (!store || !store->IsWritten()) continue;
    store->store.CommitAndContinue();
    if (store->store.IsOpen()) continue;
    ReportDatabaseError(store->store, store->name);
    throw HServerException(kCannotCommit);
  }
}

void HQXDataSystem::CommitAndClose() {
  CommitStores();
  bool done = true;
  for (auto store = stores_.rbegin(); store != stores_.rend(); ++store) {
    if ((*store)->store.Close()) continue;
    ReportDatabaseError((*store)->store, (*store)->name);
    done = false;
  }
  Call(GetSystemHooks().close_message_databases);
  if (!done) throw HServerException(kCannotCommit);
  FinishCommit();
}
