// The client's end of a link.
#include "transport/net_link.h"

#include "core/build_facts.h"
#include "core/files.h"
#include "core/log.h"
#include "transport/enet_link.h"
#include "transport/secure_sockets.h"

namespace kelbrin {

NetLink::~NetLink() {
  if (host_) enet_host_destroy(host_);
}

bool NetLink::is_web() {
  return force_web || BROWSER_BUILD;
}

bool NetLink::is_fast(const Dict& message) {
  const std::string_view kind = message.view("t");
  return kind == "duel_input" || kind == "duel_state";
}

std::string NetLink::web_url(std::string_view address) {
  if (address.starts_with("wss://")) return std::string(address);
  // Session keys and passwords cross this link.
  if (address.starts_with("ws://") && is_loopback(split_address(address).host))
    return std::string(address);
  return {};
}

bool NetLink::connect_to(std::string_view address) {
  if (is_web()) {
    const std::string url = web_url(address);
    web_ = url.empty() ? nullptr : WebSocket::connect(url);
    if (!web_) {
      lose("not a secure WebSocket address");
      return false;
    }
    state_ = State::CONNECTING;
    return true;
  }
  target_ = split_address(address);
  if (target_.host.empty() || target_.port <= 0) {
    lose("the address needs a host and a port");
    return false;
  }
  if (!start_enet_host()) return false;
  lookup_.emplace(target_);
  state_ = State::CONNECTING;
  return true;
}

bool NetLink::start_enet_host() {
  if (start_enet()) host_ = enet_host_create(nullptr, 1, ENET_CHANNELS, 0, 0);
  if (!host_) {
    lose("no network socket");
    return false;
  }
  set_up_host(host_);
  ServerTrust trust{TLS_NAME, {}};
  if (is_loopback(target_.host)) trust.authority = user_files().read(DEV_CERT).value_or("");
  if (const std::string reason = secure_client(host_->socket, trust); !reason.empty()) {
    lose(reason);
    return false;
  }
  return true;
}

void NetLink::poll() {
  if (state_ == State::CLOSED) return;
  web_ ? poll_web() : poll_enet();
}

void NetLink::poll_enet() {
  if (lookup_) {
    if (!lookup_->done()) return;
    const sockaddr_in6* found = lookup_->address();
    if (!found) return lose("unknown host " + target_.host);
    const ENetAddress address = hold_address(*found);
    lookup_.reset();
    peer_ = enet_host_connect(host_, &address, ENET_CHANNELS, 0);
    if (!peer_) return lose("no connection can be made");
  }
  ENetEvent event;
  while (host_) {
    const int result = enet_host_service(host_, &event, 0);
    if (result == 0) return;
    if (result < 0) return lose(security_failure(host_->socket));
    switch (event.type) {
      case ENET_EVENT_TYPE_CONNECT:
        set_peer_timeouts(event.peer);
        state_ = State::OPEN;
        break;
      case ENET_EVENT_TYPE_RECEIVE:
        inbox_.emplace_back(reinterpret_cast<char*>(event.packet->data), event.packet->dataLength);
        enet_packet_destroy(event.packet);
        break;
      case ENET_EVENT_TYPE_DISCONNECT:
        return lose(state_ == State::OPEN ? "the server is gone"
                                          : "no encrypted answer from " + target_.host);
      case ENET_EVENT_TYPE_NONE:
        return;
    }
  }
}

void NetLink::poll_web() {
  web_->poll();
  if (web_->state() == WebSocket::State::OPEN) state_ = State::OPEN;
  while (web_->waiting() > 0) inbox_.push_back(web_->next());
  if (web_->state() == WebSocket::State::CLOSED) lose("WebSocket закрыт: " + web_->failure());
}

std::string NetLink::next_message() {
  if (inbox_.empty()) return {};
  std::string message = std::move(inbox_.front());
  inbox_.pop_front();
  return message;
}

void NetLink::send_text(std::string_view text, bool fast) {
  if (state_ != State::OPEN) return;
  if (web_) {
    web_->send(text);
    web_->poll();
    return;
  }
  send_to_peer(peer_, text, fast);
  enet_host_flush(host_);  // every message leaves in the frame it was sent
}

void NetLink::close() {
  if (host_ && peer_ && state_ != State::CLOSED) {
    enet_peer_disconnect(peer_, 0);
    enet_host_flush(host_);
  }
  if (web_) web_->close();
  lose({});
}

void NetLink::lose(std::string reason) {
  state_ = State::CLOSED;
  if (host_) enet_host_destroy(host_);
  host_ = nullptr;
  peer_ = nullptr;
  lookup_.reset();
  web_.reset();
  failure_ = std::move(reason);
  if (!failure_.empty()) log_info("net", "связь оборвалась: " + failure_);
}

std::optional<NetLink::Stats> NetLink::link_stats() const {
  if (state_ != State::OPEN || !peer_) return std::nullopt;
  return Stats{static_cast<int>(peer_->roundTripTime),
               static_cast<int>(peer_->roundTripTimeVariance),
               100.0 * peer_->packetLoss / static_cast<double>(ENET_PEER_PACKET_LOSS_SCALE)};
}

}  // namespace kelbrin
