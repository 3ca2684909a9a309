// The server's end of browsers' data channels. It only answers: browsers offer, and all of them
// reach one UDP socket.
//
//   RtcPort port;
//   port.open(0);
//   auto peer = port.answer(offer);  // {type, sdp} of the browser, by way of its WebSocket
//   …send it `peer->description()` and `peer->candidate()`, then once a frame:
//   port.poll();
//   while (auto message = peer->next(RtcChannel::RELIABLE)) …
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/failure.h"
#include "core/value.h"
#include "transport/rtc_frames.h"

namespace kelbrin {

class RtcPort;

class RtcPeer {
 public:
  struct Inner;
  enum class State { CONNECTING, OPEN, CLOSED };
  ~RtcPeer();

  State state() const;
  const std::string& failure() const;
  Dict description() const;  // {type, sdp}
  Dict candidate() const;    // {mid, index, cand}

  // Messages stay readable after closing.
  std::optional<std::string> next(RtcChannel channel);
  size_t waiting() const;  // on both channels
  // Nothing unless open. A peer that does not read is closed.
  void send(RtcChannel channel, std::string_view bytes, bool binary = false);
  size_t unsent() const;  // bytes

 private:
  friend class RtcPort;
  explicit RtcPeer(std::unique_ptr<Inner> inner);
  std::unique_ptr<Inner> inner_;
};

class RtcPort {
 public:
  RtcPort();
  ~RtcPort();
  RtcPort(const RtcPort&) = delete;
  RtcPort& operator=(const RtcPort&) = delete;

  // Port 0 takes a free one. Browsers are told the public IPv4 address; without one only this very
  // machine reaches the port.
  Failure open(int port, const std::string& public_address = {});
  int port() const;
  int number() const;  // of the system's socket

  // Nothing when the description makes no sense.
  std::unique_ptr<RtcPeer> answer(const View<>& offer);
  // Once a frame; never waits.
  void poll();

  // For checks: this share of all datagrams gets lost, both ways.
  double loss = 0;

  struct Inner;

 private:
  std::unique_ptr<Inner> inner_;
};

}  // namespace kelbrin
