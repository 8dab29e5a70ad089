/*
 * Lets a crowd of visitors work through the web server while the timed jobs run, and judges what
 * they met and what they left. Run logs the visitors in, starts the jobs, gathers a Visit from all
 * of them and passes it to the judges. Visitors work in separate processes, so their results come
 * back through files in the installation. With killing, the stores, scratch folders and pages are
 * examined once the servers are gone. The judges are called even after a broken limit, so that the
 * verdict is complete.
 */
#include <sqlite3.h>

#include <csignal>
#include <filesystem>
#include <sstream>

#include "benchmarks.h"
#include "server/sweep.h"
#include "support/processes.h"
#include "visitor.h"

namespace fs = std::filesystem;

namespace {

constexpr int kErrorBusy = 102;
constexpr double kLargestSpread = 10;
constexpr int64_t kMillisecondsBetweenKills = 100;
// JudgeJobs looks once a second, so this is also the number of its attempts.
constexpr int kSecondsForJobs = 300;
constexpr int64_t kNanosecondsPerSecond = 1'000'000'000;
constexpr const char* kScratchFolders[] = {"xn5/tmp", "xn5/data/transaction", "xn5/session"};

enum class Killing { kNone, kAtRandom };

// Up to ten kills a second, so at most about 600 in a minute. The fixed seed repeats the random
// numbers, not the victims, as these depend on what is running.
void KillRequests(const Servers& servers, int64_t end) {
  std::mt19937 random(1);
  while (platform::MonotonicNanoseconds() < end) {
    platform::Sleep(kMillisecondsBetweenKills);
    const std::vector<int> ids = servers.ListRequestProcesses();
    // A process may have ended since it was listed. The kill then fails, and the next round goes
    // on.
    if (!ids.empty()) kill(ids[random() % ids.size()], SIGKILL);
  }
}

// Each visitor works in a process of his own, and so does the killing.
Visit RunCrowd(const Company& company, const Servers& servers, std::vector<Visitor>& crowd,
               int32_t seconds, Killing killing) {
  const int64_t end = platform::MonotonicNanoseconds() + seconds * kNanosecondsPerSecond;
  const int count = static_cast<int>(crowd.size());
  const auto file = [](int number) { return "visit" + std::to_string(number); };
  // With killing there is one process more than visitors: in a crowd of 50, numbers 0 to 49 visit
  // and number 50 kills.
  const bool has_ended_well = RunInParallel(count + (killing == Killing::kAtRandom), [&](int i) {
    if (i == count) return KillRequests(servers, end);
    crowd[i].Work(end);
    // Changes to the crowd in a child process are lost to the parent, so the visit is written to a
    // file and collected below.
    company.GetSite().Write(file(i), (std::ostringstream() << crowd[i].GetVisit()).str());
  });
  if (!has_ended_well) throw std::runtime_error("a visitor has failed");
  Visit all;
  for (int i = 0; i < count; ++i) std::istringstream(company.GetSite().Read(file(i))) >> all;
  return all;
}

// Answers p99 divided by the median.
double PrintTimes(const Visit& visit, int32_t seconds) {
  std::map<std::string, std::vector<double>> times;
  for (const Exchange& exchange : visit.exchanges) {
    // The time of a killed request tells when it was killed, not how long it takes.
    if (exchange.outcome == Exchange::kCutOff) continue;
    // Each exchange counts twice, under its own kind and under "all", from which the spread is
    // taken.
    for (const std::string& kind : {exchange.kind, std::string("all")}) {
      times[kind].push_back(exchange.milliseconds);
    }
  }
  std::puts("| request | count | median, ms | p99 | slowest |\n| --- | --- | --- | --- | --- |");
  for (const auto& [kind, own] : times) {
    std::printf("| %s | %zu | %.0f | %.0f | %.0f |\n", kind.c_str(), own.size(),
                GetPercentile(own, 50), GetPercentile(own, 99), GetPercentile(own, 100));
  }
  // A whole number, rounded down: 3050 exchanges in 60 seconds print as 50. Those cut off are
  // included.
  std::printf("\n%zu requests a second\n", visit.exchanges.size() / seconds);
  return GetPercentile(times["all"], 99) / GetPercentile(times["all"], 50);
}

bool JudgeAnswers(const Visit& visit, Killing killing) {
  int busy = 0, cut_off = 0, refused = 0;
  std::map<std::pair<std::string, int>, int> refusals;
  for (const Exchange& exchange : visit.exchanges) {
    cut_off += exchange.outcome == Exchange::kCutOff;
    if (exchange.outcome != Exchange::kRefused) continue;
    ++(exchange.error == kErrorBusy ? busy : refused);
    ++refusals[{exchange.kind, exchange.error}];
  }
  for (const auto& [what, count] : refusals) {
    std::printf("%s: %d times error %d\n", what.first.c_str(), count, what.second);
  }
  if (killing == Killing::kAtRandom) std::printf("%d requests were killed\n", cut_off);
  bool is_kept = Judge("error 102", busy, 0);
  // An answer that was cut off is expected while requests are killed, but an error under plain
  // load.
  is_kept &= Judge("other errors", refused + (killing == Killing::kNone ? cut_off : 0), 0);
  return is_kept;
}

// Looks for each promised title where its reader would.
bool JudgePromises(const Visit& visit, std::vector<Visitor>& crowd) {
  std::map<std::pair<int32_t, std::string>, std::set<std::string>> own_lists;
  int lost = 0;
  for (const auto& [title, reader, list] : visit.promises) {
    // Fetches a list once per reader and list, however many promises point to it.
    const auto [own, is_new] = own_lists.try_emplace({reader, list});
    if (is_new) own->second = crowd[reader].FindTitles(list);
    // All missing titles are counted, but only the first ten are printed.
    if (!own->second.contains(title) && ++lost <= 10) {
      std::printf("%s is not on %s\n", title.c_str(), list.c_str());
    }
  }
  return Judge("lost writes of " + std::to_string(visit.promises.size()), lost, 0);
}

// Whoever was cut off is told nothing. But what stands among his sent messages has to arrive.
bool JudgeMessages(std::vector<Visitor>& crowd) {
  int sent = 0, lost = 0;
  for (size_t sender = 0; sender < crowd.size(); ++sender) {
    // The receiver is the next visitor in the ring: in a crowd of 50, number 49 is followed by
    // number 0.
    Visitor& receiver = crowd[(sender + 1) % crowd.size()];
    const std::set<std::string> received = receiver.FindTitles("folders/list");
    for (const std::string& title : crowd[sender].FindTitles("folders/list&FID=Sent")) {
      ++sent;
      if (!received.contains(title) && ++lost <= 10) std::printf("%s is lost\n", title.c_str());
    }
  }
  return Judge("lost messages of " + std::to_string(sent) + " sent", lost, 0);
}

// Prints those that hold the text, and answers their number.
int PrintLines(const std::string& log, const char* text) {
  int count = 0;
  std::istringstream lines(log);
  for (std::string line; std::getline(lines, line);) {
    // The count is never zero after the increment, so it does not affect the condition.
    if (line.find(text) != line.npos && ++count) std::puts(line.c_str());
  }
  return count;
}

// The first fetching of mail has begun with the load, and may outlast it.
bool JudgeJobs(const Installation& site) {
  constexpr const char* kEnded = "script executed";
  for (int i = 0; i < kSecondsForJobs; ++i) {
    if (site.Read("chronod.log").find(kEnded) != std::string::npos) break;
    platform::Sleep(1000);
  }
  // Reads the log again after the waiting, which may have ended without success. A missing end
  // then becomes the figure 1 against a limit of 0.
  const std::string log = site.Read("chronod.log");
  bool is_kept = Judge("timed jobs that have not ended", log.find(kEnded) == log.npos, 0);
  is_kept &= Judge("failed timed jobs", PrintLines(log, "status=-1"), 0);
  return Judge("lines in the error log", PrintLines(site.Read("errorlog.txt"), ""), 0) && is_kept;
}

bool IsSound(const fs::path& store) {
  sqlite3* connection = nullptr;
  bool is_sound = false;
  // A sound database answers with the single row "ok", others with rows that describe the damage.
  // Returning 0 lets SQLite go on with the next row.
  const auto read_row = [](void* verdict, int, char** texts, char**) {
    *static_cast<bool*>(verdict) = std::string_view(texts[0]) == "ok";
    return 0;
  };
  // For writing, so that a journal that was left is played back, as by the next request.
  sqlite3_open_v2(store.c_str(), &connection, SQLITE_OPEN_READWRITE, nullptr);
  const int result =
      sqlite3_exec(connection, "PRAGMA integrity_check", read_row, &is_sound, nullptr);
  // The handle has to be closed even if opening failed. In that case the check above has returned
  // an error, and the store counts as damaged.
  sqlite3_close(connection);
  return result == SQLITE_OK && is_sound;
}

// Stores are recognised by names that end in "bx". Their number is part of the verdict, so that a
// search that found none is noticed.
bool JudgeStores(const Installation& site) {
  int count = 0, damaged = 0;
  for (const std::string& name : site.ListFiles("")) {
    if (!name.ends_with("bx")) continue;
    ++count;
    if (!IsSound(site.GetPath() + name) && ++damaged) std::printf("%s is damaged\n", name.c_str());
  }
  return Judge("damaged stores of " + std::to_string(count), damaged, 0);
}

bool JudgeWalk(const Installation& site) {
  RunningProgram walk(
      {"/usr/bin/python3", GetSourceFile("benchmarks/company/walk.py"), GetProgram(""),
       site.GetPath(), NameStaff(0), NameStaff(1)},
      {{"PYTHONPATH", GetSourceFile("tests/support:") + GetSourceFile("tests/walk")},
       {"PYTHONDONTWRITEBYTECODE", "1"}},
      "");
  std::fputs(walk.Wait().c_str(), stdout);
  // The exit code is asked for after Wait above, when the script has ended.
  return Judge("failed walks", walk.GetExitCode() != 0, 0);
}

// What killed requests leave must go by itself: with the first sweep, once it is a day old.
bool JudgeLeftovers(const Installation& site) {
  for (const std::string folder : kScratchFolders) {
    const std::string path = site.GetPath() + folder + "/";
    uintmax_t bytes = 0;
    for (const std::string& name : site.ListFiles(folder)) {
      bytes += fs::file_size(path + name);
      // Instead of waiting for a day, the files are made 25 hours older, just past the age at
      // which the sweep is to take them.
      fs::last_write_time(path + name, fs::last_write_time(path + name) - std::chrono::hours(25));
    }
    std::printf("%s: %zu files, %ju KB\n", folder.c_str(), site.ListFiles(folder).size(),
                bytes / 1024);
  }
  site.Job(SweepOldFiles);
  bool is_kept = true;
  for (const std::string folder : kScratchFolders) {
    const std::set<std::string> left = site.ListFiles(folder);
    for (const std::string& name : left)
      std::printf("%s/%s is left\n", folder.c_str(), name.c_str());
    is_kept &= Judge("files in " + folder + " a day later", left.size(), 0);
  }
  return is_kept;
}

bool Run(const Company& company, const Options& options, Killing killing) {
  // Lives until the end of Run, because the judges still fetch pages through the visitors.
  Servers servers(company, options.crowd);
  std::vector<Visitor> crowd;
  for (int32_t number = 0; number < options.crowd; ++number) {
    // The log-ins happen here, one after another, so they are not among the measured requests, and
    // the child processes inherit them.
    crowd.emplace_back(servers, company, number, options.crowd).LogIn();
  }
  servers.StartJobs();
  const Visit visit = RunCrowd(company, servers, crowd, options.seconds, killing);
  const double spread = PrintTimes(visit, options.seconds);
  bool is_kept = JudgeAnswers(visit, killing);
  is_kept &= Judge("p99 / median", spread, kLargestSpread);
  is_kept &= JudgeJobs(company.GetSite());
  is_kept &= JudgePromises(visit, crowd);
  is_kept &= JudgeMessages(crowd);
  return is_kept;
}

}  // namespace

bool MeasureLoad(const Options& options) {
  return Run(Company::MakeLarge(options.kept_directory), options, Killing::kNone);
}

bool MeasureKilling(const Options& options) {
  const Company company = Company::MakeLarge(options.kept_directory);
  bool is_kept = Run(company, options, Killing::kAtRandom);
  // Run has returned, so its servers have been destroyed. The stores come first, before the sweep
  // and the walk work on the installation.
  for (const auto judge : {JudgeStores, JudgeLeftovers, JudgeWalk})
    is_kept &= judge(company.GetSite());
  return is_kept;
}
