// The client's end of a link.
#include "transport/net_link.h"

#include "core/build_facts.h"
#include "core/files.h"
#include "core/log.h"
#include "transport/address.h"
#include "transport/enet_address.h"
#include "transport/enet_link.h"
#include "transport/rtc_frames.h"
#include "transport/secure_sockets.h"
#include "transport/web_socket.h"

namespace kelbrin {

// The host of one peer, and the look-up of that peer's name.
struct NetLink::EnetEnd {
  HostPort target;
  ENetHost* host = nullptr;
  ENetPeer* peer = nullptr;
  std::optional<NameLookup> lookup;

  ~EnetEnd() {
    if (host) enet_host_destroy(host);
  }
};

NetLink::NetLink() = default;
NetLink::~NetLink() = default;

bool NetLink::is_web() {
  return force_web || BROWSER_BUILD;
}

std::string NetLink::web_url(std::string_view address) {
  if (address.starts_with("wss://")) return std::string(address);
  // Session keys and passwords cross this link.
  if (address.starts_with("ws://") && is_loopback(split_address(address).host))
    return std::string(address);
  return {};
}

bool NetLink::connect_to(std::string_view address, std::string_view fingerprint) {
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
  if (!start_enet_end(address, fingerprint)) return false;
  state_ = State::CONNECTING;
  return true;
}

bool NetLink::start_enet_end(std::string_view address, std::string_view fingerprint) {
  const auto fail = [this](std::string reason) {
    lose(std::move(reason));
    return false;
  };
  const HostPort target = split_address(address);
  if (target.host.empty() || target.port <= 0) return fail("the address needs a host and a port");
  enet_ = std::make_unique<EnetEnd>();
  enet_->target = target;
  if (start_enet()) enet_->host = enet_host_create(nullptr, 1, ENET_CHANNELS, 0, 0);
  if (!enet_->host) return fail("no network socket");
  set_up_host(enet_->host);
  ServerTrust trust{TLS_NAME, {}, std::string(fingerprint)};
  if (is_loopback(target.host)) trust.authority = user_files().read(DEV_CERT).value_or("");
  if (const Failure failure = secure_client(enet_->host->socket, trust))
    return fail(failure.reason());
  enet_->lookup.emplace(target);
  return true;
}

void NetLink::poll() {
  if (state_ == State::CLOSED) return;
  web_ ? poll_web() : poll_enet();
}

void NetLink::poll_enet() {
  if (enet_->lookup) {
    if (!enet_->lookup->done()) return;
    const sockaddr_in6* found = enet_->lookup->address();
    if (!found) return lose("unknown host " + enet_->target.host);
    const ENetAddress address = hold_address(*found);
    enet_->lookup.reset();
    enet_->peer = enet_host_connect(enet_->host, &address, ENET_CHANNELS, 0);
    if (!enet_->peer) return lose("no connection can be made");
  }
  ENetEvent event;
  while (true) {
    const int result = enet_host_service(enet_->host, &event, 0);
    if (result == 0) return;
    if (result < 0) return lose(security_failure(enet_->host->socket));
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
                                          : "no encrypted answer from " + enet_->target.host);
      case ENET_EVENT_TYPE_NONE:
        return;
    }
  }
}

void NetLink::poll_web() {
  web_->poll();
  if (web_->state() == WebSocket::State::OPEN) state_ = State::OPEN;
  while (web_->waiting() > 0) {
    std::string message = web_->next();
    if (rtc_parse(message).empty()) inbox_.push_back(std::move(message));  // no data channels here
  }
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
  send_to_peer(enet_->peer, text, fast);
  enet_host_flush(enet_->host);  // every message leaves in the frame it was sent
}

void NetLink::close() {
  if (enet_ && enet_->peer) {
    enet_peer_disconnect(enet_->peer, 0);
    enet_host_flush(enet_->host);
  }
  if (web_) web_->close();
  lose({});
}

void NetLink::lose(std::string reason) {
  state_ = State::CLOSED;
  enet_.reset();
  web_.reset();
  failure_ = std::move(reason);
  if (!failure_.empty()) log_info("net", "связь оборвалась: " + failure_);
}

std::optional<NetLink::Stats> NetLink::link_stats() const {
  if (state_ != State::OPEN || !enet_) return std::nullopt;
  const ENetPeer& peer = *enet_->peer;
  return Stats{static_cast<int>(peer.roundTripTime), static_cast<int>(peer.roundTripTimeVariance),
               100.0 * peer.packetLoss / static_cast<double>(ENET_PEER_PACKET_LOSS_SCALE)};
}

}  // namespace kelbrin
