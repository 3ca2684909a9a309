// Addresses of servers: splitting their text, and looking names up without blocking a frame.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include <netinet/in.h>

namespace kelbrin {

struct HostPort {
  std::string host;
  int port = 0;  // 0 when the text names none
};
// Takes "host:port" with or without a scheme before it and a path behind it.
HostPort split_address(std::string_view address);

// The loopback addresses and their name: this very machine.
bool is_loopback(std::string_view host);

// A name look-up on a thread of its own. Every address is an IPv6 one; IPv4 appears as its mapped
// form.
class NameLookup {
 public:
  explicit NameLookup(const HostPort& target);
  bool done() const;
  // The first address, or nothing when the name is unknown.
  const sockaddr_in6* address() const;

 private:
  struct Result;
  std::shared_ptr<Result> result_;
};

// Who shares one connection: an IPv4 address, or the network that a household has of IPv6.
std::string household(const std::string& address);

// "1.2.3.4" or "::1".
std::string address_text(const sockaddr_in6& address);

// Under which others can reach this machine, as "host" in "host:port"; the likeliest first.
std::vector<std::string> machine_addresses();

}  // namespace kelbrin
