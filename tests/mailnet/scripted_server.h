#pragma once

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>
#include <vector>

// A server that talks to one client by a script: it says the first line at once and each other one
// when something has arrived, and then hangs up. For what no decent server does.
class ScriptedServer {
 public:
  explicit ScriptedServer(std::vector<std::string> script) : script_(std::move(script)) {
    listener_ = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
    listen(listener_, 1);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    thread_ = std::thread([this] { Talk(); });
  }
  ~ScriptedServer() {
    if (thread_.joinable()) thread_.join();
    close(listener_);
  }

  uint16_t GetPort() const { return port_; }
  // Everything that the client said, once it has gone.
  const std::string& GetHeard() {
    if (thread_.joinable()) thread_.join();
    return heard_;
  }

 private:
  void Talk() {
    const int client = accept(listener_, nullptr, nullptr);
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

  std::vector<std::string> script_;
  int listener_;
  uint16_t port_ = 0;
  std::string heard_;
  std::thread thread_;
};
