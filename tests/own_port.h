// A port for a server that is stopped and started again.
#pragma once

#include <unistd.h>

#include "transport/ip_socket.h"

namespace kelbrin {

// While the server is away nobody else gets it: those that the system chooses lie higher, and other
// test programs begin their search elsewhere.
inline int own_port() {
  constexpr int FIRST = 20'000, COUNT = 12'000, APART = 10;
  for (int port = FIRST + getpid() * APART % COUNT;; ++port) {
    const int probe = open_socket(SOCK_DGRAM);
    const sockaddr_in6 own{.sin6_family = AF_INET6, .sin6_port = htons(uint16_t(port))};
    const bool free = bind_socket(probe, own) == 0;
    close(probe);
    if (free) return port;
  }
}

}  // namespace kelbrin
