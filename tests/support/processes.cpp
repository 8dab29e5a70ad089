/*
 * Runs test work in forked children and judges it by how they end. A child starts with a copy of
 * the test's memory, so what it changes there stays in it, and only its exit status or the signal
 * that ended it comes back. To cut requests off, the child arms a kill point before they start;
 * then it either kills itself at the nth visit or is traced by the parent, which kills it on the
 * threshold of a system call.
 */
#include "support/processes.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sqlite3.h>
#include <sys/mount.h>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <fstream>
#include <vector>

#include "server/commit_queues.h"
#include "support/installation.h"

namespace {

// Flushed before the fork, or both processes would print the same buffered text. The child never
// returns from here: any error or failed expectation, also one inherited from before the fork,
// gives exit status 1.
pid_t StartChild(const std::function<void()>& work) {
  std::fflush(nullptr);
  const pid_t child = fork();
  if (child != 0) return child;
  const int32_t error = ErrorOf(work);
  if (error) std::fprintf(stderr, "a child process ended with error %d\n", error);
  std::fflush(nullptr);
  _exit(error || testing::Test::HasFailure());  // the temporary directories are the parent's
}

// When waitpid fails, -1 remains, which is neither 0 nor an exit, a kill or a stop, so callers see
// a failure and the tracing loop ends.
int WaitFor(pid_t child) {
  int status = -1;
  waitpid(child, &status, 0);
  return status;
}

// Valid only for a stop at the entry of a call, where `entry` is filled. A write counts whatever
// it goes to, and opening with O_CREAT counts even if the file exists.
bool ChangesFiles(const __ptrace_syscall_info& call) {
  switch (call.entry.nr) {
    case SYS_write:
    case SYS_pwrite64:
    case SYS_copy_file_range:
    case SYS_ftruncate:
    case SYS_rename:
    case SYS_renameat2:
    case SYS_link:
    case SYS_unlink:
    case SYS_rmdir:
    case SYS_mkdir:
      return true;
    case SYS_openat:
      return (call.entry.args[2] & O_CREAT) != 0;
    default:
      return false;
  }
}

// Raised by the child and swallowed by its tracer; untraced, it would end the process.
constexpr int kCommitBegins = SIGUSR1;

// Lets a child run until the nth change that it is about to make once its commit has begun.
int WatchAndKill(pid_t child, int nth) {
  // This first stop is the SIGSTOP from SetKillPoint; options can be set only while the child is
  // stopped. EXITKILL keeps it from outliving the test.
  int status = WaitFor(child);
  ptrace(PTRACE_SETOPTIONS, child, 0, PTRACE_O_TRACESYSGOOD | PTRACE_O_EXITKILL);
  bool is_committing = false;
  for (int signal = 0; WIFSTOPPED(status); status = WaitFor(child)) {
    if (WSTOPSIG(status) == (SIGTRAP | 0x80)) {
      __ptrace_syscall_info call = {};
      ptrace(PTRACE_GET_SYSCALL_INFO, child, sizeof call, &call);
      // A call stops at its entry and again at its exit. Only entries count, so with nth = 2 the
      // first change is made and the second is not.
      const bool is_change = call.op == PTRACE_SYSCALL_INFO_ENTRY && ChangesFiles(call);
      if (is_change && --nth == 0) kill(child, SIGKILL);
    } else if (WSTOPSIG(status) == kCommitBegins) {
      is_committing = true;
    } else if (WSTOPSIG(status) != SIGSTOP) {
      // Handed on to the child when it resumes, and only once; the two signals above are kept from
      // it.
      signal = WSTOPSIG(status);
    }
    // Until the commit begins, system calls do not stop the child, so its earlier changes are not
    // counted.
    ptrace(is_committing ? PTRACE_SYSCALL : PTRACE_CONT, child, 0, std::exchange(signal, 0));
  }
  return status;
}

// Set in the child by RunAndKill, before the kill point is armed.
int visits_left = 0;

void VisitKillPoint() {
  if (--visits_left == 0) std::raise(SIGKILL);
}

// SQLite calls this for each connection that it opens. The hook must return 0, as anything else
// turns the commit into a rollback.
int WatchCommits(sqlite3* connection, char**, const void*) {
  const auto on_commit = [](void* committed) {
    // But for the table of the journal that is made before any store joins.
    auto* const stores = static_cast<sqlite3*>(committed);
    const std::string_view main = sqlite3_db_filename(stores, "main");
    const bool is_journal = main.find("/transaction/") != main.npos;
    // Index 0 is "main" and 1 is "temp", so a name at 2 means that a store is attached to the
    // journal.
    if (!is_journal || sqlite3_db_name(stores, 2)) VisitKillPoint();
    return 0;
  };
  sqlite3_commit_hook(connection, on_commit, connection);
  return SQLITE_OK;
}

int WatchWrites(sqlite3* connection, char**, const void*) {
  const auto on_write = [](void* written, int, const char*, const char*, sqlite3_int64) {
    // Before the last visit, changed pages are forced out to the files; otherwise the kill would
    // lose them with the memory and leave nothing to roll back.
    if (visits_left == 1) sqlite3_db_cacheflush(static_cast<sqlite3*>(written));
    VisitKillPoint();
  };
  sqlite3_update_hook(connection, on_write, connection);
  return SQLITE_OK;
}

// Must run in the child before the requests, since the extensions reach only connections opened
// later.
void SetKillPoint(KillPoint point) {
  std::vector<CommitQueue>& queues = GetCommitQueues();
  switch (point) {
    case KillPoint::kWhileWriting:
      sqlite3_auto_extension(reinterpret_cast<void (*)()>(WatchWrites));
      return;
    case KillPoint::kBeforeCommit:
      sqlite3_auto_extension(reinterpret_cast<void (*)()>(WatchCommits));
      return;
    case KillPoint::kBeforeFileSteps:
      queues.insert(queues.begin(), {.committed = VisitKillPoint});
      return;
    case KillPoint::kAfterFileSteps:
      queues.push_back({.committed = VisitKillPoint});
      return;
    case KillPoint::kFileChange:
      queues.push_back({.list = [] {
        std::raise(kCommitBegins);
        return std::vector<std::string>();
      }});
      // The stop gives the parent time to set its options before any request runs.
      ptrace(PTRACE_TRACEME, 0, 0, 0);
      std::raise(SIGSTOP);
      return;
  }
}

}  // namespace

bool RunInParallel(int count, const std::function<void(int index)>& work) {
  std::vector<pid_t> children;
  for (int index = 0; index < count; ++index) children.push_back(StartChild([&] { work(index); }));
  bool all_passed = true;
  // With &= every child is waited for, even after one has failed.
  for (const pid_t child : children) all_passed &= WaitFor(child) == 0;
  return all_passed;
}

bool RunAndKill(KillPoint point, int nth, const std::function<void()>& requests) {
  const pid_t child = StartChild([&] {
    visits_left = nth;
    SetKillPoint(point);
    requests();
  });
  const int status = point == KillPoint::kFileChange ? WatchAndKill(child, nth) : WaitFor(child);
  const bool was_killed = WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
  // A child that failed in another way also yields false, so a loop over `nth` ends there.
  EXPECT_TRUE(was_killed || status == 0) << "the requests failed by themselves";
  return was_killed;
}

bool RunOnSmallDisk(const std::string& directory, size_t bytes, const std::function<void()>& work) {
  constexpr int kNotAllowed = 77;
  const pid_t child = StartChild([&] {
    const std::string options = "size=" + std::to_string(bytes);
    // Only root may mount directly; others need a user namespace as well. Making all mounts
    // private first keeps the small disk out of the parent's view.
    const bool may_mount =
        unshare(geteuid() == 0 ? CLONE_NEWNS : CLONE_NEWUSER | CLONE_NEWNS) == 0 &&
        mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
        mount("tmpfs", directory.c_str(), "tmpfs", 0, options.c_str()) == 0;
    if (!may_mount) _exit(kNotAllowed);
    work();
  });
  const int status = WaitFor(child);
  // Work that fails exits with 1, so 77 can only mean that the mount was refused.
  if (WIFEXITED(status) && WEXITSTATUS(status) == kNotAllowed) return false;
  EXPECT_EQ(status, 0) << "the work has failed";
  return true;
}

std::string FillDisk(const std::string& directory) {
  const std::string path = directory + "/filler";
  std::ofstream file(path, std::ios::binary);
  // Flushed byte by byte, so that the loop ends at the first byte that finds no room.
  while (file.put('x').flush()) {
  }
  return path;
}
