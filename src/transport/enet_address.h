// ENet knows 32-bit addresses only. IPv6 addresses get numbers from a range that no network uses.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>

#include <enet/enet.h>
#include <netinet/in.h>

namespace kelbrin {

// The ENet address that stands for an IPv6 address. A client socket that sends to it releases it at
// its end.
ENetAddress hold_address(const sockaddr_in6& address);
void release_address(const ENetAddress& address);
sockaddr_in6 socket_address(const ENetAddress& address);

// The bytes of an address as a key, where IPv4 appears as its mapped form.
using Address6 = std::array<uint8_t, 16>;
struct Address6Hash {
  size_t operator()(const Address6& address) const {
    uint64_t parts[2];
    std::memcpy(parts, address.data(), 16);
    return (parts[0] * 0x9E3779B97F4A7C15ull ^ parts[1]) * 0x9E3779B97F4A7C15ull >> 16;
  }
};
inline bool is_mapped(const sockaddr_in6& address) {
  return IN6_IS_ADDR_V4MAPPED(&address.sin6_addr);
}
inline Address6 bytes_of(const sockaddr_in6& address) {
  Address6 bytes;
  std::memcpy(bytes.data(), &address.sin6_addr, 16);
  return bytes;
}

}  // namespace kelbrin
