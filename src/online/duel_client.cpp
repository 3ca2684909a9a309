// What travels between the match host and the duel screen.
#include "online/duel_client.h"

#include <algorithm>
#include <cmath>

#include "content/tanks.h"
#include "core/clock.h"
#include "core/message_id.h"
#include "duel/duel_balance.h"
#include "duel/duel_host.h"
#include "game/game.h"
#include "game/i18n.h"
#include "game/rules/arena_rules.h"
#include "online/other_players.h"
#include "online/session.h"

namespace kelbrin {

namespace {
// Nearest multiple of one part in so many, written with few digits.
double rounded(double number, double parts) {
  return std::floor(number * parts + 0.5) / parts;
}
bool is_bot(std::string_view player) {
  return player.starts_with("bot_");
}
}  // namespace

const MessageRow<DuelClient> DuelClient::MESSAGES[] = {
    on<&DuelClient::on_duel_state>,  on<&DuelClient::on_arena_top>,
    on<&DuelClient::on_arena_wait>,  on<&DuelClient::on_arena_cancelled>,
    on<&DuelClient::on_duel_invite>, on<&DuelClient::on_duel_declined>,
    on<&DuelClient::on_duel_start>,  on<&DuelClient::on_duel_wait>,
    on<&DuelClient::on_duel_end>,    on<&DuelClient::on_duel_again>,
    on<&DuelClient::on_register>,    on<&DuelClient::on_welcome>,
};

bool DuelClient::on_message(const View<>& message) {
  return hand_out(MESSAGES, *this, message);
}

void DuelClient::arena_request() {
  say<Wire::ArenaAsk>({});
}
void DuelClient::arena_find() {
  ask(Wish::BATTLE);
}
void DuelClient::arena_cancel() {
  if (asked_.wish == Wish::BATTLE) return hold({});
  if (deliver<Wire::ArenaCancel>({})) cancelled_ = true;
}
// Tuned numbers can make fights against the arena's bots unranked.
bool DuelClient::arena_back() const {
  return duel.flag("ranked") ||
         ArenaRules::bot_number(duel.record<Wire::DuelFoe>("foe").view("id")) > 0;
}
std::string DuelClient::arena_tank() const {
  if (!game_) return Tanks::first();
  const View<CommandArgs> asked = game_->asked("arena_tank");
  const std::string chosen = asked.empty()
                                 ? game_->core.section<Profile>("profile").text("arena_tank")
                                 : asked.text("tank");
  return Tanks::find(chosen) ? chosen : Tanks::first();
}

void DuelClient::duel_call(std::string_view player) {
  ask(Wish::CALL, player);
}
void DuelClient::duel_answer(bool yes) {
  if (duel_invite.empty()) return;
  if (yes) return ask(Wish::ANSWER, duel_invite.view("from"));
  if (!deliver(answer(false))) return;
  duel_invite = Dict();
  if (asked_.wish == Wish::ANSWER) hold({});
  duel_changed.raise();
}
View<> DuelClient::answer(bool yes) const {
  return Wire::make<Wire::DuelAnswer>(
      {{"from", duel_invite["from"]}, {"yes", yes}, {"tank", arena_tank()}});
}

// ── What the player asks for ────────────────────────────────────────────────────────────────────

void DuelClient::ask(Wish wish, std::string_view player) {
  Asked asked{wish, std::string(player), session_.my_id()};
  if (session_.connected() && !at_hand()) {
    duel_likely.raise();
    fetches_.begin();
    return hold(std::move(asked));
  }
  hold({});
  if (deliver(message_for(asked))) on_sent(asked);
}

// The newest wish takes the place of the one before.
void DuelClient::hold(Asked asked) {
  const Wish before = std::exchange(asked_, std::move(asked)).wish;
  if (before == asked_.wish) return;
  arena_changed.raise();
  duel_changed.raise();
}

void DuelClient::look_after_asked(double seconds) {
  if (asked_.wish == Wish::NONE) return;
  if (asked_.by != session_.my_id()) return hold({});  // he has signed out
  // Over a link that is being renewed it goes a moment later.
  if (at_hand() && session_.deliver(message_for(asked_))) {
    on_sent(std::exchange(asked_, {}));
  } else if (fetches_.in_vain(seconds)) {
    hold({});
    show_notice(I18n::text(GameLink::LOST));
  }
}

// Made when it is sent: the tank may have been changed meanwhile.
View<> DuelClient::message_for(const Asked& asked) const {
  if (asked.wish == Wish::ANSWER) return answer(true);
  if (asked.wish == Wish::CALL)
    return Wire::make<Wire::DuelCall>({{"to", asked.player}, {"tank", arena_tank()}});
  return Wire::make<Wire::ArenaFind>({{"tank", arena_tank()}});
}

void DuelClient::on_sent(const Asked& asked) {
  left_ = cancelled_ = false;  // from now on a duel that begins is wanted
  duel_likely.raise();
  if (asked.wish == Wish::BATTLE) {
    arena_waiting = true;  // unless the server says otherwise
    return arena_changed.raise();
  }
  sent_ = asked;
  sent_at_ = clock().awake();
  if (asked.wish == Wish::ANSWER) {
    duel_invite = Dict();
  } else if (!is_bot(asked.player)) {  // bots accept at once
    show_notice(I18n::text("Challenge sent — waiting for the opponent"_t));
  }
  duel_changed.raise();
}

std::string DuelClient::awaited() const {
  if (asked_.wish == Wish::NONE && arena_waiting) return I18n::text("Finding an opponent…"_t);
  if (asked_.wish == Wish::NONE && sent_.wish == Wish::CALL && !is_bot(sent_.player))
    return I18n::fmt("Waiting for %s to accept the duel"_t, {name_of(sent_.player)});
  const bool waits = asked_.wish != Wish::NONE || sent_.wish != Wish::NONE;
  return waits ? I18n::text("Loading"_t) : std::string();
}

// The server tells when a challenge has run out, unless it has been started anew meanwhile.
void DuelClient::look_after_sent() {
  constexpr double LATE = 5;  // seconds
  if (sent_.wish == Wish::NONE) return;
  if (sent_.by != session_.my_id()) return forget_sent();
  if (clock().awake() - sent_at_ < DuelHost::INVITE_TTL + LATE) return;
  tell_declined(std::exchange(sent_, {}).player, "challenge expired"_t.id());
  duel_changed.raise();
}

void DuelClient::forget_sent() {
  if (std::exchange(sent_, {}).wish != Wish::NONE) duel_changed.raise();
}

// Nobody would hear the answer any more.
void DuelClient::drop_invite() {
  const std::string from = duel_invite.text("from");
  duel_invite = Dict();
  if (asked_.wish != Wish::ANSWER) return;
  hold({});
  tell_declined(from, "challenge expired"_t.id());
}

// ── The duel ────────────────────────────────────────────────────────────────────────────────────

DuelClient::SentPose DuelClient::duel_input(int64_t number, Vec2 position, double heading,
                                            double turret, bool fire, double lag,
                                            std::optional<Vec2> push) {
  const SentPose pose{{rounded(position.x, 1000), rounded(position.y, 1000)},
                      rounded(heading, 10000),
                      rounded(turret, 10000)};
  if (fire) ++fire_count_;
  Edit<Wire::DuelInput> message =
      Wire::make<Wire::DuelInput>({{"n", number},
                                   {"p", List{pose.position.x, pose.position.y}},
                                   {"h", pose.heading},
                                   {"tu", pose.turret},
                                   {"f", fire},
                                   {"fc", fire_count_},
                                   {"l", rounded(lag, 100)},
                                   {"pg", session_.ping_ms}});
  if (push && std::isfinite(push->x) && std::isfinite(push->y))
    message.set("s", List{push->x, push->y});
  send(message);
  return pose;
}

void DuelClient::duel_ready() {
  ready_ = duel_live();
  say<Wire::DuelReady>({{"match", duel_live() ? duel.whole("match", -1) : -1}});
}
void DuelClient::duel_note(std::string_view text) {
  say<Wire::DuelNote>({{"text", text}});
}
void DuelClient::duel_leave() {
  left_ = true;
  say<Wire::DuelLeave>({});
}
void DuelClient::duel_again(bool yes) {
  left_ = !yes;  // nobody may hear it, and the rematch begin
  say<Wire::DuelAgain>({{"yes", yes}});
}
DuelClient::SnapStats DuelClient::snap_stats() {
  return std::exchange(snap_stats_, {});
}

// ── Being away ──────────────────────────────────────────────────────────────────────────────────

void DuelClient::on_lost() {
  if (session_.unheard()) forget_sent();  // it may not have arrived, as the player is told
  if (!duel_live()) return;
  const int own = static_cast<int>(duel.whole("side"));
  // The host has missed the player for as long as nothing came from there.
  if (duel_wait.side != own)
    away_left_ -= std::clamp(session_.silence() - DuelHost::SILENT, 0.0, away_left_);
  duel_wait = {own, away_left_};
}

void DuelClient::frame(double seconds) {
  if (!duel_invite.empty() && clock().awake() - invited_at_ > DuelHost::INVITE_TTL) {
    drop_invite();
    duel_changed.raise();
  }
  look_after_asked(seconds);
  look_after_sent();
  // Who has slept first reads what came meanwhile.
  if (duel_live() && seconds < Session::WAKE_GAP && session_.silence() >= SILENT_LINK)
    session_.retry();
  if (session_.connected() || !duel_live() || duel_wait.side < 0) return;
  away_left_ = std::max(0.0, away_left_ - seconds);
  duel_wait.left = away_left_;
  if (away_left_ <= 0) give_up();
}

// Whoever signs in may be somebody else, or fight already, from another device.
void DuelClient::on_register(const View<Wire::Register>&) {
  left_ = cancelled_ = false;
}

void DuelClient::on_welcome(const View<Wire::Welcome>& welcome) {
  if (cancelled_) {
    say<Wire::ArenaCancel>({});  // nobody may have heard it
  } else if (arena_waiting) {
    arena_request();  // the search may have ended with the link
  }
  if (!welcome.flag("duel")) {
    if (duel_live()) give_up();  // the server has ended it meanwhile
  } else if (left_) {
    // Nobody heard it without a link. A fight that has not begun is called off, any other is lost.
    duel_again(false);
    duel_leave();
  } else if (!duel_live() || ready_) {
    // The program has begun anew, or a rematch has: the server tells of the duel once more. Or the
    // old link has lost this word, for which both players wait.
    duel_ready();
  }
}

void DuelClient::give_up() {
  over_ = left_ = true;
  duel_wait = {};
  duel_result = {.why = "gone"};
  duel_ended.raise(-1, "gone");
}

// ── Messages ────────────────────────────────────────────────────────────────────────────────────

void DuelClient::on_arena_top(const View<Wire::ArenaTop>& message) {
  arena = message.copy();
  arena_waiting = message.flag("waiting");
  arena_changed.raise();
}
void DuelClient::on_arena_wait(const View<Wire::ArenaWait>&) {
  arena_waiting = true;
  arena_changed.raise();
}
void DuelClient::on_arena_cancelled(const View<Wire::ArenaCancelled>&) {
  arena_waiting = cancelled_ = false;
  arena_changed.raise();
}

void DuelClient::on_duel_invite(const View<Wire::DuelInvite>& message) {
  if (duel_invite.view("from") != message.view("from")) drop_invite();
  duel_invite = Edit<Wire::DuelInvite>{{"from", message.text("from")},
                                       {"name", message.text("name", I18n::text("Player"_t))}};
  invited_at_ = clock().awake();
  duel_likely.raise();
  duel_changed.raise();
}
void DuelClient::on_duel_declined(const View<Wire::DuelDeclined>& message) {
  // Of two who have accepted each other's challenge one was too late, which nobody needs to know.
  if (duel_live() && duel.record<Wire::DuelFoe>("foe")["id"] == message["by"]) return;
  if (sent_.player == message.view("by")) forget_sent();
  tell_declined(message.view("by"), message.view("why"));
}
void DuelClient::tell_declined(std::string_view by, std::string_view why) {
  show_notice(
      I18n::fmt("Duel cancelled: %s — %s"_t, {name_of(by), I18n::text(MessageId::from_data(why))}));
}
std::string DuelClient::name_of(std::string_view player) const {
  return others_.players[player].text("name", I18n::text("Opponent"_t));
}

void DuelClient::on_duel_start(const View<Wire::DuelStart>& message) {
  if (cancelled_) return;  // an opponent was found just before the server heard of it
  DuelBalance::apply(message["balance"].dict());
  duel = message.copy();
  // The name becomes part of a path.
  const auto maps = DuelMap::names();
  if (std::find(maps.begin(), maps.end(), duel.view("map")) == maps.end())
    duel.set("map", DuelMap::DEFAULT);
  over_ = left_ = ready_ = false;
  duel_wait = {};
  duel_result = {};
  away_left_ = DuelHost::AWAY_WAIT;
  fire_count_ = 0;
  snap_match_ = -1;  // a server started anew numbers its matches from the first
  duel_invite = Dict();
  arena_waiting = false;
  asked_ = sent_ = {};
  duel_changed.raise();
}

// A late or doubled snapshot is older than what is shown already.
bool DuelClient::is_fresh(int64_t match, int64_t number) {
  const double now = clock().steady() * 1000;
  const bool same_match = match == snap_match_;
  if (same_match && number >= 0 && number <= snap_number_) return false;
  if (same_match) {
    snap_stats_.gap = std::max(snap_stats_.gap, now - snap_time_);
    if (number >= 0 && snap_number_ >= 0) {
      snap_stats_.lost += static_cast<int>(std::min<int64_t>(number - snap_number_ - 1, 1'000'000));
    }
  }
  snap_match_ = match;
  snap_number_ = number;
  snap_time_ = now;
  ++snap_stats_.got;
  return true;
}

void DuelClient::on_duel_state(const View<Wire::DuelState>& message) {
  const auto state = message.record<Wire::DuelSnapshot>("state");
  if (duel.empty() || !is_fresh(message.whole("match", -1), state.whole("n", -1))) return;
  duel.set("state", state);
  duel_state.raise(state);
}

void DuelClient::on_duel_wait(const View<Wire::DuelWait>& message) {
  if (!duel_live() || message.whole("match", -1) != duel.whole("match", -1)) return;
  const int64_t side = message.whole("side", -1);
  const double left = message.num("left");
  duel_wait = (side == 0 || side == 1) && left > 0 ? Wait{static_cast<int>(side), left} : Wait{};
  if (side == duel.whole("side") && left > 0) away_left_ = left;
}

void DuelClient::on_duel_end(const View<Wire::DuelEnd>& message) {
  over_ = true;
  duel_wait = {};
  duel_result = {static_cast<int>(std::clamp<int64_t>(message.whole("winner", -1), -1, 1)),
                 message.text("why"),
                 message.list("stats"),
                 message.num("time"),
                 duel.flag("ranked"),
                 message.num("arena"),
                 message.flag("again", true)};
  duel_ended.raise(duel_result.winner, duel_result.why);
}

void DuelClient::on_duel_again(const View<Wire::DuelAgain>& message) {
  duel_again_vote.raise(message.flag("yes"));
}

}  // namespace kelbrin
