// The arena: ranking, the search for an opponent, and what the host of the duels asks.
#include <algorithm>

#include "core/clock.h"
#include "core/text_id.h"
#include "game/change_topic.h"
#include "game/i18n.h"
#include "game/message_kinds.h"
#include "game/rules/arena_rules.h"
#include "server/game_server.h"

namespace kelbrin {

DuelHost::Links GameServer::duel_links() {
  return {
      .send = [this](const std::string& id, const Dict& message) { return send_to(id, message); },
      .name_of =
          [this](const std::string& id) {
            if (const int64_t number = ArenaRules::bot_number(id))
              return ArenaRules::bot_name(number);
            Player* player = find(id);
            return player ? player->core.state.dict("profile").text("name")
                          : I18n::text("General"_t);
          },
      .on_ranked = [this](const std::array<std::string, 2>& ids,
                          int winner) { return settle_duel(ids, winner); },
      .can_retry =
          [this](const std::array<std::string, 2>& ids, int winner) {
            for (size_t side = 0; side < 2; ++side) {
              Player* player = find(ids[side]);
              if (!player) continue;
              // On the ladder the next bot waits after a victory; later tries are counted.
              const bool again = ArenaRules::on_ladder(player->core)
                                     ? winner != static_cast<int>(side)
                                     : ArenaRules::tries_left(player->core) > 0;
              if (!again) return false;
            }
            return true;
          },
      .stars_of = [this](const std::string& id) { return static_cast<double>(stars_of(id)); },
      .rtt_of =
          [this](const std::string& id) {
            const Player* player = find(id);
            return player && player->link ? links_.rtt(player->link) : -1.0;
          },
  };
}

int64_t GameServer::stars_of(const std::string& id) {
  if (const int64_t number = ArenaRules::bot_number(id)) return ArenaRules::bot_stars(number);
  Player* player = find(id);
  return player ? ArenaRules::stars(player->core) : 0;
}

std::array<int64_t, 2> GameServer::settle_duel(const std::array<std::string, 2>& ids, int winner) {
  // Both sides are rated by what the other had before the fight.
  const std::array<int64_t, 2> stars{stars_of(ids[0]), stars_of(ids[1])};
  std::array<int64_t, 2> changes{0, 0};
  for (size_t side = 0; side < 2; ++side) {
    Player* player = find(ids[side]);
    if (!player) continue;
    const size_t foe = 1 - side;
    changes[side] = ArenaRules::settle(player->core, winner == static_cast<int>(side), stars[foe],
                                       ArenaRules::bot_number(ids[foe]));
    settle_changes(*player);
  }
  return changes;
}

void GameServer::send_arena(Player& player) {
  struct Rank {
    Player* player;
    int64_t stars;
  };
  std::vector<Rank> order;
  for (const auto& [id, other] : players_) {
    if (!other->bot) order.push_back({other.get(), ArenaRules::stars(other->core)});
  }
  std::stable_sort(order.begin(), order.end(),
                   [](const Rank& a, const Rank& b) { return a.stars > b.stars; });
  List rows;
  Dict me;
  for (size_t i = 0; i < order.size(); ++i) {
    const Dict profile = order[i].player->core.state.dict("profile");
    const Dict row{{"id", order[i].player->id},
                   {"name", profile["name"]},
                   {"stars", order[i].stars},
                   {"rank", i + 1},
                   {"tank", profile.text("arena_tank")}};
    if (rows.size() < 50) rows.add(row);
    if (order[i].player == &player) me = row;
  }
  const bool waiting = std::any_of(searches_.begin(), searches_.end(),
                                   [&](const Search& s) { return s.id == player.id; });
  send(player.link, {{"t", MessageKind::ARENA_TOP},
                     {"rows", rows},
                     {"me", me},
                     {"waiting", waiting},
                     {"ladder", ArenaRules::on_ladder(player.core)},
                     {"tries", ArenaRules::tries_left(player.core)},
                     {"bot", ArenaRules::next_bot(player.core)},
                     {"players", order.size()}});
}

void GameServer::arena_find(Player& player, std::string_view tank) {
  if (duels_->in_match(player.id)) return;
  arena_cancel(player);
  duels_->set_tank(player.id, tank);
  if (ArenaRules::on_ladder(player.core)) {
    const int64_t number = ArenaRules::next_bot(player.core);
    duels_->set_tank(ArenaRules::bot_id(number), ArenaRules::bot_tank(number));
    duels_->start(player.id, ArenaRules::bot_id(number), true);
    return;
  }
  if (ArenaRules::tries_left(player.core) <= 0) {
    send(player.link, {{"t", MessageKind::ARENA_CANCELLED}});
    return;
  }
  searches_.push_back({player.id, clock().steady()});
  send(player.link, {{"t", MessageKind::ARENA_WAIT}});
}

void GameServer::arena_cancel(Player& player) {
  const size_t removed =
      std::erase_if(searches_, [&](const Search& search) { return search.id == player.id; });
  if (removed > 0 && player.link) send(player.link, {{"t", MessageKind::ARENA_CANCELLED}});
}

void GameServer::run_searches() {
  std::erase_if(searches_, [this](const Search& search) { return duels_->in_match(search.id); });
  while (searches_.size() >= 2) {
    const std::string first = searches_[0].id, second = searches_[1].id;
    searches_.erase(searches_.begin(), searches_.begin() + 2);
    duels_->start(first, second, true);
  }
  if (searches_.empty() || clock().steady() - searches_[0].since < ArenaRules::BOT_WAIT) return;
  const std::string id = searches_[0].id;
  searches_.clear();
  int64_t nearest = 1;
  for (int64_t number = 1; number <= ArenaRules::BOT_COUNT; ++number) {
    const auto away = [&](int64_t bot) {
      return std::abs(ArenaRules::bot_stars(bot) - stars_of(id));
    };
    if (away(number) < away(nearest)) nearest = number;
  }
  duels_->set_tank(ArenaRules::bot_id(nearest), ArenaRules::bot_tank(nearest));
  duels_->start(id, ArenaRules::bot_id(nearest), true);
}

}  // namespace kelbrin
