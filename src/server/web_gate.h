// Browsers reach the game server here: WebSockets on the loopback address, behind a web proxy that
// ends TLS and names the browser's real address in the query. Each open socket is one client link;
// an invited one moves its game messages onto data channels and stays open beside them.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "server/socket_watch.h"
#include "server/turns.h"
#include "transport/rtc_port.h"
#include "transport/web_socket.h"

namespace kelbrin {

struct MessageWay {
  bool fast = false;    // it may be lost, and never waits
  bool secret = false;  // it holds a key
};

class WebGate {
 public:
  static constexpr int PORT = 8770;
  static constexpr double HANDSHAKE = 5;  // seconds
  static constexpr double RTC_WAIT = 15;  // for an invited browser to go live
  // Browsers give up after ten seconds; who leaves before this time may only have left the page.
  static constexpr double RTC_TRY = 9;
  // Before a household that did not go live is invited again. One without data channels leaves at
  // once, and comes back.
  static constexpr double RTC_REST = 600, RTC_SHORT_REST = 60;
  static constexpr WebSocketLimits LIMITS{.inbound_bytes = 64 << 10,
                                          .outbound_bytes = 4 << 20,
                                          .queued = 4096,
                                          .handshake_time = HANDSHAKE};

  size_t most_pending = 2048;  // shake hands at a time; the proxy does it at once
  std::optional<int> port;     // nobody comes in without it; 0 takes a free one, here and below
  int rtc_port = 0;            // the UDP port of all data channels
  std::string rtc_ip;  // this server's public IPv4 address; empty: only this machine gets through
  std::function<void(WebSocket&, const std::string& address)> on_open;
  std::function<void(WebSocket&, const std::string& message)> on_data;
  std::function<void(WebSocket&)> on_close;
  // From now on messages take the channels and may overtake those still on the WebSocket.
  std::function<void(WebSocket&)> on_live;

  // Without a port it is turned off, and all is well.
  Failure listen();
  int listening_port() const { return listener_ ? listener_->port() : 0; }
  // Takes in what has arrived, as much as there is time for; never waits.
  void process();
  // Is there more of it? Else the watch tells when something arrives.
  bool busy() const { return !turns_.empty(); }
  SocketWatch watch;
  // Sends what was said.
  void flush();
  // Asks the browser for data channels, unless UDP did not reach its household lately.
  void rtc_invite(WebSocket& socket);
  // Game messages, the same for every kind of link.
  void send_game(WebSocket& socket, std::string_view text, const MessageWay& way = {});
  size_t unsent(const WebSocket& socket) const;  // bytes

  // The browser's address: the proxy's "ip=" when it is one, else the TCP peer.
  static std::string client_address(const WebSocket& socket);

 private:
  struct Upgrade {
    double invited = 0;  // when
    std::unique_ptr<RtcPeer> peer;
    std::string parts[2];
    bool live = false;
  };
  struct Guest {
    std::unique_ptr<WebSocket> socket;
    double since;
    bool open = false;
    std::string household{};  // of an open one
    bool in_turn = false;     // a message of his waits
    bool spoken_to = false;   // since the last flush
    bool asks_for_room = false;
  };
  void send(WebSocket& socket, std::string_view text, bool secret = false);
  void accept();
  void poll(WebSocket& socket, Guest& guest);
  // After anything that has happened on his socket.
  void look_at(WebSocket& socket, Guest& guest);
  void look_after_all(double now);
  void remove_ended();
  // Each handles at most one message.
  void take_one(WebSocket& socket);
  bool take_from_channels(WebSocket& socket, Upgrade& upgrade);
  void take_signal(WebSocket& socket, Upgrade& upgrade, const View<>& signal);
  void go_live(WebSocket& socket, Upgrade& upgrade);
  // False when the link is over.
  bool check(WebSocket& socket, Upgrade& upgrade);
  void forget_upgrade(WebSocket& socket);

  RtcPort rtc_;
  std::unordered_map<WebSocket*, Upgrade> upgrades_;
  std::unordered_map<std::string, double> out_of_reach_;  // households, and until when
  std::unique_ptr<WebSocketListener> listener_;
  std::unordered_map<WebSocket*, Guest> guests_;
  std::set<std::pair<double, WebSocket*>> shaking_;  // hands, since when
  std::vector<WebSocket*> spoken_to_, ended_;
  Turns<WebSocket> turns_;
  double next_look_ = 0;
};

}  // namespace kelbrin
