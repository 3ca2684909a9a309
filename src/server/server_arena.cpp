// Ranking, searches and the settlement of duels.
#include "server/server_arena.h"

#include <algorithm>

#include "core/clock.h"
#include "core/message_id.h"
#include "game/change_topic.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/arena_rules.h"

namespace kelbrin {

namespace {
constexpr size_t ROWS = 50;  // of the ranking that players see
}

const MessageRow<ServerArena, const std::string&> ServerArena::MESSAGES[] = {
    on<&ServerArena::on_top>, on<&ServerArena::on_find>, on<&ServerArena::on_cancel>};

ServerArena::ServerArena(World world) : world_(std::move(world)), duels_(duel_links()) {}

bool ServerArena::on_message(const std::string& player, const View<>& message) {
  // Each challenge lies on somebody's screen.
  if (kind_of(message) == Wire::DuelCall::KIND && !challenges_.take(player)) {
    say<Wire::DuelDeclined>(player, {{"by", View<Wire::DuelCall>(message).text("to")},
                                     {"why", "too many challenges"_t.id()}});
    return true;
  }
  return duels_.on_message(player, message) || hand_out(MESSAGES, *this, message, player);
}

void ServerArena::frame(double elapsed) {
  duels_.process(elapsed);
  run_searches();
}

void ServerArena::on_lost(const std::string& player) {
  stop_search(player);
  duels_.on_lost(player);
}
void ServerArena::on_back(const std::string& player) {
  duels_.on_back(player);
}
void ServerArena::on_gone(const std::string& player) {
  duels_.on_gone(player);
}

// ── What the host of the duels asks ─────────────────────────────────────────────────────────────

DuelHost::Links ServerArena::duel_links() {
  return {
      .send = [this](const std::string& id,
                     const View<>& message) { return world_.send(id, message); },
      .name_of = [this](const std::string& id) { return name_of(id); },
      .on_ranked = [this](const std::array<std::string, 2>& ids,
                          int winner) { return settle_duel(ids, winner); },
      .can_retry = [this](const std::array<std::string, 2>& ids,
                          int winner) { return can_retry(ids, winner); },
      .stars_of = [this](const std::string& id) { return static_cast<double>(stars_of(id)); },
      .rtt_of = [this](const std::string& id) { return world_.rtt_of(id); },
      .is_here = [this](const std::string& id) { return world_.is_here(id); },
  };
}

std::string ServerArena::name_of(const std::string& id) const {
  if (const int64_t number = ArenaRules::bot_number(id)) return ArenaRules::bot_name(number);
  const GameCore* core = world_.game_of(id);
  return core ? core->section<Profile>("profile").text("name") : I18n::text("General"_t);
}

int64_t ServerArena::stars_of(const std::string& id) const {
  if (const int64_t number = ArenaRules::bot_number(id)) return ArenaRules::bot_stars(number);
  GameCore* core = world_.game_of(id);
  return core ? ArenaRules::stars(*core) : 0;
}

std::array<int64_t, 2> ServerArena::settle_duel(const std::array<std::string, 2>& ids, int winner) {
  // Both sides are rated by what the other had before the fight.
  const std::array<int64_t, 2> stars{stars_of(ids[0]), stars_of(ids[1])};
  std::array<int64_t, 2> changes{0, 0};
  ranked_at_ = -1;
  for (size_t side = 0; side < 2; ++side) {
    GameCore* core = world_.game_of(ids[side]);
    if (!core) continue;
    const size_t foe = 1 - side;
    changes[side] = ArenaRules::settle(*core, winner == static_cast<int>(side), stars[foe],
                                       ArenaRules::bot_number(ids[foe]));
    world_.settle(ids[side]);
  }
  return changes;
}

// On the ladder the next bot waits after a victory; later tries are counted.
bool ServerArena::can_retry(const std::array<std::string, 2>& ids, int winner) const {
  for (size_t side = 0; side < 2; ++side) {
    GameCore* core = world_.game_of(ids[side]);
    if (!core) continue;
    const bool again = ArenaRules::on_ladder(*core) ? winner != static_cast<int>(side)
                                                    : ArenaRules::tries_left(*core) > 0;
    if (!again) return false;
  }
  return true;
}

// ── Ranking ─────────────────────────────────────────────────────────────────────────────────────

// Of all players: it is made again after a duel, and now and then for newcomers.
const std::vector<ServerArena::Rank>& ServerArena::ranking() {
  constexpr double MOST_AGE = 1;
  const double now = clock().steady();
  if (ranked_at_ >= 0 && now - ranked_at_ < MOST_AGE) return ranking_;
  ranked_at_ = now;
  ranking_.clear();
  for (const std::string& id : world_.people()) ranking_.push_back({id, stars_of(id)});
  std::ranges::stable_sort(ranking_, std::greater(), &Rank::stars);
  return ranking_;
}

void ServerArena::on_top(const std::string& player, const View<Wire::ArenaAsk>&) {
  const std::vector<Rank>& order = ranking();
  List rows;
  View<Wire::ArenaRow> me;
  for (size_t i = 0; i < order.size(); ++i) {
    const bool own = order[i].id == player;
    if (i >= ROWS && !own) continue;
    const View<Profile> profile = world_.game_of(order[i].id)->section<Profile>("profile");
    const Edit<Wire::ArenaRow> row{{"id", order[i].id},
                                   {"name", profile["name"]},
                                   {"stars", order[i].stars},
                                   {"rank", i + 1},
                                   {"tank", profile.text("arena_tank")}};
    if (i < ROWS) rows.add(row);
    if (own) me = row;
  }
  const bool waiting = std::any_of(searches_.begin(), searches_.end(),
                                   [&](const Search& search) { return search.id == player; });
  GameCore& core = *world_.game_of(player);
  say<Wire::ArenaTop>(player, {{"rows", rows},
                               {"me", me},
                               {"waiting", waiting},
                               {"ladder", ArenaRules::on_ladder(core)},
                               {"tries", ArenaRules::tries_left(core)},
                               {"bot", ArenaRules::next_bot(core)},
                               {"players", order.size()}});
}

// ── The search for an opponent ──────────────────────────────────────────────────────────────────

void ServerArena::fight_bot(const std::string& player, int64_t number) {
  duels_.set_tank(ArenaRules::bot_id(number), ArenaRules::bot_tank(number));
  duels_.start(player, ArenaRules::bot_id(number), true);
}

void ServerArena::on_find(const std::string& player, const View<Wire::ArenaFind>& message) {
  if (duels_.in_match(player)) return;
  stop_search(player);
  duels_.set_tank(player, message.view("tank"));
  GameCore& core = *world_.game_of(player);
  if (ArenaRules::on_ladder(core)) return fight_bot(player, ArenaRules::next_bot(core));
  if (ArenaRules::tries_left(core) <= 0) {
    say<Wire::ArenaCancelled>(player, {});
    return;
  }
  searches_.push_back({player, clock().steady()});
  say<Wire::ArenaWait>(player, {});
}

void ServerArena::on_cancel(const std::string& player, const View<Wire::ArenaCancel>&) {
  stop_search(player);
  duels_.call_off(player);  // an opponent may just have been found
  say<Wire::ArenaCancelled>(player, {});
}

void ServerArena::stop_search(const std::string& player) {
  std::erase_if(searches_, [&](const Search& search) { return search.id == player; });
}

void ServerArena::run_searches() {
  if (searches_.empty()) return;
  std::erase_if(searches_, [this](const Search& search) { return duels_.in_match(search.id); });
  while (searches_.size() >= 2) {
    const std::string first = searches_[0].id, second = searches_[1].id;
    searches_.erase(searches_.begin(), searches_.begin() + 2);
    duels_.start(first, second, true);
  }
  // Nobody else came: the bot with the nearest rating takes the place.
  if (searches_.empty() || clock().steady() - searches_[0].since < ArenaRules::BOT_WAIT) return;
  const std::string id = searches_[0].id;
  searches_.clear();
  const auto away = [stars = stars_of(id)](int64_t bot) {
    return std::abs(ArenaRules::bot_stars(bot) - stars);
  };
  int64_t nearest = 1;
  for (int64_t number = 1; number <= ArenaRules::BOT_COUNT; ++number) {
    if (away(number) < away(nearest)) nearest = number;
  }
  fight_bot(id, nearest);
}

}  // namespace kelbrin
