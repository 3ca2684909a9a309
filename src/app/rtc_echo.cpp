// links: transport
// Holds data channels with browsers and sends every message back on its channel. SIGUSR1 breaks
// their link, or mends it.
#include <csignal>
#include <ctime>
#include <memory>
#include <vector>

#include "core/command_line.h"
#include "core/format.h"
#include "core/log.h"
#include "core/text.h"
#include "transport/rtc_port.h"
#include "transport/web_socket.h"

using namespace kelbrin;

namespace {
volatile std::sig_atomic_t stopped = 0, broken = 0;

constexpr KnownSwitch SWITCHES[] = {
    {"port", "--port=8771        of the WebSocket over which channels are set up"},
    {"loss", "--loss=0.05        share of the datagrams that get lost"},
    {"address", "--address=PUBLIC   at which browsers reach the channels"},
};
}  // namespace

int main(int count, char** words) {
  const CommandLine line(count, words);
  if (const auto code = answer_help(line, SWITCHES)) return *code;
  WebSocketListener listener;
  RtcPort port;
  const double loss = read_real(line.value("loss"), 0);
  for (const Failure& failure : {listener.listen(int(read_whole(line.value("port"), 8771))),
                                 port.open(0, line.value("address"))}) {
    if (!failure) continue;
    log_error("rtc", failure.reason());
    return 1;
  }
  log_info("rtc", fill("ready on %d, channels on %d", {listener.port(), port.port()}));

  struct Link {
    std::unique_ptr<WebSocket> web;
    std::unique_ptr<RtcPeer> peer;
    std::string parts[2];
    bool invited = false;
  };
  std::vector<std::unique_ptr<Link>> links;
  for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { stopped = 1; });
  std::signal(SIGUSR1, [](int) { broken = !broken; });
  while (!stopped) {
    port.loss = broken ? 1 : loss;
    while (auto web = listener.take()) {
      links.push_back(std::make_unique<Link>());
      links.back()->web = std::move(web);
    }
    port.poll();
    std::erase_if(links, [&port](const auto& link) {
      WebSocket& web = *link->web;
      web.poll();
      if (web.state() == WebSocket::State::OPEN && !link->invited) {
        link->invited = true;
        Dict start;
        start.set("start", true);
        web.send(rtc_signal(start));
      }
      while (web.waiting() > 0) {
        const View<> signal = rtc_parse(web.next());
        if (!signal.has("sdp")) continue;  // the browser's candidates show by themselves
        link->peer = port.answer(signal);
        if (!link->peer) continue;
        web.send(rtc_signal(link->peer->description()));
        web.send(rtc_signal(link->peer->candidate()));
      }
      if (link->peer) {
        for (const auto channel : {RtcChannel::RELIABLE, RtcChannel::FAST}) {
          while (auto message = link->peer->next(channel)) {
            if (!rtc_join(*message, link->parts[int(channel)])) continue;
            rtc_split(*message, channel == RtcChannel::FAST,
                      [&link](RtcChannel to, std::string_view bytes, bool binary) {
                        link->peer->send(to, bytes, binary);
                      });
          }
        }
        if (link->peer->state() == RtcPeer::State::CLOSED) {
          log_info("rtc", "over: " + link->peer->failure());
          web.close();
        }
      }
      return web.state() == WebSocket::State::CLOSED;
    });
    const timespec pause{0, 1'000'000};
    nanosleep(&pause, nullptr);
  }
}
