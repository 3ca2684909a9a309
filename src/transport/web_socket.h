// WebSocket connections over TCP without blocking: the client's and the server's end. "wss" adds
// TLS with the certificate checked. In browsers the page's own socket stands behind the same
// interface.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"
#include "transport/inbox.h"

namespace kelbrin {

struct WebSocketLimits {
  size_t inbound_bytes = 4 << 20;  // of one message, and of all that wait together
  size_t outbound_bytes = 4 << 20;
  size_t queued = 4096;
  double handshake_time = 5;  // seconds, also for the goodbye
};

class WebSocket {
 public:
  enum class State { CONNECTING, OPEN, CLOSED };

  // Starts connecting to "ws://host:port/path" or "wss://…"; nothing when the address makes no
  // sense.
  static std::unique_ptr<WebSocket> connect(const std::string& url, WebSocketLimits limits = {});
  // Takes over an accepted TCP connection and awaits the browser's request.
  static std::unique_ptr<WebSocket> accept(int socket, WebSocketLimits limits = {});
  ~WebSocket();

  // Moves everything on; call it once a frame.
  void poll();
  // Only sends what waits, as much as the system takes.
  void flush();
  State state() const { return state_; }
  const std::string& failure() const { return failure_; }

  // Whole text or binary messages; they stay readable after closing.
  size_t waiting() const { return inbox_.waiting(); }
  std::string next() { return inbox_.next(); }
  // Does nothing unless open. A connection whose queue is full is closed. The length of a packed
  // message tells of what it holds, so secrets go as they are.
  void send(std::string_view text, bool secret = false);
  size_t unsent() const { return output_.size() - sent_; }
  void close(uint16_t code = 1000);

  // Of the system's socket, -1 when there is none.
  int number() const;
  // Of an accepted connection: the request's path with its query, and the peer's address.
  const std::string& request_path() const { return request_path_; }
  const std::string& peer_address() const { return peer_address_; }

 private:
  class Stream;
  explicit WebSocket(WebSocketLimits limits);
  void end(std::string reason);
  void read_request();
  void read_response();
  void read_frames();
  bool read_frame();
  void take_message(std::string message) {
    if (message.size() > limits_.inbound_bytes || inbox_.waiting() >= limits_.queued ||
        inbox_.bytes() + message.size() > 2 * limits_.inbound_bytes) {
      return end("too many messages wait");
    }
    inbox_.add(std::move(message));
  }
  void write_frame(uint8_t kind, std::string_view payload);
  void write_payload(std::string_view payload);
  // As much as the system takes; false when the connection is over.
  bool write_waiting(bool more_follows = false);
  void say_goodbye(std::string_view reason);

  WebSocketLimits limits_;
  State state_ = State::CONNECTING;
  bool server_ = false;
  bool closing_ = false;  // our goodbye is sent: only the rest of the output still leaves
  bool packs_ = false;    // both ends know packed messages
  std::unique_ptr<Stream> stream_;
  std::string host_, path_, key_;  // of a client's request
  double shaking_since_;           // hands, at the beginning and at the end
  bool requested_ = false;
  std::string input_, output_;
  size_t read_ = 0;      // of the input, while its frames are read
  size_t sent_ = 0;      // of the output
  std::string message_;  // fragments collected so far
  uint8_t message_kind_ = 0;
  bool message_packed_ = false;
  Inbox inbox_;
  std::string request_path_, peer_address_, failure_;
};

// Listens on the loopback address. Port 0 takes a free one.
class WebSocketListener {
 public:
  ~WebSocketListener();
  Failure listen(int port);
  int port() const { return port_; }
  int number() const { return socket_; }
  // The next waiting connection, or nothing.
  std::unique_ptr<WebSocket> take(WebSocketLimits limits = {});

 private:
  int socket_ = -1;
  int port_ = 0;
};

}  // namespace kelbrin
