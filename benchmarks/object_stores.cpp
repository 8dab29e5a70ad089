// Stored objects and maps, beside SQLite doing the same with the same bytes:
//   ninja -C build benchmark_object_stores && build/benchmarks/object_stores

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <numeric>
#include <string>
#include <vector>

#include "foundation/memory_pool.h"
#include "objectdb/model/class_registry.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/stores/store_file.h"
#include "objectdb/trees/number_maps.h"

namespace {

constexpr int32_t kObjectCount = 10000;
constexpr int32_t kKeyCount = 100000;

void FillEvent(HTarget& event, int32_t number) {
  event.SetProperty("Detail", "Monthly meeting of the sales department");
  event.SetProperty("Memo", "Bring the figures of the last quarter, please.");
  event.SetProperty("UID", number % 300);
  event.SetProperty("SetDate", HDate(2024, number % 12 + 1, 1));
  event.SetProperty("SetTime", HTime(9, 30));
  event.SetProperty("CTime", HValue::TimeStamp(1700000000 + number));
  event.SetProperty("Private", 0);
}

// A store of 10,000 events and a map of 100,000 keys, made once and removed at the end.
class Store {
 public:
  Store() {
    // As in every request; and the heap keeps its pages, so that no run pays for getting them
    // again.
    sqlite3_config(SQLITE_CONFIG_MALLOC, &kSqliteMemory);
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    RegisterObjectDatabaseClasses();
    HSQLiteDatabase::SetFinalCommitPhase(true);
    char name[] = "/tmp/benchmark-XXXXXX";
    folder = mkdtemp(name);
    path = HString(folder + "/store");
    oids.resize(kObjectCount);
    std::iota(oids.begin(), oids.end(), 2);
    // By a process of its own, so that the memory of this one stays as orderly as a request's.
    if (const pid_t filler = fork()) {
      waitpid(filler, nullptr, 0);
    } else {
      Fill();
      _exit(0);
    }
  }
  ~Store() { std::filesystem::remove_all(folder); }

  // The bytes of every event.
  std::vector<std::string> ReadRecords() const {
    std::vector<std::string> records;
    HSQLiteConnection file;
    HSQLiteStatement select;
    file.Open(path.GetText(), SQLITE_OPEN_READWRITE);
    select.Prepare(file, "SELECT object_data FROM xn_main WHERE oid=?1");
    for (const uint32_t oid : oids) {
      select.Bind(1, int64_t{oid});
      select.Step();
      int size;
      const void* bytes = select.GetBytes(0, size);
      records.emplace_back(static_cast<const char*>(bytes), static_cast<size_t>(size));
      select.Reset();
    }
    return records;
  }

  std::string folder;
  HString path;
  std::vector<uint32_t> oids;

 private:
  void Fill() const {
    HSQLiteDatabase store;
    store.Create(path, HDatabase::kReadWrite);
    for (int32_t i = 0; i < kObjectCount; ++i) {
      HTarget* event = store.NewObject<HTarget>();
      FillEvent(*event, i);
      event->MakePersistent();
    }
    auto* map = store.NewObject<HDWordMap>();
    store.SetNamedObject(map, "Map");
    for (int32_t key = 0; key < kKeyCount; ++key) {
      map->AddLink(key, store.GetObject(oids[static_cast<size_t>(key % kObjectCount)]));
    }
    store.Commit();
  }
};

const Store& GetStore() {
  static const Store store;
  return store;
}

void LoadObjects(benchmark::State& state) {
  const Store& store = GetStore();
  for (auto _ : state) {
    HSQLiteDatabase database;
    database.Open(store.path, HDatabase::kReadOnly);
    for (const uint32_t oid : store.oids) benchmark::DoNotOptimize(database.GetObject(oid));
    state.PauseTiming();
    database.Close();
    state.ResumeTiming();
  }
}
BENCHMARK(LoadObjects)->Unit(benchmark::kMillisecond);

void SelectRecords(benchmark::State& state) {
  const Store& store = GetStore();
  for (auto _ : state) {
    HSQLiteConnection file;
    HSQLiteStatement select;
    file.Open(store.path.GetText(), SQLITE_OPEN_READWRITE);
    file.Execute("BEGIN DEFERRED TRANSACTION");
    select.Prepare(file, "SELECT object_data FROM xn_main WHERE oid=?1");
    for (const uint32_t oid : store.oids) {
      select.Bind(1, int64_t{oid});
      select.Step();
      int size;
      benchmark::DoNotOptimize(select.GetBytes(0, size));
      select.Reset();
    }
  }
}
BENCHMARK(SelectRecords)->Unit(benchmark::kMillisecond);

void CommitObjects(benchmark::State& state) {
  const HString path(GetStore().folder + "/new");
  for (auto _ : state) {
    state.PauseTiming();
    HSQLiteDatabase database;
    database.Create(path, HDatabase::kReadWrite);
    for (int32_t i = 0; i < kObjectCount; ++i) {
      HTarget* event = database.NewObject<HTarget>();
      FillEvent(*event, i);
      event->MakePersistent();
    }
    state.ResumeTiming();
    if (!database.Commit()) state.SkipWithError(database.GetErrorText().GetText());
    state.PauseTiming();
    database.Close();
    RemoveDatabaseFiles(path);
    state.ResumeTiming();
  }
}
BENCHMARK(CommitObjects)->Unit(benchmark::kMillisecond);

void InsertRecords(benchmark::State& state) {
  const HString path(GetStore().folder + "/new");
  const std::vector<std::string> records = GetStore().ReadRecords();
  for (auto _ : state) {
    state.PauseTiming();
    HSQLiteDatabase().Create(path, HDatabase::kReadWrite);
    {
      HSQLiteConnection file;
      HSQLiteStatement insert;
      file.Open(path.GetText(), SQLITE_OPEN_READWRITE);
      file.SetPragma("locking_mode", "EXCLUSIVE");
      file.SetPragma("journal_mode", "PERSIST");
      file.BeginExclusive();
      state.ResumeTiming();
      insert.Prepare(file, "INSERT INTO xn_main( oid, object_data ) VALUES( ?1, ?2 )");
      int64_t oid = 1;
      for (const std::string& record : records) {
        insert.Bind(1, ++oid);
        insert.Bind(2, record.data(), static_cast<int>(record.size()));
        insert.Step();
        insert.Reset();
      }
      file.EndTransaction("COMMIT");
      state.PauseTiming();
    }
    RemoveDatabaseFiles(path);
    state.ResumeTiming();
  }
}
BENCHMARK(InsertRecords)->Unit(benchmark::kMillisecond);

// What a request for one thing does first.
void OpenStoreAndReadOne(benchmark::State& state) {
  const Store& store = GetStore();
  for (auto _ : state) {
    HSQLiteDatabase database;
    database.Open(store.path, HDatabase::kReadOnly);
    benchmark::DoNotOptimize(database.GetObject(store.oids[5000]));
  }
}
BENCHMARK(OpenStoreAndReadOne)->Unit(benchmark::kMicrosecond);

void OpenFileAndReadOne(benchmark::State& state) {
  const Store& store = GetStore();
  for (auto _ : state) {
    HSQLiteConnection file;
    HSQLiteStatement select;
    file.Open(store.path.GetText(), SQLITE_OPEN_READWRITE);
    select.Prepare(file, "SELECT object_data FROM xn_main WHERE oid=?1");
    select.Bind(1, int64_t{store.oids[5000]});
    select.Step();
    int size;
    benchmark::DoNotOptimize(select.GetBytes(0, size));
  }
}
BENCHMARK(OpenFileAndReadOne)->Unit(benchmark::kMicrosecond);

// In a store that was just opened, as every request finds it.
void FindKeyAndListTwentyRows(benchmark::State& state) {
  const Store& store = GetStore();
  int32_t key = 0;
  for (auto _ : state) {
    state.PauseTiming();
    HSQLiteDatabase database;
    database.Open(store.path, HDatabase::kReadOnly);
    HObject* map = database.GetNamedObject("Map");
    state.ResumeTiming();
    key = (key + 7919) % kKeyCount;
    benchmark::DoNotOptimize(AsMap(map)->Seek(key));
    HObject* rows = map->GetObject("RowSet");
    rows->SetProperty("Rows", 20);
    rows->SetProperty("Head", key);
    for (HIterator* it = AsCollection(rows)->GetIterator(); it->HasNext();) {
      benchmark::DoNotOptimize(it->Next());
    }
    state.PauseTiming();
    database.Close();
    state.ResumeTiming();
  }
}
BENCHMARK(FindKeyAndListTwentyRows)->Unit(benchmark::kMicrosecond);

void FindLoadedKey(benchmark::State& state) {
  HSQLiteDatabase database;
  database.Open(GetStore().path, HDatabase::kReadOnly);
  HMap* map = AsMap(database.GetNamedObject("Map"));
  int32_t key = 0;
  for (auto _ : state) {
    key = (key + 7919) % kKeyCount;
    benchmark::DoNotOptimize(map->ContainsKey(key));
  }
}
BENCHMARK(FindLoadedKey);

void AddKeys(benchmark::State& state) {
  HSQLiteDatabase database;
  database.Open(GetStore().path, HDatabase::kReadWrite);
  HTarget* object = AsTarget(database.GetObject(GetStore().oids.front()));
  auto* map = database.NewObject<HDWordMap>();
  database.SetNamedObject(map, "New");
  uint32_t key = 0;
  for (auto _ : state) map->AddLink(++key * 2654435761u, object);
}
BENCHMARK(AddKeys)->Iterations(kKeyCount);

void WalkKeys(benchmark::State& state) {
  HSQLiteDatabase database;
  database.Open(GetStore().path, HDatabase::kReadOnly);
  auto* map = static_cast<HDWordMap*>(database.GetNamedObject("Map"));
  for (auto _ : state) {
    HBTreeCursor<HDWordItem> cursor(*map);
    for (cursor.SeekStart(false); cursor.Get(); cursor.Move(false)) {
      uint32_t id = cursor.Get()->oid;
      benchmark::DoNotOptimize(id);
    }
  }
  state.SetItemsProcessed(state.iterations() * kKeyCount);
}
BENCHMARK(WalkKeys)->Unit(benchmark::kMillisecond);

}  // namespace
