#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdint>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/clock.h"
#include "platform/process.h"

// What tests need to talk to real programs on this machine.

// Runs a program to its end and answers what it wrote.
inline std::string RunProgram(const std::vector<std::string>& words) {
  std::string output;
  platform::Process process(words, "/");
  const bool ended = process.WaitForEnd(60000, [&](std::string_view text) { output += text; });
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

inline uint16_t FindFreePort() {
  const int probe = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address = GetLoopbackAddress(0);
  socklen_t size = sizeof address;
  bind(probe, reinterpret_cast<sockaddr*>(&address), size);
  getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size);
  close(probe);
  return ntohs(address.sin_port);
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
