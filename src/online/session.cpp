// Making and remaking the link, signing in, and the silence of the server.
#include "online/session.h"

#include <algorithm>
#include <cmath>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/command_line.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "core/message_id.h"
#include "core/text.h"
#include "game/i18n.h"
#include "game/message_kinds.h"
#include "game/rules/world_map.h"
#include "online/identity.h"
#include "online/net_config.h"

namespace kelbrin {

const MessageRow<Session> Session::MESSAGES[] = {
    on<&Session::on_register>, on<&Session::on_login>, on<&Session::on_password>,
    on<&Session::on_welcome>,  on<&Session::on_pong>,  on<&Session::on_denied>,
};

Session::Session(const CommandLine& line) : enabled_(NetConfig::enabled(line)) {
  if (!enabled_) return;
  address_ = NetConfig::server(line);
  trust_ = NetConfig::trust(line);
  identity_ = std::make_unique<Identity>(line);
  if (DEBUG_BUILD) {
    if (const std::string name = line.value("reg"); !name.empty()) {
      sign_up_ = SignUp{.name = name, .password = NetConfig::test_password()};
      if (line.has("reg-pass")) sign_up_->password = line.value("reg-pass");
    }
  }
  expect_answer();
  log_info("net", fill("сервер мира: %s, игрок %s", {address_, identity_->id()}));
}

Session::~Session() = default;

std::string Session::my_id() const {
  return identity_ ? identity_->id() : std::string();
}
std::string Session::player_key() const {
  return identity_ ? identity_->key() : std::string();
}

void Session::frame(double seconds) {
  if (!content_was_checked_ && hooks.content_checked()) {
    content_was_checked_ = true;
    if (!connected_ && silence_start_ >= 0) silence_start_ = clock().awake();
  }
  check_sleep(seconds);
  if (link_) {
    run_link(seconds);
  } else if ((retry_left_ -= seconds) <= 0) {
    connect();
  }
}

// ── The link ────────────────────────────────────────────────────────────────────────────────────

void Session::run_link(double seconds) {
  const std::shared_ptr<NetLink> link = link_;
  link->poll();
  const auto read_inbox = [&] {
    while (link == link_ && link->waiting() > 0) read(link->next_message());
  };
  if (link->state() == NetLink::State::OPEN) {
    if (!hello_sent_) say_hello();
    read_inbox();
    if (link != link_) return;
    ping_timer_ += seconds;
    const double pause = hooks.in_duel() ? DUEL_PING_SECONDS : PING_SECONDS;
    if (ping_timer_ >= pause || (touched_ && !ping_out_)) ping(false);
  } else if (link->state() == NetLink::State::CLOSED) {
    read_inbox();
    if (link == link_) lose_link();
  }
}

void Session::connect() {
  link_ = std::make_shared<NetLink>(BROWSER_BUILD || force_web);
  hello_sent_ = false;
  obstacle_ = Obstacle::NONE;
  if (link_->connect_to(address_, trust_)) return;
  log_warning("net", fill("не разобрать адрес сервера: %s", {address_}));
  lose_link();
}

void Session::send(const View<>& message) {
  if (link_open()) link_->send_text(to_json(message), MessageKind::is_fast(message.view("t")));
}

// A ping goes along, so that the end of a dead link shows soon.
bool Session::deliver(const View<>& message) {
  constexpr double STALE = 2;  // seconds of silence
  if (!connected_ || silence() >= STALE) return false;
  send(message);
  unheard_ = true;
  // The answer to a ping that is under way already would prove nothing.
  ping_again_ = ping_out_;
  if (!ping_out_) ping(false);
  return true;
}

void Session::read(const std::string& text) {
  const auto message = parse_json_dict(text);
  if (!message) {
    log_often(LogLevel::WARNING, "net", "the server sent no message: %s",
              {message.failure().reason()});
    return;
  }
  const bool own = hand_out(MESSAGES, *this, *message);
  if (obstacle_ == Obstacle::OTHER_WORLD) return;  // nobody shows a game that does not fit
  if (!hooks.on_message(*message) && !own) {
    log_often(LogLevel::WARNING, "net", "nothing reads \"%s\" from the server",
              {harmless(kind_of(*message), 40)});
  }
  heard_server();
}

// ── Silence and sleep ───────────────────────────────────────────────────────────────────────────

void Session::expect_answer() {
  if (silence_start_ < 0) silence_start_ = clock().awake();
}

void Session::heard_server() {
  wake_probe_ = -1;
  const bool waiting = ping_out_ || hooks.awaits_answer();
  silence_start_ = waiting ? clock().awake() : -1;
}

double Session::silence() const {
  return silence_start_ < 0 || !hooks.content_checked() ? 0 : clock().awake() - silence_start_;
}

void Session::ping(bool probe) {
  ping_timer_ = 0;
  ping_sent_ = clock().awake();
  if (!ping_out_) expect_answer();
  ping_out_ = true;
  Edit<Wire::Ping> message = Wire::make<Wire::Ping>({});
  if (link_ && link_->is_web() && !probe) message.set("rtt", ping_ms);
  if (std::exchange(touched_, false)) message.set("touched", true);
  send(message);
}

void Session::touched() {
  const double now = clock().awake();
  if (!connected_ || now - told_touch_ < TOUCH_SECONDS) return;
  told_touch_ = now;
  touched_ = true;
}

void Session::check_sleep(double gap) {
  const double now = clock().awake();
  // While the program slept on, an answer may have come that nobody has read yet.
  if (wake_probe_ >= 0 && gap >= WAKE_GAP) wake_probe_ = now;
  if (wake_probe_ >= 0 && now - wake_probe_ >= WAKE_PROBE) {
    wake_probe_ = -1;
    if (link_) {
      log_info("net", "после сна сервер молчит — переподключаюсь");
      drop_link();
      retry_left_ = 0;
    }
  }
  if (gap < WAKE_GAP) return;
  log_info("net", fill("приложение спало %.0f с", {gap}));
  if (silence_start_ >= 0) silence_start_ = now;  // the sleep is not the server's silence
  if (gap >= SLEEP_RECONNECT && connected_) {
    wake_probe_ = now;
    ping(true);
  }
}

void Session::lose_link() {
  const bool was_connected = std::exchange(connected_, false);
  if (link_ && link_->untrusted()) obstacle_ = Obstacle::UNTRUSTED;
  link_.reset();
  if (log_in_) log_in_->sent = false;
  ping_out_ = false;
  ping_ms = -1;
  expect_answer();
  retry_left_ = was_connected ? RETRY_FIRST : RETRY_SECONDS;
  if (was_connected) log_info("net", "связь потеряна");
  hooks.on_lost(was_connected);
  unheard_ = ping_again_ = false;
}

void Session::drop_link() {
  if (!link_) return;
  link_->close();
  lose_link();
}

void Session::retry() {
  if (!enabled_) return;
  drop_link();
  obstacle_ = Obstacle::NONE;
  silence_start_ = clock().awake();
  retry_left_ = 0;
}

void Session::stop_for_check() {
  if (link_) link_->close();
  link_.reset();
  connected_ = false;
  enabled_ = false;
  silence_start_ = -1;
  hooks.on_lost(true);
}

std::optional<NetLink::Stats> Session::link_stats() const {
  return link_ ? link_->link_stats() : std::nullopt;
}
std::string Session::transport() const {
  return link_ ? link_->transport() : "";
}

// ── Signing in ──────────────────────────────────────────────────────────────────────────────────

void Session::say_hello() {
  hello_sent_ = true;
  Edit<Wire::Hello> hello = Wire::make<Wire::Hello>({{"id", identity_->id()},
                                                     {"key", identity_->key()},
                                                     {"device", device_model()},
                                                     {"os", system_name()}});
  if (sign_up_) {
    Edit<Wire::SignUp> sign_up{{"name", sign_up_->name}, {"year", sign_up_->year}};
    if (sign_up_->month > 0) {
      sign_up.set("month", sign_up_->month);
      sign_up.set("day", sign_up_->day);
    }
    sign_up.set("gender", sign_up_->gender);
    sign_up.set("password", sign_up_->password);
    hello.set("reg", sign_up);
  }
  send(hello);
}

void Session::register_player(SignUp sign_up) {
  if (!enabled_) return;
  sign_up_ = std::move(sign_up);
  expect_answer();
  if (link_open()) say_hello();
}

void Session::login(std::string_view name, std::string_view password) {
  sign_up_.reset();
  log_in_ = LogIn{std::string(name), std::string(password)};
  expect_answer();
  if (link_open() && register_pending) send_log_in();
}

void Session::send_log_in() {
  log_in_->sent = true;
  say<Wire::Login>({{"name", log_in_->name}, {"password", log_in_->password}});
}

void Session::set_password(std::string_view password) {
  new_password_ = password;
  say<Wire::SetPassword>({{"password", password}});
}

void Session::sign_out(bool forget) {
  if (!enabled_) return;
  identity_->start_anew(forget);
  sign_up_.reset();
  log_in_.reset();
  new_password_.reset();
  register_error = {};
  set_admin(false);
  drop_link();
  retry_left_ = 0;
  log_info("net", fill("выход из аккаунта, новый номер %s", {identity_->id()}));
}

void Session::back_to_sign_in(MessageId note, bool forget) {
  sign_out(forget);
  sign_in_note_ = note;
  hooks.open_sign_in();
}

void Session::set_admin(bool value) {
  if (admin == value) return;
  admin = value;
  admin_changed.raise();
}

double Session::server_now() const {
  return clock().awake() + clock_offset_;
}
void Session::note_server_time(const Value& now) {
  if (now.is_number()) clock_offset_ = now.num() - clock().awake();
}

void Session::on_register(const View<Wire::Register>& message) {
  identity_->set_aside();
  new_password_.reset();  // of the account that was
  // Who has signed in while there was no link gets his answer now.
  if (log_in_) {
    if (!log_in_->sent) send_log_in();
    return;
  }
  register_error = Message::read(message, I18n::ERROR_FIELDS);
  if (register_error.empty()) register_error = sign_in_note_;
  sign_in_note_ = {};
  sign_up_.reset();
  register_pending = true;
  hooks.open_sign_in();
  register_asked.raise();
}

void Session::on_login(const View<Wire::LoginAnswer>& message) {
  if (!message.flag("waits")) log_in_.reset();
  const std::string id = message.text("id");
  if (id.empty()) {
    register_error = Message::read(message, I18n::ERROR_FIELDS);
    register_asked.raise();
    return;
  }
  identity_->take_id(first_characters(id, 40));
  identity_->keep_key(message.text("key"));
  say_hello();
}

void Session::on_password(const View<Wire::PasswordAnswer>& message) {
  new_password_.reset();
  const bool saved = message.flag("ok");
  if (!saved && password_result.receivers() == 0) return password_lost.raise();
  password_result.raise(saved, I18n::show(message));
}

void Session::on_welcome(const View<Wire::Welcome>& message) {
  sign_up_.reset();
  log_in_.reset();
  register_pending = false;
  identity_->keep_key(message.text("key"));
  if (message.record<SavedGame>("state").whole("world_v", WorldMap::version()) !=
      WorldMap::version()) {
    log_warning("net", "у сервера другая карта мира: --relief нужен обоим или никому");
    obstacle_ = Obstacle::OTHER_WORLD;
    drop_link();
    retry_left_ = RETRY_DENIED;
    return;
  }
  set_admin(message.flag("admin"));
  note_server_time(message["now"]);
  connected_ = true;
  if (new_password_) say<Wire::SetPassword>({{"password", *new_password_}});
}

void Session::on_pong(const View<Wire::Pong>& message) {
  ping_out_ = false;
  ping_ms = static_cast<int>(to_nearest((clock().awake() - ping_sent_) * 1000));
  note_server_time(message["now"]);
  unheard_ = std::exchange(ping_again_, false);
  if (unheard_) ping(false);
}

void Session::on_denied(const View<Wire::Denied>& message) {
  const std::string why = message.text("why");
  log_warning("net", fill("сервер отклонил вход: %s", {why}));
  drop_link();
  retry_left_ = RETRY_DENIED;
  if (why == "replaced") back_to_sign_in("Your account was opened on another device"_t, false);
  if (why == "banned") back_to_sign_in("This account is banned"_t, false);
  if (why == "key") back_to_sign_in("Your session has expired — sign in again"_t, true);
}

}  // namespace kelbrin
