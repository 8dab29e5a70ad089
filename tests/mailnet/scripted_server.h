#pragma once

#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "support/local_servers.h"

// A port of the loopback that takes connections, which nobody answers yet.
class Listener {
 public:
  Listener() : socket_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address = GetLoopbackAddress(0);
    socklen_t size = sizeof address;
    bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
    listen(socket_, 1);
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
  }
  ~Listener() { close(socket_); }
  Listener(const Listener&) = delete;
  Listener& operator=(const Listener&) = delete;

  uint16_t GetPort() const { return port_; }
  int Accept() const { return accept(socket_, nullptr, nullptr); }

 private:
  int socket_;
  uint16_t port_;
};

// A server that talks to one client by a script: it says the first line at once and each other one
// when something has arrived, and then hangs up. For what no decent server does.
class ScriptedServer {
 public:
  explicit ScriptedServer(std::vector<std::string> script)
      : script_(std::move(script)), thread_([this] { Talk(); }) {}
  ~ScriptedServer() {
    if (thread_.joinable()) thread_.join();
  }

  uint16_t GetPort() const { return listener_.GetPort(); }
  // Everything that the client said, once it has gone.
  const std::string& GetHeard() {
    if (thread_.joinable()) thread_.join();
    return heard_;
  }

 private:
  void Talk() {
    const int client = listener_.Accept();
    for (size_t i = 0; i < script_.size(); ++i) {
      if (i > 0 && !Hear(client)) break;
      send(client, script_[i].data(), script_[i].size(), MSG_NOSIGNAL);
    }
    shutdown(client, SHUT_WR);
    while (Hear(client)) {
    }
    close(client);
  }

  bool Hear(int client) {
    char buffer[65536];
    const ssize_t size = recv(client, buffer, sizeof buffer, 0);
    if (size > 0) heard_.append(buffer, static_cast<size_t>(size));
    return size > 0;
  }

  const std::vector<std::string> script_;
  const Listener listener_;
  std::string heard_;
  std::thread thread_;
};
