// Browsers reach the game server here: WebSockets on the loopback address, behind a web proxy that
// ends TLS and names the browser's real address in the query. Each open socket is one client link.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "transport/web_socket.h"

namespace kelbrin {

class WebGate {
 public:
  static constexpr int PORT = 8770;
  static constexpr double HANDSHAKE = 5;  // seconds
  static constexpr WebSocketLimits LIMITS{.inbound_bytes = 64 << 10,
                                          .outbound_bytes = 4 << 20,
                                          .queued = 4096,
                                          .handshake_time = HANDSHAKE};

  int port = PORT;  // 0 or less turns the gate off
  std::function<void(WebSocket&, const std::string& address)> on_open;
  std::function<void(WebSocket&, const std::string& message)> on_data;
  std::function<void(WebSocket&)> on_close;

  // True when it listens or is turned off.
  bool listen();
  int listening_port() const { return listener_ ? listener_->port() : 0; }
  // Once a server frame.
  void process();
  // Game messages, the same for every kind of link.
  void send_game(WebSocket& socket, std::string_view text) { socket.send(text); }

  // The browser's address: the proxy's "ip=" when it is one, else the TCP peer.
  static std::string client_address(const WebSocket& socket);

 private:
  std::unique_ptr<WebSocketListener> listener_;
  std::vector<std::unique_ptr<WebSocket>> pending_, open_;
  size_t turn_ = 0;
};

}  // namespace kelbrin
