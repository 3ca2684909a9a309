// The running game, as the rest of the client plays it. Offline it runs the rules on the player's
// own state; online it sends commands to the game server and shows the states that come back. Views
// listen to its four signals.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/command_line.h"
#include "core/messages.h"
#include "core/owner.h"
#include "core/signal.h"
#include "core/task.h"
#include "core/value.h"
#include "game/command_names.h"
#include "game/command_result.h"
#include "game/game_core.h"
#include "game/game_link.h"
#include "game/save_file.h"
#include "game/time_text.h"

namespace kelbrin {

struct GameSetup {
  bool online = false;
  std::string save_path;  // full

  // The usual file of each way to play, unless "--save=" names another.
  static GameSetup from(const CommandLine& line, bool online);
};

// What a server sends after every change.
struct ServerSnapshot {
  View<> state;
  Views<> topics;
  Views<> notices;
  Views<GivenReward> rewards;
  Views<NewsItem> news;
  Views<> notice_keys;  // beside `notices`: note records to show instead, where there is one
};

class Game : public Owner {
 public:
  static constexpr double SAVE_DELAY = 2.0;                 // seconds after the last change
  static constexpr double LONGEST_UNSAVED = 10.0;           // seconds after the first one
  static constexpr double SAVE_AGAIN = 5.0;                 // seconds after a failure
  static constexpr double RULES_STEP = 0.2;                 // seconds of frame time
  static constexpr double MAX_CATCH_UP = 30 * 24 * 3600.0;  // seconds at once

  // Loads the saved game or begins a new one. The link is for online play and must outlive the
  // game.
  explicit Game(GameSetup setup, GameLink* link = nullptr);

  // Read by everybody; changed only by commands.
  const GameCore& core = core_;
  const SaveFile& file = file_;
  // Factor on the game clock, for developers.
  double speed = 1.0;

  bool online() const { return online_; }
  double now() const { return core.now(); }
  View<Profile> profile() const { return core.section<Profile>("profile"); }
  int64_t power() const;

  // Runs or sends a command. Offline every signal of it is raised before this returns; online the
  // answer is only {ok, pending}. A refusal becomes a notice, unless the arguments say {quiet:
  // true}. While a command waits for its answer, the same one again is the same deed: it is sent
  // once, and whoever gave it gets the one answer.
  CommandResult act(CommandName command, const View<CommandArgs>& args = {});
  // The same, waiting for the server's answer when online.
  Task<CommandResult> request(CommandName command, View<CommandArgs> args = {});
  // What was given with the newest such command that still waits for its answer, else nothing. Who
  // changes the same thing again goes on from there, not from the state of before.
  View<CommandArgs> asked(CommandName command) const;
  void apply_server(const ServerSnapshot& snapshot);
  // The server's clock shows something between the two, rather the earlier one.
  void set_clock_within(double earliest, double latest);
  // The player's place on the shared map, and the sites that real players' bases take.
  void set_home(Cell cell) { core_.home_cell = cell; }
  void claim_site(std::string_view site, std::string_view player);
  void forget_claims() { core_.claimed = Dict(); }

  // Every frame, also while the rest of the game is paused.
  void frame(double seconds);
  // The window closes, loses the focus, or the system pauses the program.
  void suspend() { save(); }
  void resume() { catch_up(); }
  // Returns when the game is kept.
  void save();

  // Replaces the whole game, for developers.
  void load_state(const View<>& state);
  void reset();

  // A command is given; offline it has its answer already.
  Signal<Answer<CommandResult>> commanded;
  Signal<std::string> changed;  // one ChangeTopic at a time
  Signal<std::string> notice;   // others may raise it with texts of their own
  Signal<Text, RewardBundle> rewarded;
  Signal<View<>> news_posted;

 private:
  void load();
  void take_over();
  void restart();
  double device_time() const;
  void pass_time(double seconds);
  void catch_up();
  void flush();
  void tell_news();
  void start_saving();
  struct Deed {
    CommandName command;
    View<CommandArgs> args;
    Answer<CommandResult> answer;
  };
  CommandResult run_here(CommandName command, const View<CommandArgs>& args);
  Answer<CommandResult> send(CommandName command, const View<CommandArgs>& args);
  Task<> fetch_answer(Deed deed);
  CommandResult lost_link(const View<CommandArgs>& args);

  GameCore core_;
  GameLink* link_;
  std::vector<Deed> unanswered_;
  bool online_;
  double caught_up_ = 0;    // device time up to which the game clock has run
  double next_change_ = 0;  // when time alone changes something, on the game clock
  double rules_timer_ = 0;  // frame time since the last rules step
  double save_at_ = -1;     // on the steady clock; below 0 when nothing is to be saved
  double save_by_ = 0;      // the latest that further changes can put it off to
  SaveFile file_;
};

}  // namespace kelbrin
