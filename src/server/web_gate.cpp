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
constexpr double DATA_SECONDS = 0.005, ACCEPT_SECONDS = 0.002;
constexpr double LOOK_SECONDS = 1;       // between two looks at those who are silent
constexpr size_t MOST_SIGNAL = 8 << 10;  // bytes; browsers' offers have one or two thousand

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

Failure WebGate::listen() {
  if (!port) return {};
  listener_ = std::make_unique<WebSocketListener>();
  Failure failure = listener_->listen(*port);
  if (failure) {
    listener_.reset();
  } else {
    watch.add(listener_->number(), listener_.get());
  }
  return failure;
}

// ── Data channels ────────────────────────────────────────────────────────────────────────────────

void WebGate::rtc_invite(WebSocket& socket) {
  const double now = clock().steady();
  const auto rests = out_of_reach_.find(household(client_address(socket)));
  if (rests != out_of_reach_.end() && now < rests->second) return;
  if (rtc_.port() == 0) {
    if (const Failure failure = rtc_.open(rtc_port, rtc_ip))
      return log_error("web", "WebRTC: модуль не загрузился: " + failure.reason());
    watch.add(rtc_.number());
  }
  upgrades_[&socket].invited = now;
  send(socket, rtc_signal({{"start", true}}));
}

// Candidates of browsers need no look: their checks show where they are. One offer each, as every
// handshake keeps the server busy.
void WebGate::take_signal(WebSocket& socket, Upgrade& upgrade, const View<>& signal) {
  if (upgrade.peer || signal.view("type") != "offer") return;
  upgrade.peer = rtc_.answer(signal);
  if (!upgrade.peer) return;
  send(socket, rtc_signal(upgrade.peer->description()));
  send(socket, rtc_signal(upgrade.peer->candidate()));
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
  if (!upgrade->second.live) {
    const double now = clock().steady();
    const bool tried = now - upgrade->second.invited >= RTC_TRY;
    double& until = out_of_reach_[household(client_address(socket))];
    until = std::max(until, now + (tried ? RTC_REST : RTC_SHORT_REST));
    if (tried) {
      log_often(
          LogLevel::WARNING, "web",
          "%s has no data channels; if nobody has, UDP port %d is closed or --rtc-ip=%s wrong",
          {client_address(socket), rtc_.port(), rtc_ip});
    }
  }
  upgrades_.erase(upgrade);
}

void WebGate::send(WebSocket& socket, std::string_view text, bool secret) {
  socket.send(text, secret);
  Guest& guest = guests_.at(&socket);
  if (!std::exchange(guest.spoken_to, true)) spoken_to_.push_back(&socket);
}

void WebGate::send_game(WebSocket& socket, std::string_view text, const MessageWay& way) {
  const auto upgrade = upgrades_.find(&socket);
  if (upgrade == upgrades_.end() || !upgrade->second.live) return send(socket, text, way.secret);
  rtc_split(text, way.fast, [&upgrade](RtcChannel channel, std::string_view bytes, bool binary) {
    upgrade->second.peer->send(channel, bytes, binary);
  });
}

size_t WebGate::unsent(const WebSocket& socket) const {
  const auto upgrade = upgrades_.find(const_cast<WebSocket*>(&socket));
  const bool live = upgrade != upgrades_.end() && upgrade->second.live;
  return live ? upgrade->second.peer->unsent() : socket.unsent();
}

// ── A frame ──────────────────────────────────────────────────────────────────────────────────────

void WebGate::take_one(WebSocket& socket) {
  const auto upgrade = upgrades_.find(&socket);
  if (upgrade != upgrades_.end() && take_from_channels(socket, upgrade->second)) return;
  if (socket.waiting() == 0) return;
  const std::string message = socket.next();
  const View<> signal = message.size() <= MOST_SIGNAL ? rtc_parse(message) : Dict();
  if (signal.empty()) {
    on_data(socket, message);
  } else if (upgrade != upgrades_.end()) {
    take_signal(socket, upgrade->second, signal);
  }
}

// Only some at a time: the others wait where the system keeps them, and nobody else does.
void WebGate::accept() {
  for (const double end = clock().steady() + ACCEPT_SECONDS; clock().steady() < end;) {
    auto made = listener_->take(LIMITS);
    if (!made) return;
    WebSocket* socket = made.get();
    const double now = clock().steady();
    watch.add(socket->number(), socket);
    guests_[socket] = {std::move(made), now};
    shaking_.emplace(now, socket);
    if (shaking_.size() <= most_pending) continue;
    shaking_.begin()->second->close();
    ended_.push_back(shaking_.begin()->second);
    shaking_.erase(shaking_.begin());
  }
}

void WebGate::poll(WebSocket& socket, Guest& guest) {
  socket.poll();
  if (!guest.open && socket.state() == WebSocket::State::OPEN) {
    const std::string address = client_address(socket);
    guest.open = true;
    guest.household = household(address);
    shaking_.erase({guest.since, &socket});
    on_open(socket, address);
  }
  look_at(socket, guest);
}

void WebGate::look_at(WebSocket& socket, Guest& guest) {
  const auto upgrade = upgrades_.find(&socket);
  const bool by_channel =
      upgrade != upgrades_.end() && upgrade->second.peer && upgrade->second.peer->waiting() > 0;
  if (!guest.in_turn && (socket.waiting() > 0 || by_channel)) {
    guest.in_turn = true;
    turns_.add(guest.household, &socket);
  }
  if (socket.state() == WebSocket::State::CLOSED) {
    ended_.push_back(&socket);
  } else if (const bool full = socket.unsent() > 0; full != guest.asks_for_room) {
    watch.ask_for_room(socket.number(), &socket, guest.asks_for_room = full);
  }
}

void WebGate::process() {
  if (!listener_) return;
  for (void* who : watch.ready()) {
    if (who == listener_.get()) {
      accept();
    } else if (const auto guest = guests_.find(static_cast<WebSocket*>(who));
               guest != guests_.end()) {
      poll(*guest->first, guest->second);
    }
  }
  rtc_.poll();
  for (auto& [socket, upgrade] : upgrades_) {
    if (upgrade.peer && upgrade.peer->waiting() > 0) look_at(*socket, guests_.at(socket));
  }
  double now = clock().steady();
  for (const double end = now + DATA_SECONDS; !turns_.empty() && now < end;) {
    WebSocket* socket = turns_.take();
    if (const auto guest = guests_.find(socket); guest != guests_.end()) {
      guest->second.in_turn = false;
      take_one(*socket);
      look_at(*socket, guest->second);
    }
    const double began = std::exchange(now, clock().steady());
    turns_.spent(now - began);
  }
  if (now >= next_look_) look_after_all(now);
  remove_ended();
}

// Whoever neither finishes a greeting nor a goodbye has no events.
void WebGate::look_after_all(double now) {
  next_look_ = now + LOOK_SECONDS;
  std::erase_if(out_of_reach_, [now](const auto& entry) { return now >= entry.second; });
  for (auto& [socket, upgrade] : upgrades_) {
    if (!check(*socket, upgrade)) socket->close();
  }
  for (auto& [socket, guest] : guests_) poll(*socket, guest);
}

void WebGate::remove_ended() {
  while (!ended_.empty()) {
    WebSocket* socket = ended_.back();
    ended_.pop_back();
    const auto guest = guests_.find(socket);
    if (guest == guests_.end() || socket->state() != WebSocket::State::CLOSED ||
        guest->second.in_turn)
      continue;
    forget_upgrade(*socket);
    if (guest->second.open) on_close(*socket);
    shaking_.erase({guest->second.since, socket});
    guests_.erase(socket);
  }
}

void WebGate::flush() {
  for (WebSocket* socket : std::exchange(spoken_to_, {})) {
    const auto guest = guests_.find(socket);
    if (guest == guests_.end()) continue;
    guest->second.spoken_to = false;
    socket->flush();
    look_at(*socket, guest->second);
  }
}

}  // namespace kelbrin
