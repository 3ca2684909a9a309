// One link to the game server: whole messages in and out, whatever carries them. Natively ENet over
// UDP with DTLS; in browsers a WebSocket to the page's own host, and data channels once the server
// asks for them. A link is made anew for every attempt.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/build_facts.h"
#include "transport/direct_link.h"
#include "transport/inbox.h"
#include "transport/web_socket.h"

namespace kelbrin {

class NetLink {
 public:
  enum class State { CONNECTING, OPEN, CLOSED };
  using Stats = DirectLink::Stats;

  // The development certificate, below the user's folder.
  static constexpr const char* DEV_CERT = "tls/dev.crt";
  static constexpr const char* DEV_KEY = "tls/dev.key";

  // Browsers have one way only; other builds can take it, too.
  explicit NetLink(bool web = BROWSER_BUILD) : is_web_(web) {}
  // False, with `failure`, when the address cannot be used. A server without a certificate from a
  // known authority is trusted by its fingerprint.
  bool connect_to(std::string_view address, std::string_view fingerprint = {});
  // Moves the link on; call it once a frame.
  void poll();
  State state() const { return state_; }
  // Messages stay readable after the link has closed.
  size_t waiting() const { return inbox_.waiting(); }
  std::string next_message() { return inbox_.next(); }
  // Does nothing unless the link is open. Fast messages may be lost, doubled and overtaken.
  void send_text(std::string_view text, bool fast = false);
  void close();

  // Of an open ENet link.
  std::optional<Stats> link_stats() const;
  const char* transport() const;
  const std::string& failure() const { return failure_; }
  // It failed because the server's certificate is not the trusted one.
  bool untrusted() const { return untrusted_; }

  bool is_web() const { return is_web_; }
  // The address of the browsers' WebSocket, or an empty text when it would carry secrets in the
  // clear.
  static std::string web_url(std::string_view address);

 private:
  Failure poll_ways();
  bool is_direct() const { return direct_ && direct_->live(); }
  void lose(std::string reason);

  bool is_web_;
  State state_ = State::CLOSED;
  std::string failure_;
  bool untrusted_ = false;
  Inbox inbox_;
  std::unique_ptr<WebSocket> web_;
  std::unique_ptr<DirectLink> direct_;
};

}  // namespace kelbrin
