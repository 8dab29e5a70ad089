#include "support/processes.h"

#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <vector>

#include "support/installation.h"
#include "system/system_hooks.h"

namespace {

pid_t StartChild(const std::function<void()>& work) {
  std::fflush(nullptr);
  const pid_t child = fork();
  if (child != 0) return child;
  const int32_t error = ErrorOf(work);
  if (error) std::fprintf(stderr, "a child process ended with error %d\n", error);
  std::fflush(nullptr);
  _exit(error || testing::Test::HasFailure());  // the temporary directories are the parent's
}

int WaitFor(pid_t child) {
  int status = -1;
  waitpid(child, &status, 0);
  return status;
}

int visits_left = 0;
void (*write_alert_files)() = nullptr;

void VisitKillPoint() {
  if (--visits_left == 0) std::raise(SIGKILL);
}

int WatchCommits(sqlite3* connection, char**, const void*) {
  const auto on_commit = [](void*) {
    VisitKillPoint();
    return 0;
  };
  sqlite3_commit_hook(connection, on_commit, nullptr);
  return SQLITE_OK;
}

int WatchWrites(sqlite3* connection, char**, const void*) {
  const auto on_write = [](void* written, int, const char*, const char*, sqlite3_int64) {
    if (visits_left == 1) sqlite3_db_cacheflush(static_cast<sqlite3*>(written));
    VisitKillPoint();
  };
  sqlite3_update_hook(connection, on_write, connection);
  return SQLITE_OK;
}

void SetKillPoint(KillPoint point) {
  SystemHooks& hooks = GetSystemHooks();
  switch (point) {
    case KillPoint::kWhileWriting:
      sqlite3_auto_extension(reinterpret_cast<void (*)()>(WatchWrites));
      return;
    case KillPoint::kBeforeCommit:
      sqlite3_auto_extension(reinterpret_cast<void (*)()>(WatchCommits));
      return;
    case KillPoint::kBeforeFileSteps:
      write_alert_files = std::exchange(hooks.write_alert_files, [] {
        VisitKillPoint();
        if (write_alert_files) write_alert_files();
      });
      return;
    case KillPoint::kAfterFileSteps:
      hooks.commit_queues.push_back({.committed = VisitKillPoint});
      return;
  }
}

}  // namespace

bool RunInParallel(int count, const std::function<void(int index)>& work) {
  std::vector<pid_t> children;
  for (int index = 0; index < count; ++index) children.push_back(StartChild([&] { work(index); }));
  bool all_passed = true;
  for (const pid_t child : children) all_passed &= WaitFor(child) == 0;
  return all_passed;
}

bool RunAndKill(KillPoint point, int nth, const std::function<void()>& requests) {
  const int status = WaitFor(StartChild([&] {
    visits_left = nth;
    SetKillPoint(point);
    requests();
  }));
  const bool was_killed = WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
  EXPECT_TRUE(was_killed || status == 0) << "the requests failed by themselves";
  return was_killed;
}
