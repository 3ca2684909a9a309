// Links of the server.
#include "server/server_links.h"

#include <algorithm>
#include <span>

#include <sys/resource.h>

#include "core/clock.h"
#include "core/log.h"
#include "transport/address.h"
#include "transport/enet_link.h"
#include "transport/ip_socket.h"
#include "transport/secure_sockets.h"

namespace kelbrin {

namespace {
// No player's message comes near the first; states, which travel the other way, do.
constexpr size_t MOST_BYTES_IN = 64 << 10, MOST_BYTES_OUT = 4 << 20;
// ENet cuts messages into pieces of about a kilobyte; more than these wait only for a peer that
// asks faster than it reads.
constexpr size_t MOST_PIECES_OUT = 8192;
// For the events of one frame, so that a flood does not hold it up.
constexpr double EVENT_SECONDS = 0.005;
// Each browser is an open file; some are needed for other things.
constexpr rlim_t OPEN_FILES = 16384, OTHER_FILES = 64;
constexpr size_t MOST_STRANGERS = 1024;  // among browsers

LinkId id_of(const ENetPeer* peer) {
  return static_cast<LinkId>(reinterpret_cast<intptr_t>(peer->data));
}
}  // namespace

ServerLinks::~ServerLinks() {
  if (!host_) return;
  for (size_t i = 0; i < host_->peerCount; ++i) enet_peer_disconnect_now(&host_->peers[i], 0);
  enet_host_destroy(host_);
}

Failure ServerLinks::listen(const Setup& setup) {
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  files.rlim_cur = std::max(files.rlim_cur, std::min(files.rlim_max, OPEN_FILES));
  setrlimit(RLIMIT_NOFILE, &files);
  const size_t places = files.rlim_cur - std::min(files.rlim_cur, OTHER_FILES);
  gate_.most_pending = std::min(gate_.most_pending, places / 4);
  most_browsers_ = std::clamp<size_t>(places - gate_.most_pending, 1, setup.most_browsers);
  if (!start_enet()) return "the network library cannot be used";
  const ENetAddress any{ENET_HOST_ANY, static_cast<enet_uint16>(setup.port)};
  host_ = enet_host_create(&any, setup.most_clients, ENET_CHANNELS, 0, 0);
  if (!host_) return port_failure(setup.port).reason() + "; choose another with --port=";
  set_up_host(host_);
  host_->maximumPacketSize = MOST_BYTES_IN;
  host_->maximumWaitingData = 4 * MOST_BYTES_IN;
  host_->duplicatePeers = 1;  // of one session
  if (Failure failure = secure_server(host_->socket, setup.certificate, host_->peerCount))
    return failure;
  gate_.watch.add(host_->socket);

  gate_.port = setup.web_port;
  gate_.rtc_port = setup.rtc_port;
  gate_.rtc_ip = setup.rtc_ip;
  gate_.on_open = [this](WebSocket& socket, const std::string& address) {
    welcome(socket, household(address));
  };
  gate_.on_live = [this](WebSocket& socket) {
    if (const auto link = web_links_.find(&socket); link != web_links_.end()) on_live(link->second);
  };
  gate_.on_data = [this](WebSocket& socket, const std::string& message) {
    if (const auto link = web_links_.find(&socket); link != web_links_.end())
      on_message(link->second, message);
  };
  gate_.on_close = [this](WebSocket& socket) {
    if (const auto link = web_links_.find(&socket); link != web_links_.end()) remove(link->second);
  };
  const Failure failure = gate_.listen();
  return failure ? failure.reason() + "; choose another with --ws-port=" : Failure();
}

int ServerLinks::port() const {
  return host_ ? host_->address.port : 0;
}

LinkId ServerLinks::add(Link link) {
  links_.emplace(++last_, link);
  return last_;
}

void ServerLinks::remove(LinkId id) {
  const auto place = links_.find(id);
  if (place == links_.end()) return;
  // Whoever does not hang up is in nobody's way.
  set_standing(id, Standing::STRANGER);
  lobby_.remove(id);
  if (place->second.peer) place->second.peer->data = nullptr;
  if (place->second.web) web_links_.erase(place->second.web);
  links_.erase(place);
  on_close(id);
}

void ServerLinks::welcome(WebSocket& socket, const std::string& address) {
  const double now = clock().steady();
  for (;;) {
    const bool full = web_links_.size() >= most_browsers_ || lobby_.size() >= MOST_STRANGERS;
    const auto [room, goes] = lobby_.ask(address, now, full);
    if (room != Lobby::Room::FREE) {
      if (told_full_.take("")) {
        std::unordered_map<std::string, size_t> players;
        for (const auto& [other, link] : web_links_) ++players[links_.at(link).address];
        tell_full(most_browsers_, players);
      }
      return socket.close();
    }
    if (goes == 0) break;
    close(goes);
  }
  const LinkId link = add({nullptr, &socket, address, now});
  web_links_[&socket] = link;
  set_standing(link, Standing::STRANGER);
  on_open(link);
  if (!gate_.rtc_ip.empty()) gate_.rtc_invite(socket);
}

void ServerLinks::greet(ENetPeer* peer) {
  const LinkId link = add({peer, nullptr, session_household(host_->socket, peer->address)});
  peer->data = reinterpret_cast<void*>(static_cast<intptr_t>(link));
  on_open(link);
}

// Whose session has ended: ENet would keep him for some more seconds, and nobody could have his
// place.
void ServerLinks::drop_peer(const ENetAddress& address) {
  for (ENetPeer& peer : std::span(host_->peers, host_->peerCount)) {
    if (peer.state == ENET_PEER_STATE_DISCONNECTED || peer.address.host != address.host ||
        peer.address.port != address.port)
      continue;
    const LinkId link = id_of(&peer);
    enet_peer_reset(&peer);
    if (link) remove(link);
  }
}

void ServerLinks::poll() {
  ENetEvent event;
  busy_ = false;
  const double end = clock().steady() + EVENT_SECONDS;
  while (enet_host_service(host_, &event, 0) > 0) {
    switch (event.type) {
      case ENET_EVENT_TYPE_CONNECT:
        set_peer_timeouts(event.peer);
        greet(event.peer);
        break;
      case ENET_EVENT_TYPE_RECEIVE: {
        const std::string message(reinterpret_cast<char*>(event.packet->data),
                                  event.packet->dataLength);
        enet_packet_destroy(event.packet);
        if (const LinkId link = id_of(event.peer)) on_message(link, message);
        break;
      }
      case ENET_EVENT_TYPE_DISCONNECT:
        if (const LinkId link = id_of(event.peer)) remove(link);
        break;
      case ENET_EVENT_TYPE_NONE:
        break;
    }
    busy_ = clock().steady() > end;
    if (!busy_) continue;
    // ENet hands out one message of each peer in turn, if the datagrams of all have come in.
    enet_host_service(host_, nullptr, 0);
    break;
  }
  for (const ENetAddress& address : ended_sessions(host_->socket)) drop_peer(address);
  gate_.process();
}

void ServerLinks::send(LinkId id, std::string_view text, const MessageWay& way) {
  const auto place = links_.find(id);
  if (place == links_.end()) return;
  if (ENetPeer* peer = place->second.peer) {
    if (enet_list_size(&peer->outgoingCommands) > MOST_PIECES_OUT) {
      log_often(LogLevel::WARNING, "server", "link %d does not read and is dropped", {id});
      return enet_peer_disconnect(peer, 0);  // its end is heard like any other
    }
    // ENet has one limit for both ways.
    host_->maximumPacketSize = MOST_BYTES_OUT;
    send_to_peer(peer, text, way.fast);
    host_->maximumPacketSize = MOST_BYTES_IN;
  } else {
    gate_.send_game(*place->second.web, text, way);
  }
}

void ServerLinks::flush() {
  enet_host_flush(host_);
  gate_.flush();
}

void ServerLinks::close(LinkId id) {
  const auto place = links_.find(id);
  if (place == links_.end()) return;
  const Link link = place->second;
  remove(id);
  if (link.peer) enet_peer_disconnect_later(link.peer, 0);
  if (link.web) link.web->close();
}

void ServerLinks::set_standing(LinkId id, Standing standing) {
  const auto place = links_.find(id);
  if (place == links_.end()) return;
  const Link& link = place->second;
  if (link.peer) kelbrin::set_standing(host_->socket, link.peer->address, standing);
  if (link.web) lobby_.set(id, link.since, link.address, standing);
}

std::string ServerLinks::address(LinkId id) const {
  const auto place = links_.find(id);
  return place == links_.end() ? std::string() : place->second.address;
}

// A browser's address is only the word of the proxy before it.
bool ServerLinks::is_local(LinkId id) const {
  const auto place = links_.find(id);
  return place != links_.end() && place->second.peer && is_loopback(place->second.address);
}

size_t ServerLinks::unsent(LinkId id) const {
  const auto place = links_.find(id);
  if (place == links_.end()) return 0;
  ENetPeer* peer = place->second.peer;
  if (!peer) return gate_.unsent(*place->second.web);
  return peer->mtu *
         (enet_list_size(&peer->outgoingCommands) + enet_list_size(&peer->sentReliableCommands));
}

double ServerLinks::rtt(LinkId id) const {
  const auto place = links_.find(id);
  if (place == links_.end()) return -1;
  return place->second.peer ? place->second.peer->roundTripTime : place->second.told_rtt;
}

void ServerLinks::note_rtt(LinkId id, double ms) {
  if (const auto place = links_.find(id); place != links_.end()) place->second.told_rtt = ms;
}

}  // namespace kelbrin
