/*
 * Checks a lock on a file that is passed either together or alone, with other threads keeping it
 * occupied while the main thread asks for its turn and takes the time. A Turnstile object holds
 * the turn for as long as it lives, so the braces around it decide when the file is free again.
 */
#include "platform/turnstile.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <filesystem>
#include <thread>
#include <vector>

#include "platform/clock.h"
#include "support/temp_directory.h"

namespace {

using platform::Turnstile;

// There is always somebody inside, so that whoever wants to be alone never meets an empty one.
TEST(Turnstile, LetsAWriterInThoughReadersKeepComing) {
  char path[] = "/dev/shm/turnstile-XXXXXX";
  close(mkstemp(path));
  constexpr std::int64_t kPatience = 5000;  // milliseconds
  std::atomic<int> inside = 0;
  std::atomic<bool> is_over = false;
  std::vector<std::thread> readers;
  for (int i = 0; i < 4; ++i) {
    readers.emplace_back([&, i] {
      // The starts lie 5 ms apart and each stay lasts 20 ms, so the stays of the four readers
      // overlap.
      platform::Sleep(5 * i);
      while (!is_over) {
        const Turnstile turn(path, Turnstile::Mode::kTogether, 2 * kPatience);
        ++inside;
        platform::Sleep(20);
        --inside;
      }
    });
  }
  platform::Sleep(50);
  const std::int64_t start = platform::MonotonicNanoseconds();
  {
    const Turnstile turn(path, Turnstile::Mode::kAlone, kPatience);
    // Readers lower the count before their turn ends, so whoever is alone must find 0.
    EXPECT_EQ(inside, 0);
  }
  EXPECT_LT((platform::MonotonicNanoseconds() - start) / 1'000'000, kPatience);
  is_over = true;
  for (std::thread& reader : readers) reader.join();
  std::filesystem::remove(path);
}

// As a process does that a server with threads has started.
TEST(Turnstile, EndsItsWaitThoughAllSignalsAreBlocked) {
  const TempDirectory directory;
  const std::string path = directory.Write("queue", "");
  std::atomic<bool> is_inside = false, is_over = false;
  std::thread other([&] {
    const Turnstile turn(path, Turnstile::Mode::kAlone, 50);
    is_inside = true;
    // The other stays for about 3 seconds (300 * 10 ms), longer than the 2 seconds allowed below,
    // so a wait that lasts until it leaves fails the test.
    for (int i = 0; i < 300 && !is_over; ++i) platform::Sleep(10);
  });
  while (!is_inside) platform::Sleep(1);

  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, &before);
  const std::int64_t start = platform::MonotonicNanoseconds();
  { const Turnstile turn(path, Turnstile::Mode::kAlone, 50); }
  EXPECT_LT((platform::MonotonicNanoseconds() - start) / 1'000'000, 2000);
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  is_over = true;
  other.join();
}

}  // namespace
