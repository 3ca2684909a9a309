/*
 * Lends 32-bit numbers to IPv6 addresses, so that ENet can carry them as if they were IPv4, and
 * turns those numbers back into socket addresses. Both ways go through one book for the whole
 * process, which counts the holders of a number and frees it with the last of them. Each hold
 * needs exactly one release. The book has no lock, so its users must not run at the same time.
 */
#include "transport/enet_address.h"

#include <unordered_map>
#include <vector>

namespace kelbrin {

namespace {

constexpr uint32_t FIRST_NUMBER = 0xF0000001;  // 240.0.0.0/4

// `numbers` knows an address just as long as its entry has holders; the indices in `free` wait for
// a new address. Entries are never removed, so an index stays valid.
struct AddressBook {
  struct Entry {
    Address6 address{};
    uint32_t holders = 0;
  };
  std::vector<Entry> entries;
  std::vector<uint32_t> free;
  std::unordered_map<Address6, uint32_t, Address6Hash> numbers;
};
AddressBook& address_book() {
  static AddressBook book;
  return book;
}

}  // namespace

ENetAddress hold_address(const sockaddr_in6& remote) {
  ENetAddress address{0, ntohs(remote.sin6_port)};
  if (is_mapped(remote)) {
    std::memcpy(&address.host, remote.sin6_addr.s6_addr + 12, 4);
    return address;
  }
  AddressBook& book = address_book();
  const Address6 bytes = bytes_of(remote);
  auto place = book.numbers.find(bytes);
  if (place == book.numbers.end()) {
    uint32_t index = static_cast<uint32_t>(book.entries.size());
    if (book.free.empty()) {
      book.entries.emplace_back();
    } else {
      index = book.free.back();
      book.free.pop_back();
    }
    book.entries[index] = {bytes, 0};
    place = book.numbers.emplace(bytes, index).first;
  }
  ++book.entries[place->second].holders;
  // Index 0 becomes 0xF0000001 and index 2 becomes 0xF0000003, in network order as ENet keeps its
  // hosts.
  address.host = htonl(FIRST_NUMBER + place->second);
  return address;
}

void release_address(const ENetAddress& address) {
  const uint32_t number = ntohl(address.host);
  AddressBook& book = address_book();
  // Hosts below the range are plain IPv4, which nobody counts.
  if (number < FIRST_NUMBER || number - FIRST_NUMBER >= book.entries.size()) return;
  const uint32_t index = number - FIRST_NUMBER;
  if (--book.entries[index].holders > 0) return;
  book.numbers.erase(book.entries[index].address);
  book.free.push_back(index);
}

sockaddr_in6 socket_address(const ENetAddress& address) {
  sockaddr_in6 made{};
  made.sin6_family = AF_INET6;
  made.sin6_port = htons(address.port);
  const uint32_t number = ntohl(address.host);
  const AddressBook& book = address_book();
  if (address.host == ENET_HOST_ANY) {
    made.sin6_addr = in6addr_any;
  } else if (number >= FIRST_NUMBER && number - FIRST_NUMBER < book.entries.size()) {
    std::memcpy(&made.sin6_addr, book.entries[number - FIRST_NUMBER].address.data(), 16);
  } else {
    made.sin6_addr.s6_addr[10] = made.sin6_addr.s6_addr[11] = 0xFF;
    std::memcpy(made.sin6_addr.s6_addr + 12, &address.host, 4);
  }
  return made;
}

}  // namespace kelbrin
