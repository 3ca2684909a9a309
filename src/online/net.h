// The client's side of the game server: one link, the player's session, commands and pushed states,
// the copy of the shared world, chats and calls, and the messages of duels. Everything is sent and
// forgotten or awaited; nothing blocks a frame. Without an open link a message is simply not sent.
//
//   net.cpp       session: signing in, reconnecting, silence
//   net_game.cpp  commands, states, players, marches
//   net_chat.cpp  chats, urgent calls, moderation
//   net_duel.cpp  arena and duels
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/command_line.h"
#include "core/geometry.h"
#include "core/owner.h"
#include "core/signal.h"
#include "core/task.h"
#include "core/value.h"
#include "game/game_link.h"
#include "online/identity.h"
#include "transport/net_link.h"

namespace kelbrin {

class Game;

// The scenes that the session asks for; a program without pictures leaves it out.
class NetScreens {
 public:
  virtual ~NetScreens() = default;
  // Is the player where signing in happens anyway, or in a scene that has nothing to do with the
  // server?
  virtual bool stays_for_sign_in() const = 0;
  virtual bool shows(std::string_view scene) const = 0;
  // False while another change of scene runs: the wish is repeated.
  virtual bool change_scene(std::string_view scene) = 0;
};

class Net : public Owner, public GameLink {
 public:
  static constexpr double RETRY_FIRST = 0.5;  // seconds, after a link that had its welcome
  static constexpr double RETRY_SECONDS = 5;  // after an attempt without one
  static constexpr double RETRY_DENIED = 30;  // after the server turned the session down
  static constexpr double PING_SECONDS = 5;
  static constexpr double DUEL_PING_SECONDS = 2;
  static constexpr double WAKE_GAP = 2;  // a frame gap this long is a sleep of the application
  static constexpr double SLEEP_RECONNECT = 5;  // a sleep this long makes the link doubtful
  static constexpr double WAKE_PROBE = 2;       // the doubtful link has this long to answer
  static constexpr double ANSWER_SECONDS = 10;  // for an awaited command
  static constexpr size_t WORLD_LINES = 100;
  static constexpr std::string_view SIGN_IN_SCENE = "screens/splash";
  static constexpr std::string_view DUEL_SCENE = "duel/duel_screen";

  explicit Net(const CommandLine& line);
  ~Net() override;

  // The game that plays over this client; set once, before the first frame.
  void set_game(Game* game) { game_ = game; }
  void set_screens(NetScreens* screens) { screens_ = screens; }
  // Until the content check at the start has ended, the server's silence does not count.
  std::function<bool()> content_checked = [] { return true; };

  // Every frame, also while the game is paused.
  void frame();

  // --- Session ---
  bool enabled() const { return enabled_; }
  bool connected() const override { return connected_; }
  std::string my_id() const override { return identity_ ? identity_->id() : std::string(); }
  const std::string& player_key() const { return identity_->key(); }
  bool admin = false;
  std::string register_error;
  bool register_pending = false;
  int ping_ms = -1;

  struct SignUp {
    std::string name;
    int year = 2000, month = 0, day = 0;
    std::string gender = "-";  // "m", "f" or "-"
    std::string password;
  };
  void register_player(SignUp sign_up);
  void login(std::string_view name, std::string_view password);
  void set_password(std::string_view password);
  void sign_out(bool forget = true);
  void retry();
  void stop_for_check();
  // Seconds that the client has been waiting for the server.
  double silence() const;
  // The same as the player shall see it: a duel shows its own countdown.
  double shown_silence() const;
  std::optional<NetLink::Stats> link_stats() const;
  std::string transport() const;
  bool link_open() const { return link_ && link_->state() == NetLink::State::OPEN; }

  Signal<> changed;  // connected or lost, players or marches
  Signal<> admin_changed;
  Signal<> register_asked;
  Signal<bool, std::string> password_result;

  // --- Commands and the shared world ---
  Dict players;  // id → {id, name, cell, site, hq, avatar, bot, online}, never the own one
  Dict marches;  // player id → list of marches, never the own ones
  void send_act(std::string_view command, const Dict& args) override;
  Task<CommandResult> request(std::string command, Dict args) override;
  int64_t avatar_of(std::string_view player) const;
  double server_now() const;
  // A moment of the server's clock on the game clock.
  double game_time(double server_time) const;

  // --- Chats, calls, moderation ---
  List world_chat;     // {id, from, name, text, at}, oldest first
  Dict chats;          // channel id → {c, title, owner, members, msgs, read, write}
  List admin_chat;     // the own thread with the game admin: {from, text, at}
  List admin_threads;  // for admins: {id, name, msgs, unread, online}
  List calls;          // to this player, not yet acknowledged: {id, role, name, text}
  List call_status;    // own ones, newest first: {id, text, total, acks}
  void world_chat_send(std::string_view text);
  void chat_say(std::string_view channel, std::string_view text);
  void chat_read(std::string_view channel);
  void chat_sync();
  void chat_group_new(std::string_view title, const List& players);
  void chat_group_rename(std::string_view channel, std::string_view title);
  void chat_group_add(std::string_view channel, const List& players);
  void chat_group_leave(std::string_view channel);
  void admin_chat_send(std::string_view text, std::string_view to = {});
  void admin_chat_read(std::string_view player);
  void admin_command(std::string_view command, std::string_view player = {});
  void call_send(std::string_view text, std::string_view to = {}, bool alliance = false);
  void call_ack(std::string_view call);
  int64_t chat_unread(std::string_view channel) const;
  std::string chat_dm_id(std::string_view player) const;

  Signal<> world_chat_changed, chats_changed, admin_chat_changed, calls_changed;
  Signal<std::string, std::string, Dict> admin_replied;  // command, player, answer

  // --- Arena and duels ---
  struct DuelResult {
    List stats;  // of side 0 and 1
    double time = 0;
    bool ranked = false;
    double arena = 0;  // this player's star change
    bool again = true;
  };
  struct DuelPause {
    int side = -1;  // -1: nobody is away
    double left = 0;
  };
  struct SentPose {
    Vec2 position;
    double heading, turret;
  };
  struct SnapshotStats {
    double gap = 0;  // ms
    int got = 0, lost = 0;
  };
  Dict duel_invite;  // {from, name}, empty when there is none
  Dict duel;  // the start record with the newest snapshot in "state"; empty when there is none
  DuelPause duel_pause;
  DuelResult duel_result;
  Dict arena;  // the last ranking
  bool arena_waiting = false;
  bool arena_back = false;  // the duel came from the arena page, which opens again afterwards
  void arena_request();
  void arena_find();
  void arena_cancel();
  std::string arena_tank() const;
  void duel_call(std::string_view player);
  void duel_answer(bool yes);
  // Answers the rounded pose, so that both ends go on from the same numbers.
  SentPose duel_input(int64_t number, Vec2 position, double heading, double turret, bool fire,
                      double lag = 0, std::optional<Vec2> push = {});
  void duel_ready();
  void duel_note(std::string_view text);
  void duel_leave();
  void duel_again(bool yes);
  bool duel_live() const { return !duel.empty() && !duel_over_; }
  // Since the last call.
  SnapshotStats snapshot_stats();

  Signal<> duel_changed, arena_changed;
  Signal<Dict> duel_state;
  Signal<int, std::string> duel_ended;  // winner, why
  Signal<bool> duel_again_vote;

 private:
  struct Handler {
    std::string_view kind;
    void (Net::*handle)(const Dict&);
  };
  static const Handler HANDLERS[];

  // Session.
  void send(const Dict& message);
  void dispatch(const std::string& text);
  void heard_server();
  void start_silence();
  void connect();
  void run_link(double now, double seconds);
  void say_hello();
  void ping(double now, bool probe);
  void check_sleep(double now, double gap);
  void lose_link();
  void drop_link();
  void back_to_sign_in(std::string note, bool forget);
  void open_sign_in();
  void ask_for_scene();
  void on_register(const Dict& message);
  void on_login(const Dict& message);
  void on_password(const Dict& message);
  void on_welcome(const Dict& message);
  void on_pong(const Dict& message);
  void on_denied(const Dict& message);
  void set_admin(bool value);
  void note_server_time(const Dict& message);
  void show_notice(const std::string& text);

  // Commands and world.
  struct Flight {
    int64_t id;
    bool quiet, wait;
    double waited;
    Answer<CommandResult> answer;
  };
  Flight& post(std::string_view command, const Dict& args, bool wait);
  void expire_requests(double seconds);
  void fail_flights();
  void take_world(const Dict& welcome);
  void store_player(const Dict& entry);
  Task<> demonstrate();
  void on_result(const Dict& message);
  void on_state(const Dict& message);
  void on_settings(const Dict& message);
  void on_player(const Dict& message);
  void on_player_gone(const Dict& message);
  void on_marches(const Dict& message);

  // Chats.
  void on_world_chat(const Dict& message);
  void on_world_chat_add(const Dict& message);
  void on_world_chat_slow(const Dict& message);
  void on_chat_list(const Dict& message);
  void on_chat_chan(const Dict& message);
  void on_chat_gone(const Dict& message);
  void on_chat_add(const Dict& message);
  void on_chat_error(const Dict& message);
  void on_admin_chat(const Dict& message);
  void on_admin_chat_all(const Dict& message);
  void on_admin_reply(const Dict& message);
  void on_calls(const Dict& message);
  void on_call_status(const Dict& message);
  void on_call_result(const Dict& message);

  // Duels.
  void count_away(double seconds);
  void note_duel_loss();
  void check_duel(const Dict& welcome);
  void give_up_duel();
  bool is_fresh(int64_t match, int64_t number);
  void on_arena_top(const Dict& message);
  void on_arena_wait(const Dict& message);
  void on_arena_cancelled(const Dict& message);
  void on_duel_invite(const Dict& message);
  void on_duel_declined(const Dict& message);
  void on_duel_start(const Dict& message);
  void on_duel_state(const Dict& message);
  void on_duel_wait(const Dict& message);
  void on_duel_end(const Dict& message);
  void on_duel_again(const Dict& message);

  Game* game_ = nullptr;
  NetScreens* screens_ = nullptr;
  bool enabled_ = false;
  bool quiet_ = false, demo_ = false, demo_march_ = false;
  std::string address_;
  std::optional<Identity> identity_;
  std::shared_ptr<NetLink> link_;  // shared, as a handler may drop it while its inbox is read
  bool connected_ = false, hello_sent_ = false;
  std::optional<SignUp> sign_up_;
  std::string sign_in_note_;
  std::string_view wanted_scene_;
  double retry_left_ = 0;
  double ping_timer_ = 0, ping_sent_ = 0;
  bool ping_out_ = false;
  double clock_offset_ = 0;
  double silence_start_ = -1, last_frame_ = -1, wake_probe_ = -1;
  bool content_was_checked_ = false;
  FrameWaits waits_;

  std::vector<Flight> flights_;
  int64_t last_request_ = 0;

  bool duel_over_ = true;
  double away_left_ = 0;
  int64_t fire_count_ = 0;
  int64_t snapshot_match_ = -1, snapshot_number_ = -1;
  double snapshot_time_ = 0;
  SnapshotStats snapshot_stats_;
};

}  // namespace kelbrin
