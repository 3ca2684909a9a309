// How a game begins, and the developers' preset.
#include "core/clock.h"
#include "game/commands.h"
#include "game/dev_states.h"
#include "game/i18n.h"
#include "game/rules/mail_rules.h"
#include "game/rules/world_map.h"

namespace kelbrin {

Dict GameCommands::new_state() {
  const double now = clock().unix_time();
  const int64_t seed = modulo(to_whole(now), 2147483647);
  return {
      {"v", GameCore::VERSION},
      {"clock", now},
      {"rng", seed},
      {"world_v", WorldMap::VERSION},
      {"profile", Dict{{"name", I18n::fmt("General-%04d"_t, {seed % 10000})},
                       {"avatar", 0},
                       {"created", now},
                       {"vip_points", 0}}},
      {"res", Dict{{"gold", 3000}, {"steel", 600}, {"oil", 0}, {"diamonds", 300}}},
      {"slots", Dict{{"hq", Dict{{"level", 1}, {"since", now}}}}},
      {"troops", Dict{{"inf_1", 60}}},
      {"heroes", Dict{{"grach", Dict{{"level", 1}, {"xp", 0}, {"stars", 1}}}}},
      {"squad", List{"grach"}},
      {"items", Dict{{"speed_5m", 5},
                     {"speed_1m", 10},
                     {"gold_1k", 5},
                     {"xp_100", 10},
                     {"recruit_token", 1},
                     {"chest_common", 1}}},
      {"conquest", Dict{{"stage", 1}}},
      {"quests", Dict{{"main", 0}}},
      {"mail", List{}},
  };
}

void GameCommands::start_new(GameCore& core) {
  core.state = new_state();
  MailRules::send(
      core, "Northern Union HQ"_t,
      "General, the base is yours. Build, train troops, gather heroes. Quests at the bottom of "
      "the screen will guide your first steps."_t,
      {{"diamonds", 200}, {"speed_5m", 3}});
}

Dict DevStates::mid_game() {
  Dict state = GameCommands::new_state();
  const double now = state.num("clock");
  constexpr double HOUR = 3600;

  constexpr std::pair<std::string_view, int64_t> LEVELS[] = {
      {"hq", 12},       {"refinery_1", 12}, {"steel_1", 11}, {"derrick_1", 10}, {"derrick_2", 9},
      {"derrick_3", 8}, {"barracks", 12},   {"factory", 11}, {"artillery", 10}, {"hospital", 10},
      {"recruit", 9},   {"comms", 9},       {"lab", 11},     {"command", 10},   {"depot", 9},
      {"power", 11},    {"radar", 8},       {"tesla_1", 10}, {"tesla_2", 8}};
  Dict slots;
  for (const auto& [slot, level] : LEVELS) {
    slots.set(slot, Dict{{"level", level}, {"since", now - 3 * HOUR}});
  }
  const auto hero = [](int level, int stars) {
    return Dict{{"level", level}, {"xp", 0}, {"stars", stars}};
  };

  state.set("slots", slots);
  state.set("res",
            Dict{{"gold", 2400000}, {"steel", 1300000}, {"oil", 540000}, {"diamonds", 4320}});
  state.set("troops", Dict{{"inf_4", 1800}, {"tank_4", 1200}, {"art_4", 900}, {"inf_3", 600}});
  state.set("heroes", Dict{{"grach", hero(24, 2)},
                           {"sokol", hero(20, 2)},
                           {"shkval", hero(18, 1)},
                           {"orudin", hero(12, 1)}});
  state.set("squad", List{"shkval", "sokol", "orudin"});
  state.set("conquest", Dict{{"stage", 27}, {"loot_since", now - 5 * HOUR}});
  state.set("quests", Dict{{"main", 22}});
  state.own_dict("profile").set("vip_points", 1600);
  state.set("builds", List{Dict{{"slot", "hq"},
                                {"to", 13},
                                {"start", now - 600},
                                {"end", now + 5400},
                                {"total", 6000},
                                {"helps", 0}}});
  state.set("alliance", Dict{{"id", 0},
                             {"joined", now - 24 * HOUR},
                             {"points", 820},
                             {"gift_at", now},
                             {"others_at", now}});
  return state;
}

}  // namespace kelbrin
