// ENet over UDP with DTLS: the client's end.
#include "transport/direct_link.h"

#include "core/build_facts.h"
#include "core/files.h"
#include "transport/address.h"
#include "transport/enet_address.h"
#include "transport/enet_link.h"
#include "transport/net_link.h"
#include "transport/secure_sockets.h"

namespace kelbrin {

const char* const DirectLink::NAME = "ENet";

// The host of one peer, and the look-up of that peer's name.
struct DirectLink::End {
  HostPort target;
  ENetHost* host = nullptr;
  ENetPeer* peer = nullptr;
  std::optional<NameLookup> lookup;
  bool live = false;

  ~End() {
    if (peer) {
      enet_peer_disconnect(peer, 0);
      enet_host_flush(host);
    }
    if (host) enet_host_destroy(host);
  }
};

DirectLink::DirectLink(std::unique_ptr<End> end) : end_(std::move(end)) {}
DirectLink::~DirectLink() = default;

Result<std::unique_ptr<DirectLink>> DirectLink::connect(std::string_view address,
                                                        std::string_view fingerprint) {
  const HostPort target = split_address(address);
  if (target.host.empty() || target.port <= 0)
    return Failure("the address needs a host and a port");
  auto end = std::make_unique<End>();
  end->target = target;
  if (start_enet()) end->host = enet_host_create(nullptr, 1, ENET_CHANNELS, 0, 0);
  if (!end->host) return Failure("no network socket");
  set_up_host(end->host);
  ServerTrust trust{TLS_NAME, {}, std::string(fingerprint)};
  if (is_loopback(target.host)) trust.authority = user_files().read(NetLink::DEV_CERT).value_or("");
  if (const Failure failure = secure_client(end->host->socket, trust)) return failure;
  end->lookup.emplace(target);
  return std::unique_ptr<DirectLink>(new DirectLink(std::move(end)));
}

// Natively there are no data channels.
void DirectLink::take_signal(std::unique_ptr<DirectLink>&, const View<>&, WebSocket&) {}

Failure DirectLink::poll(Inbox& inbox) {
  if (end_->lookup) {
    if (!end_->lookup->done()) return {};
    const sockaddr_in6* found = end_->lookup->address();
    if (!found) return "unknown host " + end_->target.host;
    const ENetAddress address = hold_address(*found);
    end_->lookup.reset();
    end_->peer = enet_host_connect(end_->host, &address, ENET_CHANNELS, 0);
    if (!end_->peer) return "no connection can be made";
  }
  ENetEvent event;
  while (true) {
    const int result = enet_host_service(end_->host, &event, 0);
    if (result == 0) return {};
    if (result < 0) return security_failure(end_->host->socket);
    switch (event.type) {
      case ENET_EVENT_TYPE_CONNECT:
        set_peer_timeouts(event.peer);
        end_->live = true;
        break;
      case ENET_EVENT_TYPE_RECEIVE:
        inbox.add({reinterpret_cast<char*>(event.packet->data), event.packet->dataLength});
        enet_packet_destroy(event.packet);
        break;
      case ENET_EVENT_TYPE_DISCONNECT:
        return end_->live ? "the server is gone" : "no encrypted answer from " + end_->target.host;
      case ENET_EVENT_TYPE_NONE:
        return {};
    }
  }
}

bool DirectLink::untrusted() const {
  return certificate_refused(end_->host->socket);
}

bool DirectLink::live() const {
  return end_->live;
}

void DirectLink::send(std::string_view text, bool fast) {
  send_to_peer(end_->peer, text, fast);
  enet_host_flush(end_->host);  // every message leaves in the frame it was sent
}

std::optional<DirectLink::Stats> DirectLink::stats() const {
  if (!end_->live) return std::nullopt;
  const ENetPeer& peer = *end_->peer;
  return Stats{static_cast<int>(peer.roundTripTime), static_cast<int>(peer.roundTripTimeVariance),
               100.0 * peer.packetLoss / static_cast<double>(ENET_PEER_PACKET_LOSS_SCALE)};
}

}  // namespace kelbrin
