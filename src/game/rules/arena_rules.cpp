#include "game/rules/arena_rules.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/message_id.h"
#include "core/text.h"
#include "game/catalogue/tech.h"
#include "game/game_core.h"
#include "game/rules/game_days.h"

namespace kelbrin::ArenaRules {

namespace {

constexpr std::string_view BOT_ID = "bot_a";
constexpr std::array<std::string_view, 10> BOT_ADJ = {"Steel", "Red",   "North", "Silent", "Dread",
                                                      "Mad",   "Night", "Iron",  "Fire",   "Grey"};
constexpr std::array<std::string_view, 10> BOT_NOUN = {
    "Hawk", "Wolf", "Blizzard", "Hammer", "Granite", "Gyrfalcon", "Ram", "Storm", "Bear", "Blade"};

View<Arena> arena(const GameCore& core) {
  return core.section<Arena>("arena");
}

}  // namespace

int64_t stars(const GameCore& core) {
  return std::max<int64_t>(0, arena(core).whole("stars"));
}
int64_t wins(const GameCore& core) {
  return arena(core).whole("wins");
}
int64_t losses(const GameCore& core) {
  return arena(core).whole("losses");
}

int64_t bot_stars(int64_t number) {
  const int64_t steps = std::clamp<int64_t>(number, 1, BOT_COUNT) - 1;
  return to_nearest(static_cast<double>(steps * BOT_TOP) / static_cast<double>(BOT_COUNT - 1));
}

std::string bot_id(int64_t number) {
  return std::string(BOT_ID) + std::to_string(number);
}

std::string bot_name(int64_t number) {
  const int64_t i = std::clamp<int64_t>(number, 1, BOT_COUNT) - 1;
  const int64_t adjective = i % 10;
  const int64_t noun = (i / 10 + 3 * adjective) % 10;
  return std::string(BOT_ADJ[adjective]) + " " + std::string(BOT_NOUN[noun]);
}

std::string bot_tank(int64_t number) {
  const auto& kinds = Tech::kinds();
  if (kinds.empty()) return {};
  return kinds[modulo(7 * number, static_cast<int64_t>(kinds.size()))];
}

int64_t bot_number(std::string_view id) {
  if (!id.starts_with(BOT_ID)) return 0;
  id.remove_prefix(BOT_ID.size());
  return read_whole(id.substr(0, id.find_first_not_of("0123456789")));
}

double expected(double mine, double foe) {
  return 1 / (1 + std::pow(10, (foe - mine) / ELO_SCALE));
}

int64_t change(int64_t mine, int64_t foe, bool win) {
  const double share = expected(static_cast<double>(mine), static_cast<double>(foe));
  if (win) return std::clamp(to_nearest(2 * WIN * (1 - share)), MIN_WIN, 2 * WIN);
  return -std::clamp<int64_t>(to_nearest(2 * LOSS * share), 1, 2 * LOSS);
}

bool on_ladder(const GameCore& core) {
  return !arena(core).flag("open") && stars(core) < BOT_TOP;
}

int64_t next_bot(const GameCore& core) {
  const Value& stored = arena(core)["bot"];
  if (stored.is_number()) return std::clamp<int64_t>(stored.whole(), 1, BOT_COUNT);
  const double passed = static_cast<double>(stars(core) * (BOT_COUNT - 1)) / BOT_TOP;
  return std::clamp<int64_t>(to_whole(std::ceil(passed)) + 1, 1, BOT_COUNT);
}

int64_t tries_left(const GameCore& core) {
  const View<Arena> section = arena(core);
  if (section.whole("tries_day", -1) != GameDays::day(core)) return TRIES_PER_DAY;
  return std::max<int64_t>(0, TRIES_PER_DAY - section.whole("tries_used"));
}

int64_t settle(GameCore& core, bool win, int64_t foe_stars, int64_t foe_bot) {
  Edit<Arena> section = core.section<Arena>("arena");
  const int64_t before = stars(core);
  if (on_ladder(core)) {
    if (win && foe_bot > 0) section.set("bot", std::max(next_bot(core), foe_bot + 1));
  } else {
    section.set("tries_used", TRIES_PER_DAY - tries_left(core) + 1);
    section.set("tries_day", GameDays::day(core));
  }

  const int64_t after = std::max<int64_t>(0, before + change(before, foe_stars, win));
  section.set("stars", after);
  if (win) {
    section.add("wins", 1);
  } else {
    section.add("losses", 1);
  }
  if (section.whole("bot", 1) > BOT_COUNT || after >= BOT_TOP) section.set("open", true);
  core.touch(ChangeTopic::ARENA);
  return after - before;
}

}  // namespace kelbrin::ArenaRules
