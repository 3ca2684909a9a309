// Two data channels to the game server. They are live when both ends have greeted.
#include <array>

#include "core/browser_page.h"
#include "core/clock.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "transport/direct_link.h"
#include "transport/rtc_frames.h"
#include "transport/web_socket.h"

namespace kelbrin {

const char* const DirectLink::NAME = "WebRTC";

struct DirectLink::End {
  explicit End(WebSocket& web) : web(web) {}

  int since_start() const { return static_cast<int>((clock().steady() - start) * 1000); }
  void note(int& time) const {
    if (time < 0) time = since_start();
  }
  void take_message(PageLink::Queue queue, std::string message, Inbox& inbox);

  WebSocket& web;  // carries the signals
  PageLink peer{page_open_peer()};
  double start = clock().steady();
  int answered = -1, opened = -1;  // ms since the start
  bool greeted = false, live = false;
  std::array<std::string, 2> parts;
};

DirectLink::DirectLink(std::unique_ptr<End> end) : end_(std::move(end)) {}
DirectLink::~DirectLink() = default;

Result<std::unique_ptr<DirectLink>> DirectLink::connect(std::string_view, std::string_view) {
  return Failure("browsers connect by WebSocket");
}

void DirectLink::take_signal(std::unique_ptr<DirectLink>& link, const View<>& signal,
                             WebSocket& web) {
  if (signal.has("start")) {
    link.reset(new DirectLink(std::make_unique<End>(web)));
  } else if (link) {
    if (signal.has("sdp")) link->end_->note(link->end_->answered);
    link->end_->peer.send(to_json(signal), PageLink::SIGNALS);
  }
}

Failure DirectLink::poll(Inbox& inbox) {
  constexpr double WAIT = 10;  // seconds to go live
  PageLink& peer = end_->peer;
  while (auto signal = peer.next(PageLink::SIGNALS)) {
    end_->web.send(rtc_signal(parse_json_dict(*signal).value_or(Dict())));
  }
  const int state = peer.state();
  if (state == 1 && !end_->greeted) {
    end_->greeted = true;
    end_->note(end_->opened);
    peer.send(RTC_HELLO);
  }
  for (const auto queue : {PageLink::MESSAGES, PageLink::FAST}) {
    while (auto message = peer.next(queue)) end_->take_message(queue, std::move(*message), inbox);
  }
  if (state == 2) return end_->live ? "WebRTC оборвался" : "WebRTC не запустился";
  if (end_->live || clock().steady() - end_->start <= WAIT) return {};
  return fill("WebRTC не поднялся за %d с: нет UDP-связи с сервером", {WAIT});
}

void DirectLink::End::take_message(PageLink::Queue queue, std::string message, Inbox& inbox) {
  if (!rtc_join(message, parts[queue])) return;
  if (message != RTC_HELLO) {
    inbox.add(std::move(message));
  } else if (queue == PageLink::MESSAGES && !live) {
    live = true;
    log_info("net", fill("WebRTC: игра по каналам, подключение %d мс (ответ сервера %d, канал %d)",
                         {since_start(), answered, opened}));
  }
}

// The browser checks the page's own host.
bool DirectLink::untrusted() const {
  return false;
}

bool DirectLink::live() const {
  return end_->live;
}

void DirectLink::send(std::string_view text, bool fast) {
  rtc_split(text, fast, [this](RtcChannel channel, std::string_view bytes, bool binary) {
    end_->peer.send(bytes, channel == RtcChannel::FAST ? PageLink::FAST : PageLink::MESSAGES,
                    binary);
  });
}

std::optional<DirectLink::Stats> DirectLink::stats() const {
  return std::nullopt;
}

}  // namespace kelbrin
