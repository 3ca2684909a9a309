// One link to the game server: whole messages in and out, whatever carries them. Natively ENet over
// UDP with DTLS; in browsers a WebSocket to the page's own host. A link is made anew for every
// attempt.
#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace kelbrin {

class WebSocket;

class NetLink {
 public:
  enum class State { CONNECTING, OPEN, CLOSED };
  struct Stats {
    int rtt = 0, jitter = 0;  // ms
    double loss = 0;          // percent
  };

  // The development certificate, below the user's folder.
  static constexpr const char* DEV_CERT = "tls/dev.crt";
  static constexpr const char* DEV_KEY = "tls/dev.key";
  // When set, this build takes the browsers' way.
  static inline bool force_web = false;

  NetLink();
  NetLink(const NetLink&) = delete;
  NetLink& operator=(const NetLink&) = delete;
  ~NetLink();

  // False, with `failure`, when the address cannot be used. A server without a certificate from a
  // known authority is trusted by its fingerprint.
  bool connect_to(std::string_view address, std::string_view fingerprint = {});
  // Moves the link on; call it once a frame.
  void poll();
  State state() const { return state_; }
  // Messages stay readable after the link has closed.
  size_t waiting() const { return inbox_.size(); }
  std::string next_message();
  // Does nothing unless the link is open. Fast messages may be lost, doubled and overtaken.
  void send_text(std::string_view text, bool fast = false);
  void close();

  // Of an open ENet link.
  std::optional<Stats> link_stats() const;
  const char* transport() const { return web_ || is_web() ? "WebSocket" : "ENet"; }
  const std::string& failure() const { return failure_; }

  static bool is_web();
  // The address of the browsers' WebSocket, or an empty text when it would carry secrets in the
  // clear.
  static std::string web_url(std::string_view address);

 private:
  struct EnetEnd;
  bool start_enet_end(std::string_view address, std::string_view fingerprint);
  void poll_enet();
  void poll_web();
  void lose(std::string reason);

  State state_ = State::CLOSED;
  std::string failure_;
  std::deque<std::string> inbox_;
  std::unique_ptr<EnetEnd> enet_;
  std::unique_ptr<WebSocket> web_;
};

}  // namespace kelbrin
