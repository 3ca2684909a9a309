// What players' programs send during a match, and what happens when they fall silent.
#include <algorithm>
#include <cmath>

#include "core/clock.h"
#include "core/files.h"
#include "core/format.h"
#include "core/log.h"
#include "core/text.h"
#include "duel/duel_match.h"

namespace kelbrin {

namespace {

constexpr double VIEW_SLACK = 0.2;    // seconds that a view may lag behind more than the round trip
constexpr double SHORT_OF = 0.02;     // cells a cut move must lack to be reported
constexpr double DESYNC_EVERY = 0.5;  // least seconds between two lines about one player
constexpr const char* DESYNC_LOG = "duel_desync.log";
// A full log begins anew; the one before is kept.
constexpr const char* FULL_LOG = "duel_desync.old.log";
constexpr int64_t MOST_LOG = 4 << 20;  // bytes
constexpr size_t MOST_NOTE = 300;      // characters
// Inputs come 20 times a second; numbers far beyond that belong to another match.
constexpr double MOST_INPUTS = 30, SPARE_INPUTS = 100;

double now() {
  return clock().awake();
}

std::optional<double> finite(const Value& value) {
  return value.is_number() && std::isfinite(value.num()) ? std::optional(value.num())
                                                         : std::nullopt;
}
// No map is larger: sums of two points must stay numbers.
std::optional<Vec2> point(const Value& value) {
  constexpr double FAR = 1000;
  const Views<> pair = value.list();
  const auto x = finite(pair[0]), y = finite(pair[1]);
  if (pair.size() != 2 || !x || !y) return std::nullopt;
  return Vec2(std::clamp(*x, -FAR, FAR), std::clamp(*y, -FAR, FAR));
}

}  // namespace

const MessageRow<DuelHost, const std::string&> DuelHost::MESSAGES[] = {
    on<&DuelHost::on_input>, on<&DuelHost::on_call>,  on<&DuelHost::on_answer>,
    on<&DuelHost::on_ready>, on<&DuelHost::on_leave>, on<&DuelHost::on_again>,
    on<&DuelHost::on_note>,
};

bool DuelHost::on_message(const std::string& id, const View<>& message) {
  if (message["tank"].is_text()) set_tank(id, message.view("tank"));
  return hand_out(MESSAGES, *this, message, id);
}

void DuelHost::on_leave(const std::string& id, const View<Wire::DuelLeave>&) {
  leave(id, "left");
}

void DuelHost::on_input(const std::string& id, const View<Wire::DuelInput>& message) {
  int side = 0;
  Match* match = match_of(id, &side);
  if (!match) return;
  if (!match->sim.frozen()) match->live[side] = true;
  if (match->is_away(side)) come_back(*match, side);
  if (!match->away.empty()) {
    match->heard[side] = now();
    return;
  }
  if (const auto n = finite(message["n"])) {
    if (*n < static_cast<double>(match->ack[side])) return;
    if (*n > MOST_INPUTS * (now() - match->born) + SPARE_INPUTS) return;
  }
  accept_input(*match, side, message);
}

void DuelHost::accept_input(Match& match, int side, const View<Wire::DuelInput>& message) {
  DuelSim& sim = match.sim;
  DuelTankState& tank = sim.tanks[side];
  WantedPose wanted{.turret = finite(message["tu"])};
  if (!sim.frozen()) {
    wanted.pos = point(message["p"]);
    wanted.heading = finite(message["h"]);
    // Pushes that the player's program did not know of yet when it sent its pose.
    if (wanted.pos && message.has("s"))
      *wanted.pos += tank.shoved - point(message["s"]).value_or(tank.shoved);
  }
  const double gap = now() - match.heard[side];
  const std::string reason = accept_pose(sim, side, wanted, gap, match.budget[side]);
  const double lacking = wanted.pos ? wanted.pos->distance(tank.pos) : 0;
  if (!reason.empty() && lacking > SHORT_OF) {
    const Value n = message["n"].is_number() ? message["n"] : Value("?");
    write_desync(match.ids[side],
                 fill("сервер урезал ход %s: %s, недостало %.3f клетки, пауза %.2f с",
                      {n, reason, lacking, gap}));
  }
  match.heard[side] = now();

  if (const auto lag = finite(message["l"])) {
    const double trip = links_.rtt_of ? links_.rtt_of(match.ids[side]) : -1;
    sim.lag[side] = std::clamp(*lag, 0.0, 1.0);
    if (trip >= 0) sim.lag[side] = std::min(sim.lag[side], trip / 1000 + VIEW_SLACK);
  }
  if (const auto n = finite(message["n"])) match.ack[side] = to_whole(*n);
  if (const auto ping = finite(message["pg"]))
    match.ping[side] = to_whole(std::clamp(*ping, -1.0, 9999.0));

  // A press whose message was lost still counts: the next one carries a higher number of presses.
  bool fire = message.flag("f");
  if (const auto count = finite(message["fc"])) {
    fire = to_whole(*count) > match.fire_count[side];
    match.fire_count[side] = std::max(match.fire_count[side], to_whole(*count));
  }
  match.inputs[side] = {.fire = fire || match.inputs[side].fire};
}

// ── Sides that are away ─────────────────────────────────────────────────────────────────────────

void DuelHost::on_lost(const std::string& id) {
  int side = 0;
  Match* match = match_of(id, &side);
  if (!match || match->sim.start_in < 0) return leave(id, "gone");
  pause(*match, side);
}

void DuelHost::on_back(const std::string& id) {
  int side = 0;
  Match* match = match_of(id, &side);
  // The player has read that his link was lost, which the host may not have noticed.
  if (!match) return refuse_rematches(id);
  if (match->is_away(side)) {
    come_back(*match, side);
  } else {
    tell_wait(*match);
  }
}

void DuelHost::on_gone(const std::string& id) {
  leave(id, "gone");
  desyncs_.erase(id);
}

void DuelHost::pause(Match& match, int side) {
  if (match.is_away(side)) return;
  match.away.push_back(side);
  match.inputs[side] = {};
  log_often(LogLevel::PLAIN, "duel", "battle %d: side %d away, %.1f s left",
            {match.key, side, match.left[side]});
  tell_wait(match);
}

void DuelHost::come_back(Match& match, int side) {
  std::erase(match.away, side);
  match.heard[side] = now();
  match.acc = 0;
  log_often(LogLevel::PLAIN, "duel", "battle %d: side %d back", {match.key, side});
  tell_wait(match);
}

// The player's program has begun anew and knows of no match. The fight waits until it shows it, and
// counts its inputs from the first.
void DuelHost::take_in(Match& match, int side) {
  match.ready[side] = false;
  match.ack[side] = match.fire_count[side] = 0;
  tell_start(match, side);
  if (match.sim.start_in >= 0) pause(match, side);
}

void DuelHost::tell_wait(Match& match) {
  const int side = match.away.empty() ? -1 : match.away.front();
  match.told = side < 0 ? 0 : to_whole(std::ceil(match.left[side]));
  for (int i = 0; i < 2; ++i) {
    if (match.bots[i]) continue;
    say<Wire::DuelWait>(match.ids[i], {{"match", match.key}, {"side", side}, {"left", match.told}});
  }
}

bool DuelHost::waits(Match& match, double elapsed) {
  for (int side = 0; side < 2; ++side) {
    const bool silent = match.live[side] && now() - match.heard[side] > SILENT;
    if (silent && match.sim.start_in >= 0) pause(match, side);
  }
  if (match.away.empty()) return false;
  for (const int side : match.away) match.left[side] = std::max(0.0, match.left[side] - elapsed);
  for (const int side : match.away) {
    if (match.left[side] > 0) continue;
    end(match, 1 - side, "gone");
    return true;
  }
  if (to_whole(std::ceil(match.left[match.away.front()])) != match.told) tell_wait(match);
  return true;
}

void DuelHost::leave(const std::string& id, std::string_view why) {
  drop_invite(id, "offline");
  int side = 0;
  if (Match* match = match_of(id, &side)) return end(*match, 1 - side, why);
  refuse_rematches(id);
}

// ── Reports of differences ──────────────────────────────────────────────────────────────────────

void DuelHost::on_note(const std::string& id, const View<Wire::DuelNote>& message) {
  if (!match_of(id)) return;
  const std::string text =
      message["text"].is_text() ? first_characters(message.text("text"), MOST_NOTE) : "?";
  write_desync(id, fill("телефон: %s", {log_safe(text)}));
}

void DuelHost::write_desync(const std::string& id, std::string_view text) {
  Desync& last = desyncs_[id];
  if (now() - last.written < DESYNC_EVERY) {
    ++last.skipped;
    return;
  }
  const double local = clock().unix_time() + clock().zone_offset(clock().unix_time());
  const CalendarTime time = calendar_time(local);
  const auto match = playing_.find(id);
  std::string line = fill("%s %02d:%02d:%02d бой %d %s: %s",
                          {date_text(day_of(local)), time.hour, time.minute, time.second,
                           match == playing_.end() ? Key{0} : match->second, log_safe(id), text});
  if (last.skipped > 0) line += fill(" (+%d похожих)", {last.skipped});
  last = {now(), 0};
  log_often(LogLevel::PLAIN, "duel", "рассинхрон %s", {line});
  Failure failure;
  if (user_files().size_of(DESYNC_LOG) > MOST_LOG)
    failure = user_files().rename(DESYNC_LOG, FULL_LOG);
  if (!failure) failure = user_files().append(DESYNC_LOG, line + "\n");
  if (failure) log_warning("duel", failure.about(DESYNC_LOG).reason());
}

}  // namespace kelbrin
