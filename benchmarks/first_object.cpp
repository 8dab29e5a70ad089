// What a process pays that opens a store and reads one object, beside one that does the same with
// SQLite alone. Whole processes with the same libraries: this program runs itself.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "objectdb/model/class_registry.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/stores/store_file.h"

namespace {

constexpr uint32_t kChosen = 5000;

// The process id keeps simultaneous runs apart. A child computes a different path here, which is
// why it gets the parent's as an argument.
const std::string kPath =
    std::filesystem::temp_directory_path() / ("first-object-" + std::to_string(getpid()));

void MakeStore() {
  HSQLiteDatabase::SetFinalCommitPhase(true);
  HSQLiteDatabase store;
  store.Create(kPath, HDatabase::kReadWrite);
  for (uint32_t i = 0; i < 2 * kChosen; ++i) {
    HTarget* object = store.NewObject<HTarget>();
    object->SetProperty("Detail", "Monthly meeting of the sales department");
    object->MakePersistent();
  }
  store.Commit();
}

// Asking for the property makes sure that the object's content can be used, not just that the
// object is found.
bool ReadWithStore(const char* path) {
  HSQLiteDatabase store;
  store.Open(path, HDatabase::kReadOnly);
  HObject* object = store.GetObject(kChosen);
  return object && !object->GetProperty("Detail").IsEmpty();
}

// Stops at the row itself: the data is selected, but nothing decodes it into an object.
bool ReadWithSQLite(const char* path) {
  HSQLiteConnection file;
  HSQLiteStatement select;
  file.Open(path, SQLITE_OPEN_READWRITE);
  select.Prepare(file, "SELECT object_data FROM xn_main WHERE oid=?1");
  select.Bind(1, int64_t{kChosen});
  return select.Step() == SQLITE_ROW;
}

void RunProcess(benchmark::State& state, const char* way) {
  for (auto _ : state) {
    const char* const words[] = {"first_object", way, kPath.c_str(), nullptr};
    pid_t process = 0;
    // Starts as a failure, so a process that could not be spawned is reported like one that ended
    // with an error.
    int status = 1;
    // The link leads to the running program itself, wherever it was started from.
    if (posix_spawn(&process, "/proc/self/exe", nullptr, nullptr, const_cast<char**>(words),
                    environ) == 0)
      waitpid(process, &status, 0);
    if (status != 0) state.SkipWithError("no such object");
  }
}
// Real time is needed because the work happens in the child, which this process's own CPU time
// would leave out.
BENCHMARK_CAPTURE(RunProcess, Store, "store")->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK_CAPTURE(RunProcess, SQLite, "sqlite")->Unit(benchmark::kMicrosecond)->UseRealTime();
// The floor for the other two: starting a process with these libraries and ending it.
BENCHMARK_CAPTURE(RunProcess, Nothing, "nothing")->Unit(benchmark::kMicrosecond)->UseRealTime();

}  // namespace

int main(int argc, char** argv) {
  // Two arguments mark a child, which gets the way and the path.
  const std::string way = argc == 3 ? argv[1] : "";
  // The order keeps costs apart: "nothing" and "sqlite" leave before the classes are registered,
  // so only "store" pays for that among the children.
  if (way == "nothing") return 0;
  if (way == "sqlite") return ReadWithSQLite(argv[2]) ? 0 : 1;
  RegisterObjectDatabaseClasses();
  if (way == "store") return ReadWithStore(argv[2]) ? 0 : 1;
  benchmark::Initialize(&argc, argv);
  // The store must exist before the benchmarks run, since the children only open it, and it is
  // removed after the last of them.
  MakeStore();
  benchmark::RunSpecifiedBenchmarks();
  RemoveDatabaseFiles(kPath);
}
