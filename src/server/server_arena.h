// The server's arena: the ranking, the search for an opponent, and the host of all duels with what
// it asks about the players.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/allowance.h"
#include "core/value.h"
#include "duel/duel_host.h"
#include "game/message_table.h"
#include "game/wire.h"

namespace kelbrin {

class GameCore;

class ServerArena {
 public:
  // What the arena asks about the players.
  struct World {
    std::function<bool(const std::string& id, const View<>& message)> send;
    std::function<GameCore*(const std::string& id)> game_of;  // null: no such player
    std::function<void(const std::string& id)> settle;        // the arena has changed his game
    std::function<std::vector<std::string>()> people;         // all players but bots
    std::function<double(const std::string& id)> rtt_of;      // ms, -1 when unknown
    std::function<bool(const std::string& id)> is_here;       // online
  };
  explicit ServerArena(World world);

  // Answers whether it was a message of arena or duels.
  bool on_message(const std::string& player, const View<>& message);
  // Once a server frame, with the seconds since the last one.
  void frame(double elapsed);

  void on_lost(const std::string& player);  // the link dropped
  void on_back(const std::string& player);  // and is back, signed in
  void on_gone(const std::string& player);  // for good
  bool in_match(const std::string& player) const { return duels_.in_match(player); }

  // The change set of the duels' numbers.
  void set_numbers(const View<>& changes) { duels_.set_numbers(changes); }
  const View<>& numbers() const { return duels_.numbers(); }

 private:
  struct Search {
    std::string id;
    double since;
  };
  static const MessageRow<ServerArena, const std::string&> MESSAGES[];
  void on_top(const std::string& player, const View<Wire::ArenaAsk>& message);
  void on_find(const std::string& player, const View<Wire::ArenaFind>& message);
  void on_cancel(const std::string& player, const View<Wire::ArenaCancel>& message);
  template <class M>
  void say(const std::string& player, Wire::Fields<M> fields) {
    world_.send(player, Wire::make<M>(fields));
  }

  DuelHost::Links duel_links();
  std::string name_of(const std::string& id) const;
  int64_t stars_of(const std::string& id) const;
  struct Rank {
    std::string id;
    int64_t stars;
  };
  const std::vector<Rank>& ranking();
  std::array<int64_t, 2> settle_duel(const std::array<std::string, 2>& ids, int winner);
  bool can_retry(const std::array<std::string, 2>& ids, int winner) const;
  void fight_bot(const std::string& player, int64_t number);
  void stop_search(const std::string& player);
  void run_searches();

  World world_;
  DuelHost duels_;
  std::vector<Search> searches_;
  std::vector<Rank> ranking_;  // the best first
  double ranked_at_ = -1;
  Allowance challenges_{5, 5};
};

}  // namespace kelbrin
