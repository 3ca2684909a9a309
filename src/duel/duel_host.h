// The authority over all duels of a game server: turns challenges into matches, runs each at 20
// steps a second, believes players' poses within limits, drives bots, and ends matches with a
// result. It knows no sockets: messages go out through a callback, and time comes from the
// program's clock.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/value.h"
#include "duel/duel_bot.h"
#include "duel/duel_sim.h"
#include "duel/move_check.h"
#include "game/message_table.h"
#include "game/wire.h"

namespace kelbrin {

class DuelHost {
 public:
  static constexpr double TICK = 20;        // steps a second
  static constexpr double READY_WAIT = 15;  // for both sides to report ready
  static constexpr double AWAY_WAIT = 15;   // a side may be away this long in one match
  static constexpr double SILENT = 3;       // silence after which a side counts as away
  static constexpr double INVITE_TTL = 60;
  static constexpr double AGAIN_TTL = 1800;  // of a rematch offer

  struct Links {
    // Hands a message to a player; false when he cannot be reached. Is asked for bots too.
    std::function<bool(const std::string& id, const View<>& message)> send;
    std::function<std::string(const std::string& id)> name_of;
    // The rest may stay empty.
    // Settles a ranked match; answers the rating change of each side.
    std::function<std::array<int64_t, 2>(const std::array<std::string, 2>& ids, int winner)>
        on_ranked;
    std::function<bool(const std::array<std::string, 2>& ids, int winner)> can_retry;
    std::function<double(const std::string& bot)> stars_of;
    std::function<double(const std::string& id)> rtt_of;  // ms; negative: unknown
    std::function<bool(const std::string& id)> is_here;   // whether he can be reached
  };

  // All matches are fought on one map; without one every challenge is declined.
  explicit DuelHost(Links links,
                    std::shared_ptr<const DuelMap> map = DuelMap::named(DuelMap::DEFAULT));
  ~DuelHost();

  // Answers whether it was a duel message.
  bool on_message(const std::string& id, const View<>& message);
  // Once a server frame, with the seconds since the last one.
  void process(double elapsed);

  void on_lost(const std::string& id);  // the link dropped
  void on_back(const std::string& id);  // and is back, signed in
  void on_gone(const std::string& id);  // the player has left for good

  // Begins a match at once; neither may be in one.
  void start(const std::string& first, const std::string& second, bool ranked = false);
  void set_tank(const std::string& id, std::string_view kind);
  // For whoever has changed his mind: ends his match unrated if it still waits for its players.
  // Answers whether it did.
  bool call_off(const std::string& id);

  // Change set for all matches to come; running ones finish with theirs.
  void set_numbers(const View<>& changes);
  const View<>& numbers() const { return numbers_; }

  struct MatchInfo {
    int64_t key;
    std::array<std::string, 2> ids;
    std::array<int, 2> hp;
  };
  std::vector<MatchInfo> matches() const;
  bool in_match(const std::string& id) const { return playing_.contains(id); }

 private:
  struct Match;
  struct Invite {
    std::string from;
    double at;
  };
  struct Rematch {
    std::array<std::string, 2> ids;
    std::map<std::string, bool> votes;
    double until;
    bool ranked;
  };
  using Key = int64_t;

  // Messages.
  static const MessageRow<DuelHost, const std::string&> MESSAGES[];
  void on_call(const std::string& id, const View<Wire::DuelCall>& message);
  void on_answer(const std::string& id, const View<Wire::DuelAnswer>& message);
  void on_ready(const std::string& id, const View<Wire::DuelReady>& message);
  void on_leave(const std::string& id, const View<Wire::DuelLeave>& message);
  void on_input(const std::string& id, const View<Wire::DuelInput>& message);
  void on_again(const std::string& id, const View<Wire::DuelAgain>& message);
  void vote(const std::string& id, bool yes);
  void refuse_rematches(const std::string& id);
  void on_note(const std::string& id, const View<Wire::DuelNote>& message);
  template <class M>
  bool say(const std::string& id, Wire::Fields<M> fields) const {
    return links_.send(id, Wire::make<M>(fields).handle());
  }
  template <class M>
  void say_both(const std::array<std::string, 2>& ids, Wire::Fields<M> fields) const {
    const View<> message = Wire::make<M>(fields).handle();
    for (const std::string& id : ids) links_.send(id, message);
  }
  void decline(const std::string& to, const std::string& by, std::string_view why) const;
  // Takes back the challenge to this player. Its challenger hears why, unless that is `spared`.
  void drop_invite(const std::string& id, std::string_view why, std::string_view spared = {});
  void drop_old_invites();

  // Matches.
  Match* match_of(const std::string& id, int* side = nullptr);
  std::shared_ptr<const DuelTables> newest_tables();
  std::string kind_for(const std::string& id, const DuelTables& tables);
  void tell_start(const Match& match, int side) const;
  void count_down(Match& match);
  void accept_input(Match& match, int side, const View<Wire::DuelInput>& message);
  void process_match(Match& match, double elapsed);
  // Answers whether the match goes on.
  bool step_match(Match& match);
  void send_state(Match& match);
  void end(Match& match, int winner, std::string_view why);
  void settle(Key key);

  // Sides that are away.
  void pause(Match& match, int side);
  void come_back(Match& match, int side);
  void take_in(Match& match, int side);
  // Answers whether somebody is missing; the match may then have ended.
  bool waits(Match& match, double elapsed);
  void tell_wait(Match& match);
  void leave(const std::string& id, std::string_view why);

  void write_desync(const std::string& id, std::string_view text);

  Links links_;
  std::shared_ptr<const DuelMap> map_;
  std::map<std::string, Invite> invites_;  // by the challenged player
  std::map<Key, std::unique_ptr<Match>> matches_;
  std::map<std::string, Key> playing_;  // people only
  std::map<std::string, std::string> tanks_;
  std::map<Key, Rematch> rematches_;  // by the ended match
  Key last_key_ = 0;
  Random random_;

  Dict numbers_;
  std::shared_ptr<const DuelTables> tables_;
  std::shared_ptr<const Content> tables_content_;  // what they were made from

  struct Desync {
    double written = -1000;
    int64_t skipped = 0;
  };
  std::map<std::string, Desync> desyncs_;
};

}  // namespace kelbrin
