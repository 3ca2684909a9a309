// Arena and duels: what travels between the match host and the duel screen.
#include <algorithm>
#include <cmath>

#include "content/tanks.h"
#include "core/clock.h"
#include "core/text_id.h"
#include "duel/duel_balance.h"
#include "duel/duel_host.h"
#include "game/game.h"
#include "game/i18n.h"
#include "online/net.h"

namespace kelbrin {

namespace {
// Nearest multiple of one part in so many, written with few digits.
double rounded(double number, double parts) {
  return std::floor(number * parts + 0.5) / parts;
}
}  // namespace

void Net::arena_request() {
  send({{"t", "arena_top"}});
}
void Net::arena_find() {
  arena_back = true;
  send({{"t", "arena_find"}, {"tank", arena_tank()}});
}
void Net::arena_cancel() {
  arena_back = false;
  send({{"t", "arena_cancel"}});
}
std::string Net::arena_tank() const {
  const std::string chosen =
      game_ ? game_->core.state.dict("profile").text("arena_tank") : std::string();
  return Tanks::find(chosen) ? chosen : Tanks::first();
}

void Net::duel_call(std::string_view player) {
  send({{"t", "duel_call"}, {"to", player}, {"tank", arena_tank()}});
}
void Net::duel_answer(bool yes) {
  if (duel_invite.empty()) return;
  send({{"t", "duel_answer"}, {"from", duel_invite["from"]}, {"yes", yes}, {"tank", arena_tank()}});
  duel_invite = Dict();
  duel_changed.raise();
}

Net::SentPose Net::duel_input(int64_t number, Vec2 position, double heading, double turret,
                              bool fire, double lag, std::optional<Vec2> push) {
  const SentPose pose{{rounded(position.x, 1000), rounded(position.y, 1000)},
                      rounded(heading, 10000),
                      rounded(turret, 10000)};
  if (fire) ++fire_count_;
  Dict message{{"t", "duel_input"},
               {"n", number},
               {"p", List{pose.position.x, pose.position.y}},
               {"h", pose.heading},
               {"tu", pose.turret},
               {"f", fire},
               {"fc", fire_count_},
               {"l", rounded(lag, 100)},
               {"pg", ping_ms}};
  if (push && std::isfinite(push->x) && std::isfinite(push->y))
    message.set("s", List{push->x, push->y});
  send(message);
  return pose;
}

void Net::duel_ready() {
  send({{"t", "duel_ready"}, {"match", duel.whole("match", -1)}});
}
void Net::duel_note(std::string_view text) {
  send({{"t", "duel_note"}, {"text", text}});
}
void Net::duel_leave() {
  send({{"t", "duel_leave"}});
}
void Net::duel_again(bool yes) {
  send({{"t", "duel_again"}, {"yes", yes}});
}
Net::SnapshotStats Net::snapshot_stats() {
  return std::exchange(snapshot_stats_, {});
}

// --- Being away
// ------------------------------------------------------------------------------------

void Net::note_duel_loss() {
  if (duel_live()) duel_pause = {static_cast<int>(duel.whole("side")), away_left_};
}

void Net::count_away(double seconds) {
  if (connected_ || !duel_live() || duel_pause.side < 0) return;
  away_left_ = std::max(0.0, away_left_ - seconds);
  duel_pause.left = away_left_;
  if (away_left_ <= 0) give_up_duel();
}

void Net::check_duel(const Dict& welcome) {
  if (duel_live() && !welcome.flag("duel")) give_up_duel();
}

void Net::give_up_duel() {
  duel_over_ = true;
  duel_pause = {};
  duel_ended.raise(-1, "gone");
}

// --- Messages
// --------------------------------------------------------------------------------------

void Net::on_arena_top(const Dict& message) {
  arena = message;
  arena_waiting = message.flag("waiting");
  arena_changed.raise();
}
void Net::on_arena_wait(const Dict&) {
  arena_waiting = true;
  arena_changed.raise();
}
void Net::on_arena_cancelled(const Dict&) {
  arena_waiting = false;
  arena_changed.raise();
}

void Net::on_duel_invite(const Dict& message) {
  duel_invite = Dict{{"from", message.text("from")}, {"name", message.text("name", "Player"_t)}};
  duel_changed.raise();
}
void Net::on_duel_declined(const Dict& message) {
  const std::string name = players.dict(message.view("by")).text("name", I18n::text("Opponent"_t));
  show_notice(I18n::fmt("Duel cancelled: %s — %s"_t, {name, I18n::text(message.text("why"))}));
}

void Net::on_duel_start(const Dict& message) {
  DuelBalance::apply(message.dict("balance"));
  duel = message;
  // The name becomes part of a path.
  const auto maps = DuelMap::names();
  if (std::find(maps.begin(), maps.end(), duel.view("map")) == maps.end())
    duel.set("map", DuelMap::DEFAULT);
  duel_over_ = false;
  duel_pause = {};
  away_left_ = DuelHost::AWAY_WAIT;
  fire_count_ = 0;
  duel_invite = Dict();
  arena_waiting = false;
  duel_changed.raise();
  wanted_scene_ = DUEL_SCENE;
  ask_for_scene();
}

// A late or doubled snapshot is older than what is shown already.
bool Net::is_fresh(int64_t match, int64_t number) {
  const double now = clock().steady() * 1000;
  const bool same_match = match == snapshot_match_;
  if (same_match && number >= 0 && number <= snapshot_number_) return false;
  if (same_match) {
    snapshot_stats_.gap = std::max(snapshot_stats_.gap, now - snapshot_time_);
    if (number >= 0 && snapshot_number_ >= 0) {
      snapshot_stats_.lost +=
          static_cast<int>(std::min<int64_t>(number - snapshot_number_ - 1, 1'000'000));
    }
  }
  snapshot_match_ = match;
  snapshot_number_ = number;
  snapshot_time_ = now;
  ++snapshot_stats_.got;
  return true;
}

void Net::on_duel_state(const Dict& message) {
  const Dict state = message.dict("state");
  if (duel.empty() || !is_fresh(message.whole("match", -1), state.whole("n", -1))) return;
  duel.set("state", state);
  duel_state.raise(state);
}

void Net::on_duel_wait(const Dict& message) {
  if (!duel_live() || message.whole("match", -1) != duel.whole("match", -1)) return;
  const int64_t side = message.whole("side", -1);
  const double left = message.num("left");
  duel_pause =
      (side == 0 || side == 1) && left > 0 ? DuelPause{static_cast<int>(side), left} : DuelPause{};
  if (side == duel.whole("side") && left > 0) away_left_ = left;
}

void Net::on_duel_end(const Dict& message) {
  duel_over_ = true;
  duel_pause = {};
  duel_result = {message.list("stats"), message.num("time"), duel.flag("ranked"),
                 message.num("arena"), message.flag("again", true)};
  duel_ended.raise(static_cast<int>(std::clamp<int64_t>(message.whole("winner", -1), -1, 1)),
                   message.text("why"));
}

void Net::on_duel_again(const Dict& message) {
  duel_again_vote.raise(message.flag("yes"));
}

}  // namespace kelbrin
