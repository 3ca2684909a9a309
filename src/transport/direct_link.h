// The straight way to the game server, over UDP: ENet with DTLS natively; in browsers data
// channels, which the server asks for on the WebSocket.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/failure.h"
#include "core/value.h"
#include "transport/inbox.h"

namespace kelbrin {

class WebSocket;

class DirectLink {
 public:
  struct Stats {
    int rtt = 0, jitter = 0;  // ms
    double loss = 0;          // percent
  };
  static const char* const NAME;

  // Natively. Fails when the address cannot be used.
  static Result<std::unique_ptr<DirectLink>> connect(std::string_view address,
                                                     std::string_view fingerprint);
  // In browsers: what the server says on the WebSocket about its channels. Its first word makes the
  // link, or makes it anew.
  static void take_signal(std::unique_ptr<DirectLink>& link, const View<>& signal, WebSocket& web);
  // Says goodbye.
  ~DirectLink();

  // Moves it on; fails when the link is lost.
  Failure poll(Inbox& inbox);
  // Was it lost because the server's certificate is not the trusted one?
  bool untrusted() const;
  // From then on messages can go this way.
  bool live() const;
  // Fast messages may be lost, doubled and overtaken.
  void send(std::string_view text, bool fast);
  // Of a live ENet link.
  std::optional<Stats> stats() const;

 private:
  struct End;
  explicit DirectLink(std::unique_ptr<End> end);
  std::unique_ptr<End> end_;
};

}  // namespace kelbrin
