/*
 * Keeps the player's heroes and turns pulls, tokens and experience into new heroes, stars and
 * levels. The "heroes" map decides who is owned; the "squad" list only refers to it by id, and
 * tokens are ordinary items in the bag. recruit() settles the price first and then lets pull()
 * draw the outcomes one by one. New heroes from pulls and from unlocking both pass through
 * give_hero(), which also handles duplicates.
 */
#include "game/rules/hero_rules.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/message_id.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/items.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "game/rules/event_rules.h"
#include "game/rules/refusals.h"

namespace kelbrin::HeroRules {

namespace {

constexpr size_t SQUAD_SIZE = 3;
constexpr std::string_view EPIC_TOKENS = "epic_shards";

// The weights of each mode add up to 100, so they read as percentages: an elite pull draws a
// legendary hero 5 times in 100.
const RecruitMode MODES[] = {
    {"normal",
     "recruit_token",
     150,
     {{{50, {{"xp_100", 3}}}, {25, {{"xp_1k", 1}}}, {17, {}, "rare"}, {8, {}, EPIC_TOKENS}}}},
    {"elite",
     "recruit_elite",
     300,
     {{{35, {{"xp_1k", 2}}}, {35, {}, "rare"}, {25, {}, "epic"}, {5, {}, "legendary"}}}},
};

std::string token_of(std::string_view hero) {
  return std::string(Items::SHARD) + std::string(hero);
}

// All heroes of the rarity are equally likely. The catalogue must hold at least one of them, as
// the pool is indexed without a check.
std::string_view pick_hero(GameCore& core, std::string_view rarity) {
  std::vector<std::string_view> pool;
  for (const Hero& hero : Heroes::DEFS) {
    if (hero.rarity == rarity) pool.push_back(hero.id);
  }
  return pool[core.rand_int(0, static_cast<int64_t>(pool.size()) - 1)];
}

View<RecruitPull> give_items(GameCore& core, const RewardBundle& items) {
  core.grant(items, {}, false);
  return {{"items", items}};
}

View<RecruitPull> pull(GameCore& core, const RecruitMode& mode) {
  Edit<RecruitRecord> recruit = core.section<RecruitRecord>("recruit");
  const bool elite = mode.id == "elite";
  // Each mode has its own counter, raised before the draw, so the first pull is number 1.
  const int64_t number = (elite ? recruit.whole("elite") : recruit.whole("normal")) + 1;
  elite ? recruit.set("elite", number) : recruit.set("normal", number);

  const RecruitOutcome& outcome = core.pick_weighted(mode.table);
  std::string_view rarity = outcome.hero;
  // Goes by the pull number and not by bad luck: elite pulls 10, 20 and 30 are lifted even if the
  // one before was epic. A rare hero or a plain item outcome turns into an epic hero, while a
  // legendary one stays. This has to precede the item branch below, or the items would be given
  // instead.
  if (elite && number % PITY == 0 && rarity != "epic" && rarity != "legendary") {
    rarity = "epic";
  }
  if (rarity.empty()) return give_items(core, outcome.items.bundle());
  // Handled before the hero draw because this is not a rarity, and no hero would match it.
  if (rarity == EPIC_TOKENS) {
    return give_items(core, {{token_of(pick_hero(core, "epic")), EPIC_SHARDS}});
  }
  const std::string_view hero = pick_hero(core, rarity);
  Dict items;
  // give_hero() has already put the tokens of a duplicate into the bag. The entry here only
  // reports them; granting it would pay twice.
  if (!give_hero(core, hero)) items.set(token_of(hero), Heroes::DUPLICATE_SHARDS);
  return {{"hero", hero}, {"items", items}};
}

CommandResult not_owned() {
  return CommandResult::refused("The hero is not in the lineup"_t);
}

}  // namespace

const RecruitMode* recruit_mode(std::string_view mode) {
  for (const RecruitMode& row : MODES) {
    if (row.id == mode) return &row;
  }
  return nullptr;
}

bool owned(const GameCore& core, std::string_view hero) {
  return core.map<HeroRecord>("heroes").has(hero);
}
View<HeroRecord> data(const GameCore& core, std::string_view hero) {
  return core.map<HeroRecord>("heroes")[hero];
}
int64_t level(const GameCore& core, std::string_view hero) {
  return data(core, hero).whole("level");
}
int64_t stars(const GameCore& core, std::string_view hero) {
  return data(core, hero).whole("stars", 1);
}
int64_t xp(const GameCore& core, std::string_view hero) {
  return data(core, hero).whole("xp");
}
int64_t shards(const GameCore& core, std::string_view hero) {
  return core.item_count(token_of(hero));
}

bool give_hero(GameCore& core, std::string_view hero) {
  // An unknown id gives nothing, not even tokens.
  if (!Heroes::def(hero)) return false;
  if (owned(core, hero)) {
    core.add_item(token_of(hero), Heroes::DUPLICATE_SHARDS);
    return false;
  }
  core.map<HeroRecord>("heroes").set(hero, Edit<HeroRecord>{{"level", 1}, {"xp", 0}, {"stars", 1}});
  List lineup = core.list("squad");
  // While the lineup has fewer than three heroes, a new one joins it without being asked.
  if (lineup.size() < SQUAD_SIZE && !lineup.contains(hero)) lineup.add(hero);
  core.count("heroes_owned");
  core.touch(ChangeTopic::HEROES);
  core.touch(ChangeTopic::POWER);
  return true;
}

CommandResult recruit(GameCore& core, std::string_view mode, int64_t times) {
  const int64_t post = BaseRules::level(core, "recruit");
  if (post <= 0) return CommandResult::refused("Build the Recruitment Post first"_t);
  const RecruitMode* row = recruit_mode(mode);
  if (!row) return CommandResult::refused("No such recruit"_t);

  // Only single and tenfold pulls exist: asking for 7 gives one, asking for 25 gives ten.
  times = times >= 10 ? 10 : 1;
  if (mode == "normal" && times == 1 && free_ready(core)) {
    // The wait counts from now and not from when the pull became free, so unused free pulls do not
    // pile up.
    core.section<RecruitRecord>("recruit").set(
        "free_at", core.now() + 3600 * static_cast<double>(Buildings::recruit_hours(post)));
  } else {
    // Tokens pay first and diamonds cover the rest. Ten normal pulls with 4 tokens cost 150 * 6 =
    // 900 diamonds, less a tenth: 810.
    const int64_t tokens = std::min(times, core.item_count(row->token));
    int64_t price = row->diamonds * (times - tokens);
    if (times == 10) price = price * 9 / 10;
    if (!core.pay({{Res::DIAMONDS, price}})) return Refusals::diamonds_short();
    // Taken only after the diamonds went through, so a refusal leaves the tokens in the bag.
    if (tokens > 0) core.add_item(row->token, -tokens);
  }

  List results;
  // Each pull moves the counter by one, so ten elite pulls always include exactly one guaranteed
  // number.
  for (int64_t i = 0; i < times; ++i) results.add(pull(core, *row));
  EventRules::on_recruit(core, mode, times);
  core.count("recruits", times);
  core.touch(ChangeTopic::HEROES);
  core.touch(ChangeTopic::ITEMS);
  return CommandResult::done({{"results", results}});
}

double free_left(const GameCore& core) {
  return std::max(0.0, core.section<RecruitRecord>("recruit").num("free_at") - core.now());
}

bool free_ready(const GameCore& core) {
  return BaseRules::level(core, "recruit") > 0 && free_left(core) <= 0;
}

CommandResult add_xp(GameCore& core, std::string_view hero, int64_t amount) {
  if (!owned(core, hero)) return not_owned();
  Edit<HeroRecord> entry = core.map<HeroRecord>("heroes").own(hero);
  const int64_t cap = Heroes::level_cap(stars(core, hero));
  const int64_t before = std::max<int64_t>(1, entry.whole("level"));
  // Refused rather than ignored, so that the item behind the experience is not spent for nothing.
  if (before >= cap) return CommandResult::refused("Level cap: needs a star"_t);

  int64_t level = before;
  // The pool is the experience on hand plus the new amount, and it pays for one level after
  // another. If the next two levels cost 100 and 150, a pool of 260 buys both and leaves 10.
  int64_t pool = capped_add(entry.whole("xp"), amount);
  while (level < cap && pool >= Heroes::xp_to_next(level)) pool -= Heroes::xp_to_next(level++);
  entry.set("level", level);
  // Experience beyond the cap is dropped, not saved for the next star.
  entry.set("xp", level >= cap ? 0 : pool);
  if (level > before) core.count("hero_levels", level - before);
  core.touch(ChangeTopic::HEROES);
  core.touch(ChangeTopic::POWER);
  return CommandResult::done({{"levels", level - before}});
}

int64_t xp_to_cap(const GameCore& core, std::string_view hero) {
  // Starts below zero by the experience already on hand, then adds the same level costs that
  // add_xp() charges. At the cap no level is added and the result is 0.
  int64_t sum = -xp(core, hero);
  for (int64_t i = std::max<int64_t>(1, level(core, hero));
       i < Heroes::level_cap(stars(core, hero)); ++i) {
    sum += Heroes::xp_to_next(i);
  }
  return std::max<int64_t>(0, sum);
}

CommandResult star_up(GameCore& core, std::string_view hero) {
  if (!owned(core, hero)) return not_owned();
  const int64_t now = stars(core, hero);
  if (now >= Heroes::MAX_STARS) return CommandResult::refused("All stars"_t);
  const int64_t need = Heroes::star_cost(now);
  if (shards(core, hero) < need) return I18n::err("Tokens needed: %d"_t, {need});
  core.add_item(token_of(hero), -need);
  core.map<HeroRecord>("heroes").own(hero).set("stars", now + 1);
  core.count("hero_stars");
  core.touch(ChangeTopic::HEROES);
  core.touch(ChangeTopic::POWER);
  return CommandResult::done();
}

CommandResult unlock(GameCore& core, std::string_view hero) {
  if (owned(core, hero)) return CommandResult::refused("The hero is already in the lineup"_t);
  if (shards(core, hero) < UNLOCK_SHARDS) return I18n::err("Tokens needed: %d"_t, {UNLOCK_SHARDS});
  core.add_item(token_of(hero), -UNLOCK_SHARDS);
  // The check above has ruled out an owned hero, so this cannot turn the hero back into tokens.
  give_hero(core, hero);
  return CommandResult::done();
}

CommandResult set_squad(GameCore& core, const Views<>& heroes) {
  List lineup;
  for (const Value& hero : heroes) {
    if (lineup.size() >= SQUAD_SIZE) break;
    // Unusable entries are skipped without an error and do not take up a slot: of four ids with
    // the second not owned, the first, third and fourth form the lineup.
    if (hero.is_text() && owned(core, hero.view()) && !lineup.contains(hero)) lineup.add(hero);
  }
  core.state.set("squad", lineup);
  core.touch(ChangeTopic::HEROES);
  return CommandResult::done();
}

List squad(const GameCore& core) {
  List lineup;
  for (const Value& hero : core.list("squad")) {
    // Ownership is checked again on reading, so a stored id without a hero entry is left out.
    if (owned(core, hero.view())) lineup.add(hero);
  }
  return lineup;
}

// Counts all owned heroes, not just those in the lineup.
int64_t power(const GameCore& core) {
  int64_t sum = 0;
  for (const auto& [id, hero] : core.map<HeroRecord>("heroes")) {
    sum += Heroes::power(id, hero.whole("level"), hero.whole("stars", 1));
  }
  return sum;
}

}  // namespace kelbrin::HeroRules
