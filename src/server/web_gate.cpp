// The gate for browsers.
#include "server/web_gate.h"

#include <algorithm>

#include <arpa/inet.h>

#include "core/clock.h"
#include "core/log.h"
#include "transport/address.h"

namespace kelbrin {

namespace {

// For the messages of one frame, so that a flood does not hold it up; the others wait their turn.
constexpr double DATA_SECONDS = 0.005;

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
  if (!port) return true;
  listener_ = std::make_unique<WebSocketListener>();
  const Failure failure = listener_->listen(*port);
  if (!failure) return true;
  log_error("web", "no gate for browsers: " + failure.reason());
  listener_.reset();
  return false;
}

// ── Data channels ────────────────────────────────────────────────────────────────────────────────

void WebGate::rtc_invite(WebSocket& socket) {
  const double now = clock().steady();
  std::erase_if(out_of_reach_, [now](const auto& entry) { return now - entry.second > RTC_REST; });
  if (out_of_reach_.contains(household(client_address(socket)))) return;
  if (rtc_.port() == 0) {
    if (const Failure failure = rtc_.open(rtc_port, rtc_ip))
      return log_error("web", "WebRTC: модуль не загрузился: " + failure.reason());
  }
  upgrades_[&socket].invited = now;
  socket.send(rtc_signal({{"start", true}}));
}

// Candidates of browsers need no look: their checks show where they are.
void WebGate::take_signal(WebSocket& socket, Upgrade& upgrade, const Dict& signal) {
  if (signal.view("type") != "offer") return;
  upgrade.peer = rtc_.answer(signal);
  upgrade.live = false;
  if (!upgrade.peer) return;
  socket.send(rtc_signal(upgrade.peer->description()));
  socket.send(rtc_signal(upgrade.peer->candidate()));
}

bool WebGate::take_from_channels(WebSocket& socket, Upgrade& upgrade) {
  if (!upgrade.peer) return false;
  for (const auto channel : {RtcChannel::RELIABLE, RtcChannel::FAST}) {
    std::optional<std::string> message = upgrade.peer->next(channel);
    if (!message) continue;
    if (!rtc_join(*message, upgrade.parts[int(channel)], LIMITS.inbound_bytes)) return true;
    if (*message == RTC_HELLO) {
      if (channel == RtcChannel::RELIABLE && !upgrade.live) go_live(socket, upgrade);
    } else if (upgrade.live) {
      on_data(socket, *message);
    }
    return true;
  }
  return false;
}

void WebGate::go_live(WebSocket& socket, Upgrade& upgrade) {
  upgrade.live = true;
  log_often(LogLevel::PLAIN, "web", "WebRTC: %s играет по каналам, %d мс от приглашения",
            {client_address(socket), (clock().steady() - upgrade.invited) * 1000});
  for (const auto channel : {RtcChannel::RELIABLE, RtcChannel::FAST}) {
    upgrade.peer->send(channel, RTC_HELLO);
  }
  if (on_live) on_live(socket);
}

bool WebGate::check(WebSocket& socket, Upgrade& upgrade) {
  if (upgrade.live && upgrade.peer->state() != RtcPeer::State::OPEN) {
    log_often(LogLevel::PLAIN, "web", "WebRTC оборвался — %s закрыт", {client_address(socket)});
    return false;
  }
  if (upgrade.live || clock().steady() - upgrade.invited <= RTC_WAIT) return true;
  log_often(LogLevel::PLAIN, "web", "WebRTC не поднялся за %d с — %s закрыт",
            {RTC_WAIT, client_address(socket)});
  return false;
}

// A browser that gives up leaves, too: it comes back and keeps to its WebSocket then.
void WebGate::forget_upgrade(WebSocket& socket) {
  const auto upgrade = upgrades_.find(&socket);
  if (upgrade == upgrades_.end()) return;
  if (!upgrade->second.live) out_of_reach_[household(client_address(socket))] = clock().steady();
  upgrades_.erase(upgrade);
}

void WebGate::send_game(WebSocket& socket, std::string_view text, bool fast) {
  const auto upgrade = upgrades_.find(&socket);
  if (upgrade == upgrades_.end() || !upgrade->second.live) return socket.send(text);
  rtc_split(text, fast, [&upgrade](RtcChannel channel, std::string_view bytes, bool binary) {
    upgrade->second.peer->send(channel, bytes, binary);
  });
}

size_t WebGate::unsent(const WebSocket& socket) const {
  const auto upgrade = upgrades_.find(const_cast<WebSocket*>(&socket));
  const bool live = upgrade != upgrades_.end() && upgrade->second.live;
  return live ? upgrade->second.peer->unsent() : socket.unsent();
}

// ── A frame ──────────────────────────────────────────────────────────────────────────────────────

bool WebGate::take_one(WebSocket& socket) {
  const auto upgrade = upgrades_.find(&socket);
  if (upgrade != upgrades_.end() && take_from_channels(socket, upgrade->second)) return true;
  if (socket.waiting() == 0) return false;
  const std::string message = socket.next();
  const Dict signal = rtc_parse(message);
  if (signal.empty()) {
    on_data(socket, message);
  } else if (upgrade != upgrades_.end()) {
    take_signal(socket, upgrade->second, signal);
  }
  return true;
}

void WebGate::process() {
  if (!listener_) return;
  while (auto socket = listener_->take(LIMITS)) pending_.push_back(std::move(socket));
  if (pending_.size() > MOST_PENDING)
    pending_.erase(pending_.begin(), pending_.end() - MOST_PENDING);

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

  WebSocket::poll_all(open_);
  rtc_.poll();
  // One message of each in turn, beginning behind the last one that had its turn: who sends the
  // most waits the longest.
  const double end = clock().steady() + DATA_SECONDS;
  for (size_t idle = 0; idle < open_.size() && clock().steady() < end;) {
    idle = take_one(*open_[++turn_ % open_.size()]) ? 0 : idle + 1;
  }
  for (auto& [socket, upgrade] : upgrades_) {
    if (!check(*socket, upgrade)) socket->close();
  }
  // A callback may send, and thereby close a socket that was looked at already: it goes next time.
  std::erase_if(open_, [this](const auto& socket) {
    const bool over = socket->state() == WebSocket::State::CLOSED && socket->waiting() == 0;
    if (over) {
      forget_upgrade(*socket);
      on_close(*socket);
    }
    return over;
  });
}

}  // namespace kelbrin
