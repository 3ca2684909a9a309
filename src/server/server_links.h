// Every client of the server as a numbered link, whether it came over ENet or as a browser.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "core/allowance.h"
#include "core/failure.h"
#include "server/web_gate.h"
#include "transport/certificate.h"
#include "transport/lobby.h"

// ENet's host and peer.
struct _ENetAddress;
struct _ENetHost;
struct _ENetPeer;

namespace kelbrin {

using LinkId = int64_t;  // 0: none; never given out again

class ServerLinks {
 public:
  struct Setup {
    int port = 10567;             // 0 takes a free one, here and below
    std::optional<int> web_port;  // for browsers, who may not come without it
    int rtc_port = 0;             // of their data channels
    std::string rtc_ip;  // the public IPv4 address that browsers are told; empty: no data channels
    size_t most_clients = 1024;     // over ENet
    size_t most_browsers = 14'000;  // fewer where the system allows fewer open files
    ServerCertificate certificate;
  };

  ~ServerLinks();
  Failure listen(const Setup& setup);
  int port() const;
  int web_port() const { return gate_.listening_port(); }

  std::function<void(LinkId)> on_open;
  std::function<void(LinkId, const std::string& message)> on_message;
  std::function<void(LinkId)> on_close;
  // A browser's messages now take another way, on which they may overtake earlier ones.
  std::function<void(LinkId)> on_live;

  // Takes in what has arrived, as much as there is time for.
  void poll();
  // Is there more of it? Else one can wait until something arrives, or the time is over.
  bool busy() const { return busy_ || gate_.busy(); }
  void wait(double seconds) { gate_.watch.wait(seconds); }
  void send(LinkId link, std::string_view text, const MessageWay& way = {});
  // Sends out what waits.
  void flush();
  // Ends a link after what was sent to it has left.
  void close(LinkId link);
  // Whether it makes room for others; new links are strangers'.
  void set_standing(LinkId link, Standing standing);
  // Where it comes from: one IPv4 address, or the whole network that a household has of IPv6.
  std::string address(LinkId link) const;
  // Does it come from a game on this very machine?
  bool is_local(LinkId link) const;
  // Round trip in ms, -1 when unknown.
  double rtt(LinkId link) const;
  // Browsers measure it themselves.
  void note_rtt(LinkId link, double ms);
  // Bytes under way, about.
  size_t unsent(LinkId link) const;

 private:
  struct Link {
    _ENetPeer* peer = nullptr;
    WebSocket* web = nullptr;
    std::string address;
    double since = 0;  // of a browser's
    double told_rtt = -1;
  };
  LinkId add(Link link);
  void welcome(WebSocket& socket, const std::string& address);
  void remove(LinkId link);
  void greet(_ENetPeer* peer);
  void drop_peer(const _ENetAddress& address);

  _ENetHost* host_ = nullptr;
  WebGate gate_;
  std::unordered_map<LinkId, Link> links_;
  std::unordered_map<WebSocket*, LinkId> web_links_;
  size_t most_browsers_ = 0;
  Allowance told_full_{1, 60};  // to the owner
  Lobby lobby_;                 // of browsers; the encrypted sockets keep that of all others
  LinkId last_ = 0;
  bool busy_ = false;  // more events of ENet wait
};

}  // namespace kelbrin
