// The gate for browsers.
#include "server/web_gate.h"

#include <algorithm>

#include <arpa/inet.h>

#include "core/clock.h"
#include "core/log.h"

namespace kelbrin {

namespace {

// For the messages of one frame, so that a flood does not hold it up; the others wait their turn.
constexpr double DATA_SECONDS = 0.02;

std::string decoded(std::string_view text) {
  std::string out;
  const auto digit = [](char c) {
    return c >= '0' && c <= '9'   ? c - '0'
           : c >= 'a' && c <= 'f' ? c - 'a' + 10
           : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                  : -1;
  };
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '%' && i + 2 < text.size() && digit(text[i + 1]) >= 0 &&
        digit(text[i + 2]) >= 0) {
      out += static_cast<char>(digit(text[i + 1]) * 16 + digit(text[i + 2]));
      i += 2;
    } else {
      out += text[i];
    }
  }
  return out;
}

bool is_address(const std::string& text) {
  unsigned char bytes[16];
  return inet_pton(AF_INET, text.c_str(), bytes) == 1 ||
         inet_pton(AF_INET6, text.c_str(), bytes) == 1;
}

}  // namespace

std::string WebGate::client_address(const WebSocket& socket) {
  const std::string& path = socket.request_path();
  size_t at = path.find('?');
  while (at != std::string::npos) {
    const std::string_view rest = std::string_view(path).substr(at + 1);
    if (rest.starts_with("ip=")) {
      const std::string value = decoded(rest.substr(3, rest.find('&') - 3)).substr(0, 64);
      if (is_address(value)) return value;
      break;
    }
    at = path.find('&', at + 1);
  }
  return socket.peer_address();
}

bool WebGate::listen() {
  if (port <= 0) return true;
  listener_ = std::make_unique<WebSocketListener>();
  const Failure failure = listener_->listen(port);
  if (!failure) return true;
  log_error("web", "no gate for browsers: " + failure.reason());
  listener_.reset();
  return false;
}

void WebGate::process() {
  if (!listener_) return;
  while (auto socket = listener_->take(LIMITS)) pending_.push_back(std::move(socket));

  // A callback may send or close, but sockets are only taken out here.
  std::vector<WebSocket*> opened;
  for (auto& socket : pending_) {
    socket->poll();
    if (socket->state() != WebSocket::State::OPEN) continue;
    opened.push_back(socket.get());
    open_.push_back(std::move(socket));
  }
  std::erase_if(pending_, [](const auto& socket) {
    return !socket || socket->state() == WebSocket::State::CLOSED;
  });
  for (WebSocket* socket : opened) on_open(*socket, client_address(*socket));

  for (const auto& socket : open_) socket->poll();
  // One message of each in turn, beginning behind the last one that had its turn: who sends the
  // most waits the longest.
  const double end = clock().steady() + DATA_SECONDS;
  for (size_t idle = 0; idle < open_.size() && clock().steady() < end;) {
    WebSocket& socket = *open_[++turn_ % open_.size()];
    const bool waits = socket.waiting() > 0;
    if (waits) on_data(socket, socket.next());
    idle = waits ? 0 : idle + 1;
  }
  // A callback may send, and thereby close a socket that was looked at already: it goes next time.
  std::erase_if(open_, [this](const auto& socket) {
    const bool over = socket->state() == WebSocket::State::CLOSED && socket->waiting() == 0;
    if (over) on_close(*socket);
    return over;
  });
}

}  // namespace kelbrin
