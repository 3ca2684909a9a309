#include "pages/hero_lineup.h"

#include <algorithm>

#include "game/catalogue/heroes.h"
#include "game/game.h"
#include "game/i18n.h"
#include "game/rules/hero_rules.h"

namespace kelbrin::HeroLineup {

HeroIds owned(const GameCore& core) {
  HeroIds found;
  for (const Hero& hero : Heroes::DEFS) {
    if (HeroRules::owned(core, hero.id)) found.push_back(hero.id);
  }
  return found;
}

HeroIds free(const GameCore& core) {
  HeroIds found = owned(core);
  std::erase_if(found, [&](std::string_view hero) { return has(core, hero); });
  return found;
}

int64_t power(const GameCore& core, std::string_view hero) {
  return Heroes::power(hero, HeroRules::level(core, hero), HeroRules::stars(core, hero));
}

HeroIds strongest_first(const GameCore& core, HeroIds heroes) {
  std::ranges::stable_sort(heroes, std::greater(),
                           [&](std::string_view hero) { return power(core, hero); });
  return heroes;
}

List best(const GameCore& core) {
  const HeroIds heroes = strongest_first(core, owned(core));
  HeroIds chosen;
  for (const bool other_class : {true, false}) {
    for (std::string_view hero : heroes) {
      const bool taken = std::ranges::any_of(chosen, [&](std::string_view one) {
        return other_class ? Heroes::cls_of(one) == Heroes::cls_of(hero) : one == hero;
      });
      if (!taken && chosen.size() < PLACES) chosen.push_back(hero);
    }
  }
  List answer;
  for (std::string_view hero : chosen) answer.add(hero);
  return answer;
}

bool has(const GameCore& core, std::string_view hero) {
  return std::ranges::any_of(HeroRules::squad(core),
                             [&](const Value& one) { return one.view() == hero; });
}

namespace {

// The lineup without that hero, as the player has last ordered it.
List others(const Game& game, std::string_view hero) {
  const View<CommandArgs> asked = game.asked("squad");
  List heroes;
  for (const Value& one : asked.empty() ? HeroRules::squad(game.core) : asked.list("heroes")) {
    if (one.view() != hero) heroes.add(one);
  }
  return heroes;
}

}  // namespace

void add(Game& game, std::string_view hero) {
  List heroes = others(game, hero);
  if (heroes.size() >= PLACES) {
    return game.notice(I18n::text("Lineup already has three: remove one"_t));
  }
  heroes.add(hero);
  game.act("squad", {{"heroes", heroes}});
}

void remove(Game& game, std::string_view hero) {
  game.act("squad", {{"heroes", others(game, hero)}});
}

}  // namespace kelbrin::HeroLineup
