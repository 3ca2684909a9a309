// The primitives through which rules change a player's game.
#include "game/game_core.h"

#include <algorithm>
#include <cmath>

#include "core/random.h"
#include "game/catalogue/resources.h"
#include "game/rules/event_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/quest_rules.h"

namespace kelbrin {
namespace {

// Rests of rounding that count as paid.
constexpr double TOLERANCE = 0.0001;

constexpr std::string_view HERO_REWARD = "hero:";

}  // namespace

void GameCore::advance(double seconds) {
  if (seconds > 0) state.add("clock", seconds);
}

void GameCore::touch(std::string_view topic) {
  if (std::find(dirty.begin(), dirty.end(), topic) == dirty.end()) dirty.emplace_back(topic);
}

void GameCore::tell(std::string_view kind, const Message& title, const Message& text,
                    const Edit<NewsItem>& extra) {
  Dict item = extra.copy();
  item.set("kind", kind);
  title.write(item, I18n::TITLE_FIELDS);
  text.write(item, I18n::NOTE_FIELDS);
  news.push_back(std::move(item));
}

double GameCore::rand() {
  const int64_t next = next_state(state.whole("rng", 1));
  state.set("rng", next);
  return state_unit(next);
}

int64_t GameCore::rand_int(int64_t from, int64_t to) {
  return from +
         to_whole(std::floor(rand() * (static_cast<double>(to) - static_cast<double>(from) + 1)));
}

void GameCore::add_res(std::string_view id, double amount) {
  Dict held = map("res");
  held.set(id, std::max(0.0, held.num(id) + amount));
  paid |= amount < 0 && id == Res::DIAMONDS;
  touch(ChangeTopic::RES);
}

bool GameCore::can_pay(const ResourceCost& cost) const {
  for (auto [id, amount] : cost) {
    if (res(id) + TOLERANCE < amount.num()) return false;
  }
  return true;
}

ResourceCost GameCore::lack(const ResourceCost& cost) const {
  Dict missing;
  for (auto [id, amount] : cost) {
    const double shortfall = amount.num() - res(id);
    if (shortfall > TOLERANCE) missing.set(id, to_whole(std::ceil(shortfall)));
  }
  return missing;
}

bool GameCore::pay(const ResourceCost& cost) {
  if (!can_pay(cost)) return false;
  for (auto [id, amount] : cost) add_res(id, -amount.num());
  return true;
}

void GameCore::add_item(std::string_view id, int64_t count) {
  Dict items = map("items");
  const int64_t total = capped_add(items.whole(id), count);
  if (total > 0) {
    items.set(id, total);
  } else {
    items.remove(id);
  }
  touch(ChangeTopic::ITEMS);
}

void GameCore::grant(const View<>& bundle, const Message& title, bool show) {
  for (auto [id, value] : bundle) {
    const int64_t amount = value.whole();
    if (amount <= 0) continue;
    if (Res::known(id)) {
      add_res(id, static_cast<double>(amount));
    } else if (id.starts_with(HERO_REWARD)) {
      HeroRules::give_hero(*this, id.substr(HERO_REWARD.size()));
    } else {
      add_item(id, amount);
    }
  }
  if (show && !bundle.empty()) rewards.push_back({title, bundle.copy()});
}

void GameCore::count(std::string_view key, int64_t amount) {
  Dict total = map("counters");
  total.set(key, capped_add(total.whole(key), amount));
  Dict today = QuestRules::own_daily(*this).own_dict("counters");
  today.set(key, capped_add(today.whole(key), amount));
  EventRules::on_count(*this, key, amount);
  touch(ChangeTopic::QUESTS);
}

}  // namespace kelbrin
