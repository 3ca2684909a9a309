// Both ways of a link, and which one messages take.
#include "transport/net_link.h"

#include "core/log.h"
#include "core/page.h"
#include "transport/address.h"
#include "transport/rtc_frames.h"

namespace kelbrin {

// Session keys and passwords cross this link: only this very machine may do without encryption.
std::string NetLink::web_url(std::string_view address) {
  if (address.starts_with("wss://")) return std::string(address);
  if (address.starts_with("ws://"))
    return is_loopback(split_address(address).host) ? std::string(address) : std::string();
  const std::string page = page_host();
  if (page.empty()) return {};
  const bool plain = page.starts_with("http://") && is_loopback(split_address(page).host);
  return (plain ? "ws://" : "wss://") + page.substr(page.find("//") + 2) + "/ws";
}

bool NetLink::connect_to(std::string_view address, std::string_view fingerprint) {
  if (is_web_) {
    const std::string url = web_url(address);
    web_ = url.empty() ? nullptr : WebSocket::connect(url);
    if (!web_) lose("not a secure WebSocket address");
  } else {
    auto direct = DirectLink::connect(address, fingerprint);
    if (!direct) lose(direct.failure().reason());
    if (direct) direct_ = std::move(*direct);
  }
  if (!web_ && !direct_) return false;
  state_ = State::CONNECTING;
  return true;
}

void NetLink::poll() {
  if (state_ == State::CLOSED) return;
  if (const Failure failure = poll_ways()) return lose(failure.reason());
  if (is_direct() || (web_ && web_->state() == WebSocket::State::OPEN)) state_ = State::OPEN;
}

Failure NetLink::poll_ways() {
  if (web_) {
    web_->poll();
    while (web_->waiting() > 0) {
      std::string message = web_->next();
      const View<> signal = rtc_parse(message);
      signal.empty() ? inbox_.add(std::move(message))
                     : DirectLink::take_signal(direct_, signal, *web_);
    }
    if (web_->state() == WebSocket::State::CLOSED) return "WebSocket закрыт: " + web_->failure();
  }
  return direct_ ? direct_->poll(inbox_) : Failure();
}

void NetLink::send_text(std::string_view text, bool fast) {
  if (state_ != State::OPEN) return;
  if (is_direct()) return direct_->send(text, fast);
  web_->send(text);
  web_->poll();
}

void NetLink::close() {
  if (web_) web_->close();
  lose({});
}

void NetLink::lose(std::string reason) {
  state_ = State::CLOSED;
  untrusted_ = direct_ && direct_->untrusted();
  direct_.reset();
  web_.reset();
  failure_ = std::move(reason);
  if (!failure_.empty()) log_info("net", "связь оборвалась: " + failure_);
}

std::optional<NetLink::Stats> NetLink::link_stats() const {
  return is_direct() ? direct_->stats() : std::nullopt;
}

const char* NetLink::transport() const {
  return is_web_ && !is_direct() ? "WebSocket" : DirectLink::NAME;
}

}  // namespace kelbrin
