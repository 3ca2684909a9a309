// The browser's end of a link: a WebSocket to the page's own host and, once the server asks for it,
// data channels beside it.
#include <array>

#include "core/clock.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "core/page.h"
#include "transport/address.h"
#include "transport/net_link.h"
#include "transport/rtc_frames.h"
#include "transport/web_socket.h"

namespace kelbrin {

// In the place of ENet: data channels, from the server's invitation on. They are live when both
// ends have greeted.
struct NetLink::EnetEnd {
 public:
  static constexpr double WAIT = 10;  // seconds to go live

  EnetEnd() : peer_(page_open_peer()), start_(clock().steady()) {}

  bool live() const { return live_; }

  void take_signal(const Dict& signal) {
    if (signal.has("sdp")) note(answered_);
    peer_.send(to_json(signal), PageLink::SIGNALS);
  }

  // Empty, or why the link is lost.
  std::string poll(WebSocket& web, std::deque<std::string>& inbox) {
    while (auto signal = peer_.next(PageLink::SIGNALS)) {
      web.send(rtc_signal(parse_json_dict(*signal).value_or(Dict())));
    }
    const int state = peer_.state();
    if (state == 1 && !greeted_) {
      greeted_ = true;
      note(opened_);
      peer_.send(RTC_HELLO);
    }
    for (const auto queue : {PageLink::MESSAGES, PageLink::FAST}) {
      while (auto message = peer_.next(queue)) take_message(queue, std::move(*message), inbox);
    }
    if (state == 2) return live_ ? "WebRTC оборвался" : "WebRTC не запустился";
    if (live_ || clock().steady() - start_ <= WAIT) return {};
    return fill("WebRTC не поднялся за %d с: нет UDP-связи с сервером", {WAIT});
  }

  void send(std::string_view text, bool fast) {
    rtc_split(text, fast, [this](RtcChannel channel, std::string_view bytes, bool binary) {
      peer_.send(bytes, channel == RtcChannel::FAST ? PageLink::FAST : PageLink::MESSAGES, binary);
    });
  }

 private:
  void take_message(PageLink::Queue queue, std::string message, std::deque<std::string>& inbox) {
    if (!rtc_join(message, parts_[queue])) return;
    if (message != RTC_HELLO) {
      inbox.push_back(std::move(message));
    } else if (queue == PageLink::MESSAGES && !live_) {
      live_ = true;
      log_info("net",
               fill("WebRTC: игра по каналам, подключение %d мс (ответ сервера %d, канал %d)",
                    {since_start(), answered_, opened_}));
    }
  }
  int since_start() const { return static_cast<int>((clock().steady() - start_) * 1000); }
  void note(int& time) const {
    if (time < 0) time = since_start();
  }

  PageLink peer_;
  double start_;
  int answered_ = -1, opened_ = -1;  // ms since the start
  bool greeted_ = false, live_ = false;
  std::array<std::string, 2> parts_;
};

NetLink::NetLink() = default;
NetLink::~NetLink() = default;

bool NetLink::is_web() {
  return true;
}

// Session keys and passwords cross this link: only the very machine that serves the page may do
// without encryption.
std::string NetLink::web_url(std::string_view address) {
  if (address.starts_with("wss://")) return std::string(address);
  if (address.starts_with("ws://"))
    return is_loopback(split_address(address).host) ? std::string(address) : std::string();
  char origin[256];
  const std::string page(origin, static_cast<size_t>(page_origin(origin, sizeof(origin))));
  const bool plain = page.starts_with("http://") && is_loopback(split_address(page).host);
  return (plain ? "ws://" : "wss://") + page.substr(page.find("//") + 2) + "/ws";
}

bool NetLink::connect_to(std::string_view address, std::string_view) {
  const std::string url = web_url(address);
  web_ = url.empty() ? nullptr : WebSocket::connect(url);
  if (!web_) {
    lose("not a secure WebSocket address");
    return false;
  }
  state_ = State::CONNECTING;
  return true;
}

void NetLink::poll() {
  if (state_ == State::CLOSED) return;
  web_->poll();
  if (web_->state() == WebSocket::State::OPEN) state_ = State::OPEN;
  while (web_->waiting() > 0) {
    std::string message = web_->next();
    const Dict signal = rtc_parse(message);
    if (signal.empty()) {
      inbox_.push_back(std::move(message));
    } else if (signal.has("start")) {
      enet_ = std::make_unique<EnetEnd>();
    } else if (enet_) {
      enet_->take_signal(signal);
    }
  }
  if (web_->state() == WebSocket::State::CLOSED)
    return lose("WebSocket закрыт: " + web_->failure());
  if (!enet_) return;
  if (std::string reason = enet_->poll(*web_, inbox_); !reason.empty()) lose(std::move(reason));
}

std::string NetLink::next_message() {
  if (inbox_.empty()) return {};
  std::string message = std::move(inbox_.front());
  inbox_.pop_front();
  return message;
}

void NetLink::send_text(std::string_view text, bool fast) {
  if (state_ != State::OPEN) return;
  if (enet_ && enet_->live()) {
    enet_->send(text, fast);
  } else {
    web_->send(text);
  }
}

void NetLink::close() {
  lose({});
}

void NetLink::lose(std::string reason) {
  state_ = State::CLOSED;
  enet_.reset();
  web_.reset();
  failure_ = std::move(reason);
  if (!failure_.empty()) log_info("net", "связь оборвалась: " + failure_);
}

std::optional<NetLink::Stats> NetLink::link_stats() const {
  return std::nullopt;
}

}  // namespace kelbrin
