/*
 * Opens sockets and moves datagrams with IPv6 addresses alone on the caller's side, whatever the
 * kernel offers. `open_socket` has to come first: it finds out whether IPv6 exists and keeps that
 * in `no_ipv6`, by which the other functions choose the form of the addresses they hand to the
 * system. Addresses that come back are told apart by the family the system wrote. Datagrams also
 * carry a note about the local address, so that an answer can leave from where the question
 * arrived.
 */
#include "transport/ip_socket.h"

#include <cerrno>
#include <cstring>

#include <sys/socket.h>
#include <sys/uio.h>

namespace kelbrin {

namespace {

in6_addr mapped(const in_addr& address) {
  in6_addr made{};
  made.s6_addr[10] = made.s6_addr[11] = 0xFF;
  std::memcpy(made.s6_addr + 12, &address, 4);
  return made;
}
// Drops the first 12 bytes unseen, so only mapped addresses and "any" keep their meaning.
in_addr unmapped(const in6_addr& address) {
  in_addr made{};
  std::memcpy(&made, address.s6_addr + 12, 4);  // zeros stay "any"
  return made;
}

// An address as the system takes and gives it.
union SystemAddress {
  sockaddr any;
  sockaddr_in v4;
  sockaddr_in6 v6{};

  SystemAddress() = default;
  explicit SystemAddress(const sockaddr_in6& address) : v6(address) {
    if (no_ipv6) {
      // Both forms keep the port in network order, so it is copied as it is.
      v4 = {.sin_family = AF_INET,
            .sin_port = address.sin6_port,
            .sin_addr = unmapped(address.sin6_addr)};
    }
  }
  socklen_t size() const { return no_ipv6 ? sizeof(v4) : sizeof(v6); }
  sockaddr_in6 common() const {
    // An address that the system never filled in has family 0 and comes back as zeros.
    if (any.sa_family != AF_INET) return v6;
    sockaddr_in6 made{};
    made.sin6_family = AF_INET6;
    made.sin6_port = v4.sin_port;
    made.sin6_addr = mapped(v4.sin_addr);
    return made;
  }
};

// Room for one note about the local address.
struct alignas(cmsghdr) Note {
  char bytes[CMSG_SPACE(sizeof(in6_pktinfo))];
};

template <class Info>
void write_note(msghdr& message, int level, int kind, const Info& info) {
  // `msg_control` must be set already, and the room must be known before CMSG_FIRSTHDR, which
  // answers null if no head fits. The room includes padding at the end, `cmsg_len` does not: for
  // 20 bytes of info, 40 and 36 on a 64-bit system.
  message.msg_controllen = CMSG_SPACE(sizeof(info));
  cmsghdr* head = CMSG_FIRSTHDR(&message);
  head->cmsg_level = level;
  head->cmsg_type = kind;
  head->cmsg_len = CMSG_LEN(sizeof(info));
  std::memcpy(CMSG_DATA(head), &info, sizeof(info));
}

}  // namespace

bool no_ipv6 = false;

int open_socket(int kind) {
  const int on = 1, off = 0;
  int made = no_ipv6 ? -1 : socket(AF_INET6, kind | SOCK_CLOEXEC, 0);
  // Only this error means that IPv6 is missing. After any other, such as too many open files, the
  // next call tries IPv6 again.
  if (made < 0 && errno == EAFNOSUPPORT) no_ipv6 = true;
  if (no_ipv6) {
    made = socket(AF_INET, kind | SOCK_CLOEXEC, 0);
    setsockopt(made, IPPROTO_IP, IP_PKTINFO, &on, sizeof(on));
  } else {
    // Lets IPv4 in as mapped addresses, whatever the system's default is. The second option asks
    // for the notes that `receive_datagram` reads.
    setsockopt(made, IPPROTO_IPV6, IPV6_V6ONLY, &off, sizeof(off));
    setsockopt(made, IPPROTO_IPV6, IPV6_RECVPKTINFO, &on, sizeof(on));
  }
  return made;
}

int bind_socket(int socket, const sockaddr_in6& own) {
  const SystemAddress address(own);
  return bind(socket, &address.any, address.size());
}

Failure port_failure(int port) {
  // Taken first, because building the text may change errno.
  const int why = errno;
  const std::string name = "port " + std::to_string(port);
  return why == EADDRINUSE ? name + " is in use" : name + " cannot be used: " + std::strerror(why);
}

int connect_socket(int socket, const sockaddr_in6& remote) {
  const SystemAddress address(remote);
  return connect(socket, &address.any, address.size());
}

sockaddr_in6 own_address(int socket) {
  SystemAddress address;
  socklen_t size = sizeof(address);
  // If this fails, `address` is still all zeros, and so is the answer, with port 0.
  getsockname(socket, &address.any, &size);
  return address.common();
}

sockaddr_in6 remote_address(int socket) {
  SystemAddress address;
  socklen_t size = sizeof(address);
  getpeername(socket, &address.any, &size);
  return address.common();
}

ssize_t send_datagram(int socket, const DatagramRoute& route, std::string_view datagram) {
  SystemAddress remote(route.remote);
  iovec bytes{const_cast<char*>(datagram.data()), datagram.size()};
  msghdr message{
      .msg_name = &remote, .msg_namelen = remote.size(), .msg_iov = &bytes, .msg_iovlen = 1};
  Note note{};
  if (!IN6_IS_ADDR_UNSPECIFIED(&route.local)) {
    message.msg_control = note.bytes;
    if (no_ipv6) {
      // The interface stays 0, so only the source address is fixed and routing picks the way.
      write_note(message, IPPROTO_IP, IP_PKTINFO,
                 in_pktinfo{.ipi_spec_dst = unmapped(route.local)});
    } else {
      write_note(message, IPPROTO_IPV6, IPV6_PKTINFO, in6_pktinfo{.ipi6_addr = route.local});
    }
  }
  return sendmsg(socket, &message, MSG_NOSIGNAL);
}

ssize_t receive_datagram(int socket, DatagramRoute& route, char* buffer, size_t size) {
  SystemAddress remote;
  iovec bytes{buffer, size};
  Note note;
  msghdr message{.msg_name = &remote,
                 .msg_namelen = sizeof(remote),
                 .msg_iov = &bytes,
                 .msg_iovlen = 1,
                 .msg_control = note.bytes,
                 .msg_controllen = sizeof(note.bytes)};
  // With MSG_TRUNC a datagram of 2000 bytes in a buffer of 1500 gives 2000, though only 1500 were
  // written. The caller must compare before reading.
  const ssize_t got = recvmsg(socket, &message, MSG_TRUNC);
  if (got < 0) return got;
  // Without a note the local address stays "any", and an answer along this route lets the system
  // choose.
  route = {remote.common(), in6addr_any};
  const cmsghdr* head = CMSG_FIRSTHDR(&message);
  if (head && head->cmsg_level == IPPROTO_IPV6 && head->cmsg_type == IPV6_PKTINFO) {
    in6_pktinfo info;
    // Copied out, since the data in a note need not be aligned for its type.
    std::memcpy(&info, CMSG_DATA(head), sizeof(info));
    route.local = info.ipi6_addr;
  } else if (head && head->cmsg_level == IPPROTO_IP && head->cmsg_type == IP_PKTINFO) {
    in_pktinfo info;
    std::memcpy(&info, CMSG_DATA(head), sizeof(info));
    route.local = mapped(info.ipi_addr);
  }
  return got;
}

}  // namespace kelbrin
