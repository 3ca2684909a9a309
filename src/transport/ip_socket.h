// Sockets that carry IPv6 and IPv4 with one kind of address, where IPv4 appears as its mapped form.
#pragma once

#include <cstddef>
#include <string_view>

#include <netinet/in.h>
#include <sys/types.h>

#include "core/failure.h"

namespace kelbrin {

// A kernel without IPv6: sockets carry IPv4 alone. Found out by the first socket.
extern bool no_ipv6;

// SOCK_DGRAM or SOCK_STREAM, with flags; -1 when there is none. All others answer as the system's
// own functions do.
int open_socket(int kind);
int bind_socket(int socket, const sockaddr_in6& own);
// Why a port could not be taken, asked right after that.
Failure port_failure(int port);
int connect_socket(int socket, const sockaddr_in6& remote);
sockaddr_in6 own_address(int socket);
sockaddr_in6 remote_address(int socket);

// Both ends of a datagram's way: a machine with several addresses answers from the one that was
// asked.
struct DatagramRoute {
  sockaddr_in6 remote{};
  in6_addr local = in6addr_any;  // any: the system chooses
};
ssize_t send_datagram(int socket, const DatagramRoute& route, std::string_view datagram);
// Of a datagram that is longer than the buffer it answers the whole length.
ssize_t receive_datagram(int socket, DatagramRoute& route, char* buffer, size_t size);

}  // namespace kelbrin
