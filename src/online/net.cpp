// The session: one link at a time, made and remade; who the player is; how long the server has been
// silent.
#include "online/net.h"

#include <algorithm>
#include <cmath>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "core/text.h"
#include "core/text_id.h"
#include "game/game.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "online/net_config.h"

namespace kelbrin {

const Net::Handler Net::HANDLERS[] = {
    {"register", &Net::on_register},
    {"login", &Net::on_login},
    {"password", &Net::on_password},
    {"welcome", &Net::on_welcome},
    {"pong", &Net::on_pong},
    {"denied", &Net::on_denied},
    {"result", &Net::on_result},
    {"state", &Net::on_state},
    {"settings", &Net::on_settings},
    {"player", &Net::on_player},
    {"player_gone", &Net::on_player_gone},
    {"marches", &Net::on_marches},
    {"world_chat", &Net::on_world_chat},
    {"world_chat_add", &Net::on_world_chat_add},
    {"world_chat_slow", &Net::on_world_chat_slow},
    {"chat_list", &Net::on_chat_list},
    {"chat_chan", &Net::on_chat_chan},
    {"chat_gone", &Net::on_chat_gone},
    {"chat_add", &Net::on_chat_add},
    {"chat_error", &Net::on_chat_error},
    {"admin_chat", &Net::on_admin_chat},
    {"admin_chat_all", &Net::on_admin_chat_all},
    {"admin_reply", &Net::on_admin_reply},
    {"calls", &Net::on_calls},
    {"call_status", &Net::on_call_status},
    {"call_result", &Net::on_call_result},
    {"arena_top", &Net::on_arena_top},
    {"arena_wait", &Net::on_arena_wait},
    {"arena_cancelled", &Net::on_arena_cancelled},
    {"duel_invite", &Net::on_duel_invite},
    {"duel_declined", &Net::on_duel_declined},
    {"duel_start", &Net::on_duel_start},
    {"duel_state", &Net::on_duel_state},
    {"duel_wait", &Net::on_duel_wait},
    {"duel_end", &Net::on_duel_end},
    {"duel_again", &Net::on_duel_again},
};

Net::Net(const CommandLine& line) : enabled_(NetConfig::enabled(line)) {
  if (!enabled_) return;
  address_ = NetConfig::server(line);
  identity_.emplace(line);
  demo_ = line.has("net-demo");
  demo_march_ = line.has("net-demo-march");
  if (DEBUG_BUILD) {
    quiet_ = line.has("net-quiet");
    if (const std::string name = line.value("reg"); !name.empty()) {
      sign_up_ = SignUp{.name = name, .password = NetConfig::test_password()};
      if (line.has("reg-pass")) sign_up_->password = line.value("reg-pass");
    }
  }
  start_silence();
  log_info("net", fill("сервер мира: %s, игрок %s", {address_, identity_->id()}));
}

// Waiting tasks hold on to members.
Net::~Net() {
  drop_tasks();
}

void Net::frame() {
  if (!enabled_) return;
  const double now = clock().awake();
  const double seconds = last_frame_ < 0 ? 0 : now - last_frame_;
  last_frame_ = now;
  if (!content_was_checked_ && content_checked()) {
    content_was_checked_ = true;
    if (!connected_ && silence_start_ >= 0) silence_start_ = now;
  }

  count_away(seconds);
  check_sleep(now, seconds);
  ask_for_scene();
  if (link_) {
    run_link(now, seconds);
  } else if ((retry_left_ -= seconds) <= 0) {
    connect();
  }
  expire_requests(seconds);
  waits_.advance(seconds);
}

void Net::run_link(double now, double seconds) {
  const std::shared_ptr<NetLink> link = link_;
  link->poll();
  const auto read_inbox = [&] {
    while (link == link_ && link->waiting() > 0) dispatch(link->next_message());
  };
  if (link->state() == NetLink::State::OPEN) {
    if (!hello_sent_) say_hello();
    read_inbox();
    if (link != link_) return;
    ping_timer_ += seconds;
    if (ping_timer_ >= (duel.empty() ? PING_SECONDS : DUEL_PING_SECONDS)) ping(now, false);
  } else if (link->state() == NetLink::State::CLOSED) {
    read_inbox();
    if (link == link_) lose_link();
  }
}

void Net::connect() {
  link_ = std::make_shared<NetLink>();
  hello_sent_ = false;
  if (link_->connect_to(address_)) return;
  log_warning("net", fill("не разобрать адрес сервера: %s", {address_}));
  lose_link();
}

void Net::send(const Dict& message) {
  if (link_open()) link_->send_text(to_json(message), NetLink::is_fast(message));
}

void Net::dispatch(const std::string& text) {
  const auto message = parse_json_dict(text);
  if (!message) return;
  const std::string_view kind = message->view("t");
  const auto handler = std::find_if(std::begin(HANDLERS), std::end(HANDLERS),
                                    [kind](const Handler& row) { return row.kind == kind; });
  if (handler != std::end(HANDLERS)) (this->*handler->handle)(*message);
  heard_server();
}

// --- Silence and sleep
// -----------------------------------------------------------------------------

void Net::start_silence() {
  if (silence_start_ < 0) silence_start_ = clock().awake();
}

void Net::heard_server() {
  wake_probe_ = -1;
  const bool waiting =
      ping_out_ || std::any_of(flights_.begin(), flights_.end(),
                               [](const Flight& flight) { return !flight.answer.given(); });
  silence_start_ = waiting ? clock().awake() : -1;
}

double Net::silence() const {
  return silence_start_ < 0 || !content_checked() ? 0 : clock().awake() - silence_start_;
}

double Net::shown_silence() const {
  return quiet_ || duel_pause.side >= 0 ? 0 : silence();
}

void Net::ping(double now, bool probe) {
  ping_timer_ = 0;
  ping_sent_ = now;
  if (!ping_out_) start_silence();
  ping_out_ = true;
  Dict message{{"t", "ping"}};
  if (NetLink::is_web() && !probe) message.set("rtt", ping_ms);
  send(message);
}

void Net::check_sleep(double now, double gap) {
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
    ping(now, true);
  }
}

void Net::lose_link() {
  const bool was_connected = std::exchange(connected_, false);
  note_duel_loss();
  link_.reset();
  ping_out_ = false;
  ping_ms = -1;
  start_silence();
  retry_left_ = was_connected ? RETRY_FIRST : RETRY_SECONDS;
  fail_flights();
  if (was_connected) {
    log_info("net", "связь потеряна");
    changed.raise();
  }
}

void Net::drop_link() {
  if (!link_) return;
  link_->close();
  lose_link();
}

void Net::retry() {
  if (!enabled_) return;
  drop_link();
  silence_start_ = clock().awake();
  retry_left_ = 0;
}

void Net::stop_for_check() {
  if (link_) link_->close();
  link_.reset();
  connected_ = false;
  enabled_ = false;
  silence_start_ = -1;
  fail_flights();
  changed.raise();
}

std::optional<NetLink::Stats> Net::link_stats() const {
  return link_ ? link_->link_stats() : std::nullopt;
}
std::string Net::transport() const {
  return link_ ? link_->transport() : "";
}

// --- Signing in
// ------------------------------------------------------------------------------------

void Net::say_hello() {
  hello_sent_ = true;
  Dict hello{{"t", "hello"},
             {"id", identity_->id()},
             {"key", identity_->key()},
             {"device", device_model()},
             {"os", system_name()}};
  if (sign_up_) {
    Dict sign_up{{"name", sign_up_->name}, {"year", sign_up_->year}};
    if (sign_up_->month > 0) sign_up.merge({{"month", sign_up_->month}, {"day", sign_up_->day}});
    sign_up.merge({{"gender", sign_up_->gender}, {"password", sign_up_->password}});
    hello.set("reg", sign_up);
  }
  send(hello);
}

void Net::register_player(SignUp sign_up) {
  if (!enabled_) return;
  sign_up_ = std::move(sign_up);
  start_silence();
  if (link_open()) say_hello();
}

void Net::login(std::string_view name, std::string_view password) {
  sign_up_.reset();
  start_silence();
  send({{"t", "login"}, {"name", name}, {"password", password}});
}

void Net::set_password(std::string_view password) {
  send({{"t", "set_password"}, {"password", password}});
}

void Net::sign_out(bool forget) {
  if (!enabled_) return;
  identity_->start_anew(forget);
  sign_up_.reset();
  register_error.clear();
  set_admin(false);
  drop_link();
  retry_left_ = 0;
  log_info("net", fill("выход из аккаунта, новый номер %s", {identity_->id()}));
}

void Net::back_to_sign_in(std::string note, bool forget) {
  sign_out(forget);
  sign_in_note_ = std::move(note);
  open_sign_in();
}

void Net::open_sign_in() {
  if (!screens_ || screens_->stays_for_sign_in()) return;
  duel = Dict();
  wanted_scene_ = SIGN_IN_SCENE;
  ask_for_scene();
}

// A change of scene that is asked for during another one is lost, so the wish stays until it is
// granted.
void Net::ask_for_scene() {
  if (wanted_scene_.empty() || !screens_) return;
  const bool still_wanted =
      wanted_scene_ == DUEL_SCENE ? duel_live() : !connected_ && !screens_->stays_for_sign_in();
  if (!still_wanted || screens_->change_scene(wanted_scene_)) wanted_scene_ = {};
}

void Net::set_admin(bool value) {
  if (admin == value) return;
  admin = value;
  admin_changed.raise();
}

void Net::show_notice(const std::string& text) {
  if (game_ && !text.empty()) game_->notice.raise(text);
}

void Net::note_server_time(const Dict& message) {
  if (message["now"].is_number()) clock_offset_ = message.num("now") - clock().unix_time();
}

void Net::on_register(const Dict& message) {
  register_error = I18n::show(message);
  if (register_error.empty()) register_error = sign_in_note_;
  sign_in_note_.clear();
  sign_up_.reset();
  register_pending = true;
  open_sign_in();
  register_asked.raise();
}

void Net::on_login(const Dict& message) {
  const std::string id = message.text("id");
  if (id.empty()) {
    register_error = I18n::show(message);
    register_asked.raise();
    return;
  }
  identity_->take_id(first_characters(id, 40));
  identity_->keep_key(message.text("key"));
  say_hello();
}

void Net::on_password(const Dict& message) {
  password_result.raise(message.flag("ok"), I18n::show(message));
}

void Net::on_welcome(const Dict& message) {
  sign_up_.reset();
  register_pending = false;
  identity_->keep_key(message.text("key"));
  set_admin(message.flag("admin"));
  note_server_time(message);
  on_settings({{"v", message["settings"]}});
  check_duel(message);
  connected_ = true;
  take_world(message);
  if (game_) {
    const Cell home = game_->core.home_cell;
    log_info("net", fill("в мире: база на (%d, %d), других игроков %d, штаб %d",
                         {home.x, home.y, players.size(), BaseRules::hq(game_->core)}));
  }
  changed.raise();
  if (demo_march_) start(demonstrate());
}

void Net::on_pong(const Dict& message) {
  ping_out_ = false;
  ping_ms = static_cast<int>(to_nearest((clock().awake() - ping_sent_) * 1000));
  note_server_time(message);
}

void Net::on_denied(const Dict& message) {
  const std::string why = message.text("why");
  log_warning("net", fill("сервер отклонил вход: %s", {why}));
  drop_link();
  retry_left_ = RETRY_DENIED;
  if (why == "replaced")
    back_to_sign_in(std::string("Your account was opened on another device"_t), false);
  if (why == "key")
    back_to_sign_in(std::string("Your session has expired — sign in again"_t), true);
}

}  // namespace kelbrin
