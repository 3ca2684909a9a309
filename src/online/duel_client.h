// The client's half of arena and duels: challenges, the search for an opponent, the running duel
// with its newest snapshot, and the countdown of a side that is away. The duel screen plays over
// it.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "core/geometry.h"
#include "core/page.h"
#include "core/signal.h"
#include "online/net_part.h"

namespace kelbrin {

class OtherPlayers;

class DuelClient : public NetPart {
 public:
  static constexpr double SILENT_LINK = 10;  // seconds of silence that end the link of a fight

  DuelClient(Session& session, const OtherPlayers& others) : NetPart(session), others_(others) {}

  // Has all come that a duel shows? The host calls a duel off when one side takes too long to load,
  // so what the player asks for waits until then.
  std::function<bool()> at_hand = [] { return true; };
  enum class Wish : uint8_t { NONE, BATTLE, CALL, ANSWER };
  Wish waiting_wish() const { return asked_.wish; }
  // What has to happen before the duel that the player has asked for begins, in his language; empty
  // when he has asked for none. `duel_changed` and `arena_changed` tell of a new one.
  std::string awaited() const;

  // ── Arena ─────────────────────────────────────────────────────────────────────────────────────
  View<Wire::ArenaTop> arena;  // the last ranking
  bool arena_waiting = false;  // the server looks for an opponent
  void arena_request();
  void arena_find();
  void arena_cancel();
  bool arena_back() const;  // the duel came from the arena page, which opens again afterwards
  std::string arena_tank() const;
  Signal<> arena_changed;

  // ── Challenges ────────────────────────────────────────────────────────────────────────────────
  View<Wire::DuelInvite> duel_invite;  // empty when there is none
  void duel_call(std::string_view player);
  void duel_answer(bool yes);

  // ── The duel ──────────────────────────────────────────────────────────────────────────────────
  // The start record with the newest snapshot in "state"; the duel screen empties it.
  Edit<Wire::DuelStart> duel{Dict()};
  bool duel_live() const { return !duel.empty() && !over_; }
  struct Wait {
    int side = -1;  // -1: nobody is away
    double left = 0;
  };
  Wait duel_wait;
  struct Result {
    int winner = -1;
    std::string why;  // empty while the duel runs
    Views<> stats;    // of side 0 and 1; empty when the host did not tell the end
    double time = 0;
    bool ranked = false;
    double arena = 0;  // this player's star change
    bool again = true;
  };
  Result duel_result;
  struct SentPose {
    Vec2 position;
    double heading, turret;
  };
  // Answers the rounded pose, so that both ends go on from the same numbers.
  SentPose duel_input(int64_t number, Vec2 position, double heading, double turret, bool fire,
                      double lag = 0, std::optional<Vec2> push = {});
  void duel_ready();
  void duel_note(std::string_view text);
  void duel_leave();
  void duel_again(bool yes);
  struct SnapStats {
    double gap = 0;  // ms, the largest
    int got = 0, lost = 0;
  };
  // Since the last call.
  SnapStats snap_stats();

  Signal<> duel_likely;   // one may begin at any moment
  Signal<> duel_changed;  // challenged, answered or started
  Signal<View<Wire::DuelSnapshot>> duel_state;
  Signal<int, std::string> duel_ended;  // winner, why
  Signal<bool> duel_again_vote;

  bool on_message(const View<>& message);
  void on_lost();
  void frame(double seconds);

 private:
  static const MessageRow<DuelClient> MESSAGES[];
  void on_arena_top(const View<Wire::ArenaTop>& message);
  void on_arena_wait(const View<Wire::ArenaWait>& message);
  void on_arena_cancelled(const View<Wire::ArenaCancelled>& message);
  void on_duel_invite(const View<Wire::DuelInvite>& message);
  void on_duel_declined(const View<Wire::DuelDeclined>& message);
  void on_duel_start(const View<Wire::DuelStart>& message);
  void on_duel_state(const View<Wire::DuelState>& message);
  void on_duel_wait(const View<Wire::DuelWait>& message);
  void on_duel_end(const View<Wire::DuelEnd>& message);
  void on_duel_again(const View<Wire::DuelAgain>& message);
  void on_register(const View<Wire::Register>& message);
  void on_welcome(const View<Wire::Welcome>& message);
  void give_up();
  struct Asked {
    Wish wish = Wish::NONE;
    std::string player;  // who is called or answered
    std::string by;      // the account that asked
  };
  void ask(Wish wish, std::string_view player = {});
  void hold(Asked asked);
  void look_after_asked(double seconds);
  void look_after_sent();
  void forget_sent();
  void tell_declined(std::string_view by, std::string_view why);
  std::string name_of(std::string_view player) const;
  View<> message_for(const Asked& asked) const;
  View<> answer(bool yes) const;
  void on_sent(const Asked& asked);
  void drop_invite();
  bool is_fresh(int64_t match, int64_t number);

  const OtherPlayers& others_;
  Asked asked_;
  Asked sent_;  // a challenge or a yes to one, until the server has decided
  double sent_at_ = 0;
  FetchWatch fetches_;
  bool cancelled_ = false;  // the search, and the server has not confirmed it yet
  bool over_ = true;
  bool ready_ = false;    // the field of this duel is seen
  bool left_ = false;     // by the player, or by a link that was away for too long
  double away_left_ = 0;  // seconds that the player may still be away in this duel
  double invited_at_ = 0;
  int64_t fire_count_ = 0;
  int64_t snap_match_ = -1, snap_number_ = -1;
  double snap_time_ = 0;
  SnapStats snap_stats_;
};

}  // namespace kelbrin
