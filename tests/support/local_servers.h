#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdint>
#include <cstdio>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/clock.h"
#include "platform/process.h"
#include "platform/random.h"

// What tests need to talk to real programs on this machine.

// Runs a program to its end and answers what it wrote.
inline std::string RunProgram(const std::vector<std::string>& words) {
  std::string output;
  platform::Process process(words, "/");
  const bool ended = process.WaitForEnd(300000, [&](std::string_view text) { output += text; });
  if (!ended || process.ExitCode() != 0) throw std::runtime_error("failed: " + words[0]);
  return output;
}

inline sockaddr_in GetLoopbackAddress(uint16_t port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  return address;
}

// A port that is free, and that no other test takes while this lives. The system itself hands out
// higher ones only.
class ReservedPort {
 public:
  ReservedPort() {
    while (!Reserve(static_cast<uint16_t>(20000 + platform::RandomNumber() % 12000))) {
    }
  }
  ~ReservedPort() { close(claim_); }
  ReservedPort(const ReservedPort&) = delete;
  ReservedPort& operator=(const ReservedPort&) = delete;

  operator uint16_t() const { return number_; }
  std::string ToString() const { return std::to_string(number_); }

 private:
  bool Reserve(uint16_t number) {
    number_ = number;
    sockaddr_un name{};  // one of this kind is no file, and ends with its owner
    name.sun_family = AF_UNIX;
    std::snprintf(name.sun_path + 1, sizeof name.sun_path - 1, "test-port-%d", number);
    const sockaddr_in address = GetLoopbackAddress(number);
    claim_ = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int probe = socket(AF_INET, SOCK_STREAM, 0);
    const bool free = bind(claim_, reinterpret_cast<const sockaddr*>(&name), sizeof name) == 0 &&
                      bind(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(probe);
    if (!free) close(claim_);
    return free;
  }

  int claim_ = -1;
  uint16_t number_ = 0;
};

// Starts a program that runs until this is gone, or the test has crashed.
inline std::unique_ptr<platform::Process> StartServer(std::vector<std::string> words) {
  words.insert(words.begin(), {"setpriv", "--pdeathsig", "TERM"});
  return std::make_unique<platform::Process>(words, "/");
}

// Waits until a server that was just started takes connections.
inline void WaitForServer(uint16_t port) {
  const sockaddr_in address = GetLoopbackAddress(port);
  for (int attempt = 0; attempt < 200; ++attempt) {
    const int probe = socket(AF_INET, SOCK_STREAM, 0);
    const int result = connect(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    close(probe);
    if (result == 0) return;
    platform::Sleep(50);
  }
  throw std::runtime_error("nobody listens on port " + std::to_string(port));
}
