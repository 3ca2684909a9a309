// What every small HTTP server inside a test shares: a port of its own on this machine, and what
// its clients have sent so far. Derived ones answer between two frames.
#pragma once

#include <map>
#include <string>

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace kelbrin {

class LocalHost {
 public:
  std::string url;

 protected:
  LocalHost() {
    listener_ = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    bind(listener_, reinterpret_cast<sockaddr*>(&address), sizeof(address));
    listen(listener_, 8);
    socklen_t length = sizeof(address);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &length);
    url = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
  }
  ~LocalHost() {
    for (const auto& [client, text] : clients_) close(client);
    close(listener_);
  }
  LocalHost(const LocalHost&) = delete;
  LocalHost& operator=(const LocalHost&) = delete;

  void accept_clients() {
    for (int client; (client = accept4(listener_, nullptr, nullptr, SOCK_NONBLOCK)) >= 0;) {
      clients_[client];
    }
  }

  std::map<int, std::string> clients_;

 private:
  int listener_;
};

}  // namespace kelbrin
