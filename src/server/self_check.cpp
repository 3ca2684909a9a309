// The checks, in the order in which they build on each other.
#include "server/self_check.h"

#include "core/clock.h"
#include "core/digest.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "core/text.h"
#include "game/message_kinds.h"
#include "transport/net_link.h"
#include "transport/web_socket.h"

namespace kelbrin::SelfCheck {

namespace {

int64_t microseconds() {
  return to_whole(clock().steady() * 1e6);
}

// A first greeting that signs up a new player.
Dict hello(const std::string& id, std::string_view device, std::string_view letter,
           const std::string& password) {
  uint64_t number = 0;
  for (const char digit : sha256(id).substr(0, 12))
    number = number * 16 + static_cast<uint64_t>(digit <= '9' ? digit - '0' : digit - 'a' + 10);
  const std::string name = std::string(letter) + std::to_string(number % 100'000'000);
  return {{"t", MessageKind::HELLO},
          {"id", id},
          {"key", ""},
          {"device", device},
          {"reg", Dict{{"name", name}, {"year", 2000}, {"gender", "-"}, {"password", password}}}};
}

class Checker {
 public:
  explicit Checker(const Setup& setup) : setup_(setup) {}

  void report(bool good, std::string_view text) {
    failed_ += !good;
    log_info("web_check", std::string(good ? "OK  " : "FAIL") + " " + std::string(text));
  }
  int failed() const { return failed_; }

  // Sends a message once the link is open and awaits one of a kind; empty when none comes in time.
  template <class Link>
  Dict ask(Link& link, const View<>& question, std::string_view kind,
           const std::function<bool(const View<>&)>& fits = {}) {
    const double end = clock().steady() + ANSWER_SECONDS;
    bool sent = question.empty();
    while (clock().steady() < end && link.state() != Link::State::CLOSED) {
      link.poll();
      if (!sent && link.state() == Link::State::OPEN) {
        say(link, to_json(question));
        sent = true;
      }
      while (link.waiting() > 0) {
        auto message = parse_json_dict(take(link));
        if (message && message->view("t") == kind && (!fits || fits(*message))) return *message;
      }
      if (setup_.on_frame) setup_.on_frame();
    }
    return {};
  }

 private:
  static void say(WebSocket& link, const std::string& text) { link.send(text), link.poll(); }
  static void say(NetLink& link, const std::string& text) { link.send_text(text); }
  static std::string take(WebSocket& link) { return link.next(); }
  static std::string take(NetLink& link) { return link.next_message(); }

  const Setup& setup_;
  int failed_ = 0;
};

}  // namespace

int run(const Setup& setup) {
  Checker check(setup);
  // An address that documents keep for themselves, as a proxy would name the browser's.
  const auto web = WebSocket::connect(fill("ws://127.0.0.1:%d/ws?ip=203.0.113.7", {setup.web_port}),
                                      {.inbound_bytes = 4 << 20});
  const std::string web_id = fill("check_web_%d", {microseconds()});
  const View<> web_welcome =
      check.ask(*web, hello(web_id, "web_check", "w", setup.password), MessageKind::WELCOME);
  check.report(!web_welcome.text("key").empty(), "WebSocket: hello → welcome с ключом");
  check.report(!check.ask(*web, {{"t", MessageKind::PING}, {"rtt", 42}}, MessageKind::PONG).empty(),
               "WebSocket: ping → pong");

  NetLink link;
  link.connect_to(fill("127.0.0.1:%d", {setup.port}));
  const std::string link_id = fill("check_udp_%d", {microseconds()});
  check.report(
      !check.ask(link, hello(link_id, "check", "u", setup.password), MessageKind::WELCOME).empty(),
      "ENet рядом с вебом: вход как раньше");
  const auto is_other = [&](const View<>& message) {
    return message.dict("p").view("id") == link_id;
  };
  check.report(!check.ask(*web, {}, MessageKind::PLAYER, is_other).empty(),
               "веб-игрок видит вход ENet-игрока");

  web->close();
  link.close();
  log_info("web_check", fill("ошибок: %d", {check.failed()}));
  return check.failed();
}

}  // namespace kelbrin::SelfCheck
