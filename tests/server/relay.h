// A bad network between one client and a server: every datagram is delayed, some are lost, doubled
// or overtaken.
#pragma once

#include <map>
#include <string>
#include <vector>

#include <arpa/inet.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include "core/clock.h"
#include "core/random.h"

namespace kelbrin {

class Relay {
 public:
  double delay = 0.1;  // seconds each way
  double loss = 0.05, doubled = 0.02, late = 0.1;

  // The server sees the client at this address.
  explicit Relay(int server_port, uint64_t seed = 1, const char* seen_at = "127.0.0.1")
      : random_(seed) {
    to_server_.sin_family = AF_INET;
    to_server_.sin_port = htons(static_cast<uint16_t>(server_port));
    to_server_.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    server_side_ = open_socket(seen_at);
    client_side_ = open_socket("127.0.0.1");
    sockaddr_in own{};
    socklen_t size = sizeof(own);
    getsockname(client_side_, reinterpret_cast<sockaddr*>(&own), &size);
    port_ = ntohs(own.sin_port);
  }
  Relay(const Relay&) = delete;
  ~Relay() {
    close(client_side_);
    close(server_side_);
  }

  // From now on the server sees the client elsewhere, as when a phone leaves its Wi-Fi.
  void move() {
    close(server_side_);
    server_side_ = open_socket("127.0.0.1");
  }

  std::string address() const { return "127.0.0.1:" + std::to_string(port_); }
  int passed = 0, lost = 0;
  std::vector<std::string> first_words;  // of the client

  // Comes from the other end's address, whoever has written it.
  void pass(bool to_server, const std::string& bytes) {
    const sockaddr_in& target = to_server ? to_server_ : client_;
    sendto(to_server ? server_side_ : client_side_, bytes.data(), bytes.size(), 0,
           reinterpret_cast<const sockaddr*>(&target), sizeof(target));
  }

  void poll() {
    sockaddr_in from{};
    take(client_side_, true, &from);
    take(server_side_, false, nullptr);
    const double now = clock().steady();
    while (!under_way_.empty() && under_way_.begin()->first <= now) {
      const auto node = under_way_.extract(under_way_.begin());
      const auto& [to_server, bytes] = node.mapped();
      pass(to_server, bytes);
    }
  }

 private:
  static int open_socket(const char* at) {
    sockaddr_in own{};
    own.sin_family = AF_INET;
    inet_pton(AF_INET, at, &own.sin_addr);
    const int made = ::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    bind(made, reinterpret_cast<sockaddr*>(&own), sizeof(own));
    return made;
  }
  void take(int socket, bool to_server, sockaddr_in* from) {
    char bytes[2048];
    socklen_t size = sizeof(sockaddr_in);
    while (true) {
      const ssize_t got = recvfrom(socket, bytes, sizeof(bytes), 0,
                                   reinterpret_cast<sockaddr*>(from), from ? &size : nullptr);
      if (got <= 0) return;
      if (from) client_ = *from;
      if (random_.unit() < loss) {
        ++lost;
        continue;
      }
      ++passed;
      if (to_server && first_words.size() < 8)
        first_words.emplace_back(bytes, static_cast<size_t>(got));
      for (int copies = random_.unit() < doubled ? 2 : 1; copies > 0; --copies) {
        const double more = random_.unit() < late ? 0.06 * random_.unit() : 0;
        under_way_.emplace(clock().steady() + delay + more,
                           std::pair(to_server, std::string(bytes, static_cast<size_t>(got))));
      }
    }
  }

  Random random_;
  int client_side_ = -1, server_side_ = -1, port_ = 0;
  sockaddr_in to_server_{}, client_{};
  std::multimap<double, std::pair<bool, std::string>> under_way_;
};

}  // namespace kelbrin
