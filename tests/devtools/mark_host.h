// A developer host inside the test: takes reports between two frames and answers as it is told.
#pragma once

#include <string>
#include <vector>

#include <sys/socket.h>
#include <unistd.h>

#include "core/text.h"
#include "local_host.h"

namespace kelbrin {

class MarkHost : public LocalHost {
 public:
  static std::string status(int code) {
    return "HTTP/1.1 " + std::to_string(code) + " X\r\nContent-Length: 0\r\n\r\n";
  }

  // What it says; nothing while it stalls.
  std::string answer = status(200);
  std::vector<std::string> heads, bodies;  // of whole requests

  void poll() {
    accept_clients();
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
};

}  // namespace kelbrin
