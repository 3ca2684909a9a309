// Challenges, the life of a match, rematches. What comes from players during a fight is in
// duel_host_inputs.cpp.
#include "duel/duel_host.h"

#include <algorithm>
#include <cmath>

#include "core/clock.h"
#include "core/digest.h"
#include "core/log.h"
#include "duel/duel_balance.h"
#include "duel/duel_match.h"

namespace kelbrin {

namespace {

constexpr double STEP = 1 / DuelHost::TICK;
constexpr double MOST_ACC = 0.25;  // a stalled server slows its matches down instead of racing
constexpr int64_t EV_KEEP = 4;     // steps whose events a snapshot repeats
constexpr size_t MOST_ID = 100;    // of whoever is challenged; no bot or player has a longer one

bool is_bot(std::string_view id) {
  return id.starts_with("bot_");
}
double now() {
  return clock().awake();
}

}  // namespace

DuelHost::DuelHost(Links links, std::shared_ptr<const DuelMap> map)
    : links_(std::move(links)), map_(std::move(map)), random_(random_seed()) {}
DuelHost::~DuelHost() = default;

void DuelHost::decline(const std::string& to, const std::string& by, std::string_view why) const {
  say<Wire::DuelDeclined>(to, {{"by", by}, {"why", why}});
}

// ── Challenges ──────────────────────────────────────────────────────────────────────────────────

void DuelHost::on_call(const std::string& id, const View<Wire::DuelCall>& message) {
  const std::string other = message.text("to");
  if (other.empty() || other.size() > MOST_ID || other == id || !map_ ||
      newest_tables()->tanks.empty()) {
    if (!map_) log_often(LogLevel::ERROR, "duel", "no map to fight on", {});
    return decline(id, other, "not allowed");
  }
  if (in_match(id) || in_match(other)) return decline(id, other, "already in battle");
  if (is_bot(other)) return start(id, other);
  if (!say<Wire::DuelInvite>(other, {{"from", id}, {"name", links_.name_of(id)}}))
    return decline(id, other, "offline");
  drop_invite(other, "challenge expired", id);
  invites_[other] = {id, now()};
  log_often(LogLevel::PLAIN, "duel", "%s challenges %s", {id, other});
}

void DuelHost::on_answer(const std::string& id, const View<Wire::DuelAnswer>& message) {
  const std::string other = message.text("from");
  drop_old_invites();
  const auto invite = invites_.find(id);
  const bool stands = invite != invites_.end() && invite->second.from == other;
  drop_invite(id, "challenge expired", other);
  if (!stands) return decline(id, other, "challenge expired");
  if (!message.flag("yes")) return decline(other, id, "declined");
  if (in_match(id) || in_match(other)) return decline(id, other, "already in battle");
  if (links_.is_here && !links_.is_here(other)) return decline(id, other, "offline");
  start(other, id);
}

void DuelHost::drop_invite(const std::string& id, std::string_view why, std::string_view spared) {
  const auto invite = invites_.extract(id);
  if (invite && invite.mapped().from != spared) decline(invite.mapped().from, id, why);
}

void DuelHost::drop_old_invites() {
  std::vector<std::string> old;
  for (const auto& [id, invite] : invites_) {
    if (now() - invite.at > INVITE_TTL) old.push_back(id);
  }
  for (const std::string& id : old) drop_invite(id, "challenge expired");
}

void DuelHost::set_tank(const std::string& id, std::string_view kind) {
  if (newest_tables()->has_tank(kind)) tanks_[id] = kind;
}

// ── Numbers ─────────────────────────────────────────────────────────────────────────────────────

void DuelHost::set_numbers(const View<>& changes) {
  numbers_ = DuelBalance::effective(changes);
  tables_ = nullptr;
}

std::shared_ptr<const DuelTables> DuelHost::newest_tables() {
  if (!tables_ || tables_content_ != Modules::content()) {
    tables_content_ = Modules::content();
    tables_ = DuelTables::make(*tables_content_, numbers_);
  }
  return tables_;
}

// ── Matches ─────────────────────────────────────────────────────────────────────────────────────

std::string DuelHost::kind_for(const std::string& id, const DuelTables& tables) {
  const auto chosen = tanks_.find(id);
  if (chosen != tanks_.end() && tables.has_tank(chosen->second)) return chosen->second;
  const int64_t position =
      is_bot(id) ? random_.below(static_cast<int64_t>(tables.tanks.size())) : 0;
  return tables.tanks[position].id;
}

void DuelHost::start(const std::string& first, const std::string& second, bool ranked) {
  const auto tables = newest_tables();
  if (!map_ || tables->tanks.empty())
    return log_often(LogLevel::ERROR, "duel", "no map or no tank to fight with", {});
  const std::array<std::string, 2> ids = {first, second};
  drop_invite(first, "already in battle", second);
  drop_invite(second, "already in battle", first);
  // Else "Again" after this fight would mean the one before, and somebody wait for it in vain.
  for (const std::string& id : ids) {
    if (!is_bot(id)) refuse_rematches(id);
  }

  auto made = std::unique_ptr<Match>(new Match{
      .key = ++last_key_,
      .sim = DuelSim(map_, tables, {kind_for(first, *tables), kind_for(second, *tables)}),
      .ids = ids,
      .ranked = ranked,
      .numbers = numbers_,
      .born = now(),
      .heard = {now(), now()},
  });
  Match& match = *(matches_[last_key_] = std::move(made));
  match.sim.start_in = DuelSim::WAITING;
  for (int side = 0; side < 2; ++side) {
    if (!is_bot(ids[side])) {
      playing_[ids[side]] = match.key;
      continue;
    }
    match.ready[side] = true;
    match.idle = tables->bot.idle;
    match.ranked = match.ranked && !match.idle;
    const bool rated = links_.stars_of && !tables->bot.full;
    match.bots[side] = std::make_unique<DuelBot>(*tables, rated ? links_.stars_of(ids[side]) : -1);
  }

  for (int side = 0; side < 2; ++side) tell_start(match, side);
  log_often(LogLevel::PLAIN, "duel", "battle %d: %s vs %s", {match.key, first, second});
  count_down(match);  // two bots need nobody's word
}

void DuelHost::tell_start(const Match& match, int side) const {
  const DuelTables& tables = match.sim.tables();
  const auto& tanks = match.sim.tanks;
  const std::string& foe = match.ids[1 - side];
  say<Wire::DuelStart>(
      match.ids[side],
      {{"match", match.key},
       {"side", side},
       {"map", map_->name},
       {"grid", match.sim.grid().sign()},
       {"foe", Edit<Wire::DuelFoe>{{"id", foe}, {"name", links_.name_of(foe)}}},
       {"tanks", List{tables.tanks[tanks[0].kind].id, tables.tanks[tanks[1].kind].id}},
       {"state", match.sim.snapshot()},
       {"ranked", match.ranked},
       {"balance", match.numbers}});
}

DuelHost::Match* DuelHost::match_of(const std::string& id, int* side) {
  const auto key = playing_.find(id);
  if (key == playing_.end()) return nullptr;
  Match* match = matches_.at(key->second).get();
  if (side) *side = match->ids[0] == id ? 0 : 1;
  return match;
}

void DuelHost::on_ready(const std::string& id, const View<Wire::DuelReady>& message) {
  int side = 0;
  Match* match = match_of(id, &side);
  if (!match) return;
  const Key meant = message.whole("match", match->key);
  if (meant < 0) return take_in(*match, side);
  if (meant != match->key) return;  // that one has been called off meanwhile
  match->ready[side] = true;
  count_down(*match);
}

void DuelHost::count_down(Match& match) {
  if (match.sim.start_in >= 0 || !match.ready[0] || !match.ready[1]) return;
  match.sim.start_in = DuelSim::COUNTDOWN;
  log_often(LogLevel::PLAIN, "duel", "battle %d: both ready, countdown", {match.key});
}

std::vector<DuelHost::MatchInfo> DuelHost::matches() const {
  std::vector<MatchInfo> all;
  for (const auto& [key, match] : matches_) {
    all.push_back({key, match->ids, {match->sim.tanks[0].hp, match->sim.tanks[1].hp}});
  }
  return all;
}

void DuelHost::process(double elapsed) {
  drop_old_invites();
  for (auto offer = rematches_.begin(); offer != rematches_.end();) {
    if (offer->second.until >= now()) {
      ++offer;
      continue;
    }
    const auto ids = offer->second.ids;
    offer = rematches_.erase(offer);
    say_both<Wire::DuelAgain>(ids, {{"yes", false}});
  }
  // Callbacks may begin or end matches meanwhile.
  std::vector<Key> keys;
  for (const auto& [key, match] : matches_) keys.push_back(key);
  for (const Key key : keys) {
    if (const auto found = matches_.find(key); found != matches_.end())
      process_match(*found->second, elapsed);
  }
}

void DuelHost::process_match(Match& match, double elapsed) {
  if (match.sim.start_in < 0 && now() - match.born > READY_WAIT) {
    return end(match, match.ready[0] ? 0 : 1, "noshow");
  }
  if (waits(match, elapsed)) return;
  match.acc = std::min(match.acc + std::max(elapsed, 0.0), MOST_ACC);
  while (match.acc >= STEP - 1e-9) {
    match.acc -= STEP;
    if (!step_match(match)) return;
  }
}

bool DuelHost::step_match(Match& match) {
  DuelSim& sim = match.sim;
  for (int side = 0; side < 2; ++side) {
    if (!match.bots[side]) continue;
    match.inputs[side] =
        sim.frozen() || match.idle ? DuelInput{} : match.bots[side]->think(sim, side, STEP);
  }
  sim.step(STEP, match.inputs);
  match.inputs = {};
  send_state(match);
  if (sim.winner < 0) return true;
  end(match, sim.winner, "hp");
  return false;
}

void DuelHost::send_state(Match& match) {
  Edit<Wire::DuelSnapshot> state = match.sim.snapshot();
  state.set("ack", List{match.ack[0], match.ack[1]});
  state.set("ping", List{match.ping[0], match.ping[1]});
  state.set("n", ++match.states);

  ++match.tick;
  for (const Value& row : state.list("ev")) {
    match.events.push_back({match.tick, row});
    ++match.event_count;
  }
  while (!match.events.empty() && match.events.front().tick <= match.tick - EV_KEEP)
    match.events.pop_front();
  List recent;
  for (const Match::LoggedEvent& event : match.events) recent.add(event.row);
  state.set("ev", recent);
  state.set("e0", match.event_count - static_cast<int64_t>(match.events.size()));
  say_both<Wire::DuelState>(match.ids, {{"match", match.key}, {"state", state}});
}

void DuelHost::end(Match& match, int winner, std::string_view why) {
  const bool noshow = why == "noshow", settles = match.ranked && !noshow;
  const std::array<std::string, 2> ids = match.ids;
  const auto changes =
      settles && links_.on_ranked ? links_.on_ranked(ids, winner) : std::array<int64_t, 2>{};
  const bool again =
      !match.ranked || (settles && links_.can_retry && links_.can_retry(ids, winner));

  const DuelTables& tables = match.sim.tables();
  const Views<> stats{match.sim.stats[0].record(tables), match.sim.stats[1].record(tables)};
  const double time = std::floor(match.sim.time * 10 + 0.5) / 10;
  Rematch offer{.ids = ids, .until = now() + AGAIN_TTL, .ranked = match.ranked};
  const Key key = match.key;
  for (int side = 0; side < 2; ++side) {
    playing_.erase(ids[side]);
    if (is_bot(ids[side])) {
      offer.votes[ids[side]] = true;
    } else if (side != winner && (why == "left" || why == "gone")) {
      offer.votes[ids[side]] = false;
    }
  }
  matches_.erase(key);  // the match is gone from here on
  for (int side = 0; side < 2; ++side) {
    say<Wire::DuelEnd>(ids[side], {{"match", key},
                                   {"winner", winner},
                                   {"why", why},
                                   {"stats", stats},
                                   {"time", time},
                                   {"arena", changes[side]},
                                   {"again", again}});
  }
  log_often(LogLevel::PLAIN, "duel", "battle %d over: side %d won (%s)", {key, winner, why});
  if (noshow || !again) return;
  rematches_[key] = std::move(offer);
  settle(key);
}

// ── Rematches ───────────────────────────────────────────────────────────────────────────────────

void DuelHost::on_again(const std::string& id, const View<Wire::DuelAgain>& message) {
  const bool yes = message.flag("yes");
  // Whoever takes his yes back just as the other one agrees is not dragged into the fight. A fight
  // with somebody else, which may have begun meanwhile, is not meant.
  const Match* match = match_of(id);
  const bool takes_back = !yes && match && match->rematch;
  if (!takes_back || !call_off(id)) vote(id, yes);
}

bool DuelHost::call_off(const std::string& id) {
  int side = 0;
  Match* match = match_of(id, &side);
  if (!match || match->sim.start_in >= 0) return false;
  end(*match, 1 - side, "noshow");
  return true;
}

void DuelHost::vote(const std::string& id, bool yes) {
  for (auto& [key, offer] : rematches_) {
    if (offer.ids[0] != id && offer.ids[1] != id) continue;
    if (yes && offer.votes.contains(id)) continue;  // only a yes can be taken back
    offer.votes[id] = yes;
    say<Wire::DuelAgain>(offer.ids[offer.ids[0] == id ? 1 : 0], {{"yes", yes}});
    return settle(key);
  }
  if (yes) say<Wire::DuelAgain>(id, {{"yes", false}});
}

void DuelHost::refuse_rematches(const std::string& id) {
  const auto open_offer = [&](const auto& entry) {
    return entry.second.ids[0] == id || entry.second.ids[1] == id;
  };
  while (std::ranges::any_of(rematches_, open_offer)) vote(id, false);
}

void DuelHost::settle(Key key) {
  const auto found = rematches_.find(key);
  const Rematch offer = found->second;
  const bool refused =
      std::ranges::any_of(offer.votes, [](const auto& vote) { return !vote.second; });
  if (!refused && offer.votes.size() < 2) return;
  rematches_.erase(found);
  if (refused) return;
  start(offer.ids[0], offer.ids[1], offer.ranked);
  for (const std::string& id : offer.ids) {
    if (Match* match = match_of(id)) match->rematch = true;
  }
}

}  // namespace kelbrin
