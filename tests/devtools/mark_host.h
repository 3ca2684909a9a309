// A developer host inside the test: takes reports between two frames and answers as it is told.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "core/text.h"

namespace kelbrin {

class MarkHost {
 public:
  MarkHost() {
    listener_ = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    bind(listener_, reinterpret_cast<sockaddr*>(&address), sizeof(address));
    listen(listener_, 8);
    socklen_t length = sizeof(address);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &length);
    url = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
  }
  ~MarkHost() {
    for (const auto& [client, text] : clients_) close(client);
    close(listener_);
  }

  static std::string status(int code) {
    return "HTTP/1.1 " + std::to_string(code) + " X\r\nContent-Length: 0\r\n\r\n";
  }

  std::string url;
  // What it says; nothing while it stalls.
  std::string answer = status(200);
  std::vector<std::string> heads, bodies;  // of whole requests

  void poll() {
    for (int client; (client = accept4(listener_, nullptr, nullptr, SOCK_NONBLOCK)) >= 0;) {
      clients_[client];
    }
    for (auto client = clients_.begin(); client != clients_.end();) {
      read_from(client->first, client->second);
      if (answer.empty() || !take(client->second)) {
        ++client;
        continue;
      }
      (void)send(client->first, answer.data(), answer.size(), MSG_NOSIGNAL);
      close(client->first);
      client = clients_.erase(client);
    }
  }
  size_t stalled() const { return clients_.size(); }

 private:
  static void read_from(int client, std::string& text) {
    char bytes[1 << 16];
    for (ssize_t got; (got = read(client, bytes, sizeof(bytes))) > 0;) text.append(bytes, got);
  }
  // Is the request whole? Large ones ask first whether they may go on.
  bool take(const std::string& request) {
    const size_t end = request.find("\r\n\r\n");
    if (end == std::string::npos) return false;
    const std::string head = request.substr(0, end);
    const size_t length = to_lower(head).find("content-length: ");
    const size_t expected = length == std::string::npos ? 0 : std::stoul(head.substr(length + 16));
    if (request.size() < end + 4 + expected) return false;
    heads.push_back(head);
    bodies.push_back(request.substr(end + 4));
    return true;
  }

  int listener_;
  std::map<int, std::string> clients_;
};

}  // namespace kelbrin
