// The session with the game server: one link at a time, made and remade; who the player is; how
// long the server has been silent. The other parts of the client send through it.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/owner.h"
#include "core/signal.h"
#include "core/value.h"
#include "game/i18n.h"
#include "game/message_table.h"
#include "game/wire.h"
#include "transport/net_link.h"

namespace kelbrin {

class CommandLine;
class Identity;

class Session : public Owner {
 public:
  static constexpr double RETRY_FIRST = 0.5;  // seconds, after a link that had its welcome
  static constexpr double RETRY_SECONDS = 5;  // after an attempt without one
  static constexpr double RETRY_DENIED = 30;  // after the server turned the session down
  static constexpr double PING_SECONDS = 5;
  static constexpr double DUEL_PING_SECONDS = 2;
  static constexpr double TOUCH_SECONDS = 10;  // between two pings that tell of touches
  static constexpr double WAKE_GAP = 2;  // a frame gap this long is a sleep of the application
  static constexpr double SLEEP_RECONNECT = 5;  // a sleep this long makes the link doubtful
  static constexpr double WAKE_PROBE = 2;       // the doubtful link has this long to answer

  explicit Session(const CommandLine& line);
  ~Session() override;

  // Whether this program plays online at all.
  bool enabled() const { return enabled_; }
  // From the server's welcome until the link is lost.
  bool connected() const { return connected_; }
  // The player's id and the key that the server issued for it; empty offline.
  std::string my_id() const;
  std::string player_key() const;
  bool admin = false;

  // ── Signing in ────────────────────────────────────────────────────────────────────────────────
  Message register_error;         // for the form
  bool register_pending = false;  // the server waits for somebody to sign in or up
  struct SignUp {
    std::string name;
    int year = 2000, month = 0, day = 0;
    std::string gender = "-";  // "m", "f" or "-"
    std::string password;
  };
  void register_player(SignUp sign_up);
  void login(std::string_view name, std::string_view password);
  // The server has not answered yet, even if it has said why that takes so long.
  bool signs_in() const { return log_in_.has_value(); }
  // Answered by `password_result`, if need be over another link.
  void set_password(std::string_view password);
  bool sets_password() const { return new_password_.has_value(); }
  void sign_out(bool forget = true);

  Signal<> admin_changed;
  Signal<> register_asked;  // `register_error` is new, the form accepts input again
  Signal<bool, std::string> password_result;  // whether it was changed, or why not
  Signal<> password_lost;                     // it was not, and nobody hears `password_result`

  // ── The link ──────────────────────────────────────────────────────────────────────────────────
  int ping_ms = -1;        // -1 until measured
  bool force_web = false;  // from the next link on, take the browsers' way
  // Why the server cannot be joined, however often one tries.
  enum class Obstacle : uint8_t {
    NONE,
    UNTRUSTED,    // its certificate is not the trusted one
    OTHER_WORLD,  // its players live on another world map
  };
  Obstacle obstacle() const { return obstacle_; }
  // Seconds that the client has been waiting for the server.
  double silence() const;
  // Makes a new link at once.
  void retry();
  void stop_for_check();
  std::optional<NetLink::Stats> link_stats() const;
  std::string transport() const;
  bool link_open() const { return link_ && link_->state() == NetLink::State::OPEN; }
  double server_now() const;

  // ── For the other parts of the client ─────────────────────────────────────────────────────────
  // Without an open link nothing is sent.
  void send(const View<>& message);
  template <class M>
  void say(Wire::Fields<M> fields) {
    send(Wire::make<M>(fields));
  }
  // The same for what the player says or does himself: false when it could not arrive now. Until
  // the server has answered a later ping, it is `unheard`.
  bool deliver(const View<>& message);
  bool unheard() const { return unheard_; }
  // From now on the server's silence counts, until it says something.
  void expect_answer();
  // The player touches the screen. The server, which tells him less often of others while he only
  // looks on, hears of it.
  void touched();
  // Every frame, with the seconds since the last one.
  void frame(double seconds);

  // What the session tells and asks the others; set once, before the first frame.
  struct Hooks {
    // Answers whether one of them reads such messages.
    std::function<bool(const View<>& message)> on_message = [](const View<>&) { return false; };
    std::function<void(bool was_connected)> on_lost = [](bool) {};
    std::function<void()> open_sign_in = [] {};
    std::function<bool()> awaits_answer = [] { return false; };
    std::function<bool()> in_duel = [] { return false; };
    // Until the content check at the start has ended, the server's silence does not count.
    std::function<bool()> content_checked = [] { return true; };
  } hooks;

 private:
  static const MessageRow<Session> MESSAGES[];
  void on_register(const View<Wire::Register>& message);
  void on_login(const View<Wire::LoginAnswer>& message);
  void on_password(const View<Wire::PasswordAnswer>& message);
  void on_welcome(const View<Wire::Welcome>& message);
  void on_pong(const View<Wire::Pong>& message);
  void on_denied(const View<Wire::Denied>& message);

  void read(const std::string& text);
  void heard_server();
  void connect();
  void run_link(double seconds);
  void say_hello();
  void ping(bool probe);
  void check_sleep(double gap);
  void lose_link();
  void drop_link();
  void send_log_in();
  void back_to_sign_in(MessageId note, bool forget);
  void set_admin(bool value);
  void note_server_time(const Value& now);

  bool enabled_ = false;
  std::string address_, trust_;  // of the server, and the fingerprint of its certificate
  std::unique_ptr<Identity> identity_;
  std::shared_ptr<NetLink> link_;  // shared, as a handler may drop it while its inbox is read
  bool connected_ = false, hello_sent_ = false;
  Obstacle obstacle_ = Obstacle::NONE;
  std::optional<SignUp> sign_up_;
  struct LogIn {
    std::string name, password;
    bool sent = false;  // over the present link
  };
  std::optional<LogIn> log_in_;              // until it is answered
  std::optional<std::string> new_password_;  // the same
  Message sign_in_note_;
  double retry_left_ = 0;
  double ping_timer_ = 0, ping_sent_ = 0;
  bool ping_out_ = false, ping_again_ = false, unheard_ = false;
  bool touched_ = false;  // and the next ping says so
  double told_touch_ = -TOUCH_SECONDS;
  double clock_offset_ = 0;
  double silence_start_ = -1, wake_probe_ = -1;
  bool content_was_checked_ = false;
};

}  // namespace kelbrin
