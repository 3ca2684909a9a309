#include "transport/address.h"

#include <cstring>

#include "core/text.h"

namespace kelbrin {

HostPort split_address(std::string_view address) {
  std::string text = trimmed(address);
  for (const char* scheme : {"enet://", "udp://", "wss://", "ws://", "https://", "http://"}) {
    if (text.starts_with(scheme)) text.erase(0, std::strlen(scheme));
  }
  text = text.substr(0, text.find('/'));
  const size_t colon = text.rfind(':');
  if (colon == std::string::npos) return {text, 0};
  std::string host = text.substr(0, colon);
  if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
  const int64_t port = read_whole(std::string_view(text).substr(colon + 1));
  return {host, port > 0 && port < 65536 ? static_cast<int>(port) : 0};
}

bool is_loopback(std::string_view host) {
  return host == "127.0.0.1" || host == "localhost" || host == "::1";
}

}  // namespace kelbrin
