// A game server for development, tests and play at home: everybody's game in memory, one SQLite
// file, one thread. It runs the same command table and rules as a game on the device, over states
// that share one world.
//
//   game_server.cpp     life cycle, messages, signing in
//   server_players.cpp  states: homes, rules steps, commands, alliances
//   server_sight.cpp    what players see of each other
//   server_storage.cpp  loading and saving
//
// Chat and arena stand by themselves (server_chat.h, server_arena.h).
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/allowance.h"
#include "core/failure.h"
#include "game/command_result.h"
#include "game/game_core.h"
#include "game/message_table.h"
#include "game/rules/free_ground.h"
#include "game/rules/guild_rules.h"
#include "game/wire.h"
#include "server/accounts.h"
#include "server/server_arena.h"
#include "server/server_chat.h"
#include "server/server_clock.h"
#include "server/server_links.h"
#include "server/storage.h"

namespace kelbrin {

struct ServerSetup {
  std::string storage = ":memory:";
  ServerLinks::Setup links;
  int bots = 0;
  std::vector<std::string> admins;  // names of players with the admin right
  uint64_t password_cost = 1 << 14;
  double save_seconds = 5;  // play that a crash may cost
  // What time it is in the games; left empty, the server's own clock says so.
  std::function<double()> time;
};

class GameServer {
 public:
  static constexpr double RULES_SECONDS = 1;
  // Between two pushes of what others have changed; longer when more than a hundred play, and up to
  // QUIET_SECONDS for somebody who only looks on: each of them is his whole game.
  static constexpr double OTHERS_SECONDS = 2, QUIET_SECONDS = 30;
  // What has changed far from a player's home is known there after this time at the latest: no
  // squad of his gets there sooner.
  static constexpr double FAR_SECONDS = 60;
  static constexpr double BOT_SECONDS = 5;
  static constexpr int MOST_REFUSALS = 10;  // wrong names and passwords before a link is dropped
  static constexpr int MANY_GAMES = 25;     // that have changed are saved at once: all take a while
  static constexpr double SIGN_IN_SECONDS = 600;  // a link may stay this long without a player
  static constexpr size_t MOST_BYTES = 3 << 20;   // of one message
  // Of one from somebody who has not signed in: he has little to say, and reading much takes time.
  static constexpr size_t MOST_OF_STRANGERS = 8 << 10;
  // Other players in a welcome; the rest of the world follows it.
  static constexpr size_t NEIGHBOURS = 200;

  GameServer();
  ~GameServer();

  Failure start(const ServerSetup& setup);
  // At least 20 times a second; the host of the duels keeps their pace.
  void frame();
  // Until the next frame is due; what arrives meanwhile is taken in, so that no flood fills the
  // way.
  void wait(double seconds);
  // Saves and says goodbye; false when something could not be saved.
  bool stop();

  int port() const { return links_.port(); }
  int web_port() const { return links_.web_port(); }
  size_t online() const;
  // Nobody has signed up yet.
  bool is_new() const;

  // The duels' numbers from now on, for as long as the server runs; answers what is wrong with
  // them.
  std::string tune_duels(const View<>& changes);

  // One player's game, for tests and checks.
  const GameCore* game_of(const std::string& id) const;
  std::vector<std::string> player_ids() const;
  const ViewMap<Guild>& guilds() const { return guilds_; }
  const View<World>& world() const { return world_; }

 private:
  struct Player {
    std::string id;
    Edit<Account> account{};
    GameCore core;
    LinkId link = 0;
    std::string guild;  // key, as `in_turn` found it
    bool bot = false;
    bool unsaved = false, account_unsaved = false;
    // What follows his welcome: everybody behind this id who lives farther off than that.
    std::optional<std::string> told_up_to;
    double told_within = 0;
    std::vector<std::string> topics;  // changed since the last push
    bool changed = false;             // by the rules, and he waits for the state
    double world_changed = 0;         // since when, far from him; 0: he knows all
    double pushed = 0, asked = 0;     // when he last got a state, and last did anything
    // What others have last heard of this player: sealed, as it goes to many.
    Value shown, shown_marches;
    Value member;                // the same in chats
    bool greeted = true;         // has his chats
    std::vector<View<>> missed;  // news of the time without him
  };
  // A record that several states hold. Rules change it under many topics, so the server compares
  // its text.
  struct Shared {
    std::string text;
    bool unsaved = false;
    bool takes(std::string& now);  // if it is another one; then gives the old one for it
  };

  double time() { return time_ ? time_() : clock_.time(); }

  // Messages: of any link, and of those that have signed in.
  static const MessageRow<GameServer, LinkId> LINK_MESSAGES[];
  static const MessageRow<GameServer, Player&> PLAYER_MESSAGES[];
  void on_message(LinkId link, const std::string& text);
  void on_open(LinkId link);
  void on_close(LinkId link);
  void leave(LinkId link);  // the player does
  void send(LinkId link, const View<>& message);
  template <class M>
  void say(LinkId link, Wire::Fields<M> fields) {
    send(link, Wire::make<M>(fields));
  }
  bool send_to(const std::string& id, const View<>& message);
  void send_to_all(const View<>& message);
  void refuse(LinkId link, std::string_view kind, const View<>& error);
  PasswordChecks::Asker asker(LinkId link) const { return {links_.address(link), link}; }
  bool begin_check(LinkId link, std::string_view kind);
  bool end_check(LinkId link);
  void tell_standing(LinkId link);
  void drop_older_tries(LinkId link, const std::string& id);
  Task<> sign_up(LinkId link, View<Wire::Hello> hello);
  Task<> sign_in(LinkId link, std::string name, std::string password);
  Task<> change_password(Player& player, LinkId link, std::string password);
  void enter(LinkId link, Player& player, const View<Wire::Hello>& hello, const std::string& key);
  void drop_idle_links();
  void tell_delayed();
  void on_ping(LinkId link, const View<Wire::Ping>& message);
  void on_hello(LinkId link, const View<Wire::Hello>& message);
  void greet_waiting();
  void on_login(LinkId link, const View<Wire::Login>& message);
  void on_set_password(Player& player, const View<Wire::SetPassword>& message);
  void refuse_pace(const Player& player, const View<>& message);
  void welcome(LinkId link, Player& player, const std::string& key);
  void deny(LinkId link, std::string_view why);
  void on_moderation(Player& admin, const View<Wire::Admin>& message);
  Edit<Wire::PlayerCard> card_of(Player& player);

  // Players.
  Player* find(std::string_view id);
  Player& make_player(Edit<Account> account);
  std::string bot_name(int64_t number) const;
  std::vector<std::string> people() const;  // all but bots
  void choose_home(Player& player);
  void place_home(Player& player);
  void attach_shared(Player& player);
  // Members of one alliance side by side, the leader first.
  const std::vector<Player*>& in_turn();
  const std::string& guild_of(const Player& player);
  void step(Player& player);
  void step_everybody();
  // Takes the queues of a state to its player and notes what others must hear.
  void settle_changes(Player& player);
  bool take_changes(Player& player);  // false when there is nothing new
  static void seal_letters(Player& player);
  static void note(Player& player, std::string_view topic);
  void check_world();
  void check_guild(const std::string& key);
  void push_state(Player& player);
  void keep_news(Player& player);
  void push_others(double now);
  std::vector<Player*> neighbours(Player& player);
  void follow_up(double now);
  void follow_up(LinkId link, Player& player);
  Edit<OtherPlayer> entry_of(Player& player);
  List marches_of(Player& player);
  void show(Player& player);
  void show_world(const View<World>& before);
  void tell_others(const Player& player, const View<>& message);
  static bool follows(const Player& player, const Player& other);
  const Value& shown_entry(Player& player);
  static const Value& member(Player& player);
  void on_act(Player& player, const View<Wire::Act>& message);
  CommandResult run_command(Player& player, const std::string& command,
                            const View<CommandArgs>& args);
  CommandResult manage_guild(Player& player, GuildOperation operation,
                             const View<CommandArgs>& args);
  void follow_guild(Player& player, const std::string& before, MessageId why_out);
  void refresh_guilds();
  void bring_back_camps();
  void play_bots();
  ChatWorld chat_world();
  ServerArena::World arena_world();

  // Storage.
  // Names the record that is wrong; then nothing may be saved either.
  Failure load();
  std::vector<Storage::Record> changes();
  void save();  // beside the game
  // Given when all that is true now has been saved.
  Answer<bool> saved();
  // False when nothing could be saved.
  bool note_saved(const Storage::Saved& saved);

  ServerLinks links_;
  Accounts accounts_;
  Storage storage_;
  ServerClock clock_;
  std::function<double()> time_;
  std::map<std::string, std::unique_ptr<Player>, std::less<>> players_;
  std::vector<std::pair<Vec2, Player*>> homes_;
  std::map<LinkId, Player*> sessions_;  // signed-in links
  LinkId last_pushed_ = 0, last_followed_ = 0;
  std::vector<Answer<bool>> await_saving_, in_saving_;  // the next one, and the one that runs
  // What is known of a link besides its player.
  struct Guest {
    double since = 0;        // on the clock that goes on during a sleep
    int refusals = 0;        // wrong names and passwords
    bool checking = false;   // a password of his waits for its check
    std::string key{};       // digest of the key that he came with
    bool too_long = false;   // something for him was, and the log says so
    std::string signs_up{};  // as this player, meanwhile
  };
  std::unordered_map<LinkId, Guest> guests_;
  struct Greeting {
    LinkId link = 0;
    View<Wire::Hello> hello{};
  };
  std::map<std::string, Greeting> put_off_;  // by player: the newest of those who greet too often
  // Of a player, by id, and new accounts, by address. A school has one address.
  Allowance pace_{200, 0.05}, new_accounts_{100, 60};
  double save_seconds_ = 5;
  int changed_games_ = 0;  // since the last saving

  Edit<World> world_{Dict()};              // one section for all states
  EditMap<Guild> guilds_{Dict()};          // by key, the same object in every member's state
  Dict claimed_;                           // site → player who lives there
  std::optional<FreeGround> free_ground_;  // from the first home on
  std::vector<Player*> turns_;             // as `in_turn` answers; empty after a change of members
  std::set<Player*> grown_;                // members whose public numbers may be others
  Shared shared_world_;
  std::map<std::string, Shared> shared_guilds_;  // by key; an empty text: dissolved

  std::unique_ptr<ServerArena> arena_;  // from the start on, as it reads the duels' map
  ServerChat chat_;

  double last_frame_ = -1, next_rules_ = 0, next_save_ = 0, next_bots_ = 0;
  Owner tasks_;  // last, as its tasks use all the others
};

}  // namespace kelbrin
