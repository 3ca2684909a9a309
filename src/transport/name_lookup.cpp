// What the system knows of addresses. Browsers look up names themselves.
#include <atomic>
#include <cstring>
#include <thread>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>

#include "transport/address.h"

namespace kelbrin {

struct NameLookup::Result {
  std::atomic<bool> done = false;
  bool found = false;
  sockaddr_in6 address{};
};

NameLookup::NameLookup(const HostPort& target) : result_(std::make_shared<Result>()) {
  const auto look_up = [result = result_, target](int flags) {
    addrinfo hints{};
    hints.ai_family = AF_INET6;
    hints.ai_flags = AI_V4MAPPED | AI_ALL | AI_NUMERICSERV | flags;
    addrinfo* list = nullptr;
    const std::string port = std::to_string(target.port);
    if (getaddrinfo(target.host.c_str(), port.c_str(), &hints, &list) != 0) return false;
    // Machines without IPv6 still reach mapped addresses, so those come first.
    const addrinfo* best = list;
    for (const addrinfo* entry = list; entry; entry = entry->ai_next) {
      const auto* address = reinterpret_cast<const sockaddr_in6*>(entry->ai_addr);
      if (IN6_IS_ADDR_V4MAPPED(&address->sin6_addr)) {
        best = entry;
        break;
      }
    }
    std::memcpy(&result->address, best->ai_addr, sizeof(sockaddr_in6));
    freeaddrinfo(list);
    result->found = true;
    result->done = true;
    return true;
  };
  // Plain numbers need no thread.
  if (look_up(AI_NUMERICHOST)) return;
  std::thread([look_up, result = result_] {
    look_up(0);
    result->done = true;
  }).detach();
}

bool NameLookup::done() const {
  return result_->done;
}
const sockaddr_in6* NameLookup::address() const {
  return result_->done && result_->found ? &result_->address : nullptr;
}

std::string household(const std::string& address) {
  sockaddr_in6 whole{};
  if (is_loopback(address) || inet_pton(AF_INET6, address.c_str(), &whole.sin6_addr) != 1)
    return address;
  // Homes have 256 networks of 64 bits, and would else count as often. Some proxies write IPv4 in
  // this form, too: all of it would be one home.
  constexpr size_t HOME = 7;
  if (!IN6_IS_ADDR_V4MAPPED(&whole.sin6_addr))
    std::memset(whole.sin6_addr.s6_addr + HOME, 0, sizeof(whole.sin6_addr) - HOME);
  return address_text(whole);
}

std::string address_text(const sockaddr_in6& address) {
  char text[INET6_ADDRSTRLEN] = "";
  if (IN6_IS_ADDR_V4MAPPED(&address.sin6_addr)) {
    inet_ntop(AF_INET, address.sin6_addr.s6_addr + 12, text, sizeof(text));
  } else {
    inet_ntop(AF_INET6, &address.sin6_addr, text, sizeof(text));
  }
  return text;
}

std::vector<std::string> machine_addresses() {
  std::vector<std::string> first, second;
  ifaddrs* list = nullptr;
  if (getifaddrs(&list) != 0) return first;
  for (const ifaddrs* entry = list; entry; entry = entry->ifa_next) {
    if (!entry->ifa_addr || !(entry->ifa_flags & IFF_UP) || (entry->ifa_flags & IFF_LOOPBACK))
      continue;
    char text[INET6_ADDRSTRLEN] = "";
    if (entry->ifa_addr->sa_family == AF_INET) {
      const auto* address = reinterpret_cast<const sockaddr_in*>(entry->ifa_addr);
      first.emplace_back(inet_ntop(AF_INET, &address->sin_addr, text, sizeof(text)));
    } else if (entry->ifa_addr->sa_family == AF_INET6) {
      const auto* address = reinterpret_cast<const sockaddr_in6*>(entry->ifa_addr);
      if (IN6_IS_ADDR_LINKLOCAL(&address->sin6_addr)) continue;
      inet_ntop(AF_INET6, &address->sin6_addr, text, sizeof(text));
      second.push_back("[" + std::string(text) + "]");
    }
  }
  freeifaddrs(list);
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

}  // namespace kelbrin
